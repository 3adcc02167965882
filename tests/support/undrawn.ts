/**
 * Runs in a page that nobody sees: without a graphics card, a fifth of the work would go into its pictures.
 * All else about it stays, so what is visible to tests is so still.
 */
export function leaveUndrawn() {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync("html { opacity: 0 }");
  document.adoptedStyleSheets = [sheet];
}

/** For a picture all the same. */
export const drawn = "html { opacity: 1 !important }";
