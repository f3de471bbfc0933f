import { installFakeApi } from "@kit/fake-api";
import { act, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { FolderPicker } from "./folder-picker";

it.each([
  ["", undefined, undefined],
  ["/now", undefined, "/now"],
  ["/now", "/default", "/default"],
])(
  "with %j and the default %j opens at %j, and cancelling changes nothing",
  async (value, given, defaultPath) => {
    const api = installFakeApi({ "dialog:pick-folder": () => null });
    const onChange = vi.fn();
    render(<FolderPicker value={value} defaultPath={given} onChange={onChange} />);
    await act(async () => screen.getByText("选择…").click());

    expect(api.sent("dialog:pick-folder")).toEqual([{ title: "选择文件夹", defaultPath }]);
    expect(onChange).not.toHaveBeenCalled();
  },
);
