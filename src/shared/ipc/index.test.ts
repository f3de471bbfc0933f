// These hold at compile time: it is the type check that fails, not the test run.

import type { RendererApi } from "@shared/api";
import type { Label } from "@shared/types";
import { expectTypeOf, it } from "vitest";
import type { IpcArgs, IpcChannel, IpcEventChannel, IpcResult } from "./index";

it("gives a request at most one argument, since the LAN host passes on no more", () => {
  expectTypeOf<IpcArgs<IpcChannel>>().toExtend<[unknown?]>();
});

it("never uses one name for a request and an event", () => {
  expectTypeOf<IpcChannel & IpcEventChannel>().toBeNever();
});

it("lets only the right calls compile", () => {
  const merge = (api: RendererApi) => {
    // @ts-expect-error: no such channel
    api.invoke("labels:join", { fromId: 1, toId: 2 });
    // @ts-expect-error: a field of the wrong type
    api.invoke("labels:merge", { fromId: 1, toId: "2" });
    // @ts-expect-error: the argument is missing
    api.invoke("labels:merge");
    // @ts-expect-error: a request is not an event
    api.on("labels:merge", () => {});
    return api.invoke("labels:merge", { fromId: 1, toId: 2 });
  };

  expectTypeOf(merge).returns.resolves.toEqualTypeOf<IpcResult<Label>>();
});
