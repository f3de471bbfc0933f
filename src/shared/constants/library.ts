/** Covers lie inside the library so that they move with it. */
export const COVERS_DIR_NAME = "_covers";

/** The sub-folder of `COVERS_DIR_NAME` for each kind of cover. */
export const COVER_KINDS = { store: "stores", category: "categories" } as const;

/** The leading dot keeps the folder out of every library scan. */
export const CLIP_TEMPLATE_DIR_NAME = ".clip-templates";

/** Width of the zero-padded sequence number that ends an item code. */
export const SEQ_DIGITS = 6;
