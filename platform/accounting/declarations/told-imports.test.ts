/*
 * Checks on trial books how import bases copied into a CA3 act on its boxes and on the question
 * that asks for them. The first test follows the figures from invoices to an answer, then to a
 * deduction share and back again. The second goes through three periods in a row, and the last
 * calls notArrived directly, without books. Each of the first two opens books of its own and
 * closes them when it ends, so no figures pass from one to the other.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { notArrived } from "./imports-under-way";

test("what the tax office holds of imports takes the place of their invoices, in all lines that follow", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  await desk.invoice({
    accounting_category: "petit_materiel",
    montants: { ttc: 1200, has_taxes: true, detail_ht: [{ montant_ht: 1000, taux_tva: 20 }] },
  });
  await desk.invoice({
    accounting_category: "achat_marchandises",
    montants: { ttc: 1200, has_taxes: false, montant_non_taxable: 1200 },
    sender: { nom: "Thés de Hangzhou", country_code: "CN" },
    fiscal_categories: [{ category_type: "type_operation_tva", value: "importation" }],
  });
  const waiting = await desk.books.rows<{ id: string }>(
    `SELECT id FROM document WHERE blocking_reasons @> '[{"code": "no_match"}]'`,
  );
  for (const { id } of waiting) await desk.skipPayment(id);
  await desk.approveAll();
  // The invoices above carry no date of their own: the figures expected below hold because they
  // count in March.
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-03-01`],
  );
  const given = { period_id: period?.id, form_code: "CA3" };
  const boxes = async () =>
    (
      await desk.books.rows<{ box: string }>(
        `SELECT cell_ref || ' ' || amount AS box FROM form_cell_values($1, 'CA3')
         WHERE amount <> 0 AND cell_ref ~ '^(A4|I.|16|20|24|25)_' ORDER BY cell_ref`,
        [period?.id],
      )
    ).map(({ box }) => box.replace("_TAXE", "").replace("_BASE_HT", " HT"));
  expect(await boxes()).toEqual([
    "16 240",
    "20 440",
    "24 240",
    "25 200",
    "A4 HT 1200",
    "I1 HT 1200",
    "I1 240",
  ]);
  const asked = await desk.done("fiscal_action", "PREPARE", given);
  expect(String(asked.to_check)).toMatch(/Importations.*1.200.*fait foi/);
  expect(asked.to_tell).toContainEqual(expect.objectContaining({ cell_ref: "I4_BASE_HT" }));

  // Duties and transport belong to its base, and tea has a rate of its own.
  const tell = (amount: number | null) =>
    desk.done("fiscal_action", "UPSERT_INPUTS", {
      ...given,
      inputs: [{ cell_ref: "I4_BASE_HT", amount }],
    });
  const answer = await tell(1300);
  expect(String(answer.to_check)).not.toContain("Importations");
  expect(await boxes()).toEqual([
    "16 72",
    "20 272",
    "24 72",
    "25 200",
    "A4 HT 1300",
    "I4 HT 1300",
    "I4 72",
  ]);
  const share = { cell_ref: "22A", amount: 80 };
  await desk.done("fiscal_action", "UPSERT_INPUTS", { ...given, inputs: [share] });
  expect(await boxes()).toEqual(expect.arrayContaining(["16 72", "20 218", "24 58", "25 146"]));
  // Null takes the answer back, and the invoice's own base returns on I1.
  await tell(null);
  expect(await boxes()).toContain("I1 HT 1200");
});

test("goods that arrive by sea are asked for in the months after their invoice, until they are told", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const invoice = await desk.invoice({
    accounting_category: "achat_marchandises",
    date_facture: `${desk.year}-10-10`,
    montants: { ttc: 22_000, has_taxes: false, montant_non_taxable: 22_000 },
    sender: { nom: "Porcelaines de Canton", country_code: "CN" },
    fiscal_categories: [{ category_type: "type_operation_tva", value: "importation" }],
  });
  await desk.skipPayment(invoice);
  await desk.approveAll();
  const periods = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date >= $1 ORDER BY start_date LIMIT 3",
    [`${desk.year}-10-01`],
  );
  const [october, november, december] = periods.map(({ id }) => ({
    period_id: id,
    form_code: "CA3",
  }));
  const asks = async (place: object | undefined) =>
    String((await desk.done("fiscal_action", "PREPARE", { ...place })).to_check).includes(
      "Importations",
    );
  const tell = (place: object | undefined, amount: number) =>
    desk.done("fiscal_action", "UPSERT_INPUTS", {
      ...place,
      inputs: [{ cell_ref: "I1_BASE_HT", amount }],
    });
  expect(await asks(october)).toBe(true);
  // Zero is an answer too: it ends October's question, but the goods are still awaited, so
  // November asks.
  await tell(october, 0);
  expect([await asks(october), await asks(november)]).toEqual([false, true]);
  // Duties and transport belong to it.
  await tell(november, 26_512);
  const boxes = await desk.books.rows(
    `SELECT cell_ref, amount FROM form_cell_values($1, 'CA3') WHERE cell_ref ~ '^(16|20|24|32)_TAXE' ORDER BY 1`,
    [november?.period_id],
  );
  expect(boxes).toEqual([
    { cell_ref: "16_TAXE", amount: 5302 },
    { cell_ref: "20_TAXE", amount: 5302 },
    { cell_ref: "24_TAXE", amount: 5302 },
    { cell_ref: "32_TAXE", amount: 0 },
  ]);
  expect([await asks(november), await asks(december)]).toEqual([false, false]);
});

test("of several ships the one that is still at sea is asked for", () => {
  const shipped = (day: string, amount: number) => ({ day, amount });
  const [first, second] = [shipped("2026-09-20", 24_000), shipped("2026-11-05", 20_000)];
  // The 26 500 told is enough for the first ship's 24 000 but not for both, which make 44 000.
  // With 0 told, as below, both are still awaited.
  expect(notArrived([first, second], [shipped("2026-11-30", 26_500)])).toEqual([second]);
  expect(notArrived([first, second], [shipped("2026-10-31", 0)])).toEqual([first, second]);
});
