/*
 * Two tests prepare the yearly VAT form CA12 through the tool calls and then read the stored
 * `payable`. Both set the regime to SIMPLIFIE first and look up the TVA period that ends on 31
 * December, since the form is asked for by period id. The first shows that preparing is refused
 * until the former exercise is closed and its opening entry approved. The second shows that
 * reverse-charged purchases leave the amount due as it was, and that the return can still be
 * filed.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

test("a yearly return waits for the balances of the year before", async () => {
  const desk = await openBookkeeping();
  const { books, done, call } = desk;
  await books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "SIMPLIFIE" });
  // Calendar years know the simplified regime until 2026.
  const year = Math.min(Number(desk.year), 2026);
  const before = year - 1;
  const exercise = async (of: number) => {
    const asked = { type: "EXERCICE", period_month: `${of}-06` };
    return (await done("period_action", "INITIALIZE_PERIOD", asked)).period_id;
  };
  await exercise(year);
  const former = await exercise(before);
  // The sign picks the side: above 0 is a debit, otherwise a credit of the opposite amount. A
  // balanced entry therefore sums to 0, as 6000 - 5000 - 1000 does below.
  const write = async (day: string, ...lignes: readonly (readonly [string, number])[]) => {
    await done("od_manual_action", "CREATE", {
      type_od: "autre",
      date_piece: day,
      libelle: `Le ${day}`,
      justification: "Essai",
      lignes: lignes.map(([compte, amount]) => ({
        compte,
        ...(amount > 0 ? { debit: amount } : { credit: -amount }),
      })),
    });
    await desk.approveAll();
  };
  const [vat] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1",
    [`${year}-12-31`],
  );
  const prepare = () => call("fiscal_action", "PREPARE", { period_id: vat?.id, form_code: "CA12" });

  // VAT of the year before is paid in May: it is no instalment on this year's.
  await write(`${before}-12-31`, ["512", 400], ["44551", -400]);
  await write(`${year}-05-03`, ["44551", 400], ["512", -400]);
  await write(`${year}-06-01`, ["411", 6000], ["707", -5000], ["44571", -1000]);
  // The former year has approved entries and is still open, and no approved opening entry exists
  // in the new one, so the refusal names that year.
  expect((await prepare()).message).toContain(`Clôturez d’abord l’exercice ${before}`);

  await done("period_action", "CLOSE", { period_id: former });
  // The other entries were approved as they were written, so what is pending now comes from the
  // closing. It must be approved too, because pending opening entries don't count.
  const [opening] = await books.rows<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE decision = 'PENDING'",
  );
  await done("accounting_action", "APPROVE_ENTRY", { header_id: opening?.id });
  await prepare();
  // The 1000 credited to 44571 in June is due in full; the 400 paid in May is not deducted from
  // it.
  expect(await books.rows("SELECT payable FROM fiscal_declaration")).toEqual([{ payable: 1000 }]);
  await books.close();
});

test("a yearly VAT return leaves out goods from abroad on both sides, and is settled all the same", async () => {
  const desk = await openBookkeeping();
  const { books, done, year } = desk;
  await books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "SIMPLIFIE" });
  const buy = (month: string, country_code: string, ttc: number) =>
    desk.invoice({
      numero_facture: month,
      date_facture: `${year}-${month}-03`,
      reverse_charge: true,
      accounting_category: "achat_marchandises",
      sender: { nom: `Fournisseur ${month}`, country_code },
      montants: { ttc, has_taxes: false },
    });
  await buy("03", "DE", 1500);
  await buy("04", "CN", 900);
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-1",
    date_facture: `${year}-05-02`,
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Musée" },
    accounting_category: "vente_marchandises",
    montants: {
      ttc: 12_000,
      has_taxes: true,
      detail_ht: [{ montant_ht: 10_000, taux_tva: "20.00" }],
    },
  });
  await desk.approveAll();
  const [vat] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1",
    [`${year}-12-31`],
  );
  const form = { period_id: vat?.id, form_code: "CA12" };
  const { declaration_id, to_check } = await done("fiscal_action", "PREPARE", form);
  expect(to_check).toContainEqual(expect.stringContaining("Une déclaration CA3 est due"));
  // The sale alone counts: 12,000 - 10,000 = 2000. The purchases of 1500 and 900 add nothing to
  // what is due.
  expect(await books.rows("SELECT payable FROM fiscal_declaration")).toEqual([{ payable: 2000 }]);
  const filed = await done("fiscal_action", "SUBMIT", { declaration_id });
  expect(filed.to_check).toEqual([]);
  await books.close();
});
