/*
 * Holds the name being typed and passes it to `onCreate` through the name-entry hook. Enter and
 * the button both go through the form's submit.
 */
import { Button, InlineForm, TextField } from "@renderer/components/ui";
import { useFocusOnClose } from "@renderer/lib/hooks/use-focus-on-close";
import { useNameEntry } from "@renderer/lib/hooks/use-name-entry";
import { useState } from "react";

export function CreateForm({ onCreate }: { onCreate: (name: string) => Promise<boolean> }) {
  const [name, setName] = useState("");
  // The hook is given the setter as well, because it is the hook that empties the field once the
  // label is created.
  const creation = useNameEntry(name, setName, onCreate);
  // The button loses the focus when it is disabled.
  const field = useFocusOnClose<HTMLInputElement>(creation.isPending);

  return (
    <InlineForm className="flex gap-2" onSubmit={() => creation.enter()}>
      <TextField
        ref={field}
        className="max-w-80"
        aria-label="新标签名称"
        placeholder="新标签名称，回车创建"
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <Button type="submit" variant="primary" disabled={!name.trim()}>
        {creation.isPending ? "创建中…" : "新建标签"}
      </Button>
    </InlineForm>
  );
}
