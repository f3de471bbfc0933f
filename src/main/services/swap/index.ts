export type { SwapNote } from "./note";
export { settleInterruptedSwap, settleSwapAtStart } from "./recovery";
export { runSwap } from "./run-swap";
