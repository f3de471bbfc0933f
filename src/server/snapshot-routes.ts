/*
 * Lets a partner copy the host's data: the generation number, the tables as one JSON text, and the
 * vectors page by page.
 */
import { Readable } from "node:stream";
import { LAN_API_PREFIX, type VectorSnapshotPage } from "@shared/api";
import type { FastifyInstance, FastifyRequest } from "fastify";
import type { ServerAppDeps } from "./deps";
import { queryValue } from "./requests";

const DEFAULT_PAGE_SIZE = 500;
const MAX_PAGE_SIZE = 2000;

export function addSnapshotRoutes(app: FastifyInstance, deps: ServerAppDeps): void {
  app.get(`${LAN_API_PREFIX}/snapshot/version`, () => ({ generation: deps.getDataGeneration() }));
  app.get(`${LAN_API_PREFIX}/snapshot/vectors`, (request) => vectorPage(deps, request));
  app.get(`${LAN_API_PREFIX}/snapshot/db`, async (_request, reply) => {
    const pieces = await deps.exportDbSnapshot();
    return reply.type("application/json; charset=utf-8").send(Readable.from(pieces));
  });
}

function vectorPage(deps: ServerAppDeps, request: FastifyRequest): VectorSnapshotPage {
  // Text that is no number gives NaN, which becomes the default, as does a limit of 0. A limit of
  // 5000 is cut to 2000, and an offset of -10 rises to 0.
  const offset = wholeNumber(Number(queryValue(request, "offset")) || 0, 0, Number.MAX_SAFE_INTEGER);
  const limit = wholeNumber(Number(queryValue(request, "limit")) || DEFAULT_PAGE_SIZE, 1, MAX_PAGE_SIZE);
  const { items, total } = deps.exportVectorPage(offset, limit);
  return {
    items: items.map(({ imageId, embedding }) => ({ imageId, embedding: embedding.toString("base64") })),
    total,
    offset,
    limit,
    hasMore: offset + limit < total,
  };
}

/**
 * Drops the fraction first, so 1.5 becomes 1. NaN would pass through, so the caller replaces it
 * beforehand.
 */
function wholeNumber(value: number, min: number, max: number): number {
  return Math.min(Math.max(Math.trunc(value), min), max);
}
