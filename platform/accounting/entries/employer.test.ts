import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

const head =
  "JournalCode|JournalLib|EcritureNum|EcritureDate|CompteNum|CompteLib|CompAuxNum|CompAuxLib|PieceRef|PieceDate|EcritureLib|Debit|Credit|EcritureLet|DateLet|ValidDate|Montantdevise|Idevise";
const wages = { 641100: 2100, 645100: 780, 421000: -1620, 431000: -1240, 442100: -20 };
/** Of the manager alone, who withholds nothing from himself. */
const ownPay = { 644000: 2000, 646000: 900, 455000: -2000, 431000: -900 };

async function takeOver(desk: Bookkeeping, entry: Readonly<Record<string, number>>) {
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
    if (entry) await takeOver(desk, entry);
    const paid = (await desk.entriesOf(statement)).map(({ lines }) => lines.at(-1));
    expect(paid.sort()).toEqual([`${funds} 1240`, `${tax} 20`].sort());
  } finally {
    await desk.books.close();
  }
});

test("wages that another program's entries still owe are paid without their payslip", async () => {
  const desk = await openBookkeeping();
  try {
    const isOffered = async () => {
      const answer = await desk.done("reconciliation_action", "LIST_DIRECT_CATEGORIES", {});
      return JSON.stringify(answer).includes("salaires_net");
    };
    expect(await isOffered()).toBe(false);
    await takeOver(desk, wages);
    expect(await isOffered()).toBe(true);
    const { statement, txn_id } = await desk.movement("12", -1620);
    const params = { txn_id, category: "salaires_net", justification: "Novembre" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    expect(await desk.entriesOf(statement)).toMatchObject([{ lines: ["512 -1620", "421 1620"] }]);
    expect(await isOffered()).toBe(false);

    const payslipOf = (month: string) =>
      desk.bring("BULLETIN_PAIE", {
        ...{ periode: `${desk.year}-${month}-30`, employe: "Léa Fournel", net_a_payer: 1620 },
        ...{ salaire_brut: 2100, cotisations_salariales: 460, cotisations_patronales: 780 },
        prelevement_source: 20,
      });
    const [known] = await desk.questionsOf(await payslipOf("11"));
    expect(known?.code).toBe("duplicate_suspect");
    const [next] = await desk.questionsOf(await payslipOf("12"));
    expect(next?.code).not.toBe("duplicate_suspect");
  } finally {
    await desk.books.close();
  }
});
