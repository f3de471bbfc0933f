export * from "./forwarded-channels";
export * from "./lan";
export * from "./renderer-api";
export * from "./snapshot";
