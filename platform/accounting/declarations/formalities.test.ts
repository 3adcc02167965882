/*
 * Checks what the formalities print and which fees count towards them, from entries, invoices and
 * payments written into fresh books. Each test opens its own bookkeeping, since regimes and
 * opening balances would disturb the others, and closes it at the end. Entries are approved before
 * the forms are read. The first two tests go through findFiling and formalitySections, as a
 * printed proof does; the last asks the database function fees_paid directly.
 */
import { expect, test } from "vitest";
import { Database } from "../core/database";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { takeOver } from "../testing/former-books";
import { findFiling } from "./filing";
import { formalitySections } from "./formalities";

// The exercise closes in June, so it spans two calendar years and shows which sums follow the
// exercise and which the calendar.
test("fees count with their VAT, dividends when they are paid, and people by calendar years", async () => {
  const desk = await openBookkeeping();
  const { books } = desk;
  const june = { ...monthlyRegime, closing_month: 6, closing_day: 30 };
  const { exercises } = await books.done("init_fiscal_config", june);
  // The year is that in which the exercise ends: autumn days of year - 1 and spring days of year
  // lie in the same exercise.
  const [{ period_id, end_date }] = exercises as [{ period_id: string; end_date: string }];
  const year = Number(end_date.slice(0, 4));
  // Amounts above 0 are debits, the others credits. The label matters: without a third party it
  // comes back as the name of who got the fees.
  const write = (day: string, ...lignes: readonly (readonly [string, number])[]) =>
    desk.done("od_manual_action", "CREATE", {
      type_od: "autre",
      date_piece: day,
      libelle: `Le ${day}`,
      justification: "Essai",
      lignes: lignes.map(([compte, amount]) => ({
        compte,
        ...(amount > 0 ? { debit: amount } : { credit: -amount }),
      })),
    });
  // In the exercise but in the calendar year before, so these 900 must be missing from the pay of
  // 1000 expected below.
  await write(`${year - 1}-12-20`, ["641", 900], ["421", -900]);
  await write(`${year}-02-10`, ["641", 1000], ["421", -1000]);
  // A dividend of 5000 is decided and 3000 of it paid; the 3000 are what counts.
  await write(`${year}-03-10`, ["110", 5000], ["457", -5000]);
  await write(`${year}-04-10`, ["457", 3000], ["512", -3000]);
  // 2100 and 420 of VAT not due yet make 2520, above the limit of 2400 that the net alone wouldn't
  // reach.
  await write(`${year}-05-10`, ["6226", 2100], ["4458", 420], ["401", -2520]);
  // The VAT is both deducted and owed by the buyer, so the recipient got 2300. Adding the 460
  // would wrongly lift him above the limit.
  await write(`${year}-05-11`, ["6226", 2300], ["44566", 460], ["4452", -460], ["401", -2300]);
  // Booked on 408 and not on 401: however large, these fees aren't expected among those paid.
  await write(`${year}-05-30`, ["6226", 9000], ["408", -9000]);
  const bill = (numero_facture: string, nom: string, ht: number) =>
    desk.invoice({
      numero_facture,
      date_facture: `${year - 1}-08-12`,
      sender: { nom },
      accounting_category: "honoraires",
      montants: {
        ttc: ht * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
      },
    });
  // The bank movement is negative because money leaves, while the reconciled amount is positive.
  const pay = async (document: string, month: string, amount: number, inYear = year - 1) => {
    const { txn_id } = await desk.movement(month, -amount, undefined, `${inYear}-${month}-20`);
    const lignes = [{ type: "TXN", txn_id, amount }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: document, lignes });
  };
  // Paid in the exercise, just at the limit, and in another exercise than it was billed.
  await pay(await bill("H-1", "Cabinet Sarda", 2100), "09", 2520);
  // 2000 and its VAT make exactly 2400, which is not more than the limit, so the notary stays out.
  await pay(await bill("H-2", "Notaire", 2000), "10", 2400);
  // Paid on 20 July, after the exercise closed on 30 June.
  await pay(await bill("H-3", "Avocate", 5000), "07", 6000, year);
  await desk.approveAll();

  const das2 = "SELECT status FROM fiscal_obligation WHERE period_id = $1 AND form_code = 'DAS2'";
  expect(await books.rows(das2, [period_id])).not.toEqual([{ status: "EXEMPT" }]);
  const database = new Database(books.address);
  const rowsOf = (form: string) =>
    database.read(async (tx) => {
      const sections = await formalitySections(tx, await findFiling(tx, period_id, form));
      return sections.flat().flatMap((one) => (one.kind === "table" ? one.rows : []));
    });
  // The empty SIREN cell leaves two blanks in a row, and sums may hold no-break spaces; both
  // become one plain space.
  const written = async (form: string) =>
    (await rowsOf(form)).map(({ cells }) => cells.join(" ").replace(/\s+/g, " "));
  expect(await written("REVENU_DIRIGEANT")).toEqual([
    "457 Associés : dividendes à payer 3 000,00 €",
    "641 Rémunérations du personnel 1 000,00 €",
  ]);
  expect(await written("DAS2")).toEqual([
    ...["Cabinet Sarda 2 520,00 €", `Le ${year}-05-10 2 520,00 €`, "Total 5 040,00 €"],
  ]);
  // Without corporate tax the result is theirs, and nothing that they took of it counts.
  await write(`${year}-06-02`, ["512", 20_000], ["706", -20_000]);
  await desk.approveAll();
  await books.done("init_fiscal_config", { ...june, regime_imposition: "IR" });
  // Sales of 20 000 less pay of 1900, fees by entry of 13 400 and invoices of 9100 before VAT give
  // -4400.
  expect(await written("REVENU_DIRIGEANT")).toEqual(["Déficit (2033B, case 372) 4 400,00 €"]);
  await books.done("init_fiscal_config", {
    ...june,
    regime_imposition: "IR",
    regime_fiscal: "MICRO",
  });
  // In the micro regime receipts are declared and charges play no part.
  expect(await written("REVENU_DIRIGEANT")).toEqual(["Prestations de services 20 000,00 €"]);
  await database.close();
  await books.close();
});

// The opening balances hold 1800 with a name, 2700 without one, and rents of 1000. Their VAT of
// 900 is one sum that can't be shared out among them.
test("fees and rents of former books are declared too, though nobody knows here who got them", async () => {
  const desk = await openBookkeeping();
  await desk.done("od_manual_action", "CREATE", {
    type_od: "soldes_depart",
    libelle: "Soldes de départ",
    justification: "Balance",
    date_piece: `${desk.year}-10-01`,
    lignes: [
      { compte: "6226", libelle: "Honoraires Me Delcourt", debit: 1800 },
      { compte: "6226", debit: 2700 },
      { compte: "6132", debit: 1000 },
      { compte: "44566", debit: 900 },
      { compte: "512", credit: 6400 },
    ],
  });
  await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    libelle: "Me Delcourt",
    justification: "Acte",
    date_piece: `${desk.year}-11-10`,
    lignes: [
      { compte: "6226", debit: 720 },
      { compte: "512", credit: 720 },
    ],
  });
  await desk.approveAll();
  const [due] = await desk.books.rows<{ period_id: string; status: string }>(
    `SELECT period_id, status FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code = 'DAS2' AND extract(year FROM end_date) = $1`,
    [desk.year],
  );
  expect(due?.status).not.toBe("EXEMPT");
  const database = new Database(desk.books.address);
  const printed = await database.read(async (tx) => {
    const sections = [];
    for (const code of ["DAS2", "DECLOYER"]) {
      const filing = await findFiling(tx, due?.period_id ?? "", code);
      sections.push(await formalitySections(tx, filing));
    }
    // The blanks within sums are made plain so that the patterns below can match them.
    return JSON.stringify(sections).replace(/\s/g, " ");
  });
  // The empty text between name and sum is the SIREN. DAS2 was pushed first, so its 2700 come
  // before the 1000 of rent.
  expect(printed).toMatch(/soldes de départ","","2 700,00 €.*soldes de départ","","1 000,00 €/);
  // Below the limit since, he may be above it with what he got before.
  expect(printed).toMatch(/Me Delcourt","","1 800,00 €.*Me Delcourt","","720,00 €/);
  await database.close();
  await desk.books.close();
});

// Twelve entries of 240 are each far below the limit; together they make 2880, which has to be
// declared.
test("an accountant whose bills another program booked month by month got one sum", async () => {
  const desk = await openBookkeeping();
  const bill = ["6226 200", "44566 40", "401 Sarda -240"] as const;
  await takeOver(
    desk,
    Array.from({ length: 12 }, (_, month) => [
      `${String(month + 1).padStart(2, "0")}15 AC`,
      ...bill,
    ]),
  );
  // A due date in the next year picks the DAS2 of the year that was taken over.
  const fees = await desk.books.rows(
    `SELECT status, name, amount::float FROM fiscal_obligation, fees_paid(period_id)
     WHERE form_code = 'DAS2' AND due_date BETWEEN $1 AND $2`,
    [`${Number(desk.year) + 1}-01-01`, `${Number(desk.year) + 1}-12-31`],
  );
  expect(fees).toEqual([
    { status: expect.not.stringMatching("EXEMPT"), name: "Sarda", amount: 2880 },
  ]);
  await desk.books.close();
});
