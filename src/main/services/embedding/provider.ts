/** What the service knows of a model. Every vector is L2-normalised, and images and texts share one space. */

/** `Image` is the form in which the provider takes a picture. */
export interface EmbeddingProvider<Image = never> {
  readonly id: string;
  readonly dim: number;
  /** Loads the model or checks the configuration; a failure's message is shown to the user. */
  init(): Promise<void>;
  embedImage(image: Image): Promise<Float32Array>;
  embedText?(text: string): Promise<Float32Array>;
  /** May be called more than once. */
  dispose(): Promise<void>;
  readonly ready: boolean;
}

export interface TextEmbedder {
  embedText(text: string): Promise<Float32Array>;
  dispose?(): Promise<void>;
}

/** Another model was chosen before the request had its turn. */
export class ReleasedError extends Error {}

/** Answers a new vector of length 1; a zero vector stays zero. */
export function l2Normalize(vector: Float32Array): Float32Array {
  const norm = Math.sqrt(vector.reduce((sum, value) => sum + value * value, 0));
  return vector.map((value) => (norm > 0 ? value / norm : value));
}
