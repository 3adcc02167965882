/*
 * Makes a report file for one period from an MDX template. The template is found and parsed, the
 * period is checked against what the template requires, and the sources are run and frozen into
 * data blocks. Values and the caller's texts are then filled in, and header, data and body are
 * written together under reports/. Nothing is written before the last of these steps has
 * succeeded, so a refusal leaves no file behind.
 */
import { readFile } from "node:fs/promises";
import { stringify } from "yaml";
import { z } from "zod";
import { writeWhole } from "../../files";
import { optional, record, text, verbatim } from "../core/fields";
import { codeOf, exists } from "../core/files";
import { notFound, Refusal } from "../core/refusal";
import { type Call, plain, type SimpleTool } from "../core/tool";
import { freePlace, placeInFolder, relativePath } from "../core/working-folder";
import { fileNameOf } from "../records/names";
import {
  type KnownPeriod,
  placeholderValues,
  type SourceScope,
  scopingOf,
} from "../records/source-request";
import { fill, type Values } from "../records/source-sql";
import { splitHeader } from "../records/split-header";
import { faultText } from "../records/view-faults";
import { type MdxDocument, parseMdx } from "../records/view-file";
import type { DataBlock, ViewHeader } from "../records/view-header";
import { workOn } from "../views/source-rows";
import { remarksOnWaiting, waitingEntries } from "../views/waiting-entries";
import { freezeSources } from "./frozen-sources";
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
      const document = await readTemplate(call, template_path);
      const { frontmatter: header } = document;
      const work = await call.company.database.read((tx) => workOn(tx, period_id));
      // This comes before the sources are run, so a period of the wrong kind costs no queries.
      refuseUnfit(header, work.context);
      // Placeholders may hold values of other types, while fillMarkers trims strings: 12 becomes
      // "12".
      const texts = Object.fromEntries(
        Object.entries(placeholders).map(([name, value]) => [name, String(value)]),
      );
      const { scope } = scopingOf({}, work.context, work.periods);
      const values = placeholderValues(scope);
      const { body, data } = await freezeSources(call, document, work);
      // The order matters in the body: values are filled in first and the caller's texts after
      // them, so a "{{…}}" inside such a text is not replaced by a value. Missing texts make
      // fillMarkers throw here.
      const report = [
        "---",
        headerOf(header, scope, values),
        dataBlocks(data),
        "---",
        fillMarkers(fill(body, values), texts).trimStart(),
      ].join("\n");
      // The caller's own folder, if there is one, takes the report; readTemplate looks there first
      // too.
      const folder = call.caller.folder ?? call.company.folder;
      const name = fileNameOf(`${fill(header.title, values)} - ${scope.label}`);
      const place = await freePlace(folder, `reports/${name}.mdx`);
      await writeWhole(place, report);
      const relative_path = await relativePath(folder, place);
      // Callers other than the model get just the path. The model also gets remarks on waiting
      // entries dated within the report's scope, and a presentation that shows the file.
      if (call.caller.actor !== "LLM") return { relative_path };
      const label = fill(header.title, values);
      const waiting = {
        waiting: waitingEntries("entry_date BETWEEN $1 AND $2"),
        values: [scope.dateFrom, scope.dateTo],
      };
      const to_check = await call.company.database.read((tx) => remarksOnWaiting(tx, waiting));
      return {
        relative_path,
        ...(to_check.length > 0 && { to_check }),
        presentation: {
          component: "mdx",
          path: relative_path,
          label,
          icon: header.icon,
          show: true,
        },
      };
    },
  }),
} as const satisfies SimpleTool;

/**
 * Tries the path as given, then under reports/ with and without the ending, and for each of these
 * the caller's folder before the company's. "charges.template" is thus found as
 * reports/charges.template.mdx. The first .mdx file that exists decides: if it is no template, the
 * search ends with a refusal.
 */
async function readTemplate({ company, caller }: Call, path: string) {
  const folders = [...(caller.folder ? [caller.folder] : []), company.folder];
  const candidates = [path, `reports/${path}.mdx`, `reports/${path}`].flatMap((candidate) =>
    folders.map((folder) => [folder, candidate] as const),
  );
  for (const [folder, candidate] of candidates) {
    const place = await placeInFolder(folder, candidate);
    if (!place.endsWith(".mdx") || !(await exists(place))) continue;
    // The file can vanish between the check that it exists and the reading; that counts as not
    // found, and other errors are passed on unchanged.
    const content = await readFile(place, "utf8").catch((error) => {
      throw codeOf(error) === "ENOENT" ? notFound("Ce modèle n’existe pas.") : error;
    });
    const document = readDocument(content);
    if (document.frontmatter.type !== "template") {
      throw new Refusal("Ce fichier n’est pas un modèle de rapport.");
    }
    return document;
  }
  throw notFound("Ce modèle n’existe pas.");
}

/**
 * A template that cannot be parsed ends in a refusal that tells the fault, not in a bare parser
 * error.
 */
function readDocument(content: string): MdxDocument {
  try {
    return parseMdx(content);
  } catch (error) {
    throw new Refusal(
      `Ce modèle ne peut pas être lu\u00a0: ${faultText(error, splitHeader(content).above)}`,
    );
  }
}

/**
 * Wording for the codes of period types and stages in refusals. A code without an entry is shown
 * as it is.
 */
const names: Readonly<Record<string, string>> = {
  EXERCICE: "un exercice",
  TVA: "une période de TVA",
  IS_ACOMPTE: "un acompte d’impôt",
  IS_SOLDE: "un solde d’impôt",
  open: "ouverte",
  closed: "clôturée",
};

/**
 * An empty list of requirements admits any period. A period without a type or stage counts as "",
 * so it fails a list that names some. Several wanted kinds are joined: TVA and EXERCICE read "une
 * période de TVA ou un exercice".
 */
function refuseUnfit({ requires }: ViewHeader, { periodType, stage }: KnownPeriod): void {
  const told = (values: readonly string[]) => values.map((one) => names[one] ?? one).join(" ou ");
  const isUnfit = (wanted: readonly string[], is: string | null | undefined) =>
    wanted.length > 0 && !wanted.includes(is ?? "");
  if (isUnfit(requires.period_type, periodType)) {
    throw new Refusal(`Ce rapport se prépare pour ${told(requires.period_type)}.`);
  }
  if (isUnfit(requires.period_stage, stage)) {
    throw new Refusal(`Ce rapport demande une période ${told(requires.period_stage)}.`);
  }
}

/**
 * The title and the date come from the same values as the body, so both tell the same moment.
 */
function headerOf({ title, icon, pdf }: ViewHeader, scope: SourceScope, values: Values): string {
  return stringify({
    title: fill(title, values),
    type: "report",
    pdf,
    ...(icon !== undefined && { icon }),
    period: scope.label,
    period_id: scope.periodId,
    generated: values.generated_date,
    scope_label: scope.label,
    scope_kind: scope.kind,
    scope_date_from: scope.dateFrom,
    scope_date_to: scope.dateTo,
  }).trimEnd();
}

/** One line for each row: a report stays readable as a file. */
function dataBlocks(data: readonly DataBlock[]): string {
  if (data.length === 0) return "data: []";
  // JSON on one line is also valid YAML, which spares any quoting of cells by hand. Without rows
  // an explicit [] is written, because a bare "rows:" would be read as null.
  const blocks = data.map(({ id, columns, column_kinds = {}, rows }) =>
    [
      `  - id: ${JSON.stringify(id)}`,
      `    columns: ${JSON.stringify(columns)}`,
      `    column_kinds: ${JSON.stringify(column_kinds)}`,
      rows.length === 0 ? "    rows: []" : "    rows:",
      ...rows.map((row) => `      - ${JSON.stringify(row)}`),
    ].join("\n"),
  );
  return ["data:", ...blocks].join("\n");
}
