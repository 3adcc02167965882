import { notFound, Refusal } from "../core/refusal";
import type { Call } from "../core/tool";
import { resolveScope } from "../periods/scope";
import { type SourceSurroundings, sourceRequest } from "../records/source-request";
import { filtersIn } from "../records/source-sql";
import { attributesOf, isElement, type MdxElement, type MdxNode } from "../records/view-file";
import type { DataBlock } from "../records/view-header";
import { savedViews } from "../views/index";

type Work = Pick<SourceSurroundings, "context" | "periods">;

interface Edit {
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

/** Runs the sources of a template and puts their rows in their place. */
export async function freezeSources(
  call: Call,
  text: string,
  nodes: readonly MdxNode[],
  work: Work,
): Promise<{ readonly body: string; readonly data: readonly DataBlock[] }> {
  const data: DataBlock[] = [];
  const edits: Edit[] = [];

  async function visit(all: readonly MdxNode[]): Promise<void> {
    for (const node of all) {
      if (isElement(node) && node.name === "Source") await freeze(node);
      else if ("children" in node) await visit(node.children);
    }
  }
  async function freeze(source: MdxElement) {
    const id = `source-${data.length + 1}`;
    data.push({ id, ...(await runSource(call, source, work)) });
    const [start, end] = placeOf(source);
    const [first, last] = [source.children[0], source.children.at(-1)];
    const inner = first && last ? [placeOf(first)[0], placeOf(last)[1]] : [end, end];
    const [from = end, to = end] = inner;
    const lead = /\s*$/.exec(text.slice(start, from))?.[0] ?? "";
    edits.push({ from: start, to: from, text: `<StaticSource id="${id}">${lead}` });
    await visit(source.children);
    const trail = /^\s*/.exec(text.slice(to, end))?.[0] ?? "";
    edits.push({ from: to, to: end, text: `${trail}</StaticSource>` });
  }

  await visit(nodes);
  let body = "";
  let at = nodes[0]?.type === "yaml" ? placeOf(nodes[0])[1] : 0;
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

/** The filters of a source with the values that its page would begin with. */
function filtersOf(source: MdxElement): Record<string, string> {
  const names = filtersIn(attributesOf(source).sql ?? "").map((name) => [name, ""]);
  const visit = (nodes: readonly MdxNode[]): string[][] =>
    nodes.flatMap((node) => {
      if (!isElement(node)) return "children" in node ? visit(node.children) : [];
      if (node.name === "Source") return [];
      const { name, default: value } = attributesOf(node);
      return node.name === "Filter" && name && value ? [[name, value]] : visit(node.children);
    });
  return Object.fromEntries([...names, ...visit(source.children)]);
}

async function runSource(
  call: Call,
  source: MdxElement,
  work: Work,
): Promise<Omit<DataBlock, "id">> {
  const filters = filtersOf(source);
  const request = sourceRequest(attributesOf(source), { ...work, filters });
  switch (request.kind) {
    case "waiting":
      return { columns: [], rows: [] };
    case "refused":
      throw new Refusal(request.reason);
    case "tool":
      throw new Refusal("Un rapport ne peut garder que des requêtes et des vues enregistrées.");
    case "query":
      return blockOf(await call.company.queries.select(request.sql));
    case "view": {
      const { name, params } = request;
      const saved = savedViews.find((one) => one.name === name);
      if (!saved) throw notFound(`La vue «\u00a0${name}\u00a0» de ce modèle n’existe pas.`);
      const { period_id, period_mode } = params;
      return call.company.database.read(async (tx) => {
        const scope = await resolveScope(tx, { period_id, period_mode }, call);
        const { sql, order, values } = saved.prepare(params)(scope);
        return blockOf(await tx.select(order ? `${sql} ORDER BY ${order}` : sql, values));
      });
    }
  }
}

interface Rows {
  readonly columns: readonly string[];
  readonly rows: readonly Readonly<Record<string, unknown>>[];
}

const blockOf = ({ columns, rows }: Rows): Omit<DataBlock, "id"> => ({
  columns,
  rows: rows.map((row) => columns.map((name) => cell(row[name]))),
});

/** Records and lists stand as their JSON text, as the pages read them. */
const cell = (value: unknown) =>
  typeof value === "object" && value !== null ? JSON.stringify(value) : (value ?? null);
