// Choosing and creating stores, categories and groups.

export { CategoryCreatePanel } from "./category-create-panel";
export { CoverPicker, useCoverImage } from "./cover-picker";
export { CodeInput, CodePreview, OptionalNumber, RemarkField } from "./fields";
export { GroupCreatePanel } from "./group-create-panel";
export { parseSize } from "./rules";
export { type PickerValue, StoreCategoryGroupPicker } from "./store-category-group-picker";
export { StoreCategorySelect } from "./store-category-select";
export { StoreCreatePanel } from "./store-create-panel";
export { type Place, usePlace } from "./use-place";
export { useStoreCategories } from "./use-structure-lists";
