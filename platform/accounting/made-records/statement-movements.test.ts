/*
 * Follows bank statements from an imported file to recorded movements, an account and blocking
 * questions. Each test hands over extracted lines through `annotated`, then reads the document's
 * state or the tables. All tests share one set of books that is opened once and never emptied, so
 * accounts left by earlier tests decide what later ones expect, and the order of the tests
 * matters.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { OPEN_MOVEMENTS_SQL } from "../proposals/facts-sql";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
let year: string;
beforeAll(async () => {
  books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier Lumen" });
  const { exercises } = await books.done("init_fiscal_config", monthlyRegime);
  // Dates are built from the year of the first exercise, so that the movements fall in a period
  // the books know.
  year = (exercises as { start_date: string }[])[0]?.start_date.slice(0, 4) ?? "";
});
afterAll(() => books.close());

const act = (action: string, params: object) =>
  books.call("document_action", { action, params, context: { reason: "Relevé" } });

const iban = "FR7630004000031234567890143";
/**
 * `more` is spread last and can therefore replace a field as well as add one, which is how a
 * balance gets its type.
 */
const line = (day: string, libelle: string, montant: number, more: object = {}) => ({
  type: "MOUVEMENT",
  date_operation: `${year}-${day}`,
  libelle,
  sens: montant < 0 ? "DEBIT" : "CREDIT",
  montant: Math.abs(montant),
  ...more,
});
const balance = (day: string, montant: number) => line(day, "Solde", montant, { type: "SOLDE" });

/**
 * The counter gives each import its own path and its own content.
 */
let files = 0;
async function annotated(data: object) {
  files += 1;
  const path = join(books.folder, `../releve-${files}.pdf`);
  // The content is only a marker; what the statement says comes from the ANNOTATE call.
  await writeFile(path, `statement ${files}`);
  const { id } = await act("IMPORT", { path, nature: "RELEVE_BANCAIRE" });
  const answer = await act("ANNOTATE", {
    document_id: id,
    nature: "RELEVE_BANCAIRE",
    extract_json: data,
  });
  expect(answer).toMatchObject({ status: "OK" });
  return { id: String(id), ...(await state(String(id))) };
}

/**
 * The codes keep the order in which the document stores its reasons, and several tests compare
 * that order exactly.
 */
async function state(id: string) {
  const answer = await books.done("database_document", { id });
  const { stage, blocking_reasons, doc_date } = answer.document as {
    stage: string;
    doc_date: string;
    blocking_reasons: { code: string }[];
  };
  return { stage, doc_date, codes: blocking_reasons.map(({ code }) => code) };
}

const movements = (id: string) =>
  books.rows<{ id: string; label: string; amount: number; extract_index: number }>(
    "SELECT id, label, amount, extract_index FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
    [id],
  );

/**
 * A function and not a constant, because `year` is set only in `beforeAll`. The balances agree:
 * 1000 - 800 + 450.25 = 650.25.
 */
const march = () => [
  balance("03-01", 1000),
  line("03-05", "LOYER", -800),
  line("03-09", "VIREMENT STUDIO", 450.25),
  balance("03-31", 650.25),
];

test("a statement brings its movements and its account", async () => {
  const first = await annotated({ banque: "Crédit Marin", iban, operations: march() });
  // The document is dated by its last movement, the 9th, and not by the closing balance of the
  // 31st.
  expect(first).toMatchObject({
    stage: "qualified",
    doc_date: `${year}-03-09`,
    codes: ["unreconciled_inflow", "unreconciled_outflow"],
  });
  // The index is the line's place among all operations, so the opening balance takes 0 and the
  // first movement has 1.
  expect(await movements(first.id)).toMatchObject([
    { label: "LOYER", amount: -800, extract_index: 1 },
    { label: "VIREMENT STUDIO", amount: 450.25, extract_index: 2 },
  ]);
  expect(await books.rows("SELECT label, iban FROM bank_account")).toEqual([
    { label: "Crédit Marin", iban },
  ]);

  const again = await annotated({ banque: "Crédit Marin", iban, operations: march() });
  expect(again.codes).toEqual(["bank_statement_duplicate"]);
  // Until somebody says so, its movements are offered once.
  const open = await books.rows<{ label: string }>(OPEN_MOVEMENTS_SQL);
  expect(open.map(({ label }) => label)).toEqual(["VIREMENT STUDIO", "LOYER"]);
  await act("RESOLVE_BLOCKING", {
    document_id: again.id,
    code: "bank_statement_duplicate",
    resolution: { action: "reject" },
  });
  expect(await state(again.id)).toMatchObject({ stage: "rejected", codes: [] });
});

test("the endless text of a broken file is cut, and its movement is found again by what is left", async () => {
  // The text has about 72,000 characters, each repetition adding eight, one of them an emoji.
  const endless = line("12-04", `VIR ${"🧾 ABCDE ".repeat(9000)}`, -30);
  const other = line("12-05", "TIMBRES", -30);
  const { id } = await annotated({ operations: [endless, other] });
  const [first, second] = await movements(id);
  // Spreading counts whole characters; `length` would count each emoji as two.
  expect([...(first?.label ?? "")]).toHaveLength(1000);
  const params = { document_id: id, nature: "RELEVE_BANCAIRE" };
  // The same two lines in reverse order: both amounts are -30, so the ids have to follow the day
  // and the shortened label, not the position.
  await act("ANNOTATE", { ...params, extract_json: { operations: [other, endless] } });
  expect((await movements(id)).map((one) => one.id)).toEqual([second?.id, first?.id]);
});

test("an export that tells neither bank nor IBAN is about the only account", async () => {
  // This holds only because the tests before it have left a single account; the next test adds a
  // second one.
  const { codes } = await annotated({ operations: [line("11-05", "TIMBRES", -7)] });
  expect(codes).toEqual(["unreconciled_outflow"]);
});

test("an IBAN with a slip opens no account, and finds its own among those of one bank", async () => {
  const banque = "Crédit Marin";
  const second = "FR2330004000031234567999931";
  const filed = async (day: string, typed: string) => {
    const operations = [line(`08-${day}`, "PAPETERIE", -12)];
    const { id, codes } = await annotated({ banque, iban: typed, operations });
    const [account] = await books.rows<{ iban: string }>(
      `SELECT iban FROM bank_account account JOIN bank_transaction txn ON bank_account_id = account.id
       WHERE document_id = $1`,
      [id],
    );
    // Without an account no row is joined, and the first blocking code is returned in its place.
    return account?.iban ?? codes[0];
  };
  // A valid IBAN that is unknown opens its own account, even though another account has the same
  // bank name.
  expect(await filed("01", second)).toBe(second);
  // The three slips are two digits swapped, then one digit left out, then one digit wrong; each is
  // still close to one account only.
  expect(await filed("02", iban.replace("0312", "0321"))).toBe(iban);
  expect(await filed("03", second.replace("9999", "999"))).toBe(second);
  expect(await filed("04", second.replace("9999", "9990"))).toBe(second);
  // Two keys wrong may mean any of them.
  expect(await filed("05", iban.replace("4567", "4007"))).toBe("iban_missing");
  // Five statements leave two accounts: none of the mistyped IBANs was recorded as a new one.
  expect(await books.rows("SELECT iban FROM bank_account ORDER BY iban")).toHaveLength(2);
});

test("balances that do not follow from the movements, and an account nobody knows", async () => {
  // The movements lead to 100 - 10 = 90 while the statement closes at 95. It names neither bank
  // nor IBAN, and with two accounts recorded there is no single one to fall back on.
  const operations = [balance("04-01", 100), line("04-02", "FRAIS", -10), balance("04-30", 95)];
  const wrong = await annotated({ operations });
  expect(wrong.codes).toEqual(["balance_mismatch", "iban_missing"]);
  const [account] = await books.rows<{ id: string }>("SELECT id FROM bank_account");
  await act("RESOLVE_BLOCKING", {
    document_id: wrong.id,
    code: "iban_missing",
    resolution: { bank_account_id: account?.id },
  });
  // Naming the account settles that question alone; the difference in the balances remains.
  expect((await state(wrong.id)).codes).toEqual(["balance_mismatch"]);
});

test("a statement finds the account that is recorded after it, by hand or from the next one", async () => {
  const [port, sea] = ["Banque du Port", "Banque du Large"];
  const waiting = [
    await annotated({ banque: port, operations: [line("09-01", "PAPETERIE", -12)] }),
    await annotated({ banque: sea, operations: [line("09-02", "PAPETERIE", -12)] }),
  ];
  expect(waiting.map(({ codes }) => codes)).toEqual([["iban_missing"], ["iban_missing"]]);
  // This account has the bank's name but no IBAN, so the name is all that can link it to the
  // waiting statement.
  const account = { label: "Courant", bank_name: port };
  await books.done("entity_action", { entity: "bank_account", action: "CREATE", params: account });
  const next = { banque: sea, iban: "FR1420041010050500013M02606" };
  // The October statement prints an IBAN and so opens the account on which the September one can
  // then be placed.
  await annotated({ ...next, operations: [line("10-02", "PAPETERIE", -12)] });
  // Neither waiting statement was answered or annotated again: a recorded or changed account leads
  // back to them through `accountTies`.
  for (const { id } of waiting) expect((await state(id)).codes).toEqual(["unreconciled_outflow"]);
});

test("a wallet without an IBAN gets an account of its own, which goes when another one is chosen instead", async () => {
  const wallet = { banque: "PayPal", operations: [line("06-30", "VENTES", 82)] };
  const { id, codes } = await annotated(wallet);
  expect(codes).toEqual(["iban_missing"]);
  // Reads the suggestion stored with the first blocking reason, which is what somebody would see
  // selected before answering.
  const [asked] = await books.rows(
    "SELECT blocking_reasons #> '{0,resolution_schema,prefill}' AS chosen FROM document WHERE id = $1",
    [id],
  );
  expect(asked).toEqual({ chosen: { bank_account_id: "new" } });
  const choose = (bank_account_id: string) =>
    act("RESOLVE_BLOCKING", {
      document_id: id,
      code: "iban_missing",
      resolution: { bank_account_id },
    });
  const filedUnder = () =>
    books.rows(
      `SELECT account.label FROM bank_transaction JOIN bank_account account ON account.id = bank_account_id
       WHERE document_id = $1`,
      [id],
    );
  await choose("new");
  expect(await filedUnder()).toEqual([{ label: "PayPal" }]);
  // The next month's is known by that name.
  const next = await annotated({ ...wallet, operations: [line("07-31", "VENTES", 90)] });
  expect(next.codes).toEqual(["unreconciled_inflow"]);
  // The second month has to go first, because an account that still holds a movement isn't cleared
  // away, and the last check expects it gone.
  await books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id: next.id },
  });

  // Reopens a question that was already answered, so that another account can be named.
  await act("UNSKIP_BLOCKING", { document_id: id, code: "iban_missing" });
  expect((await state(id)).codes).toContain("iban_missing");
  const [bank] = await books.rows<{ id: string; label: string }>(
    "SELECT id, label FROM bank_account WHERE label <> 'PayPal'",
  );
  // The movement leaves the PayPal account, which then holds nothing and is removed by the rule in
  // `clearAccounts`.
  await choose(bank?.id ?? "");
  expect(await filedUnder()).toEqual([{ label: bank?.label }]);
  expect(await books.rows("SELECT FROM bank_account WHERE label = 'PayPal'")).toEqual([]);
});

test("each poste has to follow from its own balances", async () => {
  const card = { poste: "Carte" };
  const final = { type: "SOLDE", libelle: "Solde final" };
  // The `day` passed here is a month, such as "10", to which the days are added. "Loyers" has no
  // balances of its own, so its line counts with the main ones: 100 - 10 - 20 = 70. The card goes
  // from 0 to -30 by its hotel line alone.
  const codes = async (day: string, cardFinal: number, hasMainBalances = true) => {
    const operations = [
      ...(hasMainBalances
        ? [balance(`${day}-01`, 100), line(`${day}-28`, "Solde", 70, final)]
        : []),
      line(`${day}-02`, "FRAIS", -10),
      line(`${day}-03`, "LOYER", -20, { poste: "Loyers" }),
      line(`${day}-01`, "Ancien solde", 0, { ...card, type: "SOLDE" }),
      line(`${day}-04`, "HOTEL", -30, card),
      line(`${day}-28`, "Nouveau solde", cardFinal, { ...card, type: "SOLDE" }),
    ];
    return (await annotated({ iban, operations })).codes;
  };
  expect(await codes("10", -30)).not.toContain("balance_mismatch");
  // The main balances still agree; the card's -35 against -30 is enough to raise the question.
  expect(await codes("11", -35)).toContain("balance_mismatch");
  // Without main balances there is nothing to check the fee and the rent against, and the card
  // still agrees.
  expect(await codes("12", -30, false)).not.toContain("balance_mismatch");
});

test("a corrected statement keeps its movements, and those with approved entries as they are", async () => {
  const { id } = await annotated({
    iban,
    operations: [line("05-02", "CARTE 1", -10), line("05-03", "CARTE 2", -20)],
  });
  const [one, two] = await movements(id);
  const [file] = await books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [id],
  );
  // `known` carries the content that the writer had read before; when it is given, the correction
  // is refused if the content has changed since.
  const correct = (operations: object[], known?: object) =>
    books.call("entity_action", {
      action: "PATCH",
      entity: "source_file",
      params: { id: file?.id, patch: { extract_json: { operations } }, known },
    });
  const added = line("05-01", "ABONNEMENT", -5);
  const renamed = line("05-02", "CARTE PAPETERIE", -10);
  await correct([added, line("05-02", "CARTE 1", -10), line("05-03", "CARTE 2", -20)]);
  // The added line moves the others down by one place, yet both keep their ids, so entries that
  // refer to them stay attached.
  expect((await movements(id)).slice(1).map((row) => row.id)).toEqual([one?.id, two?.id]);
  const rest = line("05-03", "CARTE 2", -20);
  const read = { extract_json: { operations: [added, line("05-02", "CARTE 1", -10), rest] } };
  // Both corrections start from the same reading. The first changes the content, so the second,
  // which would drop the movement, is outdated.
  const both = [correct([added, renamed, rest], read), correct([added, rest], read)];
  expect(await Promise.all(both)).toMatchObject([{ status: "OK" }, { code: "outdated" }]);
  // Day and amount are unchanged, so the new label is written to the same row.
  expect((await movements(id))[1]).toMatchObject({ id: one?.id, label: "CARTE PAPETERIE" });

  // Puts a balanced entry of 10 directly into the tables, tied to the first movement by
  // `source_txn_id`; the update after it marks the entry approved.
  await books.prepare(
    `WITH header AS (
       INSERT INTO journal_entry_header (exercise_id, journal_code, entry_date, label, total_debit, total_credit, source_txn_id)
       SELECT id, 'BQ', $2::date, 'Carte', 10, 10, $1 FROM period
       WHERE type = 'EXERCICE' AND $2::date BETWEEN start_date AND end_date RETURNING id)
     INSERT INTO journal_entry_line (header_id, line_no, account_code, debit, credit)
     SELECT id, 1, '471', 10, 0 FROM header UNION ALL SELECT id, 2, '512', 0, 10 FROM header`,
    [one?.id, `${year}-05-02`],
  );
  await books.prepare(
    "UPDATE journal_entry_header SET decision = 'APPROVED', ecriture_num = '1', approved_at = now() WHERE source_txn_id = $1",
    [one?.id],
  );
  // The line would give another label to the movement that has the approved entry, so the whole
  // correction is refused.
  expect(await correct([added, line("05-02", "AUTRE", -10)])).toMatchObject({
    status: "ERROR",
    error: "approved_entries_immutable",
  });
  // The approved movement is repeated exactly as recorded, so CARTE 2, which has no entry, may be
  // dropped and two of three movements remain.
  expect(await correct([added, renamed])).toMatchObject({ status: "OK" });
  expect(await movements(id)).toHaveLength(2);
});

test("foreign money needs its rate before it counts as euros", async () => {
  const dollars = { currency: "USD" };
  const { codes } = await annotated({ iban, operations: [line("06-02", "FEE", -10, dollars)] });
  expect(codes).toEqual(["extraction_failed"]);
  // With the rate given, -10 dollars at 0.9 are recorded as -9 euros.
  const rated = line("06-03", "FEE", -10, { ...dollars, taux_change: 0.9 });
  const { id } = await annotated({ iban, operations: [rated] });
  expect(await movements(id)).toMatchObject([{ amount: -9 }]);
});

test("a balance whose line doesn't say so is no movement, and is checked all the same", async () => {
  // The type is cleared after the spread, so only the label can tell a balance from a movement.
  const untyped = (day: string, libelle: string, montant: number) => ({
    ...line(day, libelle, montant),
    type: undefined,
  });
  const operations = [
    untyped("06-01", "Ancien solde", 100),
    untyped("06-12", "VIR SOLDE FA 12", -30),
    untyped("06-30", "Nouveau solde", 60),
  ];
  const { id, codes } = await annotated({ banque: "Banque du Port", iban, operations });
  expect(await movements(id)).toMatchObject([{ label: "VIR SOLDE FA 12", amount: -30 }]);
  expect(codes).toContain("balance_mismatch");
});
