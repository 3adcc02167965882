/** Marks that nobody sees would keep a pasted name from being found. */
export function copyWithoutHyphens(event: ClipboardEvent) {
  const text = String(getSelection());
  if (!text.includes("\u00ad")) return;
  event.clipboardData?.setData("text/plain", text.replaceAll("\u00ad", ""));
  event.preventDefault();
}
