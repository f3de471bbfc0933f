import { type Dispatch, type SetStateAction, useState } from "react";

/**
 * For a field that takes one name after another. It is emptied at once, because the next name may be typed
 * before the answer comes, and gets its text back when `submit` answers false.
 */
export function useNameEntry(
  text: string,
  setText: Dispatch<SetStateAction<string>>,
  submit: (name: string) => Promise<boolean>,
) {
  const [pending, setPending] = useState<string[]>([]);

  async function enter(name = text.trim()): Promise<void> {
    if (!name) return;
    setText("");
    if (pending.includes(name)) return;
    setPending((names) => [...names, name]);
    if (!(await submit(name))) setText((typedSince) => typedSince || text);
    setPending((names) => names.filter((other) => other !== name));
  }

  return { enter, isPending: pending.length > 0 };
}
