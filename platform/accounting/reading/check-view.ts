import { Refusal } from "../core/refusal";
import type { Call } from "../core/tool";
import { isReading } from "../records/source-request";
import { splitHeader } from "../records/split-header";
import { faultText } from "../records/view-faults";
import {
  attributesOf,
  isElement,
  type MdxDocument,
  type MdxElement,
  type MdxNode,
  parseMdx,
} from "../records/view-file";
import { columnFault, viewTags } from "../records/view-tags";
import { readSource, type SourceWork, workOn } from "../views/source-rows";

/** What would not be shown of a view: each tag is known, each source runs, each named column is there. */
export async function viewFaults(call: Call, text: string): Promise<readonly string[]> {
  let document: MdxDocument;
  try {
    document = parseMdx(text);
  } catch (error) {
    return [faultText(error, splitHeader(text).above)];
  }
  const work = await call.company.database.read(async (tx) => {
    const latest = await tx.first<{ id: string }>(
      "SELECT id FROM period ORDER BY type = 'EXERCICE' DESC, end_date DESC LIMIT 1",
    );
    return latest && workOn(tx, latest.id);
  });
  return work ? faultsIn({ call, work, above: document.above }, document.ast.children) : [];
}

interface Check {
  readonly call: Call;
  readonly work: SourceWork;
  readonly above: number;
}

async function faultsIn(
  check: Check,
  nodes: readonly MdxNode[],
  outside: Columns = {},
): Promise<string[]> {
  const faults: string[] = [];
  for (const node of nodes) {
    const line = check.above + (node.position?.start.line ?? 0);
    const isSource = isElement(node) && node.name === "Source";
    const inside = isSource ? await columnsOf(check, node) : outside;
    const own = isElement(node) ? tagFaults(node, outside) : codeFaults(node);
    if (isSource && inside.fault) own.push(inside.fault);
    faults.push(...own.map((reason) => `Ligne ${line}\u00a0: ${reason}`));
    if ("children" in node) faults.push(...(await faultsIn(check, node.children, inside)));
  }
  return faults;
}

/** What the tags inside a source find there. */
interface Columns {
  readonly columns?: readonly string[];
  /** Why there are none. */
  readonly fault?: string;
}

async function columnsOf({ call, work }: Check, source: MdxElement): Promise<Columns> {
  const { tool = "", action } = attributesOf(source);
  // What a tool answers isn't known before it is asked.
  if (isReading(tool, action)) return {};
  try {
    return { columns: (await readSource(call, source, work, 1))?.columns };
  } catch (error) {
    if (error instanceof Refusal) return { fault: error.message };
    throw error;
  }
}

/** Models like to frame what they write. */
const codeFaults = (node: MdxNode): string[] =>
  node.type === "code" && /<\w*Source\b/.test(node.value)
    ? ["ces balises sont dans un bloc de code, qui les montre telles quelles."]
    : [];

/** Nothing in a view is run: what stands in braces is taken as it is written, with its quotes. */
const quotedCode = ({ attributes }: MdxElement): string[] =>
  attributes.flatMap((attribute) =>
    attribute.type === "mdxJsxAttribute" &&
    typeof attribute.value === "object" &&
    /^\s*["'`[]/.test(attribute.value?.value ?? "")
      ? [`«\u00a0${attribute.name}\u00a0» s’écrit entre guillemets, sans accolades.`]
      : [],
  );

function tagFaults(tag: MdxElement, { columns }: Columns): string[] {
  if (!tag.name) return [];
  if (!Object.hasOwn(viewTags, tag.name)) return [`<${tag.name}> n’existe pas.`];
  const quoted = quotedCode(tag);
  if (quoted.length > 0) return quoted;
  const fault = columns && columnFault(tag.name, attributesOf(tag), columns);
  return fault ? [fault] : [];
}
