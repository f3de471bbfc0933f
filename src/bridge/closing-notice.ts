/** A modal notice that cannot be dismissed: the main process is finishing its writes and takes no more. */
export function showClosingNotice(notice: string): void {
  const dialog = document.createElement("dialog");
  dialog.textContent = notice;
  dialog.role = "alert";
  dialog.setAttribute("closedby", "none");
  Object.assign(dialog.style, {
    margin: "auto",
    padding: "20px 28px",
    border: "1px solid color-mix(in srgb, CanvasText 15%, transparent)",
    borderRadius: "12px",
    outline: "none",
    background: "Canvas",
    color: "CanvasText",
    boxShadow: "0 0 0 100vmax rgb(0 0 0 / 0.35)",
  });
  document.body.append(dialog);
  dialog.showModal();
}
