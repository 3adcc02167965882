/*
 * Checks which sections pdfPayload makes of a view's text, page by page. The helper parses the
 * text, gives the same columns and rows to every Source in it, and only then asks for the payload.
 * Nothing is rendered, so the data that a source would otherwise read is registered by hand. The
 * tests compare plain values, spaces and signs included.
 */
import { expect, test } from "vitest";
import { isElement, type MdxNode, parseMdx } from "../../../platform/accounting/records/view-file";
import type { SourceRow } from "../sources/contexts";
import { createDrawing } from "./drawing";
import { pdfPayload } from "./pdf-payload";

/** The sections of a view's pages, its sources having these rows. */
function printed(text: string, columns: readonly string[] = [], rows: readonly SourceRow[] = []) {
  // The only value there is: "{{exercice_label}}" in a text reads "2025".
  const drawing = createDrawing(parseMdx(text), { values: () => ({ exercice_label: "2025" }) });
  // Goes down through all children, as a Source may stand inside rows and columns.
  const fill = (nodes: readonly MdxNode[]): void => {
    for (const node of nodes) {
      if (isElement(node) && node.name === "Source") {
        drawing.registries.reportData.register(drawing.view.numberSource(node), { columns, rows });
      }
      if ("children" in node) fill(node.children);
    }
  };
  // The rows have to be there before pdfPayload asks for them.
  fill(drawing.nodes);
  const { pages } = pdfPayload(drawing, { title: "Bilan", period: "" });
  return pages.map(({ sections }) => sections);
}

test("titles, texts, lists and tables are printed as they stand", () => {
  // One of each kind of text. A "#" is printed as level 2 and "####" as level 3. Nested points
  // keep the number of the item they belong to, as in "2. – le loyer", and a marker nobody has
  // filled is printed as "À compléter".
  const text = `# Bilan {{exercice_label}}

Un **résultat** en hausse.

1. Relancer
2. Payer
   - le loyer
     - d’avril

| Point | Montant |
|---|--:|
| Four | 12 |

<PageBreak />

#### Suite

{/* placeholder:suite Écrivez la suite. */}`;
  // The outer list holds the pages and the inner ones their sections: PageBreak starts the second.
  // "--:" in the table's text becomes the alignment "R".
  expect(printed(text)).toEqual([
    [
      { type: "heading", level: 2, text: "Bilan 2025" },
      ...[
        "Un résultat en hausse.",
        ...["1. Relancer", "2. Payer", "2. – le loyer", "2. · d’avril"],
      ].map((told) => ({ type: "paragraph", text: told })),
      {
        type: "table",
        columns: [
          { key: "0", label: "Point", align: "L", kind: "text" },
          { key: "1", label: "Montant", align: "R", kind: "text" },
        ],
        rows: [["Four", "12"]],
      },
    ],
    [
      { type: "heading", level: 3, text: "Suite" },
      { type: "paragraph", text: "À compléter" },
    ],
  ]);
});

test("sources are printed wherever they stand, with what their tags say of their rows", () => {
  // The Source stands two tags deep on purpose, and "absent" is no column of it.
  const text = `<Row><Col>

<Source>

<Row><Metric value="solde" label="Solde" format="euro" /><Metric value="part" label="Part" format="percent" /></Row>

<Metric value="absent" label="Rien" />

<Alert title="Débiteur" value="solde" format="euro" when="lt:0" />

<Alert title="Créditeur" value="solde" when="gt:0" />

<Table columns="etat:État:badge, solde:Solde:euro, part:Part:percent" badges="etat:a=Ouvert:green" footer="sum:solde" />

</Source>

</Col></Row>`;
  const [sections] = printed(text, ["solde", "etat", "part"], [[-12.5, "a", 0.256]]);
  // Formatted figures hold no-break spaces. They are made plain so that the expected texts can be
  // typed with ordinary ones.
  const plain = JSON.parse(JSON.stringify(sections).replace(/[\u00a0\u202f]/g, " "));
  // The metrics of the row and the one below it end up in one section. With a solde of -12.5 the
  // alert for "lt:0" is printed and the one for "gt:0" leaves nothing. In the table an amount
  // stays a bare "-12.5", while 0.256 is already written out as "25,6 %".
  expect(plain).toEqual([
    {
      type: "metrics",
      items: [
        { label: "Solde", value: "\u221212,50 €" },
        { label: "Part", value: "25,6 %" },
        { label: "Rien", value: "—" },
      ],
    },
    { type: "paragraph", text: "Débiteur : \u221212,50 €" },
    {
      type: "table",
      columns: [
        { key: "etat", label: "État", align: "L", kind: "text" },
        { key: "solde", label: "Solde", align: "R", kind: "amount" },
        { key: "part", label: "Part", align: "R", kind: "text" },
      ],
      rows: [["Ouvert", "-12.5", "25,6 %"]],
      footer: { type: "sum", columns: ["solde"] },
    },
  ]);
});

test("a table prints what it shows without naming columns, months as people write them", () => {
  const text = `<Source>

<Table />

<Table columns="mois:Mois:date, part:Part:percent, ca:CA:euro" footer="sum:part,ca:caisse" />

</Source>`;
  // Only the first row has an empty "caisse", which decides the sum below.
  const [sections] = printed(
    text,
    ["mois", "part", "ca", "id", "caisse"],
    [
      ["2026-01", 0.5, 10, "z", null],
      ["2026-01", 0.5, 4, "facture", "z"],
    ],
  );
  // Without named columns the first table shows all five. In the footer "part" gets no sum, and
  // "ca" comes to 10, not 14: the second row, whose "caisse" is "z", isn't counted. Of that row
  // only the number of cells is checked.
  expect(sections).toMatchObject([
    { columns: ["mois", "part", "ca", "id", "caisse"].map((label) => ({ label })) },
    {
      rows: [["01/2026", expect.stringMatching(/^50,0\s%$/), "10"], { length: 3 }],
      footer: { columns: ["ca"], sums: { ca: 10 } },
    },
  ]);
});

test("charts and pivots are printed as the figures that they draw", () => {
  // The two series are drawn differently, as a bar and a line, but are printed alike, as columns.
  const text = `<Source>

<BarChart title="Ventes par mois" x="mois" y="Ventes:bar,Résultat:line" />

<PivotTable rows="mois" columns="mois" values="Ventes" />

</Source>`;
  const [sections] = printed(text, ["mois", "Ventes", "Résultat"], [["2026-01", 1200.5, -30]]);
  // The chart becomes its title and a table with one row for each x and one column for each
  // series. The pivot adds a total, which equals the only month there is. Its figures are written
  // for people, "1 200,5" with a narrow no-break space, while those of the chart stay bare,
  // "1200.5".
  expect(sections).toEqual([
    { type: "paragraph", text: "Ventes par mois" },
    {
      type: "table",
      columns: [
        { key: "label", label: "", align: "L" },
        { key: "0", label: "Ventes", align: "R" },
        { key: "1", label: "Résultat", align: "R" },
      ],
      rows: [["01/2026", "1200.5", "-30"]],
    },
    {
      type: "table",
      columns: [
        { key: "rows", label: "Mois", align: "L" },
        { key: "0", label: "01/2026", align: "R" },
        { key: "1", label: "Total", align: "R" },
      ],
      rows: [["01/2026", "1\u202f200,5", "1\u202f200,5"]],
    },
  ]);
});
