/*
 * Renders the connection form with three pages marked as holding unfinished work, fills in address
 * and token, and presses connect. That click merely opens the dialog, so the warning is checked
 * before a connection is asked for.
 */
import { installFakeApi } from "@kit/fake-api";
import "@renderer/modules/index";
import { setPageDirty } from "@renderer/stores/page-dirty-store";
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { PartnerSection } from "./partner-section";

it("names the pages whose work would not outlast the connection, before it connects", () => {
  installFakeApi();
  for (const id of ["convert", "dedupe:files", "compress:files"]) setPageDirty(id, true);
  render(<PartnerSection />);
  fireEvent.change(screen.getByLabelText("主机地址"), { target: { value: "http://host:5231" } });
  fireEvent.change(screen.getByLabelText("连接令牌"), { target: { value: "token" } });

  fireEvent.click(screen.getByRole("button", { name: "连接" }));

  expect(screen.getByRole("dialog").textContent).toContain("「图片去重」「裁剪与尺寸」里还有未完成的内容");
});
