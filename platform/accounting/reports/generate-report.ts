import { readFile } from "node:fs/promises";
import { parse as parseYaml, stringify } from "yaml";
import { z } from "zod";
import { writeWhole } from "../../files";
import { optional, record, text, verbatim } from "../core/fields";
import { codeOf, exists } from "../core/files";
import { notFound, Refusal } from "../core/refusal";
import { type Call, plain, type SimpleTool } from "../core/tool";
import { fileNameOf, freePlace, placeInFolder, relativePath } from "../core/working-folder";
import { findPeriod, resolveScope, type Scope } from "../periods/scope";
import { localDay } from "../records/days";
import { betweenDays, fill, inSql } from "../records/report-sql";
import { findSources, type SourceTag } from "../records/source-tags";
import { savedViews } from "../views/index";
import { fillMarkers } from "./markers";

export const reportGenerate = {
  name: "report_generate",
  description:
    "Makes a report of a period from a template in reports/. Texts that the template waits for " +
    "({/* placeholder:NAME … */}) are given in placeholders, as Markdown without a title.",
  domain: "workflow",
  operation: plain({
    label: "Rapport généré",
    params: z.object({
      template_path: verbatim.min(1),
      period_id: text,
      placeholders: optional(record),
    }),
    run: async ({ template_path, period_id, placeholders = {} }, call) => {
      const template = await readTemplate(call, template_path);
      const scopes = await scopesOf(call, period_id);
      await refuseUnfit(call, template.header, period_id);
      const texts = Object.fromEntries(
        Object.entries(placeholders).map(([name, value]) => [name, String(value)]),
      );
      const values = valuesOf(scopes.period);
      const { body, data } = await freeze(call, template.body, scopes);
      const content = [
        "---",
        headerOf(template.header, scopes.period, values),
        dataBlocks(data),
        "---",
        fillMarkers(fill(body, values), texts),
      ].join("\n");
      const { folder } = call.company;
      const name = fileNameOf(`${fill(titleOf(template.header), values)} - ${scopes.period.label}`);
      const place = await freePlace(folder, `reports/${name}.mdx`);
      await writeWhole(place, content);
      return { relative_path: await relativePath(folder, place) };
    },
  }),
} as const satisfies SimpleTool;

type Header = Readonly<Record<string, unknown>>;

async function readTemplate({ company: { folder } }: Call, path: string) {
  const candidates = [path, `reports/${path}.mdx`, `reports/${path}`];
  for (const candidate of candidates) {
    const place = await placeInFolder(folder, candidate);
    if (!place.endsWith(".mdx") || !(await exists(place))) continue;
    const content = await readFile(place, "utf8").catch((error) => {
      throw codeOf(error) === "ENOENT" ? notFound("Ce modèle n’existe pas.") : error;
    });
    const [, source = "", body = content] =
      /^---\r?\n([\s\S]*?)\r?\n---\r?\n?([\s\S]*)$/.exec(content) ?? [];
    const header: unknown = parseYaml(source);
    const fields = typeof header === "object" && header !== null ? (header as Header) : {};
    if (fields.type !== "template") throw new Refusal("Ce fichier n’est pas un modèle de rapport.");
    return { header: fields, body };
  }
  throw notFound("Ce modèle n’existe pas.");
}

/** Some sources read the period itself, others the exercise that holds it. */
interface Scopes {
  readonly period: Scope;
  readonly exercise: Scope;
}

async function scopesOf(call: Call, periodId: string): Promise<Scopes> {
  return call.company.database.read(async (tx) => {
    const { end_date } = await findPeriod(tx, periodId);
    const holding = await tx.first<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date",
      [end_date],
    );
    const scope = (period_id: string) =>
      resolveScope(tx, { period_id, period_mode: undefined }, call);
    const period = await scope(periodId);
    return { period, exercise: holding ? await scope(holding.id) : period };
  });
}

const names: Readonly<Record<string, string>> = {
  EXERCICE: "un exercice",
  TVA: "une période de TVA",
  IS_ACOMPTE: "un acompte d’impôt",
  IS_SOLDE: "un solde d’impôt",
  open: "ouverte",
  closed: "clôturée",
};

async function refuseUnfit({ company }: Call, { requires }: Header, periodId: string) {
  const wanted = (requires ?? {}) as Readonly<Record<string, unknown>>;
  const list = (value: unknown) => (Array.isArray(value) ? value.map(String) : []);
  const period = await company.database.read((tx) =>
    tx.first<{ type: string; stage: string }>("SELECT type, stage FROM period WHERE id = $1", [
      periodId,
    ]),
  );
  const told = (values: readonly string[]) => values.map((one) => names[one] ?? one).join(" ou ");
  const types = list(wanted.period_type);
  if (types.length > 0 && !types.includes(period?.type ?? "")) {
    throw new Refusal(`Ce rapport se prépare pour ${told(types)}.`);
  }
  const stages = list(wanted.period_stage);
  if (stages.length > 0 && !stages.includes(period?.stage ?? "")) {
    throw new Refusal(`Ce rapport demande une période ${told(stages)}.`);
  }
}

function valuesOf({ periodId, label, from, to }: Scope): Record<string, string> {
  return {
    generated_date: localDay(new Date()),
    exercice_label: label,
    period_id: periodId ?? "",
    start_date: from ?? "",
    end_date: to ?? "",
  };
}

interface DataBlock {
  readonly id: string;
  readonly columns: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
}

/** Runs the sources of a text and puts their rows in their place. */
async function freeze(call: Call, text: string, scopes: Scopes, first = 1) {
  const data: DataBlock[] = [];
  let body = "";
  let at = 0;
  for (const tag of findSources(text)) {
    const id = `source-${first + data.length}`;
    const { columns, rows } = await runSource(call, tag, scopes);
    data.push({ id, columns, rows: rows.map((row) => columns.map((name) => cell(row[name]))) });
    const inner = await freeze(call, tag.children, scopes, first + data.length);
    data.push(...inner.data);
    body += `${text.slice(at, tag.start)}<StaticSource id="${id}">${inner.body}</StaticSource>`;
    at = tag.end;
  }
  return { body: body + text.slice(at), data };
}

type Rows = { columns: readonly string[]; rows: readonly Readonly<Record<string, unknown>>[] };

async function runSource(call: Call, { attributes }: SourceTag, scopes: Scopes): Promise<Rows> {
  const { sql, view, tool, params = "", exercice, scope: mode } = attributes;
  const scope = exercice !== undefined && mode !== "period" ? scopes.exercise : scopes.period;
  const values = valuesOf(scope);
  if (tool)
    throw new Refusal("Un rapport ne peut garder que des requêtes et des vues enregistrées.");
  if (view) {
    const saved = savedViews.find(({ name }) => name === view);
    if (!saved) throw notFound(`La vue «\u00a0${view}\u00a0» de ce modèle n’existe pas.`);
    const given = Object.fromEntries(
      fill(params, values)
        .split(",")
        .filter((pair) => pair.includes("="))
        .map((pair) => [
          pair.slice(0, pair.indexOf("=")).trim(),
          pair.slice(pair.indexOf("=") + 1).trim(),
        ]),
    );
    const { sql: statement, order, values: bound } = saved.prepare(given)(scope);
    return call.company.database.read((tx) =>
      tx.select(order ? `${statement} ORDER BY ${order}` : statement, bound),
    );
  }
  const filled = fill(sql ?? "", values, inSql).replace(/(?<![\w$])\$[A-Za-z_]\w*/g, "''");
  const unscoped = exercice?.endsWith(":all") || !scope.from || !scope.to;
  const restricted = unscoped
    ? filled
    : betweenDays(filled, { from: scope.from ?? "", to: scope.to ?? "" }, exercice || undefined);
  return call.company.queries.select(restricted);
}

/** Records and lists stand as their JSON text, as the pages read them. */
function cell(value: unknown): unknown {
  return typeof value === "object" && value !== null ? JSON.stringify(value) : (value ?? null);
}

const titleOf = ({ title }: Header) => String(title ?? "Rapport");

function headerOf(header: Header, scope: Scope, values: Readonly<Record<string, string>>): string {
  const { icon, pdf } = header;
  return stringify({
    title: fill(titleOf(header), values),
    type: "report",
    ...(pdf !== undefined && { pdf }),
    ...(icon !== undefined && { icon }),
    period: scope.label,
    period_id: scope.periodId,
    generated: values.generated_date,
    scope_label: scope.label,
    scope_kind: scope.kind,
    scope_date_from: scope.from,
    scope_date_to: scope.to,
  }).trimEnd();
}

/** One line for each row: a report stays readable as a file. */
function dataBlocks(data: readonly DataBlock[]): string {
  if (data.length === 0) return "data: []";
  const blocks = data.map(({ id, columns, rows }) =>
    [
      `  - id: ${JSON.stringify(id)}`,
      `    columns: ${JSON.stringify(columns)}`,
      rows.length === 0 ? "    rows: []" : "    rows:",
      ...rows.map((row) => `      - ${JSON.stringify(row)}`),
    ].join("\n"),
  );
  return ["data:", ...blocks].join("\n");
}
