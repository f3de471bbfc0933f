export * from "./cloud-failure";
export * from "./export-group";
export * from "./meta";
export * from "./reason-groups";
