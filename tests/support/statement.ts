/*
 * Fills a company's books with invoices and two bank statements, so that the main statement offers
 * one case of each kind of matching still to be done. Every paper goes the same way: a small file
 * is written, imported, and annotated with figures given here. The invoices come before the
 * statements, and the 22 small card payments are settled last, by the id of the statement that
 * holds them. That id is what the caller gets.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Company } from "../../platform/accounting/core/company";
import { toolsOf } from "../../scripts/company/install";
import { BookKeeper } from "../../scripts/company/keep-books";

/**
 * The first of the current month in UTC: "2031-05-17T…" is cut to "2031-05-" and gets "01". All
 * papers and movements share this day.
 */
const day = `${new Date().toISOString().slice(0, 8)}01`;
const us = { nom: "Lampes Corvaisier", registration_number: "123456782" };
const ofFrance = (nom: string) => ({ nom, country_code: "FR" });
/**
 * At this rate 1000 dollars come to 920, while the bank movement takes 931, so the amounts differ
 * by 11.
 */
const abroad = {
  sender: { nom: "Bakeworks", country_code: "US" },
  devise: "USD",
  booking_rate: 0.92,
  montants: { ttc: 1000, has_taxes: false },
  fiscal_categories: [{ category_type: "type_operation_tva", value: "autres_non_imposables" }],
};

/** Brings a statement into the books of the test company: eight of its 30 movements are open. */
export async function bringStatement(folder: string, address: string): Promise<string> {
  const papers = await mkdtemp(join(tmpdir(), "tolvo-papers-"));
  const books = new Company(folder);
  await books.connect(address);
  const keeper = new BookKeeper(toolsOf(books));
  async function bring(name: string, nature: string, extract_json: object) {
    const path = join(papers, name);
    // The file holds nothing but its own name; the figures come from extract_json, which can be
    // attached only once the import has given an id.
    await writeFile(path, name);
    const { id } = await keeper.act("document_action", "IMPORT", { path, nature });
    await keeper.act("document_action", "ANNOTATE", { document_id: id, nature, extract_json });
    return String(id);
  }
  const invoice = (party: string, ttc: number, number: string, more: object = {}) =>
    bring(`${number}.txt`, "FACTURE_FOURNISSEUR", {
      numero_facture: number,
      date_facture: day,
      accounting_category: "achat_marchandises",
      sender: ofFrance(party),
      receiver: us,
      montants: { ttc, has_taxes: false },
      ...more,
    });
  const statement = (name: string, iban: string, movements: readonly [string, number][]) =>
    bring(name, "RELEVE_BANCAIRE", {
      iban,
      operations: movements.map(([libelle, amount]) => ({
        type: "MOUVEMENT",
        date_operation: day,
        libelle,
        montant: Math.abs(amount),
        sens: amount < 0 ? "DEBIT" : "CREDIT",
      })),
    });
  try {
    // The amounts are chosen against the movements below: 100 and 140 are paid by one transfer of
    // 240, 500 pays part of 900, and one invoice of 60 faces two card payments of 60.
    await invoice("Moulins de Kerouzic", 120, "MK-1");
    await invoice("Verrerie du Léguer", 100, "VL-1");
    await invoice("Verrerie du Léguer", 140, "VL-2");
    await invoice("Atelier Tanguy", 900, "AT-1");
    await invoice("Bakeworks", 1000, "BW-1", abroad);
    await invoice("Papeterie Roche", 60, "PR-1");
    await bring("FA-1.txt", "FACTURE_CLIENT", {
      numero_facture: "FA-1",
      date_facture: day,
      accounting_category: "vente_marchandises",
      sender: us,
      receiver: ofFrance("Mairie de Lannion"),
      montants: { ttc: 480, has_taxes: true, detail_ht: [{ montant_ht: 400, taux_tva: "20.00" }] },
    });
    // This credit of 1500 on another account is the other side of "VIR INTERNE" in the main
    // statement.
    await statement("livret.txt", "FR7610107001011234567890129", [["VIR RECU", 1500]]);
    const id = await statement("courant.txt", "FR1420041010050500013M02606", [
      ["PRLV MOULINS DE KEROUZIC", -120],
      ["VIR VERRERIE DU LEGUER", -240],
      ["VIR ATELIER TANGUY", -500],
      ["VIR BAKEWORKS", -931],
      ["CB PAPETERIE ROCHE", -60],
      ["CB PAPETERIE ROCHE BIS", -60],
      ["VIR MAIRIE DE LANNION", 480],
      ["VIR INTERNE", -1500],
      ...Array.from({ length: 22 }, (_, index): [string, number] => [`CB STATION ${index}`, -10]),
    ]);
    // No other movement of this statement is exactly -10, so the amount alone picks the 22
    // payments and leaves the eight named ones open. Another movement of -10 would be settled
    // along with them.
    const sql = `SELECT id AS txn_id FROM bank_transaction WHERE document_id = '${id}' AND amount = -10`;
    const { rows } = await toolsOf(books)("query", { sql });
    const items = (rows as readonly object[]).map((one) => ({
      ...one,
      resolution_action: "POST_TO_471",
    }));
    await keeper.act("bank_action", "RESOLVE_SUPPORTING_DOCUMENTS", { items });
    return id;
  } finally {
    // Runs after a failure too, so neither the connection nor the temporary folder outlasts the
    // call.
    await books.disconnect();
    await rm(papers, { recursive: true });
  }
}
