/** The host sees only copies, so only this machine can keep a result from taking its original's place. */
export const uploadedOriginals = new Set<string>();
