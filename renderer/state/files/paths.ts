const FILE_SCHEME = "file://";

const stripFileProtocol = (text: string) =>
  text.startsWith(FILE_SCHEME) ? text.slice(FILE_SCHEME.length) : text;

const stripQueryAndHash = (text: string) => text.replace(/[?#].*$/s, "");

/** A plain name may hold "?" and "#" itself: only what follows its last extension is no part of it. */
const stripAfterExtension = (text: string) =>
  text.replace(/^(.*\.[A-Za-z][A-Za-z0-9]*)[?#](?!.*\.[A-Za-z][A-Za-z0-9]*$).*$/s, "$1");

export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

const escapes: Record<string, string> = { n: "\n", r: "\r", t: "\t", b: "\b", f: "\f", v: "\v" };

/** Git quotes the names of files that hold more than plain ASCII, byte by byte. */
export function unquoteGitPath(text: string): string {
  if (text.length < 2 || !text.startsWith('"') || !text.endsWith('"')) return text;
  const encoder = new TextEncoder();
  const bytes = [...text.slice(1, -1).matchAll(/\\([0-7]{1,3})|\\(.)|[^\\]+|\\/gsu)].flatMap(
    ([whole, octal, escaped]) => {
      if (octal !== undefined) return [Number.parseInt(octal, 8) & 0xff];
      return [...encoder.encode(escaped === undefined ? whole : (escapes[escaped] ?? escaped))];
    },
  );
  return new TextDecoder().decode(Uint8Array.from(bytes));
}

const isWindowsRoot = (root: string) => /^[A-Za-z]:/.test(root) || root.startsWith("\\\\");

/** The part of a path below a folder; a path outside it stays whole. */
function belowRoot(path: string, root: string): string {
  const windows = isWindowsRoot(root);
  const canonical = (text: string) => {
    const slashed = text.replaceAll("\\", "/");
    return windows ? slashed.toLowerCase() : slashed;
  };
  const [start, whole] = [canonical(root), canonical(path)];
  const inside =
    start !== "" &&
    whole.startsWith(start) &&
    (start.endsWith("/") || whole === start || whole[start.length] === "/");
  return inside ? path.slice(root.length) : path;
}

const isAbsolute = (path: string) => /^(?:[/\\]{2}|\/|[A-Za-z]:(?:[/\\]|$))/.test(path);

export const absolutePath = (directory: string, path: string): string =>
  isAbsolute(path) ? path : `${directory.replace(/[/\\]+$/, "")}/${path}`;

/** A path as it stands in a "file://" address. */
export function encodeFilePath(path: string): string {
  const slashed = path.replaceAll("\\", "/");
  const rooted = /^[A-Za-z]:/.test(slashed) ? `/${slashed}` : slashed;
  return rooted
    .split("/")
    .map((segment, index) =>
      index === 1 && /^[A-Za-z]:$/.test(segment) ? segment : encodeURIComponent(segment),
    )
    .join("/");
}

export type PathHelpers = ReturnType<typeof createPathHelpers>;

/** Knows the files of a folder by their path below it, however they are written. */
export function createPathHelpers(root: () => string) {
  function normalize(input: string): string {
    // Only addresses are encoded: "Facture%20mai.pdf" is a usual name of downloads.
    const bare = input.startsWith(FILE_SCHEME)
      ? decoded(stripQueryAndHash(stripFileProtocol(input)))
      : stripAfterExtension(input);
    const path = unquoteGitPath(bare);
    // Addresses write a slash before a drive.
    const native = isWindowsRoot(root()) ? path.replace(/^\/(?=[A-Za-z]:)/, "") : path;
    return belowRoot(native, root())
      .replace(/^\.[/\\]/, "")
      .replace(/^[/\\]/, "");
  }

  return {
    normalize,
    normalizeDir: (input: string) => normalize(input).replace(/\/+$/, ""),
    tab: (input: string) => FILE_SCHEME + encodeFilePath(normalize(input)),
    pathFromTab: (tab: string) => (tab.startsWith(FILE_SCHEME) ? normalize(tab) : undefined),
  };
}
