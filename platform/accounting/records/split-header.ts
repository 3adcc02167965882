/** Some editors put a byte order mark above it. */
const headerPattern = /^\ufeff?---\r?\n(?:([\s\S]*?)\r?\n)?---[ \t]*(?:\r?\n|$)/;

interface SplitView {
  readonly header: string;
  readonly body: string;
  /** How many lines stand above the body. */
  readonly above: number;
}

/** Parts a view file. What reads the header is large: this does without it. */
export function splitHeader(text: string): SplitView {
  const [written = "", header = ""] = headerPattern.exec(text) ?? [];
  return { header, body: text.slice(written.length), above: written.split("\n").length - 1 };
}
