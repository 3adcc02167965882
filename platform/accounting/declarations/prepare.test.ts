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
  const write = async (day: string, ...lignes: readonly (readonly [string, number])[]) => {
    await done("od_manual_action", "CREATE", {
      ...{ type_od: "autre", date_piece: day, libelle: `Le ${day}`, justification: "Essai" },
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
  expect((await prepare()).message).toContain(`Clôturez d’abord l’exercice ${before}`);

  await done("period_action", "CLOSE", { period_id: former });
  const [opening] = await books.rows<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE decision = 'PENDING'",
  );
  await done("accounting_action", "APPROVE_ENTRY", { header_id: opening?.id });
  await prepare();
  expect(await books.rows("SELECT payable FROM fiscal_declaration")).toEqual([{ payable: 1000 }]);
  await books.close();
});
