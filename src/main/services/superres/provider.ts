import type { SuperResCapability, SuperResMode, SuperResScale } from "@shared/types";

/** One way of upscaling. The service keeps every input upright and within the two limits. */
export interface SuperResProvider {
  readonly id: string;
  readonly scales: SuperResScale[];
  /** For each side of an input, in pixels; 0 for no limit. */
  readonly maxInputEdge: number;
  readonly minInputEdge: number;
  readonly device: SuperResCapability["device"];
  /** Loads the model or checks the credentials. */
  init(): Promise<void>;
  /** A PNG of exactly `scale` times the input's size. `shouldCancel` is asked between steps. */
  process(
    buf: Buffer,
    scale: SuperResScale,
    mode: SuperResMode,
    onTileProgress?: (fraction: number) => void,
    shouldCancel?: () => boolean,
  ): Promise<Buffer>;
  dispose(): Promise<void>;
  readonly ready: boolean;
}
