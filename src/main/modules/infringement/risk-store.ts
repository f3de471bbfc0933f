// The tables of the infringement check as the rest of the module sees them. Each subject has a file of plain
// functions. They belong to this machine alone and are no part of a partner's snapshot.

import * as detectionBatches from "./detection/detection-batch-repo";
import * as results from "./detection/result-repo";
import * as counters from "./library/counter-repo";
import * as entries from "./library/entry-repo";
import * as entryWrites from "./library/entry-write-repo";
import * as matching from "./library/match-repo";
import { revision } from "./library/revision-repo";
import * as importBatches from "./packages/import-batch-repo";
import * as reviewEvents from "./review/review-event-repo";

export const riskStore = {
  ...entries,
  ...entryWrites,
  ...counters,
  ...matching,
  ...importBatches,
  revision,

  ...results,
  ...detectionBatches,
  ...reviewEvents,
};
