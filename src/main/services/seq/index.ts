export { type CountedGroup, SeqService, seqService } from "./store";
