// The tables of the infringement check as the rest of the module sees them. Each subject has a file of plain
// functions. They belong to this machine alone and are no part of a partner's snapshot.

import * as counters from "./counter-repo";
import * as detectionBatches from "./detection-batch-repo";
import * as entries from "./entry-repo";
import * as entryWrites from "./entry-write-repo";
import * as importBatches from "./import-batch-repo";
import * as matching from "./match-repo";
import * as results from "./result-repo";
import * as reviewEvents from "./review-event-repo";
import { revision } from "./revision-repo";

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
