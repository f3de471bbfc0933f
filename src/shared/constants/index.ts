export * from "./embedding-models";
export * from "./images";
export * from "./infringement";
export * from "./library";
export * from "./links";
export * from "./settings";
