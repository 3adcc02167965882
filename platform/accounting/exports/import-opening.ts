/*
 * Turns a file into one piece of opening balances and books no entries itself. The lines are
 * reduced to balances, which must exist, add up to zero and fit into one entry; accounts and
 * parties they need are added. The piece is then recorded as a source file and a document, unless
 * that day already has an opening. The remarks say which months the balances leave out.
 */
import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { hasOpening } from "../periods/has-opening";
import { addParties } from "../pieces/add-parties";
import { counted } from "../records/counted";
import { addDays, type Day, formatDay, startOfMonth } from "../records/days";
import { negate, noCents, toEuros } from "../records/money";
import { isOpening, sumOf } from "./group-entries";
import { addAccounts, type FileExercise } from "./import-targets";
import type { Imported, ImportedFile } from "./imported-file";
import { accruedFrom, closingBalances, openingBalances } from "./opening-balances";
import type { FileLine } from "./read-entries";

/** The books number the lines of an entry no further. */
const mostLines = 32_767;

/** Brings in the balances of a file alone. */
export async function importOpening(
  { tx, detail }: ChangeCall,
  { filename, lines, exercise, keep }: ImportedFile,
): Promise<Imported> {
  const { day, data } = await openingPiece(tx, lines, exercise);
  if (await hasOpening(tx, day)) {
    throw new Refusal(
      `L’exercice qui commence le ${formatDay(day)} a déjà ses à-nouveaux\u00a0: ils seraient en double. Supprimez-les ou contrepassez-les avant d’importer ceux-ci.`,
    );
  }
  const source_file_id = await tx.insert("source_file", {
    ...(await keep("OPENING_BALANCES", day)),
    extract_json: data,
  });
  const id = await tx.insert("document", {
    source_file_id,
    nature: "OPENING_BALANCES",
    label: `Balance d’ouverture, ${filename}`,
    doc_date: day,
    metadata: { accrued_from: accruedFrom(lines) },
  });
  detail(`${counted(data.lignes.length, "solde")} au ${formatDay(day)}`);
  return { id, imported_lines: data.lignes.length, remarks: leftOut(lines, exercise, day) };
}

/**
 * The opening balances that a file gives: those of its own exercise while that runs, else what its
 * exercise leaves to the next one. They become a piece, to be looked at before it is approved.
 */
async function openingPiece(
  tx: Transaction,
  lines: readonly FileLine[],
  { start, end }: FileExercise,
) {
  const today = (await tx.first<{ day: Day }>("SELECT current_date AS day"))?.day ?? end;
  // Both ends belong to the exercise. If it ended on 31 December and today is later, the balances
  // are computed from all lines and dated 1 January; while it runs, only its own opening lines are
  // taken, dated at its start.
  const runs = start <= today && today <= end;
  const balances = runs ? openingBalances(lines.filter(isOpening)) : closingBalances(lines);
  if (balances.length === 0) {
    throw new Refusal("Ce fichier ne contient pas d’écriture d’à-nouveaux.");
  }
  // Amounts are signed, debit above zero and credit below, so balanced means a sum of exactly
  // zero. The split into two columns further down relies on the same sign.
  if (sumOf(balances) !== 0) {
    throw new Refusal("Les soldes de ce fichier ne sont pas équilibrés. Rien n’a été importé.");
  }
  if (balances.length > mostLines) {
    throw new Refusal(
      `Ce fichier laisse trop de factures et de paiements ouverts (${balances.length}). Lettrez-les dans l’autre logiciel, puis exportez le fichier à nouveau.`,
    );
  }
  await addAccounts(tx, balances);
  await addParties(tx, balances);
  const day = runs ? start : addDays(end, 1);
  return {
    day,
    data: {
      date_piece: day,
      lignes: balances.map(({ account, party, label, amount }) => ({
        compte: account,
        libelle: label,
        debit: toEuros(amount > 0 ? amount : noCents),
        credit: toEuros(amount < 0 ? negate(amount) : noCents),
        ...(party && { tiers_name: party }),
      })),
    },
  };
}

/** Balances alone tell nothing of a running year, nor of months that the file of an ended one lacks. */
function leftOut(lines: readonly FileLine[], { start, end }: FileExercise, day: Day): string[] {
  // Days are sorted and compared as text, which works because the year comes first. Opening lines
  // are left out, since they say nothing about how far the entries reach.
  const last = lines
    .flatMap((line) => (isOpening(line) ? [] : line.date))
    .sort()
    .at(-1);
  if (!last) return [];
  // The piece is dated at the start only while the exercise runs, so this comparison tells the two
  // cases apart.
  if (day === start) {
    return [
      `Les écritures de ce fichier, jusqu’au ${formatDay(last)}, n’ont pas été importées\u00a0: sans elles, ces mois manquent à l’exercice. Importez le fichier entier.`,
    ];
  }
  // An entry in the last month is enough: for an exercise that ends on 31 December, a last entry
  // on 1 December gives no remark, one on 30 November does.
  if (last >= startOfMonth(end)) return [];
  return [
    `Ce fichier s’arrête au ${formatDay(last)}\u00a0: ce qui s’est passé ensuite, jusqu’au ${formatDay(end)}, manque dans ces soldes.`,
  ];
}
