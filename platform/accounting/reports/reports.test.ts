/*
 * Runs the report tools against real books in a temporary bookkeeping: generating reports from
 * templates, exporting them as PDF, writing views, and the list of tools that views may call. The
 * books are opened once and shared by the tests, which add files to the same folder. Two approved
 * invoices, one in March and one in November, let the tests tell a quarter from the whole
 * exercise.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { parse } from "yaml";
import type { ActionTool } from "../core/tool";
import type { WorkContextRecord } from "../records/periods";
import {
  type KnownPeriod,
  readingTools,
  type SourceContext,
  sourceRequest,
} from "../records/source-request";
import { attributesOf, isElement, parseMdx } from "../records/view-file";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { tools } from "../toolbox";

let desk: Bookkeeping;
let exercise = "";
let quarter = "";
// The second invoice falls outside the quarter of 12 March but inside the same exercise. Invoices
// are approved because the template's query keeps approved entries only. The query for periods
// returns those that contain that day, from which the exercise and the VAT period are picked by
// type.
beforeAll(async () => {
  desk = await openBookkeeping();
  await desk.invoice();
  await desk.invoice({ numero_facture: "L-2", date_facture: `${desk.year}-11-03` });
  await desk.approveAll();
  const periods = await desk.books.rows<{ id: string; type: string }>(
    `SELECT id, type FROM period WHERE $1 BETWEEN start_date AND end_date ORDER BY type`,
    [`${desk.year}-03-12`],
  );
  exercise = periods.find(({ type }) => type === "EXERCICE")?.id ?? "";
  quarter = periods.find(({ type }) => type === "TVA")?.id ?? "";
  // The helper below writes its templates straight into this folder, so it has to exist
  // beforehand.
  await mkdir(join(desk.books.folder, "reports"), { recursive: true });
});
afterAll(() => desk.books.close());

/**
 * SCOPE is a word for the tests to replace before use; left in, it would be an attribute of the
 * source. The template holds one source with SQL, one with a view, and a marker that needs a text.
 */
const template = `---
title: "Charges"
type: template
icon: "Scale"
period: "{{exercice_label}}"
---
## Charges de {{exercice_label}}

<Source sql="SELECT account_code AS code, sum(debit - credit) AS solde FROM v_ecritures e WHERE decision = 'APPROVED' AND account_code LIKE '6%' GROUP BY account_code" SCOPE>
  <Table columns="code:Compte:text,solde:Montant:euro" />
</Source>

{/* placeholder:analyse
Dites ce qui a changé. */}

<Source view="formulaire" exercice="start_date" params="form_code=2033B"><FormTable search="false" /></Source>
`;

/**
 * Writes the template, always under the same name, and generates a report from it. When the tool
 * refuses, only its answer comes back, so a test can look at the message. Otherwise the file is
 * split at its lines of dashes: the part before the first is empty, then come the YAML header and
 * the body.
 */
async function generate(text: string, period_id: string, placeholders?: object) {
  await writeFile(join(desk.books.folder, "reports", "charges.template.mdx"), text);
  const args = { template_path: "charges.template", period_id, placeholders };
  const answer = await desk.books.call("report_generate", args);
  if (answer.status !== "OK") return { answer };
  const content = await readFile(join(desk.books.folder, String(answer.relative_path)), "utf8");
  const [, header = "", body = ""] = content.split(/^---\n/m);
  return { answer, header: parse(header), body };
}

test("a report keeps the rows that its template showed", async () => {
  const text = template.replace("SCOPE", "");
  // No text is given for the marker, so the refusal must name "analyse".
  const missing = await generate(text, quarter);
  expect(missing.answer.message).toContain("analyse");

  // The text holds a brace, a line break tag and an angle bracket. The break becomes a space, the
  // others get a backslash; ">" alone needs none.
  const { header, body } = await generate(text, quarter, { analyse: "Rien {de}<br/>neuf <ici>" });
  expect(header).toMatchObject({ type: "report", icon: "Scale", period_id: quarter });
  expect(header.data[0]).toEqual({
    id: "source-1",
    columns: ["code", "solde"],
    // Without them the page would take the account for an amount.
    column_kinds: { code: "text", solde: "amount" },
    // The rent of March; the one of November lies outside of the period.
    rows: [["6132", 100]],
  });
  expect(header.data[1].columns).toContain("cell_ref");
  // The line break and indent between the source's opening tag and its table must survive the
  // replacement.
  expect(body).toContain('<StaticSource id="source-1">\n  <Table');
  expect(body).toContain("Rien \\{de\\} neuf \\<ici>");
  expect(body).not.toContain("{{");

  const year = await generate(text.replace("e WHERE", "e WHERE"), exercise, { analyse: "x" });
  // The exercise takes in both invoices, hence 100 + 100.
  expect(year.header.data[0].rows).toEqual([["6132", 200]]);
});

test("a report keeps what the page showed of its template", async () => {
  // These sources differ in how they are limited to a period: with no attribute, by a date column,
  // by one marked "all", and the same for a view. They have no children, so each is replaced as a
  // single tag.
  const sources = [
    'sql="SELECT account_code, sum(debit) FROM v_ecritures GROUP BY 1 ORDER BY 1"',
    'sql="SELECT sum(debit) FROM v_ecritures" exercice="entry_date"',
    `sql="SELECT '{{start_date}}' AS de, count(*) FROM v_ecritures" exercice="entry_date:all"`,
    'view="balance"',
    'view="balance" exercice="entry_date"',
  ].map((attributes) => `<Source ${attributes} />`);
  const text = `---\ntitle: Tout\ntype: template\n---\n${sources.join("\n\n")}\n`;
  const { header } = await generate(text, quarter);

  // As pages know the periods.
  const { contexts } = await desk.books.done("work_contexts", { include_closed: true });
  // The tool answers in snake case, while sourceRequest expects the camel case of KnownPeriod.
  const periods = (contexts as WorkContextRecord[]).map(
    (one): KnownPeriod => ({
      periodId: one.period_id,
      label: one.label,
      periodType: one.period_type,
      exerciseId: one.exercise_id,
      startDate: one.start_date,
      endDate: one.end_date,
      stage: one.stage,
    }),
  );
  const shown = periods.find(({ periodId }) => periodId === quarter);
  const context: SourceContext = { kind: "period", periodId: quarter, ...shown };
  // Each source is requested again in the way a page would, and the frozen block at the same
  // position must match it in columns, kinds and rows.
  for (const [index, source] of parseMdx(text).ast.children.filter(isElement).entries()) {
    const request = sourceRequest(attributesOf(source), { context, periods, filters: {} });
    const { kind, ...args } = request;
    const { columns, column_kinds, rows } = await desk.books.done(kind, { ...args, limit: 0 });
    // Tools return rows as objects and reports keep them as lists, so the values are taken out in
    // the order of their keys.
    const lists = (rows as Record<string, unknown>[]).map((row) => Object.values(row));
    const kept = { id: `source-${index + 1}`, columns, column_kinds, rows: lists };
    expect(header.data[index]).toEqual(kept);
  }
});

// Both cases use the exercise: it is no VAT period, and it has not been closed.
test.each([
  ["a period of another kind", "requires:\n  period_type: [TVA]\n", "TVA"],
  ["an open period", "requires:\n  period_stage: [closed]\n", "clôturée"],
])("%s is refused by the template's own rules", async (_, requires, reason) => {
  // The requirements are put into the header just before its period line, so the rest of the
  // template stays the same.
  const text = template.replace('period: "{{', `${requires}period: "{{`).replace("SCOPE", "");
  expect((await generate(text, exercise, { analyse: "x" })).answer.message).toContain(reason);
});

// The 300 rows force the table over several pages, and "→ Łódź" holds characters outside Latin-1,
// which the printer's font has to provide.
test("a report becomes a PDF of as many pages as it takes, never over another", async () => {
  const rows = Array.from({ length: 300 }, (_, index) => [
    `${6000 + index}`,
    `Compte n° ${index} → Łódź`,
    `${index}.10`,
  ]);
  // orientation is no field of the schema and is dropped without an error. The last page has no
  // sections, as after a break at the end of a document.
  const payload = JSON.stringify({
    title: "Bilan",
    company: { name: "Atelier Lumen", siren: "123456789" },
    period: "Exercice 2025",
    generated_date: "2026-03-01T10:00:00.000Z",
    orientation: "portrait",
    pages: [
      {
        sections: [
          { type: "heading", level: 2, text: "Compte de résultat" },
          { type: "metrics", items: [{ label: "Résultat", value: "1 234,50 €" }] },
          {
            type: "table",
            columns: [
              { key: "code", label: "Compte", align: "L" },
              { key: "libelle", label: "Libellé", align: "L" },
              { key: "solde", label: "Montant", align: "R" },
            ],
            rows,
            footer: { type: "sum", columns: ["solde"] },
          },
        ],
      },
      { sections: [] },
    ],
  });
  // The slashes of the date cannot stand in a file name and come out as hyphens. The same call is
  // made twice, and the second PDF gets "(2)" instead of replacing the first.
  const call = () => desk.books.done("report_export_pdf", { payload, filename: "TVA 31/12/2026" });
  const { path } = await call();
  expect(path).toBe("exports/TVA 31-12-2026.pdf");
  const pdf = await PDFDocument.load(await readFile(join(desk.books.folder, String(path))));
  expect(pdf.getPageCount()).toBeGreaterThan(5);
  expect((await call()).path).toBe("exports/TVA 31-12-2026 (2).pdf");
});

test("a view of the agent is written once all that it holds can be shown", async () => {
  const write = (text: string) => {
    const content = `---\ntitle: Charges\nicon: Scale\n---\n${text}\n`;
    return desk.books.call("view_write", { path: "views/charges.mdx", content }, { actor: "LLM" });
  };
  const source = (sql: string, tags: string) => `<Source sql="${sql}">\n\n${tags}\n\n</Source>`;
  const refused = await write(
    [
      source("SELECT debit FROM v_ecritures", '<Table columns="debit:Débit:euro, solde" />'),
      source("SELECT solde FROM v_ecritures", "<Jauge />"),
      "```mdx\n<Source />\n```",
      "<Metric label={`Total`} />",
    ].join("\n\n"),
  );
  // The first line of the message is an introduction and is cut off. The second source fails in
  // its SQL, since the view has no column solde, and its unknown tag is reported as well.
  expect(String(refused.message).split("\n").slice(1)).toEqual([
    "Ligne 7\u00a0: la source n’a pas de colonne «\u00a0solde\u00a0». Elle a debit.",
    expect.stringMatching(/^Ligne 11\u00a0: .*"solde"/),
    "Ligne 13\u00a0: <Jauge> n’existe pas.",
    "Ligne 17\u00a0: ces balises sont dans un bloc de code, qui les montre telles quelles.",
    "Ligne 21\u00a0: «\u00a0label\u00a0» s’écrit entre guillemets, sans accolades.",
  ]);
  // The brace is never closed; the text has nine characters, so the fault is placed just after
  // them, in column 10.
  expect((await write("Un {reste")).message).toContain("Ligne 5, colonne 10");

  const figure = source("SELECT sum(debit) AS total FROM v_ecritures", '<Metric value="total" />');
  expect(await write(figure)).toMatchObject({
    relative_path: "views/charges.mdx",
    presentation: { component: "mdx", path: "views/charges.mdx", label: "Charges", icon: "Scale" },
  });
  // The content would be acceptable, so it is the path that gets this one refused.
  const hidden = { path: ".git/charges.mdx", content: "---\ntitle: Charges\n---\n" };
  expect(await desk.books.call("view_write", hidden, { actor: "LLM" })).toMatchObject({
    message: expect.stringContaining("appartient à git"),
  });
});

// Looks up each tool that views may call and gathers the kinds of its operation or of the actions
// listed for it. An unknown tool or action adds undefined to the set, so a wrong name fails the
// test as well as a tool that writes.
test("views call by themselves only what reads", () => {
  const called = Object.entries(readingTools).flatMap(([name, actions]) => {
    const tool = tools.find((one) => one.name === name);
    if (!tool) return [undefined];
    return "operation" in tool
      ? [tool.operation.kind]
      : actions.map((action) => (tool as ActionTool).actions[action]?.kind);
  });
  expect(new Set(called)).toEqual(new Set(["read"]));
});
