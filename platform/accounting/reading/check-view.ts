import { Refusal } from "../core/refusal";
import type { Call } from "../core/tool";
import { isReading } from "../records/source-request";
import { faultText } from "../records/view-faults";
import {
  attributesOf,
  isElement,
  type MdxDocument,
  type MdxNode,
  parseMdx,
} from "../records/view-file";
import { splitHeader } from "../records/view-header";
import { viewTags } from "../records/view-tags";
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
  columns?: readonly string[],
): Promise<string[]> {
  const { call, work, above } = check;
  const faults: string[] = [];
  for (const node of nodes) {
    const line = above + (node.position?.start.line ?? 0);
    const add = (reason: string) => faults.push(`Ligne ${line}\u00a0: ${reason}`);
    let inside = columns;
    if (isElement(node) && node.name) {
      const attributes = attributesOf(node);
      if (!Object.hasOwn(viewTags, node.name)) add(`<${node.name}> n’existe pas.`);
      else if (columns) {
        const naming = viewTags[node.name as keyof typeof viewTags];
        for (const missing of naming.flatMap((name) => missingIn(attributes[name], columns))) {
          add(`la source n’a pas de colonne « ${missing} ». Elle a ${columns.join(", ")}.`);
        }
      }
      // What a tool answers isn't known before it is asked.
      if (node.name === "Source" && isReading(attributes.tool ?? "", attributes.action)) {
        inside = undefined;
      } else if (node.name === "Source") {
        try {
          inside = (await readSource(call, node, work, 1))?.columns;
        } catch (error) {
          if (!(error instanceof Refusal)) throw error;
          add(error.message);
          inside = undefined;
        }
      }
    }
    if ("children" in node) faults.push(...(await faultsIn(check, node.children, inside)));
  }
  return faults;
}

/** "code:Compte:text, solde"; a figure may also be a number. */
const missingIn = (named = "", columns: readonly string[]) =>
  named
    .split(",")
    .map((part) => part.split(":")[0]?.trim() ?? "")
    .filter((name) => name && Number.isNaN(Number(name)) && !columns.includes(name));
