// The thread of one `OnnxModel`. It is started from this file's text, so it is plain JavaScript and
// requires nothing of the application.
/** @import { OnnxRequest, OnnxResults, OnnxTensor } from "./protocol" */
const { parentPort } = require("node:worker_threads");

/** @type {typeof import("onnxruntime-node")} */
let runtime;
/** @type {import("onnxruntime-node").InferenceSession} */
let session;
/** @type {ArrayBuffer[]} The memory of the answer that is being made. */
const handedOver = [];
let lastAnswer = Promise.resolve();

parentPort?.on("message", (/** @type {OnnxRequest} */ request) => {
  lastAnswer = lastAnswer.then(() => answer(request));
});

/** @param {OnnxRequest} request */
async function answer(request) {
  try {
    parentPort?.postMessage({ result: await perform(request) }, handedOver.splice(0));
  } catch (error) {
    parentPort?.postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
}

/** @param {OnnxRequest} request */
async function perform(request) {
  switch (request.type) {
    case "load":
      runtime = require(request.runtimePath);
      // The runtime throws each error as well, and the caller logs it; a missing graphics card is none.
      runtime.env.logLevel = "fatal";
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
  return handOver(output);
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
  return Object.fromEntries(outputs.map(([name, output]) => [name, handOver(output)]));
}

/** @param {Record<string, OnnxTensor>} feeds */
function toTensors(feeds) {
  const tensors = Object.entries(feeds).map(([name, { data, dims }]) => [
    name,
    new runtime.Tensor(data instanceof Float32Array ? "float32" : "int64", data, dims),
  ]);
  return Object.fromEntries(tensors);
}

/**
 * Megabytes of output are copied here and then moved, so that the main thread need not copy them.
 * @param {{ data: ArrayLike<unknown>, dims: readonly number[] }} output
 */
function handOver({ data, dims }) {
  const floats = data instanceof Float32Array ? data.slice() : Float32Array.from(data, Number);
  handedOver.push(floats.buffer);
  return { data: floats, dims };
}
