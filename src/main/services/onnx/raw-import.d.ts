/**
 * Gives an import of a `.cjs` file with the `?raw` suffix the type string.
 */
declare module "*.cjs?raw" {
  const source: string;
  export default source;
}
