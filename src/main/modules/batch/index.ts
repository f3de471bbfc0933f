// What every feature shares that turns a list of images into files in a folder of the user's choice.

export { assertDecodes, checkImage, readInput } from "./inputs";
export { assertOutputName } from "./names";
export { listReplaced, OutputFolder } from "./output-folder";
export { type BatchInput, forEachInput, openBatch } from "./run";
