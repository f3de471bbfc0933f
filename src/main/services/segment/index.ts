export { SegmentService, segmentService } from "./service";
