import { useRef } from "react";

/** The browser's own file dialog. `input` is invisible and has to stand somewhere on the page. */
export function useFileChooser(accept: string, onFile: (file: File) => unknown) {
  const ref = useRef<HTMLInputElement>(null);
  const input = (
    <input
      ref={ref}
      hidden
      type="file"
      accept={accept}
      onChange={({ target }) => {
        const file = target.files?.[0];
        if (file) onFile(file);
        // Or choosing the same file again would be no change.
        target.value = "";
      }}
    />
  );
  return { input, open: () => ref.current?.click() };
}
