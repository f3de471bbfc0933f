import { TimeSlice } from "@main/lib/time-slice";
import type { InvokeHandler, InvokeHandlers } from "@server/index";
import { LAN_PATH_ARG_RULES, type LanPathArgRule, type LanPathArgRules } from "@shared/api";
import type { IpcChannel } from "@shared/ipc";
import { isRecord } from "@shared/is-record";
import { LanPathGuard, pathRefusal } from "./guard";

const CHECKS = { read: "assertReadable", write: "assertWritable", delete: "assertDeletable" } as const;

let openGuard: (() => LanPathGuard) | undefined;

/** `listRoots` is asked at every request, so that a new library root counts at once. */
export function configureLanPathGuard(
  listRoots: () => string[],
  isReadOnly: (realPath: string) => boolean,
): void {
  openGuard = () => new LanPathGuard(listRoots(), isReadOnly);
}

/** The same handlers, each of which runs only after the paths in its argument have passed the guard. */
export function withLanPathGuard(handlers: InvokeHandlers): InvokeHandlers {
  const entries = Object.entries(handlers) as [IpcChannel, InvokeHandler][];
  return Object.fromEntries(
    entries.map(([channel, handler]) => [
      channel,
      async (args: unknown) => {
        const rules = LAN_PATH_ARG_RULES[channel];
        if (!rules) return handler(args);
        if (!openGuard) throw pathRefusal("LAN 路径守卫尚未初始化");
        await guardInvokeArgs(openGuard(), rules, args);
        return handler(args);
      },
    ]),
  );
}

/** Replaces each path inside `args` by its checked form. The first refusal ends the call. */
async function guardInvokeArgs(guard: LanPathGuard, rules: LanPathArgRules, args: unknown): Promise<void> {
  for (const [key, rule] of Object.entries(rules)) {
    await new RuleCheck(guard, rule).member(args, key.split("."), key);
  }
}

class RuleCheck {
  private readonly slice = new TimeSlice();

  constructor(
    private readonly guard: LanPathGuard,
    private readonly rule: LanPathArgRule,
  ) {}

  async member(holder: unknown, [segment = "", ...rest]: string[], label: string): Promise<void> {
    const name = segment.replace("[]", "");
    if (!isRecord(holder) || (holder[name] ?? "") === "") {
      if (this.rule.optional) return;
      throw pathRefusal(`缺少路径参数：${label}`);
    }

    const value = holder[name];
    if (segment.endsWith("[]")) {
      if (!Array.isArray(value)) throw pathRefusal(`路径参数应为数组：${label}`);
      for (const [index, element] of value.entries()) {
        value[index] = await this.element(element, rest, `${label}[${index}]`);
        await this.slice.yieldIfSpent();
      }
    } else if (rest.length > 0) {
      await this.member(value, rest, label);
    } else {
      holder[name] = this.path(value, label);
    }
  }

  private async element(element: unknown, rest: string[], label: string): Promise<unknown> {
    if (rest.length === 0 && typeof element === "string" && element !== "") return this.path(element, label);
    if (rest.length > 0 && isRecord(element)) await this.member(element, rest, label);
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
