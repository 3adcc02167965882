/*
 * Sells equipment by invoice and follows the link between the invoice and the register of assets.
 * Answering "asset_sold_pending" names the asset, which marks it as disposed of; the depreciation
 * run then brings its exit on account 657. Deleting or reversing the invoice has to take all this
 * back. One desk serves the whole file, so assets left by a test are still candidates in the next,
 * and the tests keep apart by labels, days and removals. Only the last one goes back to the start,
 * with restart.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { missingWork } from "../periods/load-missing-work";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
let restart: () => Promise<void>;
beforeAll(async () => {
  desk = await openBookkeeping();
  restart = await desk.books.keep();
});
afterAll(() => desk.books.close());

test("equipment that is recorded after the invoice which sells it is asked for", async () => {
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-9",
    date_facture: `${desk.year}-05-31`,
    description: "Vente scie",
    accounting_category: "vente_immobilisation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Atelier Voisin" },
    montants: { ttc: 90, has_taxes: false },
  });
  // Looks at the first question alone, so the code expected must also lead the list.
  const asked = async () => (await desk.questionsOf(sale))[0]?.code;
  expect(await asked()).toBe("no_match");
  const params = {
    label: "Scie",
    acquisition_date: `${desk.year}-01-01`,
    acquisition_amount: 900,
    account_code: "2154",
    useful_life_months: 60,
  };
  const asset = { entity: "fixed_asset", action: "CREATE", params };
  const { id } = await desk.books.done("entity_action", asset);
  // Recording the asset changes the question on an invoice that was already there, without
  // touching the invoice.
  expect(await asked()).toBe("asset_sold_pending");
  // Asset and invoice are both removed, because the next test expects exactly two assets among its
  // choices.
  await desk.books.done("entity_action", { ...asset, action: "DELETE", params: { id } });
  const removal = { entity: "document", action: "DELETE", params: { id: sale } };
  await desk.books.done("entity_action", { ...removal, context: { reason: "Essai" } });
});

test("equipment that is sold leaves the books with what was left of its price", async () => {
  // The depreciation run needs the id of the fiscal year that starts on 1 January.
  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${desk.year}-01-01`],
  );
  const machine = { useful_life_months: 60, account_code: "2154", acquisition_amount: 6000 };
  const day = `${desk.year}-01-01`;
  const [press, oven] = await Promise.all(
    ["Presse", "Four"].map(async (label) => {
      const params = { ...machine, label, acquisition_date: day };
      const asset = { entity: "fixed_asset", action: "CREATE", params };
      return (await desk.books.done("entity_action", asset)).id;
    }),
  );
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-1",
    date_facture: `${desk.year}-06-30`,
    description: "Vente presse",
    accounting_category: "vente_immobilisation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Atelier Voisin" },
    montants: { ttc: 5400, has_taxes: true, detail_ht: [{ montant_ht: 4500, taux_tva: "20.00" }] },
  });
  const [asked] = await desk.questionsOf(sale);
  expect(asked?.code).toBe("asset_sold_pending");
  const choices = asked?.resolution_schema?.choices?.map(({ value }) => value);
  // Both machines are offered, as nothing on the invoice decides between them for the program, and
  // "other" stands for one that isn't in the register.
  expect(choices).toEqual([press, oven, "other"]);
  const answer = { document_id: sale, code: asked?.code, resolution: { action: press } };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  // Run after the answer, so that the press is depreciated only up to its sale and its exit is
  // written. The oven stays and bears the full year.
  await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id }, "LLM");
  await desk.approveAll();

  // Credit less debit over classes 6 and 7, so costs come out negative and income positive.
  const result = await desk.books.rows(
    `SELECT account_code AS account, sum(credit - debit) AS amount
     FROM journal_entry_line WHERE account_code ~ '^[67]' GROUP BY account_code ORDER BY account_code`,
  );
  // 6,000 over 60 months is 1,200 a year. Half a year takes 600 off the press, which leaves 5,400
  // to write off on 657. Its net price of 4,500 stands apart on 757, without the VAT.
  expect(result).toEqual([
    { account: "657", amount: -5400 },
    // Half a year of the one, a year of the other.
    { account: "6811", amount: -600 - 1200 },
    { account: "757", amount: 4500 },
  ]);
});

test.each([
  "reversed",
  "reversed while its exit waited",
  "reversed after its exit was booked",
  "deleted",
])("an invoice that was %s sold nothing", async (end) => {
  const machine = { useful_life_months: 60, account_code: "2154", acquisition_amount: 900 };
  // The ending is part of the label, so that exits finds the entries of this case alone among
  // those of the others.
  const label = `Tour ${end}`;
  const params = { ...machine, label, acquisition_date: `${desk.year}-01-01` };
  const asset = { entity: "fixed_asset", action: "CREATE", params };
  const { id } = await desk.books.done("entity_action", asset);
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-2",
    date_facture: `${desk.year}-07-31`,
    description: "Vente tour",
    accounting_category: "vente_immobilisation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Atelier Voisin" },
    montants: { ttc: 840, has_taxes: true, detail_ht: [{ montant_ht: 700, taux_tva: "20.00" }] },
  });
  const resolution = { action: id };
  const answer = { document_id: sale, code: "asset_sold_pending", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  const state = () =>
    desk.books.rows("SELECT status, disposal_date FROM fixed_asset WHERE id = $1", [id]);
  // The asset leaves on the date of the invoice as soon as the question is answered, before
  // anything is approved.
  expect(await state()).toEqual([{ status: "DISPOSED", disposal_date: `${desk.year}-07-31` }]);
  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${desk.year}-01-01`],
  );
  // Debit less credit, so an exit and its reversal cancel out. Without any matching line the sum
  // is one row with null, not an empty result.
  const exits = () =>
    desk.books.rows<{ amount: number | null }>(
      `SELECT sum(debit - credit) AS amount FROM journal_entry_header header
       JOIN journal_entry_line ON header_id = header.id
       WHERE account_code = '657' AND header.label LIKE $1`,
      [`%Sortie ${label}`],
    );
  if (end === "deleted") {
    const removal = { entity: "document", action: "DELETE", params: { id: sale } };
    await desk.books.done("entity_action", { ...removal, context: { reason: "Essai" } });
  } else {
    await desk.approve(sale);
    // The plain "reversed" case skips the depreciation run, so no exit has been written when the
    // invoice is reversed.
    if (end !== "reversed") {
      await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id }, "LLM");
      // 900 over 60 months is 15 a month; seven months to the end of July take 105 and leave 795.
      expect(await exits()).toEqual([{ amount: 795 }]);
    }
    // Approving books the exit. In the case "while its exit waited" it is still a draft when the
    // reversal comes.
    if (end === "reversed after its exit was booked") await desk.approveAll();
    const reversal = { document_id: sale, date_piece: `${desk.year}-12-31` };
    await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  }
  // All four endings must give the asset back, with no date of disposal left on it.
  expect(await state()).toEqual([{ status: "ACTIVE", disposal_date: null }]);
  // Null means that no exit is left or was ever written, 0 that it was balanced by its reversal;
  // either will do.
  expect((await exits())[0]?.amount ?? 0).toBe(0);
});

test("an exit that waits follows what is corrected on its asset", async () => {
  const press = {
    label: "Massicot",
    acquisition_date: `${desk.year}-01-01`,
    acquisition_amount: 6000,
    account_code: "2154",
    useful_life_months: 60,
  };
  const asset = (action: string, params: object) =>
    desk.books.done("entity_action", { entity: "fixed_asset", action, params });
  const { id } = await asset("CREATE", press);
  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${desk.year}-01-01`],
  );
  // Corrects the day of disposal and runs the depreciation again, without approving, so the exit
  // is still waiting at the second call.
  const leave = async (day: string) => {
    const disposal_date = `${desk.year}-${day}`;
    await asset("PATCH", { id, patch: { status: "DISPOSED", disposal_date } });
    await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id }, "LLM");
    return desk.books.rows(
      `SELECT to_char(entry_date, 'MM-DD') AS day, debit AS lost FROM journal_entry_header header
       JOIN journal_entry_line ON header_id = header.id
       WHERE account_code = '657' AND header.label = 'Sortie Massicot'`,
    );
  };
  expect(await leave("06-30")).toEqual([{ day: "06-30", lost: 5400 }]);
  // At 100 a month, six months leave 5,400 and nine leave 5,100. The single row matters as much as
  // the amount: the waiting exit is replaced, not joined by a second one.
  expect(await leave("09-30")).toEqual([{ day: "09-30", lost: 5100 }]);
});

/**
 * Entries in `more` come last and win over the defaults, which lets a test record a machine as
 * already sold.
 */
const machine = async (label: string, more: object = {}) => {
  const params = {
    label,
    acquisition_date: `${desk.year}-01-01`,
    acquisition_amount: 3000,
    account_code: "2154",
    useful_life_months: 60,
    ...more,
  };
  const asset = { entity: "fixed_asset", action: "CREATE", params };
  return String((await desk.books.done("entity_action", asset)).id);
};
/**
 * Number and receiver carry the day, so each day gives an invoice of its own. Each net becomes a
 * line, while the totals hold their sum. At least one net is needed, since reduce has no starting
 * value and throws on an empty list.
 */
const sell = (day: string, ...nets: readonly number[]) => {
  const ht = nets.reduce((sum, net) => sum + net);
  return desk.bring("FACTURE_CLIENT", {
    numero_facture: `V-${day}`,
    date_facture: `${desk.year}-${day}`,
    accounting_category: "vente_immobilisation",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: `Salarié ${day}` },
    montants: {
      ttc: ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
    },
    lignes_economiques: nets.map((montant_ht) => ({ montant_ht, taux_tva: "20.00" })),
  });
};
/**
 * Searched for among all questions, as others can be open on the same invoice.
 */
const askedFor = async (id: string) =>
  (await desk.questionsOf(id)).find(({ code }) => code === "asset_sold_pending");
const tell = (document_id: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "asset_sold_pending",
    resolution: { action },
  });
const left = (id: string) =>
  desk.books.rows(
    "SELECT status, to_char(disposal_date, 'MM-DD') AS day, disposal_amount AS price FROM fixed_asset WHERE id = $1",
    [id],
  );

test("each of two machines that are sold for one price is asked about, whichever invoice goes", async () => {
  const [first, second] = [await machine("Ordinateur A"), await machine("Ordinateur B")];
  const [may, august] = [await sell("05-10", 500), await sell("08-10", 500)];
  await tell(may, first);
  // Both invoices are for 500, so the price can't tell them apart. Answering the one of May must
  // not settle the one of August.
  expect(await askedFor(august)).toBeDefined();
  await tell(august, second);
  expect([await askedFor(may), await askedFor(august)]).toEqual([undefined, undefined]);
  const removal = { entity: "document", action: "DELETE", params: { id: may } };
  await desk.books.done("entity_action", removal);
  // Removing the invoice of May frees only the machine that was named on it; day and price of the
  // other stay.
  expect([await left(first), await left(second)]).toEqual([
    [{ status: "ACTIVE", day: null, price: null }],
    [{ status: "DISPOSED", day: "08-10", price: 500 }],
  ]);
});

test("of two machines on one invoice one may be none of the register's", async () => {
  // Two lines of 500 on one invoice stand for two machines, and each wants its own answer.
  const [id, sale] = [await machine("Tour"), await sell("09-10", 500, 500)];
  await tell(sale, "other");
  // "other" settles one of the two lines, so the question has to remain for the second.
  expect(await askedFor(sale)).toBeDefined();
  await tell(sale, id);
  expect(await askedFor(sale)).toBeUndefined();
  // The price is that of one line, not the 1,000 of the invoice.
  expect(await left(id)).toEqual([{ status: "DISPOSED", day: "09-10", price: 500 }]);
});

test("a machine that was noted as sold before its invoice came keeps its day, also without the invoice", async () => {
  const sold = { status: "DISPOSED", disposal_date: `${desk.year}-10-01`, disposal_amount: 450 };
  const id = await machine("Scie à ruban", sold);
  const sale = await sell("10-10", 500);
  // Searches the question as text, wherever the choice stands in it. Excluding quotes between the
  // name and "sortie le" keeps the match within a single label.
  expect(JSON.stringify(await askedFor(sale))).toMatch(/Scie à ruban [^"]*sortie le/);
  await tell(sale, id);
  // The day noted by hand wins over the invoice's 10 October, but the price comes from the
  // invoice.
  expect(await left(id)).toEqual([{ status: "DISPOSED", day: "10-01", price: 500 }]);
  const removal = { entity: "document", action: "DELETE", params: { id: sale } };
  await desk.books.done("entity_action", removal);
  // Without the invoice the machine doesn't become active again: it goes back to what was noted
  // before, including the 450.
  expect(await left(id)).toEqual([{ status: "DISPOSED", day: "10-01", price: 450 }]);
});

test("a machine that is recorded after its sale was approved is asked for there", async () => {
  // Machines left by the tests above would be offered for this sale, and the check for no question
  // below would fail.
  await restart();
  const sale = await sell("05-20", 500);
  expect(await askedFor(sale)).toBeUndefined();
  await desk.skipPayment(sale);
  await desk.approve(sale);
  const id = await machine("Raboteuse");
  // The sale is approved by now, and still the new machine has to raise the question on it.
  expect(await askedFor(sale)).toBeDefined();
  // What was approved stays so: the VAT return needn't wait, only the year.
  expect(await desk.stageOf(sale)).toBe("done");
  // missingWork is the text of a query, so it is wrapped as a subquery to pick the rows of this
  // invoice.
  const missing = `SELECT kind, concerns_vat FROM (${missingWork}) missing WHERE document_id = $1`;
  expect(await desk.books.rows(missing, [sale])).toEqual([{ kind: "piece", concerns_vat: false }]);
  // The answer is accepted on an approved invoice and marks the machine just as it does before
  // approval.
  await tell(sale, id);
  expect(await askedFor(sale)).toBeUndefined();
  expect(await left(id)).toEqual([{ status: "DISPOSED", day: "05-20", price: 500 }]);
});
