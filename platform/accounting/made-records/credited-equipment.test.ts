/*
 * Buys computers from one shop, lets the shop credit them in part or in full, and checks that
 * register, depreciation plan and accounts agree afterwards. Bills and credit notes share their
 * sender and category, which is what ties a note to equipment; where two computers could be meant,
 * the test answers the question itself. A part credit lowers the price without waiting for
 * approval, while a full one waits until the papers are approved. The register is read as a whole,
 * so a test counts on finding no equipment left by the one before.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

const paper = (day: string, net: number, more: object = {}) =>
  desk.invoice({
    numero_facture: `F-${day}`,
    date_facture: `${desk.year}-${day}`,
    accounting_category: "immo_materiel_informatique",
    sender: { nom: "Micro Port" },
    montants: taxed(net),
    ...more,
  });
const creditNote = (day: string, net: number) => paper(day, net, { is_avoir: true });

/**
 * The bill comes first because the equipment names it as its source, with the same day and net
 * price. Nothing is approved here, so that a test decides with settle when the purchase counts as
 * final.
 */
async function buy(label: string, day: string, net: number) {
  const bill = await paper(day, net);
  const params = {
    label,
    source_doc_id: bill,
    account_code: "2183",
    useful_life_months: 36,
    acquisition_date: `${desk.year}-${day}`,
    acquisition_amount: net,
  };
  const asset = { entity: "fixed_asset", action: "CREATE", params };
  return { bill, id: String((await desk.books.done("entity_action", asset)).id) };
}
async function settle(...pieces: readonly string[]) {
  for (const piece of pieces) {
    await desk.skipPayment(piece);
    await desk.approve(piece);
  }
}
const tell = (document_id: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "asset_credited",
    resolution: { action },
  });
const codes = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);
const register = async () =>
  Object.fromEntries(
    (
      await desk.books.rows<{ label: string; price: number }>(
        "SELECT label, acquisition_amount AS price FROM fixed_asset ORDER BY created_at",
      )
    ).map(({ label, price }) => [label, price]),
  );
/** What the accounts hold, which the register has to hold too. */
const booked = async () =>
  (
    await desk.books.rows<{ sum: number }>(
      `SELECT sum(debit - credit) FROM journal_entry_line WHERE account_code = '2183'`,
    )
  )[0]?.sum;

/**
 * The approval matters as much as the posting: once the loss is approved, a full credit books the
 * computer out instead of deleting its record.
 */
async function writeOff() {
  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${desk.year}-01-01`],
  );
  await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id });
  await desk.approveAll();
}
/** What the accounts hold of equipment, and what it cost or brought. */
const held = () => desk.balances("^[267]");

test("a computer that is refunded after it lost value gives that back, and loses no more", async () => {
  const { bill } = await buy("A", "07-01", 1500);
  await settle(bill);
  await writeOff();
  // Six of 36 months, July to December: 1500 × 6 / 36 = 250.
  expect(await held()).toEqual({ 2183: 1500, 28183: -250, 6811: 250 });
  const note = await creditNote("12-31", 1500);
  await settle(note);
  await writeOff();
  // A plan that still ran would have added to 6811. It stays at 250, 7811 gives the same 250 back,
  // and 2183 and 28183 come to zero and drop out of the balances.
  expect(await held()).toEqual({ 6811: 250, 7811: -250 });

  // Its credit note was a mistake.
  const taken = { document_id: note, date_piece: `${desk.year}-12-31` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
  expect(await held()).toEqual({ 2183: 1500, 28183: -250, 6811: 250 });
  expect(await desk.books.rows("SELECT status, disposal_date FROM fixed_asset")).toEqual([
    { status: "ACTIVE", disposal_date: null },
  ]);
});

test("a part that is refunded after the first year is written off no more", async () => {
  const { bill, id } = await buy("A", "07-01", 1500);
  await settle(bill);
  await writeOff();
  await settle(await creditNote("12-31", 300));
  expect(await register()).toEqual({ A: 1200 });
  const plan = await desk.books.rows<{ sum: number }>(
    "SELECT sum(amount) FROM depreciation_schedule WHERE fixed_asset_id = $1",
    [id],
  );
  // The 250 of the first year are part of this sum, which leaves 1200 - 250 = 950 for the years
  // after.
  expect(plan).toEqual([{ sum: 1200 }]);
});

test("the computer at the price of its credit note is offered first", async () => {
  await buy("A", "02-01", 1500);
  await buy("B", "03-01", 1400);
  const [asked] = await desk.questionsOf(await creditNote("04-01", 1500));
  expect(asked?.resolution_schema?.choices?.[0]?.label).toContain("A (");
});

test("of two computers from one shop the one goes that was sent back, and the next one stays", async () => {
  const [first, second] = [await buy("A", "02-01", 1500), await buy("B", "03-01", 1500)];
  const note = await creditNote("04-01", 1500);
  expect(await codes(note)).toContain("asset_credited");
  await tell(note, first.id);
  // The credit takes all of A, 1500 - 1500 = 0, so it has to wait for the approvals and changes no
  // price yet.
  expect(await register()).toEqual({ A: 1500, B: 1500 });
  await settle(first.bill, second.bill, note);
  expect(await register()).toEqual({ B: 1500 });
  const third = await buy("C", "05-01", 7500);
  await settle(third.bill);
  // The note carries A's record since that went, and is passed over when C arrives from the same
  // shop.
  expect(await register()).toEqual({ B: 1500, C: 7500 });
  expect(await booked()).toBe(9000);

  // Its credit note was a mistake.
  const taken = { document_id: note, date_piece: `${desk.year}-12-31` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
  expect(await register()).toEqual({ A: 1500, B: 1500, C: 7500 });
  expect(await booked()).toBe(10_500);
  await desk.correct(note, { montants: taxed(300) });
  // Bringing A back dropped the earlier answer, so the note asks again and can be told B this
  // time: 1500 - 300 = 1200.
  expect(await codes(note)).toContain("asset_credited");
  await tell(note, second.id);
  expect(await register()).toEqual({ A: 1500, B: 1200, C: 7500 });
});

test("a computer that was sent back takes nothing off the one that is bought in its place", async () => {
  const broken = await buy("A", "02-01", 6000);
  const note = await creditNote("04-01", 6000);
  await settle(broken.bill, note);
  expect(await register()).toEqual({});
  const { bill } = await buy("B", "05-01", 7500);
  await settle(bill);
  // Were the note still counted against equipment of this account, B would stand at 7500 - 6000 =
  // 1500.
  expect(await register()).toEqual({ B: 7500 });
});

test("who is told another one, or none, puts the first one's price right", async () => {
  const [first, second] = [await buy("A", "02-01", 1500), await buy("B", "03-01", 1500)];
  const note = await creditNote("04-01", 200);
  await tell(note, first.id);
  expect(await register()).toEqual({ A: 1300, B: 1500 });
  const removal = { entity: "document", action: "DELETE", params: { id: first.bill } };
  await desk.books.done("entity_action", removal);
  // A went with its bill, so the answer names nothing any more. B is the one computer left that
  // fits, and takes the 200 without a question: 1500 - 200 = 1300.
  expect(await register()).toEqual({ B: 1300 });
  await desk.books.done("entity_action", { ...removal, params: { id: second.bill } });
  expect((await desk.entriesOf(note))[0]?.lines).toContain("6063 -200");
});

test("a credit note is a charge less once the computer turns out to be somebody else's", async () => {
  const { bill } = await buy("A", "02-01", 1500);
  const note = await creditNote("04-01", 200);
  expect((await desk.entriesOf(note))[0]?.lines).toContain("2183 -200");
  // Bill and note now have different senders, so the note finds no equipment to lower.
  await desk.correct(bill, { sender: { nom: "Bureau Vert" } });
  expect((await desk.entriesOf(note))[0]?.lines).toContain("6063 -200");
});

test("a credit note on none of them is a charge less", async () => {
  await buy("A", "02-01", 1500);
  await buy("B", "03-01", 1500);
  const note = await creditNote("04-01", 200);
  await tell(note, "other");
  expect((await desk.entriesOf(note))[0]?.lines).toContain("6063 -200");
  expect(await register()).toEqual({ A: 1500, B: 1500 });
});
