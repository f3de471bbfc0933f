/** Holds at most `capacity` entries, and gives up the one that was read or written longest ago. */
export class LruMap<Value> {
  /** The least recently used one comes first. */
  private readonly entries = new Map<string, Value>();

  constructor(private readonly capacity: number) {}

  get(key: string): Value | undefined {
    const value = this.entries.get(key);
    if (value !== undefined) this.set(key, value);
    return value;
  }

  set(key: string, value: Value): void {
    this.entries.delete(key);
    this.entries.set(key, value);
    if (this.entries.size <= this.capacity) return;
    const [oldest = key] = this.entries.keys();
    this.entries.delete(oldest);
  }
}
