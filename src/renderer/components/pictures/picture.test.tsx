import { useLibraryFolderStore } from "@renderer/stores/library-folder-store";
import { act, fireEvent, render, screen } from "@testing-library/react";
import { it } from "vitest";
import { Picture } from "./picture";

it("tries a lost picture again when the library's drive is back", () => {
  act(() => useLibraryFolderStore.setState({ missingRoot: "E:\\图库" }));
  render(<Picture src="gravomi-file:///a.webp" alt="小狗" />);
  fireEvent.error(screen.getByRole("img"));
  screen.getByText("文件已丢失");

  act(() => useLibraryFolderStore.setState({ missingRoot: null }));

  screen.getByRole("img", { name: "小狗" });
});
