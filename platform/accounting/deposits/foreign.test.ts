/*
 * Purchases from abroad are booked less a deposit, either as services in euros or as goods in
 * dollars. For the goods, the two transfers fix what was paid in euros, and the cases differ in
 * whether the deposit has its own bill, and when that comes. Papers come first, then the VAT
 * answer, then the matching of the transfers, and the approval of everything last, before the
 * balances are compared.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";

const desk = await openFreshBookkeeping();

const goods = "achat_marchandises";
const deposit = {
  description: "Deposit",
  montant_ht: -7200,
  accounting_category: "acompte_fournisseur",
};

/**
 * What is passed last wins, so a test can replace the currency or add lines.
 */
const paper = (nature: string, month: string, ttc: number, more: object = {}) =>
  desk.bring(nature, {
    numero_facture: `PC-${month}`,
    date_facture: `${desk.year}-${month}-10`,
    montants: { ttc, has_taxes: false, montant_non_taxable: ttc },
    accounting_category: goods,
    devise: "USD",
    sender: { nom: "Porcelaines de Canton", country_code: "CN" },
    receiver: { nom: "Atelier Lumen" },
    ...more,
  });

/** A transfer in dollars, whose sum in euros the bank tells. */
async function transfer(month: string, dollars: string, montant: number) {
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      {
        type: "MOUVEMENT",
        date_operation: `${desk.year}-${month}-20`,
        libelle: `VIR INTL PORCELAINES DE CANTON ${dollars} USD`,
        sens: "DEBIT",
        montant,
      },
    ],
  });
  const [found] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [statement],
  );
  // The match is left to the caller, since the paper to pay may not be known when the transfer
  // comes in.
  return async (document_id: string) => {
    const items = [{ role: "PAYMENT", amount_eur: montant, document_id }];
    const group = { txn_id: found?.id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  };
}

const answer = (document_id: string, code: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution: { action } });

/** Customs take the VAT on all of it: nothing was due on the deposit. */
const balances = (price: number, vat: number, loss?: number) => ({
  512: -21_545.45,
  607: price,
  44566: vat,
  44571: -vat,
  ...(loss && { 656: loss }),
});

test("services from abroad less their deposit ask about the VAT on the rest", async () => {
  const accounting_category = "sous_traitance";
  const own = { accounting_category, devise: "EUR" };
  const first = await paper("ACOMPTE_FOURNISSEUR", "07", 900, own);
  await answer(first, "tva_treatment_undetermined", "usual");
  const lignes_economiques = [
    { montant_ht: 2720, accounting_category },
    { ...deposit, montant_ht: -900 },
  ];
  const invoice = await paper("FACTURE_FOURNISSEUR", "10", 1820, { ...own, lignes_economiques });
  // The rest is 2,720 − 900 = 1,820, and 20 % of it is 364.
  expect((await desk.questionsOf(invoice))[0]?.description).toContain("(364,00");
});

// The bank pays 6,545.45 + 15,000 = 21,545.45 in each case. With a billed deposit, that is the
// price of the goods. Without one, all 24,000 dollars count at the rate of the last transfer,
// 16,800 / 15,000 = 1.12, which gives 21,428.57 and a loss of 116.88.
test.each([
  ["billed", undefined, balances(21_545.45, 4309.09)],
  ["billed, and read as owed by its buyer", true, balances(21_545.45, 4309.09)],
  ["paid on a pro-forma", undefined, balances(21_428.57, 4285.71, 116.88)],
  ["paid on a pro-forma, whose bill comes late", undefined, balances(21_428.57, 4285.71, 116.88)],
])("an import less its deposit in dollars, %s", async (kind, reverse_charge, expected) => {
  const payDeposit = await transfer("07", "7200,00", 6545.45);
  // A function, because the late bill may only come once both transfers are matched.
  const bill = () => paper("ACOMPTE_FOURNISSEUR", "07", 7200, { reverse_charge });
  const first = kind.startsWith("billed") ? await bill() : undefined;
  const lignes_economiques = [{ montant_ht: 24_000, accounting_category: goods }, deposit];
  const invoice = await paper("FACTURE_FOURNISSEUR", "10", 24_000, { lignes_economiques });
  const payRest = await transfer("10", "16800,00", 15_000);
  await answer(invoice, "tva_treatment_undetermined", "usual");
  // Without a bill of its own, the deposit's transfer is matched with the final invoice, like the
  // rest.
  await payDeposit(first ?? invoice);
  await payRest(invoice);
  // The late bill is turned down, so the balances have to be those of the case without any bill.
  if (kind.endsWith("late")) await answer(await bill(), "deposit_invoiced", "reject");
  await desk.approveAll();
  expect(await desk.balances()).toEqual(expected);
});
