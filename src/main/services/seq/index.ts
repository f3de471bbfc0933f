export { type CountedGroup, seqService } from "./store";
