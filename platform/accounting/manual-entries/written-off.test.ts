/*
 * Writes entries that end a debt without a payment, then checks the remarks, the refusals and what
 * stays owed. The tests up to the refusals share one desk and its invoices, so their order counts:
 * the refusals need V-2, which the first test leaves open. The last three open books of their own,
 * because they compare everything that is owed, read the plan or file a return. Sales carry 20%
 * VAT, so 400 before tax is an invoice of 480.
 */
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * The category decides where the VAT goes: that of prestation_services waits on 4458 until
 * payment, that of vente_marchandises is on 44571 at once. The default for "own" is read at each
 * call, when beforeAll has already set the desk.
 */
const sale = (numero_facture: string, ht: number, accounting_category: string, own = desk) =>
  own.bring("FACTURE_CLIENT", {
    numero_facture,
    date_facture: `${own.year}-04-02`,
    accounting_category,
    montants: {
      ttc: ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
    },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Garage Petit" },
  });

/**
 * Reads desk.year, so it can only be called inside a test. Those with their own books put their
 * own date_piece over it.
 */
const entry = (lignes: readonly object[]) => ({
  type_od: "autre",
  date_piece: `${desk.year}-06-30`,
  libelle: "Créance abandonnée",
  justification: "Le client ne paiera plus.",
  lignes,
});

const owed = () =>
  desk.books.rows("SELECT open_balance AS open FROM v_owed ORDER BY doc_date, open_balance");

/**
 * The balances come in the order of the ids, not of the arguments.
 */
const left = async (...ids: readonly string[]) =>
  (
    await desk.books.rows<{ left: number }>(
      "SELECT left_to_pay AS left FROM v_open_doc_balance WHERE id = ANY ($1) ORDER BY id",
      [ids],
    )
  ).map((row) => row.left);

test("an invoice that an entry gives up is settled, though its customer owes others", async () => {
  const lost = await sale("V-1", 400, "vente_marchandises");
  const other = await sale("V-2", 100, "vente_marchandises");
  await desk.approve(lost);
  await desk.approve(other);
  // Only the line on 411 names the invoice, since that is the account on which it is owed: 400 of
  // loss and 80 of VAT make up its 480.
  const lines = [
    { compte: "654", debit: 400 },
    { compte: "44571", debit: 80 },
    { compte: "411", credit: 480, document_id: lost },
  ];
  const { id, to_check } = await desk.done("od_manual_action", "CREATE", entry(lines));
  expect(to_check).toEqual([
    expect.stringMatching(/somme de 400,00.€ \(prix hors taxe\) et pour la somme de 80,00.€ \(TVA/),
  ]);
  // The entry counts as soon as it is created: V-1 is gone and only the 120 of V-2 stay. Approving
  // it must not take them off a second time, hence the same check after it.
  expect(await owed()).toEqual([{ open: 120 }]);
  await desk.approve(String(id));
  expect(await owed()).toEqual([{ open: 120 }]);
  // Amounts in a group have no sign: 480 of the invoice and 480 of the entry add up to 960.
  expect(
    await desk.books.rows(
      `SELECT is_balanced, (SELECT sum(amount) FROM lettering_item WHERE group_id = lettering_group.id) AS sum FROM lettering_group`,
    ),
  ).toEqual([{ is_balanced: true, sum: 960 }]);
  const reverse = (document_id: unknown) =>
    desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
      document_id,
      date_piece: `${desk.year}-06-30`,
    });
  // Once the entry is reversed, the whole invoice is owed again, so the same lines can be written
  // anew.
  await reverse(id);
  expect(await left(lost)).toEqual([480]);
  const again = await desk.done("od_manual_action", "CREATE", entry(lines));
  await desk.approve(String(again.id));
  // The second entry still ends the invoice here, so reversing the invoice has to point to it, by
  // its libelle.
  expect((await reverse(lost)).to_check).toEqual([expect.stringContaining("Créance abandonnée")]);
});

test("a discount ends what a payment left open, and no VAT of it is declared", async () => {
  const work = await sale("P-1", 1000, "prestation_services");
  // The invoice is 1200, so 24 stay open: a discount of 20 and its VAT of 4.
  const { txn_id } = await desk.movement("05", 1176);
  const items = [{ role: "PAYMENT", document_id: work, amount_eur: 1176 }];
  const paid = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", paid);
  const asked = async () => (await desk.questionsOf(work)).map(({ code }) => code);
  expect(await asked()).toContain("partial_payment");
  const lines = (vat: string) => [
    { compte: "665", debit: 20 },
    { compte: vat, debit: 4 },
    { compte: "411", credit: 24, document_id: work, tiers_name: "Garage Petit" },
  ];
  const written = await desk.done("od_manual_action", "CREATE", entry(lines("44571")), "LLM");
  // A service's VAT is due only as it is paid, so the 4 never became due and must come off 4458.
  // The entry is saved all the same, and the remark tells what to change.
  expect(written.to_check).toEqual([expect.stringContaining("compte 4458, et non 44571")]);
  const { id } = written;
  await desk.done("od_manual_action", "UPDATE", { ...entry(lines("4458")), id }, "LLM");
  // The corrected entry answers the question before anybody approves it.
  expect(await asked()).not.toContain("partial_payment");
  await desk.approveAll();
  expect(await left(work)).toEqual([0]);
  // The invoice put 200 on 4458; the payment moved 1176 / 6 = 196 of it to 44571, and the discount
  // took off the other 4. So 4458 ends at zero, and only VAT on money received is declared.
  expect(
    await desk.books.rows(
      `SELECT account_code AS account, sum(credit - debit)::int AS amount
       FROM journal_entry_line WHERE header_id IN (
         SELECT id FROM journal_entry_header WHERE source_doc_id = ANY ($1) OR source_txn_id = $2)
         AND account_code IN ('411', '4458', '44571') GROUP BY 1 ORDER BY 1`,
      [[work, id], txn_id],
    ),
  ).toEqual([
    { account: "411", amount: 0 },
    { account: "44571", amount: 196 },
    { account: "4458", amount: 0 },
  ]);
});

test.each([
  ["a service", "prestation_services", "4458"],
  ["goods", "vente_marchandises", "44571"],
])("who forgets the VAT in a discount on %s hears what it is", async (_, category, compte) => {
  // The 24 include VAT: 24 / 1.2 = 20 of discount, and 4 that belong on the account of the
  // category.
  const open = { compte: "411", credit: 24, document_id: await sale(`R-${compte}`, 100, category) };
  const discount = entry([{ compte: "665", debit: 24 }, open]);
  const { id, to_check } = await desk.done("od_manual_action", "CREATE", discount);
  expect(to_check).toEqual([expect.stringMatching(`4,00\\s€ au compte ${compte},`)]);
  const parted = entry([{ compte: "665", debit: 20 }, { compte, debit: 4 }, open]);
  const answer = await desk.done("od_manual_action", "UPDATE", { ...parted, id });
  // Any line on a 445 account silences the remark on forgotten VAT. For goods, the notice on lost
  // VAT stays away too, as it needs a line on 654 and the discount is on 665.
  expect(answer.to_check).toBeUndefined();
});

test.each([
  ["a voucher", "4197"],
  ["a factor", "467"],
  ["a partner, who got the money,", "455"],
])("%s that pays for a service makes its VAT due", async (_, compte) => {
  const work = await sale(`B-${compte}`, 50, "prestation_services");
  const lines = [
    { compte, debit: 60 },
    { compte: "411", credit: 60, document_id: work },
  ];
  const written = await desk.done("od_manual_action", "CREATE", entry(lines));
  // These accounts match the pattern of payments in waitingVatRemark, so the invoice counts as
  // paid and not as lost: its 10 of VAT become due.
  expect(written.to_check).toEqual([
    expect.stringContaining("du compte 4458 (débit) au compte 44571"),
  ]);
  const due = [
    { compte: "4458", debit: 10 },
    { compte: "44571", credit: 10 },
  ];
  const whole = { ...entry([...lines, ...due]), id: written.id };
  expect((await desk.done("od_manual_action", "UPDATE", whole)).to_check).toBeUndefined();
});

// Each case spoils one field of a line that would otherwise pass, so the message shows which check
// refused it.
test.each<[string, object, string]>([
  ["more than is left of it", { credit: 130 }, "il ne reste que 120,00"],
  ["on the account of a supplier", { compte: "401" }, "se solde sur le compte 411"],
  ["of somebody else", { tiers_name: "Mairie" }, "est à Garage Petit"],
  ["that isn’t there", { document_id: "doc_x" }, "n’existe pas"],
])("an entry ends no invoice %s", async (_, given, message) => {
  const [open] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'invoice_number' = 'V-2'",
  );
  const line = { compte: "411", credit: 120, document_id: open?.id, ...given };
  // The loss follows the credit, 130 in the first case, so that the entry balances and can only be
  // refused for its invoice.
  const answer = await desk.call(
    "od_manual_action",
    "CREATE",
    entry([{ compte: "654", debit: line.credit }, line]),
  );
  expect(answer).toMatchObject({ status: "ERROR", message: expect.stringContaining(message) });
});

test("a debt of the opening balances can be given up, whoever else owed money then", async () => {
  const own = await openBookkeeping();
  // The balances are 840 on each side, and the 140 on 4458 are the VAT within both debts: 840 / 6.
  const opening = await own.bring("OPENING_BALANCES", {
    date_piece: `${own.year}-01-01`,
    lignes: [
      { compte: "411", tiers_name: "Auberge", debit: 300 },
      { compte: "411", tiers_name: "Brasserie", debit: 540 },
      { compte: "4458", credit: 140 },
      { compte: "101", credit: 700 },
    ],
  });
  await own.approve(opening);
  const [debt] = await own.books.rows<{ party: string }>(
    "SELECT third_party_id AS party FROM v_former_invoices WHERE third_party_name = 'Auberge'",
  );
  // Both debts share the id of the opening piece, so the party behind the space tells whose is
  // meant.
  const document_id = `${opening} ${debt?.party}`;
  const lignes = [
    { compte: "654", debit: 120 },
    { compte: "411", credit: 120, document_id },
  ];
  const asked = { type_od: "creance_perdue", document_id, montant: 120 };
  // The debt given up is a seventh of the 840 owed, and 20 is a seventh of the 140 of waiting VAT.
  expect(await own.done("od_manual_action", "SUGGEST", asked)).toMatchObject({
    lignes: [
      { compte: "654", debit: 100 },
      { compte: "4458", debit: 20 },
      { compte: "411", credit: 120 },
    ],
  });
  const given = { ...entry(lignes), date_piece: `${own.year}-06-30` };
  const { id, to_check } = await own.done("od_manual_action", "CREATE", given);
  // The entry is written without the suggested VAT line on purpose, to get the remark that names
  // the debtor and the 20.
  expect(to_check).toEqual([expect.stringMatching(/de Auberge .* 20,00\s€ au compte 4458,/)]);
  const owed = () =>
    own.books.rows(
      "SELECT third_party_name AS name, open_balance AS open FROM v_owed ORDER BY name",
    );
  const left = [
    { name: "Auberge", open: 180 },
    { name: "Brasserie", open: 540 },
  ];
  expect(await owed()).toEqual(left);
  await own.approve(String(id));
  expect(await owed()).toEqual(left);
  await own.books.close();
});

test("who chooses the invoice that is lost gets its entry, and the plan leads there once it is long overdue", async () => {
  const own = await openBookkeeping();
  // Registered before anything can fail, so the books are closed even when an expectation throws.
  onTestFinished(() => own.books.close());
  const id = await sale("V-9", 500, "vente_marchandises", own);
  await own.approve(id);
  // V-10 has a number but no amounts, so what is left of it is null and no lines can be worked
  // out.
  const unread = {
    type_od: "creance_perdue",
    document_id: await own.bring("FACTURE_CLIENT", { numero_facture: "V-10" }),
  };
  expect(await own.call("od_manual_action", "SUGGEST", unread)).toMatchObject({
    message: "Cette pièce n’a pas encore de montant.",
  });
  const proposed = async (montant?: number) => {
    const asked = { type_od: "creance_perdue", document_id: id, montant };
    const { lignes } = await own.done("od_manual_action", "SUGGEST", asked);
    return (lignes as { compte: string; debit: number | null; credit: number | null }[]).map(
      ({ compte, debit, credit }) => `${compte} ${(debit ?? 0) - (credit ?? 0)}`,
    );
  };
  expect(await proposed()).toEqual(["654 500", "44571 100", "411 -600"]);
  // The part is meant with its VAT: 300 / 1.2 = 250 of loss, and 50 on 44571.
  expect(await proposed(300)).toEqual(["654 250", "44571 50", "411 -300"]);

  const planned = async () => {
    const { presentation } = await own.books.done("workflow_status", { read_only: true });
    const { action_plan } = presentation as WorkflowPresentation;
    return action_plan.watch.flatMap(({ entry_choices = [] }) => entry_choices);
  };
  const [loss] = await planned();
  expect(loss).toMatchObject({
    libelle: "Créance perdue Garage Petit V-9",
    date_piece: `${own.year}-12-31`,
  });
  // The choice goes in unchanged, which proves that the plan offers a complete entry. Creating it
  // is enough to take it off the plan, without approval.
  await own.done("od_manual_action", "CREATE", loss ?? {});
  expect(await planned()).toEqual([]);
});

test("VAT of goods that were lost in a month whose return is filed comes back with the next one", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const id = await sale("V-9", 500, "vente_marchandises", own);
  await own.approve(id);
  // The order by end_date is what puts December first when the two ids are taken apart.
  const periods = await own.books.rows<{ id: string }>(
    `SELECT id FROM period WHERE type = 'TVA' AND end_date IN ('${own.year}-12-31', '${Number(own.year) + 1}-01-31')
     ORDER BY end_date`,
  );
  const [december, january] = periods.map((period) => period.id);
  const told = { period_id: december, form_code: "CA3" };
  const { declaration_id } = await own.done("fiscal_action", "PREPARE", told);
  // December has to be filed before the loss is written, or its VAT could still go into that
  // month.
  await own.done("fiscal_action", "SUBMIT", { declaration_id });
  const lignes = [
    { compte: "654", debit: 500 },
    { compte: "44571", debit: 100 },
    { compte: "411", credit: 600, document_id: id },
  ];
  const loss = { ...entry(lignes), date_piece: `${own.year}-12-31` };
  const written = await own.done("od_manual_action", "CREATE", loss);
  await own.approveAll();
  // The loss was written with 44571, but is booked with 4458 in its place; a second entry moves
  // the 100 from there to 44571. Together they leave 4458 at zero.
  expect((await own.entriesOf(String(written.id))).map(({ lines }) => lines)).toEqual([
    ["44571 100", "4458 -100"],
    ["654 500", "4458 100", "411 -600"],
  ]);
  // The filed return stays as it was: nothing asks for its correction, and January takes the 100
  // of VAT on a base of 500.
  expect(await own.books.rows("SELECT * FROM v_return_to_correct")).toEqual([]);
  const boxes = await own.books.rows(
    `SELECT cell_ref AS box, amount FROM form_cell_values($1, 'CA3')
     WHERE cell_ref IN ('B5_BASE_HT', '21_TAXE') ORDER BY 1`,
    [january],
  );
  expect(boxes).toEqual([
    { box: "21_TAXE", amount: 100 },
    { box: "B5_BASE_HT", amount: 500 },
  ]);
});
