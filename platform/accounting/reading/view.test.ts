/*
 * Tests what the agent is told beside the figures when it reads the books: entries that still
 * wait, parameters that were ignored, debts without a notice, returns that come next. The tests
 * share one set of books, so what one brings in is still there for those after it. Where the
 * answer should differ by reader, the same view is also read as a user.
 */
import { readFile } from "node:fs/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test.each([
  ["formulaire", { form_code: "CA3" }],
  ["balance", {}],
  ["grand_livre", {}],
])(
  "the agent hears what the figures of %s leave out until it is approved",
  async (name, params) => {
    // All three views are read for the VAT period that starts in March, so that their notes can be
    // compared.
    const [month] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
      [`${desk.year}-03-01`],
    );
    const read = async (actor: "LLM" | "USER") =>
      (await desk.books.done("view", { name, params, period_id: month?.id }, { actor })).to_check;
    // Every run brings its own invoice and approves it at the end; otherwise the next one would
    // find two entries waiting instead of one.
    const id = await desk.invoice({ accounting_category: "petit_materiel" });
    await desk.skipPayment(id);
    expect(await read("LLM")).toEqual([expect.stringMatching(/ 1 écriture .* attend .*−20,00/)]);
    // The note is for the agent only; a user's answer doesn't have the key at all.
    expect(await read("USER")).toBeUndefined();
    await desk.approve(id);
    // Once approved, the entry is in the figures and nothing is left to tell.
    expect(await read("LLM")).toBeUndefined();
  },
);

test("without a period a list is whole, figures name the year that they leave out, and a form is the next to file", async () => {
  const view = (name: string, more: object = {}) =>
    desk.books.done("view", { name, ...more }, { actor: "LLM" });
  const id = await desk.invoice();
  const { rows } = await view("documents");
  expect(rows).toContainEqual(expect.objectContaining({ id }));
  await desk.skipPayment(id);
  expect((await view("brouillard-comptable")).rows).not.toEqual([]);

  // Sorted by start, the first row is the earliest fiscal year. The note must carry its id, which
  // the agent can't guess.
  const [year] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date",
  );
  expect((await view("balance")).to_check).toContainEqual(
    expect.stringContaining(`period_id ${year?.id}`),
  );

  // Sorted by due date, the first row is the CA3 return that falls due before the others, and the
  // form must choose it when no period is named.
  const [next] = await desk.books.rows<{ id: string; label: string }>(
    `SELECT period.id, metadata->>'label' AS label FROM period
     JOIN fiscal_obligation ON period_id = period.id WHERE form_code = 'CA3' ORDER BY due_date`,
  );
  const form = { form_code: "CA3" };
  const { presentation } = await view("formulaire", { params: form });
  expect(presentation).toMatchObject({
    scope_label: next?.label,
    params: { ...form, period_id: next?.id },
  });
  // A year's id exists but doesn't fit a CA3, so the error must name the period that would, with
  // its label and id.
  const wrong = { ...form, period_id: year?.id };
  expect(await desk.call("fiscal_action", "PREPARE", wrong, "LLM")).toMatchObject({
    status: "ERROR",
    suggested_alternative: expect.stringContaining(`${next?.label} (period_id ${next?.id})`),
  });
});

test.each([
  ["view", { name: "documents", params: { due_date_from: "2026-01-01" } }, "due_date_from"],
  ["view", { name: "documents", nature: "FRAIS" }, "nature"],
  ["workflow_status", { period: "2026-01" }, "period"],
])("%s tells the agent which of its wishes it doesn’t know", async (tool, args, name) => {
  // The call succeeds all the same, and only the unknown name is listed: parameters that the tool
  // knows, such as name, must not appear.
  const answer = await desk.books.done(tool, args, { actor: "LLM" });
  expect(answer.ignored_params).toEqual([name]);
});

test("the agent hears what is owed for wages and as VAT, though no notice or return has come yet", async () => {
  // The net pay is 2000 − 440 − 60 = 1500, expected on account 421. Both shares of the
  // contributions, 440 + 800 = 1240, are expected on 431.
  await desk.bring("BULLETIN_PAIE", {
    periode: `${desk.year}-05-31`,
    employe: "Léo Roux",
    salaire_brut: 2000,
    cotisations_salariales: 440,
    cotisations_patronales: 800,
    prelevement_source: 60,
    net_a_payer: 1500,
  });
  // Earlier tests have booked purchases in these books, so the VAT already deducted is read
  // instead of assumed.
  const [vat] = await desk.books.rows<{ deducted: number }>(
    "SELECT coalesce(sum(debit), 0) AS deducted FROM journal_entry_line WHERE account_code LIKE '4456%'",
  );
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-31",
    date_facture: `${desk.year}-05-31`,
    accounting_category: "vente_marchandises",
    montants: { ttc: 1200, has_taxes: true, detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }] },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Hôtel du Parc" },
  });
  const { to_check } = await desk.books.done("view", { name: "tiers" }, { actor: "LLM" });
  // The sale bears 20 % of 1000, that is 200, and what has been deducted comes off it.
  const left = 200 - Number(vat?.deducted);
  // One single note must name all three debts. The \D before the VAT keeps 180 from matching the
  // end of a longer number such as 1180.
  expect(to_check).toEqual([
    expect.stringMatching(
      new RegExp(`1\\s500,00.* au 421 .*1\\s240,00.* au 431 .*\\D${left},00\\D+ de TVA`),
    ),
  ]);
});

test("the reader hears of which vehicle fuel was for, where all former tickets agree", async () => {
  const guide = new URL(
    "../../../resources/ferrolin-config/agents/doc-annotator.md",
    import.meta.url,
  );
  // The statement is taken from the agent's own guide, so the test fails if the guide's SQL stops
  // working or is no longer written between backquotes with this beginning.
  const [, sql] = /`(SELECT name, siren[^`]+)`/.exec(await readFile(guide, "utf8")) ?? [];
  const ask = async () => (await desk.books.done("query", { sql }, { actor: "LLM" })).rows;
  const fill = (day: string, vehicle_type: string) =>
    desk.bring("FRAIS", {
      date_frais: `${desk.year}-08-${day}`,
      emetteur: "Station du Port",
      accounting_category: "carburant_vehicule",
      montants: { ttc: 60, has_taxes: true, detail_ht: [{ montant_ht: 50, taux_tva: "20.00" }] },
      fuel_details: { vehicle_type },
    });
  await fill("01", "vu");
  await fill("09", "vu");
  expect(await ask()).toMatchObject([{ name: "Atelier Lumen", vehicle_type: "vu" }]);
  // Two tickets say vu and one says vp. The answer becomes null instead of following the majority,
  // as a single exception makes the guess unreliable.
  await fill("17", "vp");
  expect(await ask()).toMatchObject([{ vehicle_type: null }]);
});

test("the agent gets the cells of a form, and the history, without what only pages draw with", async () => {
  const read = async (name: string, params: object) =>
    JSON.stringify(await desk.books.done("view", { name, params }, { actor: "LLM" }));
  const form = await read("formulaire", { form_code: "CA3" });
  // A cell that must be there is looked for first, since an empty answer would pass the limit on
  // length as well.
  expect(form).toContain("08_TAXE");
  expect(form.length).toBeLessThan(14_000);
  expect(await read("audit-history", { limit: 8 })).not.toContain('"entities":[');
});

test("the agent's plan names the returns that are due next, and counts the others", async () => {
  const plan = await desk.books.done("workflow_status", { scope: "global" }, { actor: "LLM" });
  const { to_file, to_file_later } = plan.presentation as {
    to_file: { due_date: string }[];
    to_file_later: number;
  };
  const [first] = await desk.books.rows<{ due_date: string }>(
    "SELECT min(due_date) AS due_date FROM fiscal_obligation",
  );
  const dues = to_file.map(({ due_date }) => due_date);
  // The dates are texts written year first, so sorting them as texts gives the order of days.
  expect(dues).toEqual(dues.toSorted());
  // The minimum is taken over all obligations, so the list can't begin with a later one and leave
  // the earliest out.
  expect(dues[0]).toBe(first?.due_date);
  // The returns left out of the list must still be counted, or the agent would take the list for
  // the whole.
  expect(to_file_later).toBeGreaterThan(0);
});
