// The thread of one `OnnxModel`. It is started from this file's text, so it is plain JavaScript and
// requires nothing of the application.
/** @import { OnnxRequest, OnnxResults, OnnxTensor } from "./protocol" */
const { parentPort } = require("node:worker_threads");

/** @type {typeof import("onnxruntime-node")} */
let runtime;
/** @type {import("onnxruntime-node").InferenceSession} */
let session;
let lastAnswer = Promise.resolve();

parentPort?.on("message", (/** @type {OnnxRequest} */ request) => {
  lastAnswer = lastAnswer.then(() => answer(request));
});

/** @param {OnnxRequest} request */
async function answer(request) {
  try {
    parentPort?.postMessage({ result: await perform(request) });
  } catch (error) {
    parentPort?.postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
}

/** @param {OnnxRequest} request */
async function perform(request) {
  switch (request.type) {
    case "load":
      runtime = require(request.runtimePath);
      session = await runtime.InferenceSession.create(
        /** @type {string} */ (request.source),
        request.options,
      );
      return { inputNames: session.inputNames, outputNames: session.outputNames };
    case "run":
      return run(request.feeds);
    case "fetch":
      return fetchOutputs(request.feeds, request.outputNames);
    case "release":
      // There is none after a failed load.
      return session?.release();
  }
}

/**
 * @param {Record<string, OnnxTensor>} feeds
 * @returns {Promise<OnnxResults["run"]>}
 */
async function run(feeds) {
  const [output] = Object.values(await session.run(toTensors(feeds), session.outputNames.slice(0, 1)));
  if (!(output?.data instanceof Float32Array)) throw new Error("模型的输出不是 32 位浮点数");
  return { data: output.data, dims: output.dims };
}

/**
 * @param {Record<string, OnnxTensor>} feeds
 * @param {readonly string[]} outputNames
 * @returns {Promise<OnnxResults["fetch"]>}
 */
async function fetchOutputs(feeds, outputNames) {
  // Asked for some outputs only, the runtime answers them under the names of the model's first ones.
  const all = Object.entries(await session.run(toTensors(feeds)));
  const outputs = all.filter(([name]) => outputNames.includes(name));
  return Object.fromEntries(outputs.map(([name, { data, dims }]) => [name, { data: toFloats(data), dims }]));
}

/** @param {Record<string, OnnxTensor>} feeds */
function toTensors(feeds) {
  const tensors = Object.entries(feeds).map(([name, { data, dims }]) => [
    name,
    new runtime.Tensor(data instanceof Float32Array ? "float32" : "int64", data, dims),
  ]);
  return Object.fromEntries(tensors);
}

/** @param {ArrayLike<unknown>} data */
function toFloats(data) {
  return data instanceof Float32Array ? data : Float32Array.from(data, Number);
}
