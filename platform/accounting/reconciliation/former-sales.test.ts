/*
 * Checks what is offered for money that arrives just after the books were taken over from
 * elsewhere, before and after the opening balances are known. The helpers bring in till closings
 * and bank statements, and read the offers for open movements. Both tests share the same books and
 * their order counts: the first works without opening balances, which the second then brings and
 * approves.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { comeInJuly, declaredElsewhere, lastYear } from "../testing/newcomer";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
  await comeInJuly(desk, `${lastYear - 2}-03-02`);
  await declaredElsewhere(desk);
});
afterAll(() => desk.books.close());

/**
 * The whole closing is paid by card and taxed at 20 %, so 3600 with VAT gives 3000 without.
 */
const closing = (day: string, cards: number) =>
  desk.bring("FACTURE_CLIENT", {
    description: "Clôture de caisse",
    numero_facture: `Z ${day}`,
    date_facture: `${desk.year}-${day}`,
    accounting_category: "vente_marchandises",
    paid_by_card: cards,
    montants: {
      ttc: cards,
      has_taxes: true,
      detail_ht: [{ montant_ht: cards / 1.2, taux_tva: "20.00" }],
    },
    sender: { nom: "Atelier Lumen", registration_number: "123456789" },
    receiver: { nom: "Clients de passage" },
  });

/**
 * The sign only chooses the direction, as a statement's amounts have none: -480 becomes a DEBIT of
 * 480.
 */
const receive = (movements: readonly (readonly [day: string, label: string, amount: number])[]) =>
  desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: movements.map(([day, libelle, amount]) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-${day}`,
      libelle,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });

interface Open {
  readonly txn_id: string;
  readonly label: string;
  readonly likely: readonly { readonly for: string; readonly items?: readonly object[] }[];
}

async function openMovements(): Promise<readonly Open[]> {
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  return movements as readonly Open[];
}

// The closing of 31 July is later than the payout of 7 July, so it cannot be what that money was
// for.
test("the first money of books that were kept elsewhere is for what was sold and bought before", async () => {
  await closing("07-31", 3600);
  await desk.invoice({ date_facture: `${desk.year}-07-03`, numero_facture: "F-7" });
  await receive([
    ["07-07", "VIR SUMUP PAYMENTS PAYOUT 0707", 2950],
    ["07-08", "PRLV SCI DES QUAIS", -480],
  ]);
  const first = await openMovements();
  const former = { role: "DIRECT", metadata: { direct_category: "avant_reprise" } };
  // Amounts are offered without the movement's sign, so the debit of 480 appears as 480 too.
  expect(first.map(({ likely }) => likely[0]?.items)).toEqual([
    [{ ...former, amount_eur: 2950 }],
    [{ ...former, amount_eur: 480 }],
  ]);
  for (const { txn_id, likely } of first) {
    const params = { txn_id, items: likely[0]?.items, justification: "Avant" };
    await desk.done("reconciliation_action", "CREATE_GROUP", params);
  }
  const lines = await desk.books.rows<{ line: string }>(
    `SELECT account_code || ' ' || (debit - credit)::float AS line FROM journal_entry_line
     WHERE account_code ~ '^4[01]1' AND third_party_id IS NULL ORDER BY 1`,
  );
  // Debit less credit: the purchase debits 401, the takings credit 411. Neither line names a third
  // party, since nobody knows whose debts these were.
  expect(lines.map(({ line }) => line)).toEqual(["401 480", "411 -2950"]);

  // What he pays out next was sold here.
  await receive([["08-07", "VIR SUMUP PAYMENTS PAYOUT 0807", 3537]]);
  // This payout follows the closing of 3600 and is 63 short of it, yet the closing is still
  // offered first.
  const [next] = await openMovements();
  expect(next?.likely[0]?.for).toContain("Z 07-31");
});

test("balances that name who owed what go before anything else", async () => {
  const isOffered = async () => {
    const answer = await desk.done("reconciliation_action", "LIST_DIRECT_CATEGORIES", {});
    return JSON.stringify(answer).includes("avant_reprise");
  };
  expect(await isOffered()).toBe(true);
  // The only line on 411 names its third party. Once balances exist, avant_reprise is offered only
  // while a line on 401 or 411 has no name, so it goes away here.
  const lignes = [
    { compte: "411", debit: 500, tiers_name: "Payelo" },
    { compte: "511", debit: 100 },
    { compte: "101", credit: 600 },
  ];
  await desk.approve(
    await desk.bring("OPENING_BALANCES", { date_piece: `${desk.year}-07-01`, lignes }),
  );
  expect(await isOffered()).toBe(false);
  await receive([["07-02", "VIR PAYELO PAYOUT 0207", 200]]);
  const movements = await openMovements();
  // Found by its label, because the payout of 3537 from the test before was never matched and is
  // still open.
  const payout = movements.find(({ label }) => label.includes("PAYELO"));
  expect(payout?.likely[0]?.for).toContain("Balance d’ouverture");
});
