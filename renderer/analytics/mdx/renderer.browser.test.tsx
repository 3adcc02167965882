/*
 * Runs whole views in a browser: each test writes the text of a view, opens it with made-up
 * answers and checks what the page shows. The rows option answers SQL, with rows or with a string
 * that stands for an error, and tools answers calls of tools by name. What openView returns lets a
 * test read the queries in asked, announce a change of the books, write the file from elsewhere or
 * open the view again. Answers arrive later than the call, so most checks poll; a check that
 * something is absent must come after one that waited.
 */
import { createSignal } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { listen } from "../../foundation/window-events";
import { openView } from "./testing/open-view";

const text = (name: string | RegExp) => page.getByText(name, { exact: true });
const view = (body: string, more = "") => `---\ntitle: Ventes\ntype: view\n${more}---\n${body}\n`;
/**
 * The query has no WHERE of its own, so any date condition that a test finds in asked was added by
 * the code under test.
 */
const total = `<Source sql="SELECT sum(credit) AS total FROM v_ecritures">

<Metric value="total" label="Total" format="euro" />

</Source>`;
/**
 * Serves both as the context one works in and as a row that answers the lookup of periods.
 */
const march = {
  kind: "period",
  periodId: "m3",
  label: "Mars 2026",
  periodType: "TVA",
  startDate: "2026-03-01",
  endDate: "2026-03-31",
} as const;

// All the faults share one view with an intact total, so that a fault which stopped the rest from
// being drawn would fail the test.
test("what is badly written says so in its place, and the rest goes on", async () => {
  await openView(
    view(`Marge <500 €\n\n<Jauge />\n\n${total}\n\n<Source sql="SELECT x"><Metric value="x" /></Source>
\n<Source sql="SELECT mois, ca"><BarChart x="mois" y="ventes" /></Source>
\n<Source tool="entity_action" action="DELETE" />\n\n![espion](https://exemple.fr/vu.png) ![dessin](data:image/svg+xml,x) [code](javascript:alert)`),
    {
      // Only the exact query "SELECT x" fails. All others get one row that holds the columns of
      // the total and of the chart alike.
      rows: (sql) =>
        sql === "SELECT x" ? "column x does not exist" : [{ total: 1200, mois: "2026-03", ca: 5 }],
    },
  );
  await expect.element(page.getByText("1\u202f200\u00a0€")).toBeVisible();
  // "Marge <500" opens the body: the "<" is its seventh character, and the fault is told at the
  // eighth, where a name should begin.
  await expect.element(page.getByText(/^Ligne 5, colonne 8/)).toBeVisible();
  await expect.element(text("<Jauge>")).toBeVisible();
  await expect.element(page.getByText(/column x does not exist/)).toBeVisible();
  // The dots in the pattern match whichever kind of space stands inside the quotation marks.
  await expect.element(page.getByText(/^La source n’a pas de colonne «.ventes.»/)).toBeVisible();
  await expect.element(page.getByText(/ne peut pas être lancée depuis une vue/)).toBeVisible();
  // The body writes a remote picture, an embedded one and a script link; none of them may become
  // an element.
  expect(document.querySelectorAll("img, a")).toHaveLength(0);
});

test("a view that an update is about to replace doesn't complain of columns that are gone", async () => {
  const [isFurnished, setFurnished] = createSignal(false);
  const { asked } = await openView(view(total), {
    isFurnished,
    rows: () => "column credit does not exist",
  });
  // The query must be out and the dash on show before absence is checked: query() looks once and
  // doesn't wait, so on a blank page it would pass for nothing.
  await expect.poll(() => asked.length).toBe(1);
  await expect.element(text("—")).toBeVisible();
  expect(page.getByText(/does not exist/).query()).toBeNull();
  // The failing answer stays the same; the flag alone decides whether it is told.
  setFurnished(true);
  await expect.element(page.getByText(/does not exist/)).toBeVisible();
});

test("texts on the lines of their columns stand side by side, each as one", async () => {
  await openView(
    view(`<Row>
<Col size="1/2">Un **gras** ici</Col>
<Col size="1/2">Deux</Col>
</Row>`),
  );
  await expect.element(text("gras")).toBeVisible();
  const columns = [...document.querySelectorAll('[data-slot="mdx-row"] > [data-slot="mdx-col"]')];
  // Lists the child elements of each column. Bold text splits the sentence into three nodes, which
  // must still share one element, or the first column would hold several entries.
  const told = columns.map(({ children }) => [...children].map(({ textContent }) => textContent));
  expect(told).toEqual([["Un gras ici"], ["Deux"]]);
});

test("figures stay on show while the books change, and follow the period that is worked on", async () => {
  let answer = (_: { total: number }[]) => {};
  // The first answer is ready at once. The second hangs until answer is called, which opens a gap
  // in which the old figure can be looked for.
  const answers = [
    Promise.resolve([{ total: 10 }]),
    new Promise<{ total: number }[]>((end) => {
      // A promise runs its function at once, so answer is already the real one when the view
      // opens.
      answer = end;
    }),
  ];
  const { asked, change } = await openView(view(total), {
    context: march,
    rows: () => answers.shift() ?? [],
  });
  await expect.element(text(/^10.€$/)).toBeVisible();
  await expect.element(page.getByText("Mars 2026 · 01/03/2026 → 31/03/2026")).toBeVisible();
  change();
  await expect.poll(() => asked.length).toBe(2);
  // The second query is out but not answered: 10 must still be on show, not a dash or a blank.
  await expect.element(text(/^10.€$/)).toBeVisible();
  answer([{ total: 20 }]);
  await expect.element(text(/^20.€$/)).toBeVisible();
  expect(asked[0]).toContain("WHERE entry_date >= '2026-03-01'");
});

test("a view that the agent read shows the agent's period, whatever one works on", async () => {
  const { asked } = await openView(view(total), {
    context: march,
    period: "m4",
    // The lookup of the period is told from the query of the figures by the name periodId in its
    // SQL.
    rows: (sql) =>
      sql.includes("periodId")
        ? [{ ...march, periodId: "m4", label: "Avril 2026", startDate: "2026-04-01" }]
        : [{ total: 10 }],
  });
  await expect.element(page.getByText(/^Avril 2026/)).toBeVisible();
  // April's date comes from the looked-up row; the context would have given March.
  expect(asked.at(-1)).toContain("WHERE entry_date >= '2026-04-01'");
});

/**
 * For 2026 this gives the id "e2026" and the days from 2026-01-01 to 2026-12-31.
 */
const exercise = (year: number) => ({
  periodId: `e${year}`,
  label: `Exercice ${year}`,
  periodType: "EXERCICE",
  startDate: `${year}-01-01`,
  endDate: `${year}-12-31`,
  stage: "open",
});

// Both cases must offer the way back: no row at all, and a row whose count of 3 could pass for
// content.
test.each([
  ["nothing yet", []],
  // How many of them wait, say: the rows below are missing all the same.
  ["only a remark", [{ total: 3 }]],
])("an exercise that has %s leads to the one before, of which the books tell", async (_, found) => {
  const switched = vi.fn();
  const stop = listen("tolvo-work-scope-switch", switched);
  await openView(view(total.replace("<Source", '<Source exercice="entry_date"')), {
    context: { kind: "global" },
    // Of the two exercises only 2026 is marked as on show, and that is the one the button must
    // name.
    rows: (sql) =>
      sql.includes("periodId")
        ? [
            { ...exercise(2026), isOnShow: true },
            { ...exercise(2027), isOnShow: false },
          ]
        : found,
  });
  await page.getByRole("button", { name: "Exercice 2026" }).click();
  expect(switched).toHaveBeenCalledWith({ kind: "period", periodId: "e2026" });
  stop();
});

test("what was opened for one exercise tells of it once, whatever reads it", async () => {
  const ledger = vi.fn((_given: object) => ({
    status: "OK",
    columns: ["compte"],
    rows: [["471"]],
    presentation: {
      scope_label: "Exercice 2025",
      scope_kind: "period",
      scope_date_from: "2025-01-01",
      scope_date_to: "2025-12-31",
    },
  }));
  // Two readers of one exercise: a query that is limited by entry_date, and a tool that reports
  // its scope itself. Each could bring a banner of its own.
  const { asked } = await openView(
    view(`<Source exercice="entry_date" sql="SELECT count(*) AS waiting FROM journal_entry_header">
<Metric value="waiting" label="À valider" />
</Source>
<Source view="grand_livre" exercice="date"><Table columns="compte:Compte:text" /></Source>`),
    {
      filters: { account_code: "471", period_id: "e2025" },
      // 2026 comes first in the answer though the filter asks for 2025, so taking the first row
      // would fail the test.
      rows: (sql) => (sql.includes("periodId") ? [2026, 2025].map(exercise) : [{ waiting: 3 }]),
      tools: { view: ledger },
    },
  );
  await expect.element(text("471")).toBeVisible();
  const told = [...document.querySelectorAll('[data-component="scope-banner"]')];
  // Comparing the whole list proves that there is one banner and no second.
  expect(told.map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^ScopeExercice 2025 · 01.01.2025 → 31.12.2025$/),
  ]);
  expect(asked.at(-1)).toContain("WHERE entry_date >= '2025-01-01'");
});

test("a view without a row says which exercise it looked at", async () => {
  // Hides the helper of the same name in this test. The dates remain those of March, as only the
  // label is checked.
  const exercise = { ...march, periodId: "e1", label: "Exercice 2026", periodType: "EXERCICE" };
  await openView(
    view(
      `<Source exercice="entry_date" sql="SELECT compte"><Table columns="compte:Compte" /></Source>`,
    ),
    {
      context: { kind: "global" },
      rows: (sql) => (sql.includes("periodId") ? [exercise] : []),
    },
  );
  await expect.element(page.getByText(/aucune ligne pour «.Exercice 2026.»/)).toBeVisible();
});

test("a report of a period isn't drawn anew with each change of the books", async () => {
  let sum = 10;
  const { change } = await openView(view(total), {
    context: march,
    period: "m3",
    // The sum is read when the query runs, so the new figure appears only if the view asks again.
    rows: (sql) => (sql.includes("periodId") ? [march] : [{ total: sum }]),
  });
  await expect.element(text(/^10.€$/)).toBeVisible();
  const drawn = document.querySelector(".tolvo-work-screen-scroll > div");
  sum = 20;
  change();
  await expect.element(text(/^20.€$/)).toBeVisible();
  // The element was taken before the change. Had the report been built anew, this one would be
  // detached, though the page looked the same.
  expect(drawn?.isConnected).toBe(true);
});

test("a PDF waits for the figures of its view, and isn't made without them", async () => {
  let answer = (_: { total: number }[] | string) => {};
  // The query for the company is answered at once. Each other one hangs and puts its own resolver
  // in answer, so answer settles the latest query only.
  const rows = (sql: string) =>
    sql.includes("company")
      ? []
      : new Promise<{ total: number }[] | string>((end) => {
          answer = end;
        });
  const print = vi.fn((_given: object) => ({ status: "OK", path: "ventes.pdf" }));
  const { change, asked } = await openView(view(total, "pdf: true\nperiod: Exercice 2026\n"), {
    rows,
    tools: { report_export_pdf: print },
  });
  const button = page.getByRole("button", { name: "PDF" });
  await expect.poll(() => asked.length).toBe(1);
  await expect.element(button).toBeDisabled();
  answer("column credit does not exist");
  // After the failure the button can be clicked, but no PDF may come of it. The counts of print
  // calls below, 1 and then 2, would be too high otherwise.
  await button.click();
  change();
  await expect.poll(() => asked.length).toBe(2);
  answer([{ total: 20 }]);
  await expect.element(text(/^20.€$/)).toBeVisible();
  await button.click();
  await expect.poll(() => print.mock.calls.length).toBe(1);
  expect(print.mock.lastCall).toMatchObject([
    { filename: expect.stringContaining("Exercice 2026 · ") },
  ]);
  // Those that a change of the books has just outdated are no figures to print.
  change();
  // Clicked while the third answer is still due: the export has to wait for 30 and not print the
  // 20 it had.
  await button.click();
  await expect.poll(() => asked.length).toBeGreaterThan(3);
  answer([{ total: 30 }]);
  // Print shows cents, so 30 is found as "30,00" in what the tool was given.
  await expect.poll(() => JSON.stringify(print.mock.lastCall)).toMatch(/30,00/);
  expect(print).toHaveBeenCalledTimes(2);
});

// A quote in a text is doubled for SQL. A number loses its space and gets a point for its comma,
// yet is still passed in quotes.
test.each([
  ["text", "l'an", "'l''an'"],
  ["number", "1 234,5", "'1234.5'"],
])(
  "a %s filter begins with its default, and asks again when it is changed",
  async (type, typed, asks) => {
    const filter = `<Filter type="${type}" name="nom" label="Nom" default="1" />`;
    const { asked } = await openView(view(`<Source sql="SELECT $nom AS nom">${filter}</Source>`));
    await userEvent.fill(page.getByRole("textbox", { name: "Nom" }), typed);
    // The list is compared whole: one query for the default and one for the new value. The field
    // is filled in one go, so no query for a half-typed value is expected.
    await expect.poll(() => asked).toEqual(["SELECT '1' AS nom", `SELECT ${asks} AS nom`]);
  },
);

test("a list of names offers them as choices", async () => {
  const filter = '<Filter type="search-select" name="nom" label="Client" sql="SELECT client" />';
  const { asked } = await openView(view(`<Source sql="SELECT $nom AS nom">${filter}</Source>`), {
    rows: () => [{ client: "Alma" }],
  });
  await page.getByRole("button", { name: "Client" }).click();
  await page.getByRole("option", { name: "Alma" }).click();
  // Searched among the queries, since the choices are read by a query of their own.
  await expect.poll(() => asked).toContain("SELECT 'Alma' AS nom");
});

test("a view without any row says so, unless one can write the first", async () => {
  // A single row with a total of 0 counts as no data.
  await openView(view(total), { rows: () => [{ total: 0 }] });
  await expect.element(text("Aucune donnée à afficher")).toBeVisible();
  // The figure is hidden rather than removed, hence the check of visibility and not of presence.
  await expect.element(text("Total")).not.toBeVisible();

  const report = "type: report\ndata:\n  - { id: a, columns: [total], rows: [[0]] }\n";
  const words =
    '<StaticSource id="a"><Metric value="total" /></StaticSource>\n\nAucune vente en janvier.';
  // The same zero, but with a sentence beside it: the words must stay readable. The helper isn't
  // used, as it would set the type to view.
  await openView(`---\n${report}---\n${words}`);
  await expect.element(text("Aucune vente en janvier.")).toBeVisible();

  const crud = "crud:\n  entity: third_party\n  fields:\n    - {key: name, label: Nom}\n";
  const button = '<Source sql="SELECT 1"><CreateButton label="Nouveau" /></Source>';
  await openView(view(button, crud));
  await page.getByRole("button", { name: "Nouveau" }).click();
  await expect.element(page.getByRole("textbox", { name: "Nom" })).toBeVisible();
});

test("code is kept by saving it", async () => {
  await openView(view("Avant"));
  await page.getByRole("button", { name: "Afficher le code" }).click();
  const code = page.getByRole("textbox", { name: "Code de la vue" });
  await userEvent.clear(code);
  // The brace is never closed, so the fault has to show while one types, before anything is saved.
  await userEvent.fill(code, view("Un {reste"));
  await expect.element(page.getByText(/une accolade/)).toBeVisible();
  await userEvent.fill(code, view("Après"));
  await page.getByRole("button", { name: "Sauvegarder" }).click();
  await expect.element(text("Après")).toBeVisible();
  // Saving also leaves the code, so the field must be gone from the page.
  await expect.element(code).not.toBeInTheDocument();
});

test("a report is made from what was kept, not from what is still typed", async () => {
  const template = (text: string) => `---\ntitle: Mois\ntype: template\n---\n${text}`;
  await openView(template("Avant"));
  const generate = page.getByRole("button", { name: "Générer" });
  await expect.element(generate).toBeEnabled();
  await page.getByRole("button", { name: "Afficher le code" }).click();
  await userEvent.fill(page.getByRole("textbox", { name: "Code de la vue" }), template("Après"));
  // As soon as the typed text differs from the kept one, a report can't be generated; saving makes
  // them equal again.
  await expect.element(generate).toBeDisabled();
  await page.getByRole("button", { name: "Sauvegarder" }).click();
  await expect.element(generate).toBeEnabled();
});

test("the part of an answer that is named holds its rows", async () => {
  // The named part is empty and the figures stand in cells. The first value belongs to the first
  // column, so solde must read 12.
  const packed = { status: "OK", columns: ["solde"], rows: [], cells: [{ values: [12] }] };
  await openView(
    view('<Source view="balance" resultPath="rows"><Metric value="solde" /></Source>'),
    {
      tools: { view: () => packed },
    },
  );
  await expect.element(text("12")).toBeVisible();
});

test("what is typed stays when somebody else writes the file", async () => {
  const { write } = await openView(view("Avant"));
  await page.getByRole("button", { name: "Afficher le code" }).click();
  const code = page.getByRole("textbox", { name: "Code de la vue" });
  await userEvent.fill(code, view("À moi"));
  write(view("À un autre"));
  await expect.element(text("Fichier modifié entre-temps")).toBeVisible();
  // The other version has arrived, but the field keeps what was typed until the button is used.
  await expect.element(code).toHaveValue(view("À moi"));
  await page.getByRole("button", { name: "Reprendre l’autre version" }).click();
  await expect.element(code).toHaveValue(view("À un autre"));
});

test("what is typed comes back with the view, until one drops it", async () => {
  const { reopen } = await openView(view("Avant"));
  const showCode = page.getByRole("button", { name: "Afficher le code" });
  const code = page.getByRole("textbox", { name: "Code de la vue" });
  await showCode.click();
  await userEvent.fill(code, view("En cours"));
  reopen();
  // After reopening, the page shows the typed text although it was never saved.
  await expect.element(text("En cours")).toBeVisible();
  await showCode.click();
  await page.getByRole("button", { name: "Annuler les modifications" }).click();
  await expect.element(code).toHaveValue(view("Avant"));
  // Opened once more to prove that the dropped text was forgotten, not just replaced in the field.
  reopen();
  await expect.element(text("Avant")).toBeVisible();
});

test("amounts that were entered outlive another type of entry, whose accounts are proposed", async () => {
  const suggest = "suggest: {action: od_manual_action, method: SUGGEST}";
  // Put into the template below, the list is joined with commas, which makes it a YAML list in
  // brackets.
  const columns = ["compte", "libelle", "debit", "credit"].map(
    (key) => `{key: ${key}, label: ${key}}`,
  );
  const crud = `crud:
  action: ik_action
  fields:
    - {key: type_od, label: Type, ${suggest}}
    - {key: libelle, label: Objet}
    - {key: needs_reversal, label: Extourne automatique, type: boolean}
    - {key: lignes, label: Lignes, type: lines, min: 2, fields: [${columns}]}
`;
  const button = '<Source sql="SELECT 1"><CreateButton label="Nouveau" /></Source>';
  const accrual = { label: "Charge à payer", compte_debit: "6061", compte_credit: "408" };
  const defaults = { ...accrual, needs_reversal: true };
  // The tool proposes the same defaults whatever type is typed.
  await openView(view(button, crud), { tools: { od_manual_action: () => ({ defaults }) } });
  await page.getByRole("button", { name: "Nouveau" }).click();
  const cell = (name: string) => page.getByRole("textbox", { name });
  // The amount goes in before the type, so that the proposal arrives on lines that are already
  // begun.
  await cell("debit, ligne 1").fill("120");
  await cell("Type").fill("charge_a_payer");
  // The credit account lands on the second line, while the 120 on the first must survive the same
  // proposal.
  await expect.element(cell("compte, ligne 2")).toHaveValue("408");
  await expect.element(cell("debit, ligne 1")).toHaveValue("120");
  await expect.element(page.getByRole("switch", { name: "Extourne automatique" })).toBeChecked();

  // The books name each line: what was proposed for all accruals would tell none from another.
  await cell("Objet").fill("Honoraires du bilan");
  await expect.element(cell("libelle, ligne 2")).toHaveValue("Honoraires du bilan");
});

test("beside the totals of a narrow table no part of a sum is read as another one", async () => {
  await page.viewport(420, 800);
  const months = ["janvier", "février", "mars", "avril", "mai"];
  await openView(
    view(
      `<Source sql="SELECT"><PivotTable rows="sens" columns="mois" values="montant" format="euro" /></Source>`,
    ),
    { rows: () => months.map((mois) => ({ sens: "À encaisser", mois, montant: 12_304 })) },
  );
  const cells = () =>
    [...document.querySelectorAll("td")].map((cell) => cell.getBoundingClientRect());
  // One row gives seven cells: its name, five months and the total.
  await expect.poll(() => cells().length).toBe(7);
  // Counts the cells that the left edge of the total cuts through, with a pixel of tolerance for
  // rounding. With the edge at 300, a cell from 250 to 340 counts and one from 200 to 300 doesn't.
  const cutBy = () => {
    const edge = cells().at(-1)?.left ?? 0;
    return cells().filter(({ left, right }) => left < edge - 1 && right > edge + 1).length;
  };
  await expect.poll(cutBy).toBe(0);
});
