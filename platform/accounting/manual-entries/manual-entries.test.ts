/*
 * Runs manual entries through their whole life in real books: written, changed, undone, approved,
 * reversed, deleted, and refused where they don't fit. Many tests share one set of books and one
 * sample accrual, so they run in order and have to clear away or allow for what earlier ones left.
 * Tests whose result depends on everything in the books, such as suggestions from purchases,
 * allocations or a closing, open books of their own.
 */
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { todayIso } from "../records/days";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

/**
 * Shared by the tests of this file and filled before the first one. What a test leaves in `keeper`
 * is there for the next, including approved entries and the mirrors of accruals.
 */
let keeper: Bookkeeping;
let accrual: Readonly<Record<string, unknown>>;
beforeAll(async () => {
  keeper = await openBookkeeping();
  // Built only once the books are open, because its date needs their year. One amount is text with
  // a comma and the other a number, so each use also checks that both are read as 180.50.
  accrual = {
    type_od: "charge_a_payer",
    date_piece: `${keeper.year}-12-31`,
    libelle: "Électricité au 31/12",
    justification: "La facture arrive en janvier.",
    lignes: [
      { compte: "6061", libelle: "Électricité", debit: "180,50", credit: null },
      { compte: "408", libelle: "", debit: null, credit: 180.5 },
    ],
  };
});
afterAll(() => keeper.books.close());

/**
 * The documents that take an accrual back in the next year. They come oldest first, so `at(-1)` is
 * the one just created, and cancelled ones stay in the list.
 */
const mirrors = () =>
  keeper.books.rows<{ id: string; doc_date: string; stage: string }>(
    `SELECT id, doc_date, stage FROM document WHERE metadata ? 'mirrors' ORDER BY created_at`,
  );

/**
 * The stored path is relative to the folder of the books. A document without a file gives the
 * folder itself, so callers also check the name or the size.
 */
async function voucherOf(id: string): Promise<string> {
  const [file] = await keeper.books.rows<{ storage_url: string }>(
    `SELECT storage_url FROM source_file JOIN document ON source_file_id = source_file.id
     WHERE document.id = $1`,
    [id],
  );
  return join(keeper.books.folder, file?.storage_url ?? "");
}

test("an accrual has its voucher and its entry, and is taken back in the next year", async () => {
  const { call, done, entriesOf, year, approve } = keeper;
  const created = await done("od_manual_action", "CREATE", { ...accrual, needs_reversal: true });
  // Its supplier may not be known yet.
  expect(created.to_check).toBeUndefined();
  const id = String(created.id);
  // Each line reads as its account and debit less credit, so a credit of 180.50 shows as -180.5.
  expect(await entriesOf(id)).toMatchObject([
    { decision: "PENDING", lines: ["6061 180.5", "408 -180.5"] },
  ]);
  expect((await stat(await voucherOf(id))).size).toBeGreaterThan(1000);
  // The slash of "31/12" would start a folder in a path, so the file name has a hyphen there.
  expect(await voucherOf(id)).toMatch(/\/Électricité au 31-12\.pdf$/);
  const [mirror] = await mirrors();
  expect(mirror).toMatchObject({ doc_date: `${Number(year) + 1}-01-01`, stage: "posted" });
  expect(await entriesOf(mirror?.id ?? "")).toMatchObject([
    { lines: ["6061 -180.5", "408 180.5"] },
  ]);

  // Written anew, with another amount, then back again.
  const lignes = [
    { compte: "6061", debit: 200 },
    { compte: "408", credit: 200 },
  ];
  // Kept from before the change, to show after the undo that the document points at this very file
  // again and that the file is still on disk. A change must therefore not remove the earlier
  // voucher.
  const first = await voucherOf(id);
  const changed = await done("od_manual_action", "UPDATE", {
    ...accrual,
    id,
    lignes,
    needs_reversal: true,
  });
  expect(changed.id).toBe(id);
  // The mirror keeps its own id and follows the new amount; a second mirror beside it would take
  // the accrual back twice.
  expect(await entriesOf(mirror?.id ?? "")).toMatchObject([{ lines: ["6061 -200", "408 200"] }]);
  const { _correlation_id } = changed.presentation as { _correlation_id: string };
  await done("undo_action", "UNDO", { correlation_id: _correlation_id });
  expect(await entriesOf(id)).toMatchObject([{ lines: ["6061 180.5", "408 -180.5"] }]);
  expect(await voucherOf(id)).toBe(first);
  expect((await stat(first)).size).toBeGreaterThan(1000);

  // Without the wish for a reversal the mirror document stays, as cancelled, but its entry goes.
  await done("od_manual_action", "UPDATE", { ...accrual, id, needs_reversal: false });
  expect(await mirrors()).toMatchObject([{ stage: "cancelled" }]);
  expect(await entriesOf(mirror?.id ?? "")).toEqual([]);

  await approve(id);
  // Once approved, an entry can't be rewritten in place. It has to be reversed first, as the next
  // test does.
  expect(await call("od_manual_action", "UPDATE", { ...accrual, id })).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("écritures validées"),
  });
  // The next ones write it again.
  const reversal = { document_id: id, date_piece: `${year}-12-31` };
  // Only after this reversal can the same accrual be created again: an approved entry with the
  // same content would make the next one a duplicate.
  await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
});

test("an entry that was taken back and then written anew is booked anew", async () => {
  const { done, approve, entriesOf, year } = keeper;
  const id = String((await done("od_manual_action", "CREATE", accrual)).id);
  await approve(id);
  const date_piece = `${year}-12-31`;
  await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: id, date_piece });
  const lignes = [
    { compte: "6061", debit: 90 },
    { compte: "408", credit: 90 },
  ];
  await done("od_manual_action", "UPDATE", { ...accrual, id, lignes });
  // The approved entry and its reversal may be listed beside the new one, so this looks for one
  // matching entry and not for an exact list.
  expect(await entriesOf(id)).toContainEqual(
    expect.objectContaining({ decision: "PENDING", lines: ["6061 90", "408 -90"] }),
  );
});

test("a reversed accrual isn't taken back once more by the next year", async () => {
  const { done, approve, entriesOf, year } = keeper;
  // Reverses an accrual within its own year while its mirror waits in the next. `early` approves
  // the mirror beforehand, so that it can no longer simply be dropped.
  const reverse = async (early: boolean) => {
    const { id } = await done("od_manual_action", "CREATE", { ...accrual, needs_reversal: true });
    const mirror = (await mirrors()).at(-1)?.id ?? "";
    await approve(String(id));
    if (early) await approve(mirror);
    const reversal = { document_id: id, date_piece: `${year}-12-31` };
    const { to_check } = await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
    return { to_check, entries: await entriesOf(mirror) };
  };
  // A mirror nobody has approved loses its entry, since the reversal already does its work.
  expect(await reverse(false)).toEqual({ to_check: undefined, entries: [] });
  // Accounts that don't come out at zero, for each exercise apart: an accrual taken back twice
  // would show in the next year even if the old one were even. Only approved entries count.
  const left = () =>
    keeper.books.rows(
      `SELECT exercise_id, account_code FROM journal_entry_line
       JOIN journal_entry_header header ON header.id = header_id WHERE decision = 'APPROVED'
       GROUP BY exercise_id, account_code HAVING sum(debit - credit) <> 0 ORDER BY 1, 2`,
    );
  // Other tests may have left balances here, so the state before and after is compared instead of
  // expecting none.
  const before = await left();
  expect(await reverse(true)).toMatchObject({ to_check: undefined });
  expect(await left()).toEqual(before);
});

// Today is no day that somebody chose: on the year's first one the reversal goes to the old year.
const isNewYear = todayIso().endsWith("-01-01");
test.skipIf(isNewYear)(
  "an accrual and its reversal by the agent, approved together, are taken back once",
  async () => {
    const { call, done, approve, entriesOf, year } = keeper;
    const { id } = await done("od_manual_action", "CREATE", { ...accrual, needs_reversal: true });
    const mirror = (await mirrors()).at(-1)?.id ?? "";
    await approve(String(id));
    const reversal = { document_id: id, date_piece: `${Number(year) + 1}-01-01` };
    await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal, "LLM");
    // The agent's reversal still waits for approval, so the mirror keeps its entry for now.
    // Approving the mirror alone is refused with the request to approve another entry first;
    // otherwise both could end up in the books.
    const [entry] = await entriesOf(mirror);
    expect(
      await call("accounting_action", "APPROVE_ENTRY", { header_id: entry?.id }),
    ).toMatchObject({
      status: "ERROR",
      message: expect.stringContaining("validez-la d’abord"),
    });
    const [next] = await keeper.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
      [reversal.date_piece],
    );
    // Approving the whole period settles it: the reversal stands, the mirror's entry is gone and
    // the accrual counts as reversed.
    await done("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id: next?.id });
    expect(await entriesOf(mirror)).toEqual([]);
    const [left] = await keeper.books.rows(`SELECT stage FROM document WHERE id = $1`, [id]);
    expect(left).toEqual({ stage: "reversed" });
  },
);

test("a deleted accrual takes its reversal along", async () => {
  const { id } = await keeper.done("od_manual_action", "CREATE", {
    ...accrual,
    needs_reversal: true,
  });
  // Mirrors of earlier tests are still listed, so only the change in their number tells that this
  // one is gone.
  const before = await mirrors();
  await keeper.books.done("entity_action", {
    action: "DELETE",
    entity: "document",
    params: { id },
  });
  expect(await mirrors()).toHaveLength(before.length - 1);
});

test("the agent's accounts may be finer than those here, unless several lie below the same one", async () => {
  // Sent as the agent, whose accounts are replaced by coarser ones where that is clear. The same
  // kind of account from a user is refused with a proposal, as the next test shows.
  const write = (credited: string) => {
    const lignes = [
      { compte: "6061", debit: 10 },
      { compte: credited, credit: 10 },
    ];
    return keeper.call("od_manual_action", "CREATE", { ...accrual, lignes }, "LLM");
  };
  expect(await write("1069")).toMatchObject({ status: "ERROR" });
  const written = await write("4081");
  // The replacement isn't silent: the answer names both accounts, so that somebody can check it.
  expect(written.to_check).toEqual([expect.stringContaining("408 au lieu de 4081")]);
  expect(await keeper.entriesOf(String(written.id))).toMatchObject([
    { lines: ["6061 10", "408 -10"] },
  ]);
});

test("what the books could not hold is refused with the reason", async () => {
  const two = (debit: object, credit: object) => ({ lignes: [debit, credit] });
  // Each case replaces only some fields of the valid accrual, so the refusal comes from that
  // change alone. In the first, 10 against 9 gives a difference of 1,00; other reasons name the
  // line or the account to take instead.
  const cases: readonly (readonly [change: object, reason: string])[] = [
    [two({ compte: "6061", debit: 10 }, { compte: "408", credit: 9 }), "diffèrent de 1,00"],
    [two({ compte: "6061", debit: 10, credit: 10 }, { compte: "408", credit: 10 }), "Ligne 1"],
    [two({ compte: "6061", debit: 10 }, { compte: "408" }), "Ligne 2"],
    [two({ compte: "6999", debit: 10 }, { compte: "408", credit: 10 }), "6999"],
    [two({ compte: "512", debit: 10 }, { compte: "1013", credit: 10 }), "prenez le 101"],
    [two({ compte: "445740", debit: 10 }, { compte: "408", credit: 10 }), "prenez le 4458"],
    [
      two({ compte: "5129", debit: 10 }, { compte: "28159", credit: 10 }),
      "5129 (prenez le 512), 28159 (prenez le 2815)",
    ],
    [two({ compte: "60", debit: 10 }, { compte: "408", credit: 10 }), "regroupe"],
    [{ date_piece: "2001-05-04" }, "Aucun exercice"],
  ];
  for (const [change, reason] of cases) {
    expect(
      await keeper.call("od_manual_action", "CREATE", { ...accrual, ...change }),
    ).toMatchObject({ status: "ERROR", message: expect.stringContaining(reason) });
  }
  // Whoever guesses a value is told which ones there are.
  const guessed = { ...accrual, type_od: "FNP" };
  // The refusal lists the allowed values beside the field, which lets a caller correct itself
  // without guessing again.
  expect(await keeper.call("od_manual_action", "CREATE", guessed)).toMatchObject({
    validation_errors: [{ loc: ["type_od"], allowed: expect.arrayContaining(["charge_a_payer"]) }],
  });
});

test("the accounts of a kind are suggested as far as they are known", async () => {
  const suggest = async (type_od: string) =>
    (await keeper.done("od_manual_action", "SUGGEST", { type_od })).defaults;
  // Compared exactly, so an account that can't be known must be absent and not empty. An accrued
  // charge has its credit on 408, but its debit depends on what was bought.
  expect(await suggest("impot_societes")).toEqual({
    label: "Impôt sur les sociétés",
    compte_debit: "695",
    compte_credit: "444",
  });
  expect(await suggest("charge_a_payer")).toEqual({
    label: "Charge à payer",
    compte_credit: "408",
    needs_reversal: true,
  });
  expect(await suggest("autre")).toEqual({});
});

test("the stock to count is of the kind that was bought most", async () => {
  // The proposal looks at purchases, and the shared books already have some from other tests.
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const proposed = async () => {
    const { defaults } = await own.done("od_manual_action", "SUGGEST", {
      type_od: "variation_stock",
    });
    return (defaults as { readonly stock: unknown }).stock;
  };
  // With nothing bought yet, 37 is the default. The amount stays null, as only a count can tell
  // it.
  expect(await proposed()).toEqual([{ compte: "37", montant: null }]);
  const buy = (compte: string, debit: number) =>
    own.done("od_manual_action", "CREATE", {
      ...accrual,
      lignes: [
        { compte, debit },
        { compte: "408", credit: debit },
      ],
    });
  await buy("601", 900);
  await buy("607", 200);
  // 900 on 601 outweighs 200 on 607, so the stock of 31 is proposed in place of 37.
  expect(await proposed()).toEqual([{ compte: "31", montant: null }]);
});

test("balances that a company brings along open its exercise, once, and say whose debts they are", async () => {
  const { call, done, entriesOf, year } = keeper;
  const opening = {
    type_od: "soldes_depart",
    date_piece: `${year}-01-01`,
    libelle: "Soldes de départ",
    justification: "Balance du comptable",
    lignes: [
      { compte: "512", debit: 18_900 },
      { compte: "411", libelle: "Galerie Nord", debit: 1200 },
      { compte: "44551", credit: 100 },
      { compte: "101", credit: 20_000 },
    ],
  };
  const { id } = await done("od_manual_action", "CREATE", opening);
  expect(await entriesOf(String(id))).toMatchObject([
    { lines: ["512 18900", "411 1200", "44551 -100", "101 -20000"] },
  ]);
  // The label of the 411 line became its third party. The inner join keeps only lines that have
  // one, so a single row is expected here.
  const [entry] = await keeper.books.rows(
    `SELECT journal_code, party.name FROM journal_entry_header header
     JOIN journal_entry_line line ON header_id = header.id
     JOIN third_party party ON party.id = third_party_id WHERE source_doc_id = $1`,
    [id],
  );
  expect(entry).toEqual({ journal_code: "AN", name: "Galerie Nord" });
  // An exercise has one opening entry. Other balances have to come as an update of it, as below,
  // where each update replaces all of its lines.
  expect(await call("od_manual_action", "CREATE", opening)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("en double"),
  });
  const together = [
    { compte: "411", debit: 800 },
    { compte: "401", credit: 300 },
    { compte: "101", credit: 500 },
  ];
  // These lines name nobody, so each account gets a collective third party, and the answer points
  // that out.
  const sum = await done("od_manual_action", "UPDATE", { ...opening, id, lignes: together });
  expect(String(sum.to_check)).toContain("Clients repris à l’ouverture");
  expect(
    await keeper.books.rows(
      `SELECT account_code, party.name FROM journal_entry_line line
       JOIN journal_entry_header header ON header_id = header.id
       JOIN third_party party ON party.id = third_party_id WHERE source_doc_id = $1`,
      [id],
    ),
  ).toMatchObject([
    { account_code: "411", name: "Clients repris à l’ouverture" },
    { account_code: "401", name: "Fournisseurs repris à l’ouverture" },
  ]);
  // What is paid to pension funds goes where payslips owe it.
  const smaller = [
    { compte: "512", debit: 500 },
    { compte: "437", credit: 200 },
    { compte: "101", credit: 300 },
  ];
  await done("od_manual_action", "UPDATE", { ...opening, id, lignes: smaller });
  expect(await entriesOf(String(id))).toMatchObject([
    { lines: ["512 500", "431 -200", "101 -300"] },
  ]);
});

test("a result to decide on is suggested with what the law puts in reserve", async () => {
  const { done, year } = keeper;
  // A result to allocate belongs to a year that has ended, so the exercise before this one has to
  // exist first.
  const former = { type: "EXERCICE", period_month: `${Number(year) - 1}-06` };
  await done("period_action", "INITIALIZE_PERIOD", former);
  await keeper.books.prepare("UPDATE company SET legal_form = 'SAS'");
  await done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${year}-01-01`,
    libelle: "Repris",
    justification: "Repris",
    lignes: [
      { compte: "512", debit: 30_000 },
      { compte: "101", credit: 20_000 },
      { compte: "120", credit: 10_000 },
    ],
  });
  const type_od = "affectation_resultat";
  // A twentieth of 10,000 is 500 for the reserve on 1061; the other 9500 are carried forward on
  // 110.
  expect((await done("od_manual_action", "SUGGEST", { type_od })).entry).toMatchObject({
    type_od,
    lignes: [
      { compte: "120", debit: 10_000 },
      { compte: "1061", credit: 500 },
      { compte: "110", credit: 9500 },
    ],
  });
});

test("what two windows propose is written once, until it is taken back", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const entry = {
    type_od: "apport_capital",
    date_piece: `${own.year}-12-31`,
    libelle: "Libération du capital",
    justification: "Apports versés par les associés",
    lignes: [
      { compte: "4561", debit: 25_000 },
      { compte: "101", credit: 25_000 },
    ],
  };
  // Returns the answer even when it is a refusal, and takes changes so that a nearly equal entry
  // can be tried.
  const write = (changed: object = {}) =>
    own.call("od_manual_action", "CREATE", { ...entry, ...changed });
  const first = await write();
  expect(await write()).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("déjà"),
  });
  // Two bills at one price are two entries.
  expect(await write({ libelle: "Capital, second versement" })).toMatchObject({ status: "OK" });
  const removal = { entity: "document", action: "DELETE", params: { id: first.id } };
  await own.books.done("entity_action", removal);
  // A deleted entry no longer stands in the way of an equal one.
  const again = await write();
  expect(again).toMatchObject({ status: "OK" });
  // The other window still shows the plan of before.
  await own.approveAll();
  // Approval changes the reason: the entry is now in the accounts and no longer just proposed.
  // Only reversing it opens the way for an equal one.
  expect(await write()).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("est déjà dans les comptes"),
  });
  await own.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: again.id });
  expect(await write()).toMatchObject({ status: "OK" });
});

test.each([
  ["charge_a_payer", "6226", "408"],
  ["produit_a_recevoir", "418", "706"],
  ["charge_constatee_avance", "486", "616"],
  ["produit_constate_avance", "706", "487"],
])("%s isn't taken the wrong way round", async (type_od, debited, credited) => {
  // The wrong way round is tried first. As it is refused, it leaves nothing behind that could make
  // the right one a duplicate.
  const write = (debit: string, credit: string) =>
    keeper.call("od_manual_action", "CREATE", {
      type_od,
      date_piece: `${keeper.year}-12-31`,
      libelle: `Régularisation ${type_od}`,
      justification: "Fin d’exercice",
      lignes: [
        { compte: debit, debit: 1000 },
        { compte: credit, credit: 1000 },
      ],
    });
  expect(await write(credited, debited)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("inversés"),
  });
  expect(await write(debited, credited)).toMatchObject({ status: "OK" });
});

test("a result is allocated once, in one entry or in several", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const write = (type_od: string, ...lignes: readonly object[]) =>
    own.call("od_manual_action", "CREATE", {
      type_od,
      date_piece: `${own.year}-06-30`,
      libelle: "Résultat",
      justification: "Assemblée",
      lignes,
    });
  // Puts a part of the result on 120 into the reserve; 10,000 are there to allocate in this test.
  const allocate = (amount: number) =>
    write(
      "affectation_resultat",
      { compte: "120", debit: amount },
      { compte: "1061", credit: amount },
    );
  await write("autre", { compte: "512", debit: 10_000 }, { compte: "120", credit: 10_000 });
  expect(await allocate(6000)).toMatchObject({ status: "OK" });
  // The same one, told in another window.
  const second = await allocate(6000);
  // 6000 of the 10,000 are taken, so another 6000 is more than the 4000 left, although the first
  // is only waiting for approval. The 4000 after it use up the rest.
  expect(second).toMatchObject({ status: "ERROR" });
  expect(JSON.stringify(second)).toContain("attend déjà votre validation");
  expect(await allocate(4000)).toMatchObject({ status: "OK" });
  await own.approveAll();
  // With all of it approved, nothing is left on 120, and the reason says so instead of pointing at
  // a waiting entry.
  expect(JSON.stringify(await allocate(4000))).toContain("est déjà affecté");
});

test("what a closing brought is allocated in parts, also when the year was opened again in between", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  await own.books.prepare("UPDATE company SET legal_form = 'SAS'");
  const type_od = "affectation_resultat";
  const [exercise] = await own.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${own.year}-12-31`],
  );
  const ofYear = (action: string) =>
    own.done("period_action", action, { period_id: exercise?.id, reason: "Vente oubliée" });
  // The sale is approved before the tax is booked, and the tax entry is then approved in turn, so
  // that nothing of the year still waits when it is closed.
  const sell = async (amount: number) => {
    await own.done("od_manual_action", "CREATE", {
      type_od: "autre",
      date_piece: `${own.year}-12-10`,
      libelle: `Vente ${amount}`,
      justification: "Caisse",
      lignes: [
        { compte: "512", debit: amount },
        { compte: "706", credit: amount },
      ],
    });
    await own.approveAll();
    await own.done("od_manual_action", "BOOK_CORPORATE_TAX", { period_id: exercise?.id });
    await own.approveAll();
  };
  const allocate = (lignes: readonly object[]) =>
    own.call("od_manual_action", "CREATE", {
      type_od,
      date_piece: `${Number(own.year) + 1}-01-01`,
      libelle: "Affectation",
      justification: "Assemblée",
      lignes,
    });
  /** As the plan proposes it, once. */
  const allocateRest = async (debit: number, reserve: number) => {
    // Takes the suggestion as it stands, so this also proves that what is proposed is accepted.
    // The second attempt must fail while the first still waits for approval.
    const { entry } = await own.done("od_manual_action", "SUGGEST", { type_od });
    const { lignes } = entry as { readonly lignes: readonly object[] };
    expect(lignes[0]).toMatchObject({ compte: "120", debit });
    // A twentieth of the whole result, whatever was decided before.
    expect(lignes).toContainEqual(expect.objectContaining({ compte: "1061", credit: reserve }));
    expect(await allocate(lignes)).toMatchObject({ status: "OK" });
    expect(await allocate(lignes)).toMatchObject({ status: "ERROR" });
    await own.approveAll();
  };
  await sell(10_000);
  await ofYear("CLOSE");
  const dividends = [
    { compte: "120", debit: 4000 },
    { compte: "457", credit: 4000 },
  ];
  expect(await allocate(dividends)).toMatchObject({ status: "OK" });
  // 10,000 less 1500 of tax is a result of 8500. The dividends took 4000 and leave 4500, but the
  // reserve is still a twentieth of 8500: 425.
  await allocateRest(4500, 425);
  await ofYear("REOPEN");
  await sell(700);
  await ofYear("CLOSE");
  // The later sale brings 700 less 105 of tax, so 595 are left to allocate. The reserve for the
  // result of 9095 is 454.75, of which 425 is already there: 29.75 remain.
  await allocateRest(595, 29.75);
});

test("closing the year names what takes an accrual back, as long as nobody has approved it", async () => {
  const own = await openBookkeeping();
  onTestFinished(() => own.books.close());
  const entry = { ...accrual, needs_reversal: true };
  // Only the accrual is approved; its mirror in the next year stays pending, which is what the
  // closing has to point out.
  await own.approve(String((await own.done("od_manual_action", "CREATE", entry)).id));
  const [exercise] = await own.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${own.year}-12-31`],
  );
  const { to_check } = await own.done("period_action", "CLOSE", { period_id: exercise?.id });
  // The opening balances come first and then the reversal, with its label and amount, so that
  // whoever closes the year knows what else to approve.
  expect(String(to_check)).toMatch(/À-nouveaux .*; Extourne Électricité au 31\/12 \(180,50/);
});
