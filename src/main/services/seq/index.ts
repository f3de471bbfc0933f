export { type CountedGroup, leavesRoom, seqService } from "./store";
