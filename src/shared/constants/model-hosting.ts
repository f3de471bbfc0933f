// Hugging Face itself is not reachable from mainland China, where the sellers are.
const MODEL_HOST = "https://hf-mirror.com";

export function hostedModelUrl(repository: string, file: string, revision = "main"): string {
  return `${MODEL_HOST}/${repository}/resolve/${revision}/${file}`;
}
