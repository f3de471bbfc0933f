const LETTERS = [..."ABCDEFGHIJKLMNOPQRSTUVWXYZ"];
const AUTOMATIC_CODES = [...LETTERS, ...LETTERS.flatMap((first) => LETTERS.map((second) => first + second))];

/** For a new store or category: the first of A to Z and AA to ZZ that is not in use. */
export function firstFreeCode(codesInUse: Iterable<string>): string | undefined {
  const taken = new Set(codesInUse);
  return AUTOMATIC_CODES.find((code) => !taken.has(code));
}
