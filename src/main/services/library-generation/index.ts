let generation = 0;

export function bumpLibraryGeneration(): void {
  generation++;
}

/** Two equal readings mean that no task and no short write has ended between them. */
export function getLibraryGeneration(): number {
  return generation;
}
