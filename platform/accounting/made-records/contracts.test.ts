/*
 * Follows three contracts from their papers to the bank: what each makes due, which instalments
 * count as paid, and what remains after one is deleted. It is a single sequence on one `desk`,
 * where the payments need the schedules recorded before them and the deletion comes last.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const read = (more: object) =>
  desk.bring("ENGAGEMENT", { date_debut: `${desk.year}-02-01`, frequence: "mensuelle", ...more });
/**
 * The left join keeps a contract that makes nothing due, with `due` 0 and `since` null. `paid` is
 * null rather than an empty list while no instalment is paid.
 */
const recorded = () =>
  desk.books.rows(
    `SELECT type, label, min(due_date) AS since, count(due_date)::int AS due,
       array_remove(array_agg(extract(month FROM due_date)::int ORDER BY due_date)
         FILTER (WHERE paid_at IS NOT NULL), NULL) AS paid
     FROM commitment LEFT JOIN commitment_schedule ON commitment_id = commitment.id
     GROUP BY commitment.id ORDER BY label`,
  );

test("a contract makes due what its list or else its terms say, until the bank has paid it", async () => {
  await read({
    type_engagement: "autre",
    organisme: "Mutuelle des Arts",
    objet: "Assurance",
    echeances: Array.from({ length: 10 }, (_, month) => ({
      date_echeance: `${desk.year}-${String(month + 2).padStart(2, "0")}-01`,
      montant_total: 95,
    })),
  });
  // No list here, so the terms count: monthly from 10 March to 31 May gives 10 March, 10 April and
  // 10 May, three instalments.
  const lease = await read({
    type_engagement: "bail",
    organisme: "SCI des Quais",
    objet: "Bail",
    date_debut: `${desk.year}-03-10`,
    date_fin: `${desk.year}-05-31`,
    montant_periode: 100,
  });
  // Takes away the monthly default of `read`, which leaves no terms to plan from.
  await read({
    type_engagement: "garantie",
    organisme: "Banque du Port",
    objet: "Caution",
    frequence: undefined,
  });
  const since = (month: string) => `${desk.year}-${month}`;
  expect(await recorded()).toEqual([
    { type: "OTHER", label: "Assurance", since: since("02-01"), due: 10, paid: null },
    { type: "LEASE", label: "Bail", since: since("03-10"), due: 3, paid: null },
    { type: "GUARANTEE", label: "Caution", since: null, due: 0, paid: null },
  ]);

  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      ["03-12", "PRLV MUTUELLE DES ARTS RC PRO", 95],
      ["04-12", "PRLV AXA", 95],
      ["04-12", "PRLV SCI DES QUAIS LOYER", 100],
      ["05-12", "VIR SCI DES QUAIS", 120],
    ].map(([day, libelle, montant]) => ({
      type: "MOUVEMENT",
      date_operation: since(`${day}`),
      sens: "DEBIT",
      libelle,
      montant,
    })),
  });
  // The order of the statement matters: the ids are told apart by position below.
  const movements = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
    [statement],
  );
  const [insurer, other, rentAlone, landlord] = movements.map(({ id }) => id);
  // The landlord's 120 is left out, as it settles an invoice below.
  for (const txn_id of [insurer, other, rentAlone]) {
    const category = txn_id === rentAlone ? "loyer" : "assurance";
    const params = { txn_id, category, justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  }
  // The lease names its rent without VAT.
  const rent = await desk.invoice({ date_facture: since("05-01") });
  const lignes = [{ type: "TXN", txn_id: landlord, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: rent, lignes });
  // AXA took the same 95 but isn't the insurer of the contract, so April stays open there. The
  // rent of March has no payment; April is paid directly and May through its invoice, 120 against
  // an instalment of 100.
  expect(await recorded()).toMatchObject([{ paid: [3] }, { due: 3, paid: [4, 5] }, {}]);

  // Whoever deletes it has decided so.
  const [{ id } = { id: "" }] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM commitment WHERE source_doc_id = $1",
    [lease],
  );
  const deletion = { entity: "commitment", action: "DELETE", params: { id } };
  await desk.books.done("entity_action", deletion);
  // The paper keeps its `contract_recorded` mark after the deletion, so reading it again with 110
  // inserts nothing: insurance and guarantee remain.
  await desk.correct(lease, { montant_periode: 110 });
  expect(await recorded()).toHaveLength(2);
});
