import { isRecord } from "@main/lib/is-record";
import type { InvokeHandler, InvokeHandlers } from "@server/index";
import type { IpcChannel } from "@shared/ipc";
import { LAN_PATH_ARG_RULES, type LanPathArgRule } from "./arg-rules";
import { LanPathGuard, pathRefusal } from "./guard";

const CHECKS = { read: "assertReadable", write: "assertWritable", delete: "assertDeletable" } as const;

let defaultGuard: LanPathGuard | undefined;

export function configureLanPathGuard(...limits: ConstructorParameters<typeof LanPathGuard>): void {
  defaultGuard = new LanPathGuard(...limits);
}

/** The same handlers, each of which runs only after the paths in its argument have passed the guard. */
export function withLanPathGuard(handlers: InvokeHandlers): InvokeHandlers {
  const entries = Object.entries(handlers) as [IpcChannel, InvokeHandler][];
  return Object.fromEntries(
    entries.map(([channel, handler]) => [
      channel,
      (args: unknown) => {
        if (!defaultGuard) throw pathRefusal("LAN 路径守卫尚未初始化");
        return handler(guardInvokeArgs(defaultGuard, channel, args));
      },
    ]),
  );
}

/** Replaces each path inside `args` by its checked form. The first refusal ends the call. */
function guardInvokeArgs(guard: LanPathGuard, channel: IpcChannel, args: unknown): unknown {
  for (const [key, rule] of Object.entries(LAN_PATH_ARG_RULES[channel] ?? {})) {
    new RuleCheck(guard, rule).member(args, key.split("."), key);
  }
  return args;
}

class RuleCheck {
  constructor(
    private readonly guard: LanPathGuard,
    private readonly rule: LanPathArgRule,
  ) {}

  member(holder: unknown, [segment = "", ...rest]: string[], label: string): void {
    const name = segment.replace("[]", "");
    if (!isRecord(holder) || (holder[name] ?? "") === "") {
      if (this.rule.optional) return;
      throw pathRefusal(`缺少路径参数：${label}`);
    }

    const value = holder[name];
    if (segment.endsWith("[]")) {
      if (!Array.isArray(value)) throw pathRefusal(`路径参数应为数组：${label}`);
      holder[name] = value.map((element, index) => this.element(element, rest, `${label}[${index}]`));
    } else if (rest.length > 0) {
      this.member(value, rest, label);
    } else {
      holder[name] = this.path(value, label);
    }
  }

  private element(element: unknown, rest: string[], label: string): unknown {
    if (rest.length === 0 && typeof element === "string" && element !== "") return this.path(element, label);
    if (rest.length > 0 && isRecord(element)) this.member(element, rest, label);
    else if (!this.rule.optional) throw pathRefusal(`非法路径参数：${label}`);
    return element;
  }

  private path(value: unknown, label: string): string {
    if (typeof value !== "string") throw pathRefusal(`非法路径参数：${label}`);
    // Emptied, because to the disk a blank is the name of a folder below the working directory.
    if (this.rule.optional && value.trim() === "") return "";
    return this.guard[CHECKS[this.rule.kind]](value);
  }
}
