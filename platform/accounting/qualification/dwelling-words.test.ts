/*
 * Books purchases in a company's real books and reads from the resulting entries whether their VAT
 * was set apart on an account that starts with 445. The first test compares a company before and
 * after it turns to letting, so its first purchase has to be booked before the settings change.
 * The second books three management fees at the start and then adds rents one by one, reading the
 * same entries again after each step. Both open books of their own and close them at the end.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

test("who lets a flat beside a shop gets the VAT of what was bought for the shop alone", async () => {
  const desk = await openBookkeeping();
  // The description also serves as the invoice number, which keeps the pieces apart. A piece
  // without an entry gives `undefined`, which matches neither `true` nor `false`, so a purchase
  // that waits for an answer fails the test too.
  const deducted = async (description: string, accounting_category: string, rate = 20) => {
    const piece = await desk.invoice({
      numero_facture: description,
      description,
      accounting_category,
      rent_details: undefined,
      montants: {
        ttc: 100 + rate,
        has_taxes: true,
        detail_ht: [{ montant_ht: 100, taux_tva: rate.toFixed(2) }],
      },
    });
    const [entry] = await desk.entriesOf(piece);
    return entry?.lines.some((line) => line.startsWith("445"));
  };
  // A builder's subcontractor works on other people's dwellings.
  expect(await deducted("Carrelage", "entretien_reparation", 10)).toBe(true);
  // From here on the company lets property. The tiles above, works at 10 %, would now count as
  // bought for a dwelling.
  const lets = { regime_imposition: "IR", categorie_activite: "SCI" };
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, ...lets });
  // The last column tells whether the VAT comes back. Words for business premises win over those
  // for dwellings, as with the partition between both. The roof names neither and bears the full
  // 20 %, and water at 5.5 % isn't works, so the reduced rate proves nothing there.
  const bought = [
    ["Rénovation de la plomberie", "entretien_reparation", 10, false],
    ["Chauffe-eau de l’appartement", "petit_materiel", 20, false],
    ["Peinture de la boutique", "entretien_reparation", 20, true],
    ["Toiture de la maison", "entretien_reparation", 20, true],
    ["Cloison entre la boutique et l’appartement", "entretien_reparation", 20, true],
    ["Eau", "fournitures_non_stockables", 5.5, true],
  ] as const;
  // The words stand on both sides of the comparison so that a failure names its row.
  for (const [words, category, rate, isBack] of bought) {
    expect([words, await deducted(words, category, rate)]).toEqual([words, isBack]);
  }
  await desk.books.close();
});

test("a manager's fee gives its VAT back for taxed rents alone, also when the first of them comes later", async () => {
  const desk = await openBookkeeping();
  // Registered for letting, with the VAT that new companies begin with.
  const registered = { siren: monthlyRegime.siren, activite_principale: "68.20A" };
  await desk.books.done("init_company", registered);
  const rent = (buyer_name: string, vat_rate: number) =>
    desk.done("invoice_action", "CREATE", {
      buyer_name,
      issue_date: `${desk.year}-03-01`,
      accounting_category: "revenus_immeubles",
      lines: [{ description: "Loyer", unit_price: 800, vat_rate }],
    });
  const fees: string[] = [];
  for (const description of ["Gestion de mars", "Gestion, Mme Rosa", "Gestion, Fournil Petit"]) {
    const fee = { numero_facture: description, description, accounting_category: "honoraires" };
    fees.push(await desk.invoice({ ...fee, rent_details: undefined }));
  }
  // Looks the entries up anew at each call, since rents that come later change what was booked for
  // the same three fees.
  const deducted = () =>
    Promise.all(fees.map(async (id) => (await desk.entriesOf(id))[0]?.lines.includes("4458 20")));
  expect(await deducted()).toEqual([true, true, true]);
  // Rent that came by bank without an invoice names no tenant, so it can't show that the lettings
  // are free of VAT.
  const { txn_id } = await desk.movement("02", 500);
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id,
    items: [
      { role: "DIRECT", amount_eur: 500, metadata: { direct_category: "revenus_immeubles" } },
    ],
    justification: "Loyer sans facture",
  });
  expect(await deducted()).toEqual([true, true, true]);
  // Now one tenant is known and none is taxed, so all three fees lose their VAT, even the one that
  // names somebody who hasn't been billed yet.
  await rent("Mme Rosa", 0);
  expect(await deducted()).toEqual([false, false, false]);
  // With a taxed tenant the general fee and the one that names him get their VAT back. The second
  // still names an untaxed tenant alone and stays without.
  await rent("Fournil Petit", 20);
  expect(await deducted()).toEqual([true, false, true]);
  await desk.books.close();
});
