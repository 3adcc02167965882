import type { Node, RootContent } from "mdast";
import { splitHeader } from "./split-header";
import { type MdxDocument, parseBody, parseMdx } from "./view-file";
import { readHeader } from "./view-header";

/** Stands in a view's text for what can't be read there. */
interface ViewFault extends Node {
  readonly type: "fault";
  readonly reason: string;
}

declare module "mdast" {
  interface RootContentMap {
    fault: ViewFault;
  }
}

/** What the reader's own words mean to whoever wrote the file. */
const reasons: readonly (readonly [RegExp, string])[] = [
  [
    /.*closing brace.*/,
    "une accolade «\u00a0{\u00a0» n’est pas refermée\u00a0; dans un texte, écrivez «\u00a0\\{\u00a0»",
  ],
  [/^Expected a closing tag for `(<.+?>)`.*/, "la balise $1 n’est pas refermée"],
  [/^Unexpected closing tag `(<.+?>)`.*/, "la balise $1 ne ferme pas la dernière ouverte"],
  [/.*open tag first.*/, "une balise est refermée sans avoir été ouverte"],
  [
    /.*(start a name|in name|local name).*/,
    "«\u00a0<\u00a0» ouvre une balise\u00a0; dans un texte, écrivez «\u00a0&lt;\u00a0»",
  ],
  [
    /.*attribute.*/,
    "une balise est mal écrite\u00a0; un guillemet y devient «\u00a0&quot;\u00a0», un «\u00a0<\u00a0» du texte «\u00a0&lt;\u00a0»",
  ],
];

interface Told extends Error {
  readonly line?: number;
  readonly column?: number;
  /** Of a header, which begins on the second line. */
  readonly linePos?: readonly { readonly line: number; readonly col: number }[];
}

/** Where and why a view file can't be read, when its text begins below so many lines. */
export function faultText(error: unknown, above: number): string {
  if (!(error instanceof Error)) return String(error);
  const { message, line, column, linePos }: Told = error;
  const [header] = linePos ?? [];
  const [, tagLine, tagColumn] = /\((\d+):(\d+)/.exec(message) ?? [];
  const [atLine, atColumn] = header
    ? [header.line + 1, header.col]
    : [Number(line ?? tagLine ?? Number.NaN) + above, column ?? tagColumn];
  const [pattern, words] = reasons.find(([known]) => known.test(message)) ?? [/$/, ""];
  const reason = header
    ? "l’en-tête est mal écrit\u00a0; un texte avec «\u00a0:\u00a0» y va entre guillemets"
    : message.replace(pattern, words);
  return atLine ? `Ligne ${atLine}, colonne ${atColumn}\u00a0: ${reason}.` : reason;
}

/** A view file as far as it can be read: a fault takes the place of its own paragraph alone. */
export function readView(text: string): MdxDocument {
  try {
    return parseMdx(text);
  } catch {
    return readParts(text);
  }
}

function readParts(text: string): MdxDocument {
  const { header, body, above } = splitHeader(text);
  const children: RootContent[] = [];
  let frontmatter = readHeader("");
  try {
    frontmatter = readHeader(header);
  } catch (error) {
    children.push({ type: "fault", reason: faultText(error, 0) });
  }
  const paragraphs = body.split(/(?<=\S[ \t]*\n[ \t]*\r?\n)/);
  let line = above;
  for (let at = 0; at < paragraphs.length; ) {
    const part = readFirst(paragraphs.slice(at, at + reach), line);
    const isFault = part.children[0]?.type === "fault";
    // One fault makes others behind it.
    if (!isFault || children.at(-1)?.type !== "fault") children.push(...part.children);
    line +=
      paragraphs
        .slice(at, at + part.length)
        .join("")
        .split("\n").length - 1;
    at += part.length;
  }
  return { ast: { type: "root", children }, frontmatter, body, above };
}

/** How many paragraphs a tag may span in a file with faults. */
const reach = 12;

/** Reads the first paragraph, with as many behind it as its tags span. */
function readFirst(
  paragraphs: readonly string[],
  above: number,
): { readonly length: number; readonly children: readonly RootContent[] } {
  let fault: unknown;
  for (let length = 1; length <= paragraphs.length; length += 1) {
    try {
      const { children } = parseBody(paragraphs.slice(0, length).join(""));
      return { length, children };
    } catch (error) {
      fault ??= error;
      if (!isOpen(error) || paragraphs[length]?.startsWith("#")) break;
    }
  }
  return { length: 1, children: [{ type: "fault", reason: faultText(fault, above) }] };
}

/** Whether what follows may mend it. */
const isOpen = (error: unknown) =>
  error instanceof Error && /end of file|^Expected a closing tag/.test(error.message);
