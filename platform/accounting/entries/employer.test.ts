import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

const head =
  "JournalCode|JournalLib|EcritureNum|EcritureDate|CompteNum|CompteLib|CompAuxNum|CompAuxLib|PieceRef|PieceDate|EcritureLib|Debit|Credit|EcritureLet|DateLet|ValidDate|Montantdevise|Idevise";
const wages = { 641100: 2100, 645100: 780, 421000: -1620, 431000: -1240, 442100: -20 };
/** Of the manager alone, who withholds nothing from himself. */
const ownPay = { 644000: 2000, 646000: 900, 455000: -2000, 431000: -900 };

test.each([
  ["SASU", undefined, "431", "447"],
  ["EURL", undefined, "646", "447"],
  ["EURL", ownPay, "646", "447"],
  ["EURL", wages, "431", "4421"],
  ["SASU", wages, "431", "4421"],
])("%s after the entries %o of another program: URSSAF on %s", async (form, entry, funds, tax) => {
  const desk = await openBookkeeping();
  try {
    const { siren } = monthlyRegime;
    await desk.books.done("init_company", { siren, name: "Atelier", forme_juridique: form });
    await desk.books.done("init_fiscal_config", { ...monthlyRegime, caisse_retraite: "SSI" });
    const statement = await desk.bring("RELEVE_BANCAIRE", {
      iban: "FR7630006000011234567890189",
      operations: [
        ["PRLV URSSAF", 1240],
        ["PRLV DGFIP PAS DSN", 20],
      ].map(([libelle, montant]) => ({
        ...{ type: "MOUVEMENT", date_operation: `${desk.year}-12-15`, sens: "DEBIT" },
        ...{ libelle, montant },
      })),
    });
    const movements = await desk.books.rows<{ id: string; label: string }>(
      "SELECT id, label FROM bank_transaction",
    );
    for (const { id, label } of movements) {
      const category = label.includes("URSSAF") ? "urssaf" : "prelevement_obligatoire";
      const params = { txn_id: id, category, justification: "Relevé" };
      await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    }
    // They may come after the statement.
    if (entry) {
      const path = join(desk.books.folder, "..", "entries.txt");
      const day = `${desk.year}1130`;
      const lines = Object.entries(entry).map(([account, amount]) =>
        [
          ...["OD", "Divers", 1, day, account, account, "", "", "PAIE", day, "Paie"],
          ...[Math.max(amount, 0), Math.max(-amount, 0), "", "", day, "", ""],
        ].join("|"),
      );
      await writeFile(path, [head, ...lines].join("\r\n"));
      await desk.done("fec_action", "IMPORT", { path, mode: "FULL" });
    }
    const paid = (await desk.entriesOf(statement)).map(({ lines }) => lines.at(-1));
    expect(paid.sort()).toEqual([`${funds} 1240`, `${tax} 20`].sort());
  } finally {
    await desk.books.close();
  }
});
