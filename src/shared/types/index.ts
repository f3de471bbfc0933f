// The records that the main process, the pages and the LAN service exchange. They are plain JSON data,
// and their field names and literal values are stored and sent exactly as written here.
//
// An optional field may be left out; a nullable one is always present. Sizes of images are in pixels,
// and a path is absolute, on the machine that built the record, unless it is a `LibraryPath`.

export type * from "./archive";
export type * from "./batch";
export type * from "./bleed";
export type * from "./capability";
export type * from "./clip-template";
export type * from "./common";
export type * from "./compress";
export type * from "./convert";
export type * from "./dedupe";
export type * from "./image";
export type * from "./image-list";
export type * from "./import";
export type * from "./infringement";
export type * from "./infringement-review";
export type * from "./label";
export type * from "./placement";
export type * from "./provider";
export type * from "./removebg";
export type * from "./risk";
export type * from "./risk-package";
export type * from "./scan";
export type * from "./settings";
export type * from "./superres";
export type * from "./sync";
export type * from "./task";
export type * from "./trash";
export type * from "./workflow";
