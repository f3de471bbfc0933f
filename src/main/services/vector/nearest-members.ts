// For many pictures at once, the few nearest of each of many sets, such as the examples of each label.
import { inBatches } from "@main/lib/in-batches";
import { TimeSlice } from "@main/lib/time-slice";
import { BLOCK_SIZE, type Multiply, toMatrix } from "./matrix-product";

type VectorSet = readonly Float32Array[];

const NOBODY = -1;

/** Made once for many searches, since it holds the sets as matrices. */
export class MemberSearch {
  private readonly blocks;

  /** `count` says how many of each set are wanted. */
  constructor(
    private readonly sets: readonly VectorSet[],
    private readonly count: number,
    private readonly multiply: Multiply,
  ) {
    const members = sets.flatMap((vectors, set) => vectors.map((vec, member) => ({ vec, set, member })));
    this.blocks = inBatches(members, BLOCK_SIZE).map((block) => ({
      matrix: toMatrix(block.map(({ vec }) => vec)),
      setOf: Int32Array.from(block, ({ set }) => set),
      memberOf: Int32Array.from(block, ({ member }) => member),
    }));
  }

  /** The queries are about as many as one side of a product takes, or fewer. */
  async find(queries: readonly Float32Array[]): Promise<NearestMembers> {
    const { blocks, multiply } = this;
    const nearest = new NearestMembers(this.sets, this.count, queries.length);
    const rows = toMatrix(queries);
    const begin = (index: number) => {
      const product = blocks[index] && multiply(rows, blocks[index].matrix);
      // It may fail before it is awaited.
      product?.catch(() => {});
      return product;
    };

    const time = new TimeSlice();
    let next = begin(0);
    for (const [index, { setOf, memberOf }] of blocks.entries()) {
      const similarities = (await next) ?? new Float32Array();
      // The runtime works on this one while the last one is looked through.
      next = begin(index + 1);
      for (let query = 0; query < queries.length; query++) {
        nearest.offer(query, setOf, memberOf, similarities.subarray(query * setOf.length));
        if (time.isSpent) await time.yieldIfSpent();
      }
    }
    return nearest;
  }
}

/** The answers, by the indexes of the query and of the set. */
class NearestMembers {
  /** For each pair of a query and a set `count` places, the nearest first. */
  private readonly members: Int32Array;
  /** But for rounding. */
  private readonly similarities: Float32Array;

  constructor(
    private readonly sets: readonly VectorSet[],
    private readonly count: number,
    queryCount: number,
  ) {
    this.members = new Int32Array(queryCount * sets.length * count).fill(NOBODY);
    this.similarities = new Float32Array(this.members.length).fill(Number.NEGATIVE_INFINITY);
  }

  /** Nearest first, and fewer only where the set has fewer. */
  vectorsOf(query: number, set: number): Float32Array[] {
    const start = this.placeOf(query, set);
    const members = [...this.members.subarray(start, start + this.count)];
    return members.flatMap((member) => this.sets[set]?.[member] ?? []);
  }

  /** The mean of their similarities, but for rounding. */
  meanOf(query: number, set: number): number {
    const start = this.placeOf(query, set);
    const found = Math.min(this.count, this.sets[set]?.length ?? 0);
    let sum = 0;
    for (let place = start; place < start + found; place++) sum += this.similarities[place] ?? 0;
    return sum / found;
  }

  offer(query: number, setOf: Int32Array, memberOf: Int32Array, offered: Float32Array): void {
    const { similarities, count } = this;
    const first = this.placeOf(query, 0);
    for (let index = 0; index < setOf.length; index++) {
      const similarity = offered[index] ?? 0;
      const start = first + (setOf[index] ?? 0) * count;
      if (similarity > (similarities[start + count - 1] ?? 0))
        this.insert(start, memberOf[index] ?? NOBODY, similarity);
    }
  }

  private insert(start: number, member: number, similarity: number): void {
    const { members, similarities } = this;
    let place = start + this.count - 1;
    for (; place > start && similarity > (similarities[place - 1] ?? 0); place--) {
      similarities[place] = similarities[place - 1] ?? 0;
      members[place] = members[place - 1] ?? NOBODY;
    }
    similarities[place] = similarity;
    members[place] = member;
  }

  private placeOf(query: number, set: number): number {
    return (query * this.sets.length + set) * this.count;
  }
}
