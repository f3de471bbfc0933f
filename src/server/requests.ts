import type { LanErrorEnvelope } from "@shared/api";
import type { AppErrorCode } from "@shared/errors";
import type { FastifyReply, FastifyRequest } from "fastify";

/** The empty text for a value that is missing, or that was given more than once. */
export function queryValue(request: FastifyRequest, name: string): string {
  const value: unknown = Reflect.get(Object(request.query), name);
  return typeof value === "string" ? value : "";
}

export function refuse(reply: FastifyReply, status: number, code: AppErrorCode, message: string) {
  return reply.code(status).send({ error: { code, message } } satisfies LanErrorEnvelope);
}
