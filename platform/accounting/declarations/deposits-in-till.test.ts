/*
 * Plays a March in which a deposit of 900 comes by transfer and 4100 by card, then asks oddVat
 * whether the till counted the deposit as well. Papers and bank movements go through playMonths
 * into the books, and the finding is read back by the id of that month's VAT period.
 */
import { expect, test } from "vitest";
import { Database } from "../core/database";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { playMonths } from "../testing/played-months";
import type { Movement } from "../testing/tellings";
import { deposit, sale, takings } from "../testing/usual-papers";
import { oddVat } from "./odd-vat";

const desk = await openFreshBookkeeping();

const service = { accounting_category: "prestation_services", settlement_channel: "bank" };
/**
 * The net is the gross without its 10 %: 900 gives about 818.18.
 */
const at10 = (gross: number) => ({ montants: taxed(gross / 1.1, 10) });
const line = (accounting_category: string, montant_ttc: number) => ({
  ...{ accounting_category, montant_ttc },
  taux_tva: "10.00",
});

// The bank got 900 + 4100 = 5000. A till of 5000 holds the deposit that has an invoice of its own,
// so 900 is found; a till of 4100 equals the card money, and nothing is.
test.each([
  ["the whole banquet", 5000, [900]],
  ["what was left to pay", 4100, []],
])("a deposit of 900 by transfer, and a till that counts %s", async (_, counted, amounts) => {
  const papers = [
    deposit({ ...service, ...at10(900), numero_facture: "A-1", date_facture: "03-02" }),
    sale({
      ...service,
      ...at10(1500),
      description: "Banquet, solde payé par carte",
      lignes_economiques: [line("prestation_services", 1500), line("acompte_fournisseur", -900)],
    }),
    takings("Z 03-14", "03-14", 0, { ...service, ...at10(counted), paid_by_card: 4100 }),
  ];
  const moved: readonly Movement[] = [
    ["03-03", "VIR SEPA LIBRAIRIE DU PORT", 900],
    ["03-16", "REMISE CB DU 14/03", 4100],
  ];
  // Questions are answered by their code; one that isn't listed here gets undefined.
  await playMonths(desk, [{ papers, moved }], {
    answer: ({ code }) =>
      ({ invoices_counted: "all", deposits_counted: "apart", advance_to_deduct: "deduct" })[
        code as string
      ],
  });
  const [march] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-03-01`],
  );
  const database = new Database(desk.books.address);
  const found = await database.read((tx) => oddVat(tx, march?.id ?? ""));
  await database.close();
  // Findings of other signs may stand beside it and don't matter here.
  const own = found.filter(({ sign }) => sign === "depositsInTill");
  expect(own.map(({ amount }) => amount)).toEqual(amounts);
});
