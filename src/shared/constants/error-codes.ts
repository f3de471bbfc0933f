/** `fs` and `db` are prefixes of codes, and are never raised themselves. */
export const ERROR_CODES = {
  fs: "E_FS",
  db: "E_DB",
  taskCancelled: "E_TASK_CANCELLED",
  model: "E_MODEL",
} as const;
