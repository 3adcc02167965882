/** A `<Source …>` of a view file: its place in the text, its attributes and what stands inside. */
export interface SourceTag {
  readonly start: number;
  readonly end: number;
  readonly attributes: Readonly<Record<string, string>>;
  readonly children: string;
}

/**
 * The sources of a text, in their order. A value in braces is taken as its text: nothing in a view
 * file is ever evaluated.
 */
export function findSources(text: string): SourceTag[] {
  const found: SourceTag[] = [];
  // What stands in code blocks and comments is only told.
  const next = /```[\s\S]*?(?:\n```|$)|\{\/\*[\s\S]*?\*\/\}|<Source(?=[\s/>])/g;
  for (let match = next.exec(text); match; match = next.exec(text)) {
    if (match[0] !== "<Source") continue;
    const tag = readTag(text, match.index);
    found.push(tag);
    next.lastIndex = tag.end;
  }
  return found;
}

function readTag(text: string, start: number): SourceTag {
  const attributes: Record<string, string> = {};
  const reader = /\s*(?:(\/?>)|([A-Za-z_][\w-]*)(?:\s*=\s*("[^"]*"|'[^']*'|\{))?)/y;
  reader.lastIndex = start + "<Source".length;
  for (;;) {
    const [, close, name, value] = reader.exec(text) ?? [];
    if (close === "/>") return { start, end: reader.lastIndex, attributes, children: "" };
    if (close || !name) break;
    if (value === "{") {
      const end = closingBrace(text, reader.lastIndex);
      attributes[name] ??= text.slice(reader.lastIndex, end);
      reader.lastIndex = end + 1;
    } else attributes[name] ??= value?.slice(1, -1) ?? "";
  }
  const open = reader.lastIndex;
  const closing = /<Source[\s>]|<\/Source\s*>/g;
  closing.lastIndex = open;
  for (let depth = 1, match = closing.exec(text); match; match = closing.exec(text)) {
    depth += match[0].startsWith("</") ? -1 : 1;
    if (depth > 0) continue;
    return { start, end: closing.lastIndex, attributes, children: text.slice(open, match.index) };
  }
  return { start, end: text.length, attributes, children: text.slice(open) };
}

function closingBrace(text: string, from: number): number {
  let depth = 1;
  for (let at = from; at < text.length; at += 1) {
    if (text[at] === "{") depth += 1;
    if (text[at] === "}") depth -= 1;
    if (depth === 0) return at;
  }
  return text.length;
}
