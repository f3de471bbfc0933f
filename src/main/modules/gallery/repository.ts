// The catalogue as the rest of the main process sees it. Each subject has a file of plain functions.

import * as deletion from "./changes/deletion";
import * as metadata from "./changes/metadata-repo";
import * as replacement from "./changes/replacement";
import * as exporting from "./export/export";
import { thumbCtx, thumbPathFor } from "./image-paths";
import * as labelLinks from "./labels/label-link-repo";
import * as labels from "./labels/label-repo";
import * as detail from "./listing/detail";
import * as imageList from "./listing/image-list-repo";
import * as imageSearch from "./listing/image-search";
import * as categories from "./structure/category-repo";
import * as covers from "./structure/cover-repo";
import * as groups from "./structure/group-repo";
import * as prompts from "./structure/prompt-repo";
import { getSize } from "./structure/size-preset-repo";
import * as stores from "./structure/store-repo";
import * as structureRemoval from "./structure/structure-removal-repo";

export const galleryRepository = {
  ...stores,
  ...categories,
  getSize,
  ...groups,
  ...structureRemoval,
  ...prompts,
  ...covers,

  ...imageList,
  thumbCtx,
  thumbPathFor,
  ...imageSearch,
  ...detail,
  ...metadata,
  ...replacement,
  ...deletion,
  ...exporting,

  ...labels,
  ...labelLinks,
};
