/*
 * Checks that a bank debit for leased equipment gets its VAT from the lessor's schedule of rents,
 * whichever of the two comes first. One test settles the debit with the rent that is proposed for
 * it; the other approves a plain rent payment and brings the schedule afterwards. Both work on one
 * set of books, opened before them, so the entries of the first are still there in the second.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * Two instalments of 226.80 with VAT included: 37.80 of VAT leaves 189 net.
 */
const rents = (lessor: string, montant_tva: number) =>
  desk.bring("ENGAGEMENT", {
    type_engagement: "autre",
    organisme: lessor,
    objet: "Location de fauteuils",
    date_debut: `${desk.year}-03-05`,
    echeances: ["03-05", "04-05"].map((day) => ({
      date_echeance: `${desk.year}-${day}`,
      montant_total: 226.8,
      montant_tva,
    })),
  });

test("a rent of leased equipment is paid by the list that bills them all, with its VAT", async () => {
  await rents("Armor Location", 37.8);
  // Both debits have the same day and amount, so the payee alone tells the rent from the other
  // one, which must get no proposal.
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: ["ARMOR LOCATION CTR 88412", "PONANT TELECOM"].map((payee) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-03-05`,
      libelle: `PRLV SEPA ${payee}`,
      sens: "DEBIT",
      montant: 226.8,
    })),
  });
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const [rent, other] = movements as { txn_id: string; likely: { for: string; items: object }[] }[];
  expect(other?.likely).toEqual([]);
  expect(rent?.likely[0]?.for).toContain("Armor Location");
  const params = { txn_id: rent?.txn_id, items: rent?.likely[0]?.items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", params);
  const [entry] = await desk.entriesOf(statement);
  expect(entry?.lines).toEqual(["512 -226.8", "6135 189", "44566 37.8"]);
});

test("the list that comes after a rent was approved brings its VAT back", async () => {
  const { txn_id, statement } = await desk.movement("04", -226.8);
  const items = [{ role: "DIRECT", amount_eur: 226.8, metadata: { direct_category: "loyer" } }];
  const params = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", params);
  await desk.approve(statement);
  await rents("Mouvement", 37.8);
  // Sums all that was booked for this bank line, so the result holds however the correction was
  // written; accounts that cancel out drop from the list.
  const corrected = await desk.books.rows(
    `SELECT account_code AS account, sum(debit - credit) AS amount FROM journal_entry_line
     JOIN journal_entry_header header ON header.id = header_id
     WHERE source_txn_id = $1 GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY 1`,
    [txn_id],
  );
  expect(corrected).toEqual([
    { account: "44566", amount: 37.8 },
    { account: "512", amount: -226.8 },
    { account: "6135", amount: 189 },
  ]);
});
