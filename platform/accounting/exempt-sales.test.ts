/*
 * Follows sales without VAT through changes of regime: the reminder about the franchise threshold,
 * the exemption article printed on invoices, the rate proposed for each buyer, and the question
 * about untaxed goods. The tests share one desk and its settings, so each begins by telling the
 * regime it needs, and a new test should do the same.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { PDFDocument } from "@cantoo/pdf-lib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * Whether VAT applies follows from the regime; more is spread last, so it can override that or add
 * settings such as tva_depuis.
 */
const tell = (regime_tva: string, more: object = {}) =>
  desk.books.done("init_fiscal_config", {
    siren: monthlyRegime.siren,
    regime_tva,
    assujetti_tva: regime_tva !== "FRANCHISE",
    ...more,
  });

/**
 * The whole plan as one string, so a test can look for a reminder wherever it stands.
 */
const plan = async () => JSON.stringify(await desk.books.done("workflow_status"));
const outgrown = "regime.review_thresholds:franchise";

// The same sale is booked three ways: without VAT, with VAT taken out of its price, and without
// VAT again. The reminder has to come back with the franchise, and goes only when the sales are
// declared exempt.
test("a nurse whose care outgrows the franchise says that it is exempt, also once she has left it", async () => {
  const { books, year, done } = desk;
  const day = `${year}-10-05`;
  await tell("FRANCHISE");
  const care = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "S-10",
    date_facture: day,
    accounting_category: "prestation_services",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Caisse d’assurance maladie" },
    montants: { ttc: 48_000, has_taxes: false },
  });
  await desk.approveAll();
  expect(await plan()).toContain(outgrown);

  // She follows the reminder, and takes the first answer for her care.
  await tell("TRIMESTRIEL", { tva_depuis: day });
  const answer = (code: string, action: string) =>
    done("document_action", "RESOLVE_ALIKE", {
      document_ids: [care],
      code,
      resolution: { action },
    });
  await answer("booked_in_franchise", "included_20");
  await desk.approveAll();
  // The price already includes 20 %, so 48000 / 1.2 leaves 40000 of revenue. The last entry is the
  // one to look at, since the earlier booking stays in the list.
  expect((await desk.entriesOf(care)).at(-1)?.lines).toContain("706 -40000");

  await tell("FRANCHISE", { tva_depuis: null });
  await answer("taxed_in_franchise", "untax");
  await desk.approveAll();
  expect((await desk.entriesOf(care)).at(-1)?.lines).toEqual(["706 -48000", "411 48000"]);
  expect(await plan()).toContain(outgrown);
  await tell("FRANCHISE", { ventes_exonerees: true });
  expect(await plan()).not.toContain(outgrown);
  // Finds VAT accounts whose debits and credits differ. None may remain, because untaxing the sale
  // has to cancel the VAT booked while it was taxed.
  const owed = `SELECT account_code FROM journal_entry_line WHERE account_code LIKE '445%'
    GROUP BY account_code HAVING sum(debit) <> sum(credit)`;
  expect(await books.rows(owed)).toEqual([]);
});

test("invoices name the article on care as long as it is sold", async () => {
  const { year, done, books } = desk;
  await tell("FRANCHISE", { ventes_exonerees: true });
  // Since the exercise that runs she sells something else.
  await tell("FRANCHISE", { ventes_exonerees: false });
  // Creates an invoice and reads the reason from the XML attached to its PDF, not from the printed
  // page. It is undefined if the attachment names none.
  const reasonOn = async (issue_date: string) => {
    const lines = [{ description: "Soins", quantity: 1, unit_price: 40 }];
    const sold = { buyer_name: "M. Roy", issue_date, lines };
    const { relative_path } = await done("invoice_action", "CREATE", sold);
    const file = await readFile(join(books.folder, String(relative_path)));
    const [invoice] = (await PDFDocument.load(file)).getAttachments();
    const text = new TextDecoder().decode(invoice?.data);
    return /ExemptionReason>([^<]*)/.exec(text)?.[1];
  };
  // Turning the exemption off does not reach back into the running year; an invoice from the first
  // day of the next one falls under the franchise article.
  expect(await reasonOn(`${year}-11-02`)).toBe("Exonération de TVA, article 261-4 du CGI");
  expect(await reasonOn(`${Number(year) + 1}-01-01`)).toContain("article 293 B du CGI");
});

test("who treats patients and also teaches bills each as before, but for what the franchise left out", async () => {
  const { year, done, books } = desk;
  // Bills one session and returns the rate stored for its first line. Without vat_rate the program
  // chooses; the default day is the first one under the new regime.
  const rateOf = async (buyer_name: string, vat_rate?: number, day = "12-01") => {
    const lines = [{ description: "Séance", quantity: 1, unit_price: 42, vat_rate }];
    const sold = { buyer_name, issue_date: `${year}-${day}`, lines };
    const { relative_path } = await done("invoice_action", "CREATE", sold);
    const [told] = await books.rows<{ rate: number }>(
      `SELECT (extract_json #>> '{facture,lignes,0,tva}')::float8 AS rate FROM source_file
       WHERE strpos('${relative_path}', filename) > 0`,
    );
    return told?.rate;
  };
  await tell("FRANCHISE", { ventes_exonerees: true });
  expect(await rateOf("Mairie", undefined, "11-20")).toBe(0);
  await tell("TRIMESTRIEL", { tva_depuis: `${year}-12-01` });
  // The zero from the franchise is not kept as this buyer's habit, so 20 applies from now on.
  expect(await rateOf("Mairie")).toBe(20);
  expect(await rateOf("Mme Auray", 0)).toBe(0);
  // Here the zero was given outright under the new regime, so the next invoice to the same buyer
  // repeats it.
  expect(await rateOf("Mme Auray")).toBe(0);
  expect(await rateOf("Centre de formation")).toBe(20);
  expect(await rateOf("Centre de formation")).toBe(20);
});

test("goods beside exempt lessons owe VAT, and ask for it", async () => {
  const { year } = desk;
  await tell("TRIMESTRIEL", { tva_depuis: `${year}-12-01`, ventes_exonerees: true });
  // The category also serves as the invoice number, which keeps the two sales apart; everything
  // else about them is equal.
  const askedOf = async (accounting_category: string) => {
    const sale = await desk.bring("FACTURE_CLIENT", {
      numero_facture: accounting_category,
      date_facture: `${year}-12-03`,
      accounting_category,
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "M. Roy" },
      montants: { ttc: 240, has_taxes: false },
    });
    return (await desk.questionsOf(sale)).some(({ code }) => code === "untaxed_sale");
  };
  expect(await askedOf("prestation_services")).toBe(false);
  expect(await askedOf("vente_marchandises")).toBe(true);
});
