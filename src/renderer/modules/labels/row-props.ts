import type { TextModeCtx } from "@shared/label-terms";
import type { LabelWithCount } from "@shared/types";
import type { Editors } from "./use-editors";
import type { LabelActions } from "./use-labels";

export interface LabelRowProps {
  label: LabelWithCount;
  /** Every label, whatever the filter. */
  labels: LabelWithCount[];
  textMode: TextModeCtx;
  editors: Editors;
  actions: LabelActions;
}
