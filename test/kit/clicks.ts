import { act, fireEvent, screen } from "@testing-library/react";

/** Clicks the buttons of these names in turn, and lets the page deal with the replies that are ready. */
export async function clickButtons(...names: (string | RegExp)[]): Promise<void> {
  for (const name of names)
    await act(async () => fireEvent.click(screen.getAllByRole("button", { name })[0]!));
}
