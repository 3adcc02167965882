/**
 * Builds CSS font-family values that put a chosen font ahead of a fixed stack of fallbacks.
 */
const monoStack =
  'ui-monospace, SFMono-Regular, Menlo, Monaco, Consolas, "Liberation Mono", "Courier New", monospace';
const sansStack =
  'ui-sans-serif, system-ui, -apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif';

function fontFamily(font: string | undefined, stack: string): string {
  const name = font?.trim();
  if (!name) return stack;
  // A name such as Fira Code has a space and gets quotes; quotes and backslashes inside it are
  // escaped.
  const bare = /^[A-Za-z0-9_-]+$/.test(name);
  return `${bare ? name : `"${name.replace(/["\\]/g, "\\$&")}"`}, ${stack}`;
}

export const monoFontFamily = (font?: string) => fontFamily(font, monoStack);
export const sansFontFamily = (font?: string) => fontFamily(font, sansStack);
