/*
 * Corrects a misread invoice and settles a bank statement through the page, then checks the result
 * in the company's database and not just on the screen. The page starts the Postgres server and
 * hands over its address, and one client stays connected to it for both tests. `misread` chooses
 * the invoice to work on, while `balances` and `whatIsLeft` add up the entries that the clicks and
 * keys have led to. Both tests write to the same books, and `whatIsLeft` sums up third parties
 * over all documents, so entries of the first test count in the second.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Client } from "pg";
import type { Page } from "playwright";
import { afterAll, beforeAll, expect, test } from "vitest";
import { companies } from "../scripts/company/companies";
import { type RunningApplication, startApplication } from "./support/application";
import { copyCompany } from "./support/company";
import { press, reach } from "./support/keys";
import { bringStatement } from "./support/statement";

let home: string;
let application: RunningApplication;
let page: Page;
let books: Client;
let address: string;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-piece-"));
  await copyCompany(home);
  application = await startApplication({ home, env: { LANG: "fr_FR.UTF-8", LANGUAGE: "fr" } });
  page = application.page;
  await page.getByRole("textbox", { name: /Demandez à Tolvo/ }).waitFor();
  const siren = companies[0].siren;
  address = await page.evaluate((id) => window.api.startPostgresServer(id), siren);
  books = new Client(address);
  await books.connect();
});
afterAll(async () => {
  // The client goes first, since it would raise an error if its server ended under it. The
  // question marks let the home be removed even when `beforeAll` failed before these were set.
  await books?.end();
  await application?.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

/** An invoice whose total was read wrongly. */
async function misread() {
  // `@>` asks whether the array contains an object with this code, whatever other reasons or
  // fields stand beside it.
  const { rows } = await books.query<{ id: string; number: string }>(
    `SELECT document.id, extract_json->>'numero_facture' AS number
     FROM document JOIN source_file file ON file.id = source_file_id
     WHERE blocking_reasons @> '[{"code": "tva_mismatch"}]'`,
  );
  const [piece] = rows;
  if (!piece) throw new Error("No invoice was read wrongly.");
  return piece;
}

/** What the approved entries of a piece and of what follows from it come to, account by account. */
async function balances(id: string) {
  // Debit less credit, so what is owed to a supplier is negative: a credit of 228 on a 401 account
  // gives `401: -228`. Accounts that come to zero are dropped, which is why a reversed piece gives
  // an empty object. Documents linked directly under the piece count with it. The cast matters:
  // `pg` gives a `numeric` sum as a string and a float as a number.
  const { rows } = await books.query<{ account: string; balance: string }>(
    `SELECT left(account_code, 3) AS account, sum(debit - credit)::float AS balance
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE decision = 'APPROVED' AND (source_doc_id = $1
       OR source_doc_id IN (SELECT child_id FROM document_link WHERE parent_id = $1))
     GROUP BY 1 HAVING sum(debit - credit) <> 0 ORDER BY 1`,
    [id],
  );
  return Object.fromEntries(rows.map(({ account, balance }) => [account, balance]));
}

const button = (name: string | RegExp) => page.getByRole("button", { name });
const stage = (name: string) => page.getByRole("heading", { name: `Facture fournisseur ${name}` });

async function write(field: string | RegExp, value: string) {
  await reach(page.getByRole("textbox", { name: field }));
  // Selects what the field holds, so that the value replaces it and isn't added to it.
  await page.keyboard.press("ControlOrMeta+a");
  await page.keyboard.type(value);
  await page.keyboard.press("Enter");
}

async function approve() {
  const entries = button(/^Écritures :/);
  await entries.waitFor();
  // The section may be open already, and then its button is left alone.
  if ((await entries.getAttribute("aria-expanded")) === "false") await press(entries);
  await press(button("Valider comptablement"));
  await stage("Terminé").waitFor();
}

test("an invoice read wrongly is corrected, booked, taken back and booked anew by keys alone", async () => {
  const { id, number } = await misread();
  await page.keyboard.press("ControlOrMeta+k");
  await page.keyboard.type(number);
  await page.getByRole("option", { name: new RegExp(number) }).waitFor();
  await page.keyboard.press("Enter");

  await press(button(/^Document : Le total TTC/));
  await write(/^Montant TTC/, "228");
  // Keys go on at the next question.
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute("aria-label"));
  // Polled, as the focus moves on only once the answer has been taken in.
  await expect.poll(focused).toMatch(/^(Rapprochements|Écritures) : /);
  await approve();
  // The corrected total of 228 splits into 190 of expense and 38 of tax, so the three balances add
  // up to zero.
  expect(await balances(id)).toEqual({ 401: -228, 445: 38, 615: 190 });

  await press(button("Actions du document"), "Shift+Tab");
  await press(page.getByRole("menuitem", { name: "Contrepasser la pièce" }), "ArrowDown");
  await press(button(/^Contrepasser$/));
  await stage("Contrepassé").waitFor();
  // The reversal cancels each account of the first booking, and accounts at zero are left out.
  expect(await balances(id)).toEqual({});

  // Its answered question was folded.
  await press(button(/^Document : /));
  await press(button(/^Montants \d/));
  await write("Montant HT, ligne 1", "200");
  await approve();
  // Only the net amount was typed. The tax follows at the same fifth, 200 × 0.2 = 40, and the
  // total goes from 228 to 240.
  expect(await balances(id)).toEqual({ 401: -240, 445: 40, 615: 200 });
});

/** What is left of each third party, and of a statement's account. */
async function whatIsLeft(statement: string) {
  // The pattern takes accounts in 401 and 411 from all documents, but those in 512 only for
  // transactions of the given statement. Lines without a third party are gathered under `Banque`.
  const { rows } = await books.query<{ name: string; balance: number }>(
    `SELECT coalesce(party.name, 'Banque') AS name, sum(debit - credit)::float AS balance
     FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
     LEFT JOIN bank_transaction txn ON txn.id = source_txn_id
     LEFT JOIN third_party party ON party.id = line.third_party_id
     WHERE account_code ~ '^4[01]1' OR (account_code ~ '^512' AND txn.document_id = $1)
     GROUP BY 1`,
    [statement],
  );
  return Object.fromEntries(rows.map(({ name, balance }) => [name, balance]));
}

/** The next change of a reconciliation fails: its answer is lost, or it doesn't reach the books twice. */
async function breakConnection(lost: "answer" | "request") {
  const calls = "**/database/mcp-call";
  // How many matching requests are cut off before the route is removed. A lost answer takes one; a
  // lost request takes two, so that the second attempt fails as well and the page has to report
  // it.
  let left = lost === "answer" ? 1 : 2;
  await page.route(calls, async (route) => {
    const sent = route.request().postData() ?? "";
    // Other calls pass untouched and don't use up the count.
    if (!/RECONCILE_DOC|CREATE_GROUP|MATCH_TXN/.test(sent)) return route.continue();
    // Sends the request on before the page's connection is cut: the books have the change, but the
    // page doesn't learn of it. A repeated request must then not book the money twice.
    if (lost === "answer") await route.fetch();
    await route.abort("connectionreset");
    left -= 1;
    if (left === 0) await page.unroute(calls);
  });
}

/** Notices lie above what comes next, and one closes them. */
const closeNotices = () =>
  page
    .locator("[data-slot=toast-close-button]")
    .evaluateAll((buttons) => buttons.forEach((button) => void (button as HTMLElement).click()));

test("a statement is settled by clicks, and money counts once though the connection breaks", async () => {
  const { siren } = companies[0];
  const folder = await page.evaluate((id) => window.api.getCompanyWorkingDir(id), siren);
  const id = await bringStatement(folder, address);
  await page.evaluate((doc_id) => {
    window.dispatchEvent(new CustomEvent("tolvo-open-document", { detail: { doc_id } }));
  }, id);
  await page.getByRole("heading", { name: /^Relevé bancaire/ }).waitFor();
  await button(/^Rapprochements :/).click();

  const open = page.getByRole("button", { name: "À rapprocher", exact: true });
  const dialog = page.getByRole("dialog");
  const answer = dialog.getByRole("button", { name: "Rapprocher", exact: true });
  // One piece, several pieces, a transfer: each is another change.
  const lost = { 8: "answer", 7: "request", 1: "answer" } as const;
  for (const left of [8, 7, 6, 5, 4, 3, 2, 1] as const) {
    // Checks the round before as well: exactly one line must have been settled, even where the
    // connection broke.
    await expect.poll(() => open.count()).toBe(left);
    const broken = left in lost ? lost[left as keyof typeof lost] : undefined;
    if (broken) await breakConnection(broken);
    await open.first().click();
    const likely = dialog.getByRole("button", { name: /^Ajout(er|é)$/ }).first();
    await likely.waitFor();
    await closeNotices();
    // A suggestion may be added from the start, and the answer can then be given at once. Only a
    // disabled answer needs the click.
    if (await answer.isDisabled()) await likely.click();
    await answer.click();
    // Neither attempt reached the books, so the dialog stays open and the same answer is given
    // again. After a lost answer there is no second click: the page has to recover by itself.
    if (broken === "request") {
      await page.getByText("La comptabilité ne répond pas").waitFor();
      await answer.click();
    }
    await dialog.waitFor({ state: "hidden" });
  }
  await expect.poll(() => open.count()).toBe(0);
  // A payment counted twice would move its party or the bank off these figures. Other parties may
  // appear in the result without failing the check.
  expect(await whatIsLeft(id)).toMatchObject({
    "Moulins de Kerouzic": 0,
    "Verrerie du Léguer": 0,
    "Atelier Tanguy": -400,
    Bakeworks: 0,
    "Papeterie Roche": 60,
    "Mairie de Lannion": 0,
    Banque: -3151,
  });
});
