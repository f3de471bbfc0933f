/** A partner compares it with that of its copy, also across a restart: no two starts count from the same number. */
let generation = Date.now();

export function bumpLibraryGeneration(): void {
  generation++;
}

/** Two equal readings mean that no task and no short write has ended between them. */
export function getLibraryGeneration(): number {
  return generation;
}
