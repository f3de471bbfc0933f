/** Gives the question to ask before the user leaves the page, or null when leaving is free. */
export type NavGuard = () => string | null;

const guards = new Map<string, NavGuard>();

/** `owner` is the page's route. Only the guard of the visible page is ever asked. */
export function setNavGuard(owner: string, guard: NavGuard | null): void {
  if (guard) guards.set(owner, guard);
  else guards.delete(owner);
}

export function getNavBlockReason(owner: string): string | null {
  return guards.get(owner)?.() ?? null;
}
