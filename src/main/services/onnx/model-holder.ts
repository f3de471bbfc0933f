import { AsyncLocalStorage } from "node:async_hooks";
import { limitConcurrency } from "@shared/limit-concurrency";

interface Provider {
  dispose(): Promise<void>;
}

/** Without a provider, the capability tells why there is none. */
export interface LoadOutcome<P, Capability> {
  provider?: P;
  capability: Capability;
}

interface Held<P, Capability> {
  provider: P;
  capability: Capability;
  runningCalls: number;
}

/**
 * A service with one loaded model. One call can take twenty minutes, so a reload neither waits for it nor breaks
 * it: the old model is released when its last call has ended, and new calls get the new one.
 */
export class ModelHolder<P extends Provider, Capability> {
  private held: Held<P, Capability> | null = null;
  private readonly inTurn = limitConcurrency(1);
  /** The model of the batch that is asking. */
  private readonly kept = new AsyncLocalStorage<Held<P, Capability>>();

  constructor(
    /** Never fails. It reads the settings itself, so that of several reloads the last loads the newest. */
    private readonly load: () => Promise<LoadOutcome<P, Capability>>,
    private lastCapability: Capability,
  ) {}

  getCapability(): Capability {
    return this.kept.getStore()?.capability ?? this.lastCapability;
  }

  async init(): Promise<void> {
    await this.reload();
  }

  reload(): Promise<Capability> {
    return this.inTurn(async () => {
      await this.letGo();
      const { provider, capability } = await this.load();
      this.held = provider ? { provider, capability, runningCalls: 0 } : null;
      this.lastCapability = capability;
      return capability;
    });
  }

  /** The capability stays as it was. */
  dispose(): Promise<void> {
    return this.inTurn(() => this.letGo());
  }

  /** Waits for a reload that is under way. Without a model it fails with the text of `whyMissing`. */
  async use<T>(
    work: (provider: P) => Promise<T>,
    whyMissing: (capability: Capability) => string,
  ): Promise<T> {
    return this.keepModel(async () => {
      const held = this.kept.getStore();
      if (!held) throw new Error(whyMissing(this.lastCapability));
      return work(held.provider);
    });
  }

  /** For a batch: all that `work` does is done by one model, though another may be chosen meanwhile. */
  async keepModel<T>(work: () => Promise<T>): Promise<T> {
    if (this.kept.getStore()) return work();
    const held = await this.inTurn(async () => {
      if (this.held) this.held.runningCalls++;
      return this.held;
    });
    if (!held) return work();
    try {
      return await this.kept.run(held, work);
    } finally {
      if (--held.runningCalls === 0 && held !== this.held) await held.provider.dispose();
    }
  }

  private async letGo(): Promise<void> {
    const { held } = this;
    this.held = null;
    if (held?.runningCalls === 0) await held.provider.dispose();
  }
}
