export { type SwapNote, withDeletionNote } from "./note";
export { settleInterruptedSwap, settleSwapAtStart } from "./recovery";
export { runSwap } from "./run-swap";
