// The looks that all forms share, as class names.

export const formInputCls = "field";
/** Makes a field or a select a small one. */
export const selectClsXs = "h-7 px-2 text-xs";
export const formCardCls = "card flex flex-col gap-3 p-4";
