import { installFakeApi, remoteStatus } from "@kit/fake-api";
import { useRemoteStore } from "@renderer/stores/remote-store";
import { AppError } from "@shared/errors";
import { expect, it } from "vitest";
import { IpcInvokeError, invoke } from "./invoke";

it("throws a handler's failure with its code and sentence", async () => {
  installFakeApi({
    "stores:create": () => {
      throw new AppError("E_DUPLICATE_CODE", "代号已存在");
    },
  });

  const failure = await invoke("stores:create", { name: "店" }).catch((error) => error);

  expect(failure).toBeInstanceOf(IpcInvokeError);
  expect(failure).toMatchObject({ code: "E_DUPLICATE_CODE", message: "代号已存在" });
});

it.each([
  [null, "stores:list", "here"],
  ["local", "trash:list", "here"],
  ["remote", "stores:list", "host"],
  ["remote", "labels:list", "here"],
  ["remote", "remote:status", "here"],
  ["disconnected", "tasks:list", "host"],
] as const)("in mode %s, %s is answered: %s", async (mode, channel, outcome) => {
  installFakeApi({ [channel]: () => "here", "remote:invoke": () => ({ ok: true, data: "host" }) });
  useRemoteStore.setState({ status: mode && remoteStatus(mode) });

  expect(await invoke(channel)).toBe(outcome);
});

it.each([
  [{ ok: false, error: { code: "E_REMOTE_DISCONNECTED", message: "失去连接" } }, "E_REMOTE_DISCONNECTED"],
  [{ ok: false }, "E_UNKNOWN"],
  [{ data: 1 }, "E_UNKNOWN"],
  [undefined, "E_UNKNOWN"],
])("rejects a forwarded request that the host answers with %j", async (answer, code) => {
  const api = installFakeApi({ "remote:invoke": () => answer });
  useRemoteStore.setState({ status: remoteStatus("remote") });

  await expect(invoke("tasks:cancel", { taskId: "t" })).rejects.toMatchObject({ code });
  expect(api.sent("remote:invoke")).toEqual([{ channel: "tasks:cancel", args: [{ taskId: "t" }] }]);
});
