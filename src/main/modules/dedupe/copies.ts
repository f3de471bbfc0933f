import { workAhead } from "@main/lib/work-ahead";
import type { TaskContext } from "@main/services/task";
import type { DuplicateGroup } from "@shared/types";
import type { FileMeta } from "./metadata";
import { recommendKeep, scoreItem } from "./recommendation";
import { PixelComparer } from "./same-pixels";

interface Pair {
  original: FileMeta;
  copy: FileMeta;
}

/**
 * The files of a run that may start as excluded: each has the bytes or the pixels of a file that does not.
 * Hashes and models only propose where to look.
 */
export class ConfirmedCopies {
  /** By the path of the copy. */
  private readonly confirmed = new Map<string, Pair>();
  /** The model mostly proposes again what the hash has proposed. */
  private readonly refuted = new Set<string>();
  private readonly comparer = new PixelComparer();

  constructor(
    exactGroups: DuplicateGroup[],
    private readonly ctx: TaskContext,
  ) {
    for (const pair of exactGroups.flatMap(({ items }) => pairWithBest(items))) {
      this.confirmed.set(pair.copy.path, pair);
    }
  }

  has(path: string): boolean {
    return this.confirmed.has(path);
  }

  /** Compares the files of each set with the one that it would keep. Copies known by now are passed over. */
  async lookAmong(sets: FileMeta[][]): Promise<void> {
    let pairs = sets.flatMap((files) => pairWithBest(files.filter(({ path }) => !this.has(path))));
    while (pairs.length > 0) {
      await this.compare(pairs);
      pairs = this.reopenCopiesOfCopies();
    }
  }

  /** A group of one file and its copies needs nobody. Any other awaits review, with only the copies excluded. */
  settle(group: DuplicateGroup): DuplicateGroup {
    const originals = group.items.filter(({ path }) => !this.has(path));
    const copies = group.items.filter(({ path }) => this.has(path));
    // Of equally good files the first is recommended, and that must not be a copy.
    const recommendation = recommendKeep([...originals, ...copies]);
    if (originals.length === 1) return { ...group, recommendation };

    const items = group.items.map((item) =>
      this.has(item.path) ? { ...item, decision: "EXCLUDE" as const } : item,
    );
    return { ...group, type: "VISUAL_SIMILAR", items, recommendation };
  }

  private async compare(proposed: Pair[]): Promise<void> {
    const pairs = proposed.filter((pair) => !this.refuted.has(keyOf(pair)));
    const areSame = ({ original, copy }: Pair) => this.comparer.areSame(original.path, copy.path);
    for await (const { item: pair, index, prepared } of workAhead(pairs, areSame)) {
      this.ctx.throwIfCancelled();
      if (await prepared) this.confirmed.set(pair.copy.path, pair);
      else this.refuted.add(keyOf(pair));
      this.ctx.progress(index + 1, pairs.length, `核对像素 ${pair.copy.filename}`);
    }
  }

  /** The copy of a copy may be twice as far from the file that is kept, so it has to match that one too. */
  private reopenCopiesOfCopies(): Pair[] {
    const pairs = [...this.confirmed.values()].flatMap(({ original, copy }) => {
      const kept = this.confirmed.get(original.path)?.original;
      return kept ? { original: kept, copy } : [];
    });
    for (const { copy } of pairs) this.confirmed.delete(copy.path);
    return pairs;
  }
}

function pairWithBest(files: FileMeta[]): Pair[] {
  const [original, ...others] = files.toSorted((a, b) => scoreItem(b) - scoreItem(a));
  return original ? others.map((copy) => ({ original, copy })) : [];
}

function keyOf({ original, copy }: Pair): string {
  return `${original.path}\0${copy.path}`;
}
