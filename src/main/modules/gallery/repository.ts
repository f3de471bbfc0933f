// The catalogue as the rest of the main process sees it. Each subject has a file of plain functions.

import * as categories from "./category-repo";
import * as covers from "./cover-repo";
import * as deletion from "./deletion";
import * as detail from "./detail";
import * as exporting from "./export";
import * as groups from "./group-repo";
import * as imageList from "./image-list-repo";
import { thumbCtx, thumbPathFor } from "./image-paths";
import * as imageSearch from "./image-search";
import * as labelLinks from "./label-link-repo";
import * as labels from "./label-repo";
import * as metadata from "./metadata-repo";
import * as prompts from "./prompt-repo";
import * as replacement from "./replacement";
import { getSize } from "./size-preset-repo";
import * as stores from "./store-repo";
import * as structureRemoval from "./structure-removal-repo";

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
