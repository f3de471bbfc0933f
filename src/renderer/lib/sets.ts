/** A copy of `set` with the `values` in it, or without them. */
export function withMembers<T>(set: ReadonlySet<T>, values: Iterable<T>, areMembers: boolean): Set<T> {
  const copy = new Set(set);
  for (const value of values) {
    if (areMembers) copy.add(value);
    else copy.delete(value);
  }
  return copy;
}

export function toggled<T>(values: Iterable<T>, value: T): Set<T> {
  const copy = new Set(values);
  if (!copy.delete(value)) copy.add(value);
  return copy;
}
