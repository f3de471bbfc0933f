import { useShortcuts } from "@renderer/lib/keyboard/use-shortcuts";
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { Popover } from "./popover";

it("keeps the keys from what lies below it, until it is closed", () => {
  const onArrow = vi.fn();
  function Page() {
    useShortcuts({ ArrowLeft: onArrow });
    return <Popover trigger={<button type="button">形状</button>}>面板</Popover>;
  }
  render(<Page />);

  fireEvent.click(screen.getByText("形状"));
  fireEvent.keyDown(screen.getByText("面板"), { key: "ArrowLeft" });
  expect(onArrow).not.toHaveBeenCalled();
  fireEvent.keyDown(screen.getByText("面板"), { key: "Escape" });
  fireEvent.keyDown(document.body, { key: "ArrowLeft" });

  expect(onArrow).toHaveBeenCalledOnce();
});
