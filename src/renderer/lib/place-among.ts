interface Item<Id> {
  id: Id;
}

/** Where the item stands among those shown. If a filter hides it, the next one has its place; there may be none. */
export function placeAmong<Id>(shown: Item<Id>[], all: Item<Id>[], id: Id | null): number {
  const index = all.findIndex((item) => item.id === id);
  const before = new Set(all.slice(0, Math.max(0, index)).map((item) => item.id));
  return shown.filter((item) => before.has(item.id)).length;
}
