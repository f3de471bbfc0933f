import { useRef } from "react";

/** The browser's own file dialog. `input` is invisible and has to stand somewhere on the page. */
export function useFileChooser(
  accept: string,
  onFiles: (...files: File[]) => unknown,
  { multiple = false } = {},
) {
  const ref = useRef<HTMLInputElement>(null);
  const input = (
    <input
      ref={ref}
      hidden
      type="file"
      accept={accept}
      multiple={multiple}
      onChange={({ target }) => {
        if (target.files?.length) onFiles(...target.files);
        // Or choosing the same file again would be no change.
        target.value = "";
      }}
    />
  );
  return { input, open: () => ref.current?.click() };
}
