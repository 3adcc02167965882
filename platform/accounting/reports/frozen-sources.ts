/*
 * Replaces the Source elements of a template by StaticSource elements that point to rows read now.
 * A walk over the tree reads the sources one after another and notes edits to the text; these are
 * applied to the body in one pass, so that what lies outside the replaced tags stays as written.
 * Offsets in the tree must therefore refer to that same body.
 */
import type { Call } from "../core/tool";
import { isElement, type MdxDocument, type MdxElement, type MdxNode } from "../records/view-file";
import type { DataBlock } from "../records/view-header";
import { readSource, type SourceWork } from "../views/source-rows";

interface Edit {
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

/** Runs the sources of a template and puts their rows in their place. */
export async function freezeSources(
  call: Call,
  { ast, body: text }: MdxDocument,
  work: SourceWork,
): Promise<{ readonly body: string; readonly data: readonly DataBlock[] }> {
  const data: DataBlock[] = [];
  const edits: Edit[] = [];

  async function visit(all: readonly MdxNode[]): Promise<void> {
    for (const node of all) {
      if (isElement(node) && node.name === "Source") await freeze(node);
      else if ("children" in node) await visit(node.children);
    }
  }
  // Ids follow the number of blocks so far, so sources must be read in turn: two at once would
  // both become "source-1".
  async function freeze(source: MdxElement) {
    const id = `source-${data.length + 1}`;
    const rows = await readSource(call, source, work);
    data.push({ id, columns: [], rows: [], ...rows });
    const [start, end] = placeOf(source);
    const [first, last] = [source.children[0], source.children.at(-1)];
    const inner = first && last ? [placeOf(first)[0], placeOf(last)[1]] : [end, end];
    // A source without children has from and to at its end: the first edit replaces the whole tag,
    // the second only inserts the closing one.
    const [from = end, to = end] = inner;
    const lead = /\s*$/.exec(text.slice(start, from))?.[0] ?? "";
    edits.push({ from: start, to: from, text: `<StaticSource id="${id}">${lead}` });
    // Nested sources come between the two edits of their parent, which keeps the edits in the
    // order of the text, as the loop below needs.
    await visit(source.children);
    const trail = /^\s*/.exec(text.slice(to, end))?.[0] ?? "";
    edits.push({ from: to, to: end, text: `${trail}</StaticSource>` });
  }

  await visit(ast.children);
  let body = "";
  let at = 0;
  for (const edit of edits) {
    body += text.slice(at, edit.from) + edit.text;
    at = edit.to;
  }
  return { body: body + text.slice(at), data };
}

const placeOf = ({ position }: MdxNode): [number, number] => [
  position?.start.offset ?? 0,
  position?.end.offset ?? 0,
];
