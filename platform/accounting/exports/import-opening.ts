import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import { addParties } from "../pieces/add-parties";
import { addDays, type Day } from "../records/days";
import { negate, noCents, toEuros } from "../records/money";
import { isOpening, sumOf } from "./group-entries";
import { addAccounts, type FileExercise } from "./import-targets";
import { closingBalances, openingBalances } from "./opening-balances";
import type { FileLine } from "./read-entries";

/** The books number the lines of an entry no further. */
const mostLines = 32_767;

/**
 * The opening balances that a file gives: those of its own exercise while that runs, else what its
 * exercise leaves to the next one. They become a piece, to be looked at before it is approved.
 */
export async function openingPiece(
  tx: Transaction,
  lines: readonly FileLine[],
  { start, end }: FileExercise,
) {
  const today = (await tx.first<{ day: Day }>("SELECT current_date AS day"))?.day ?? end;
  const runs = start <= today && today <= end;
  const balances = runs ? openingBalances(lines.filter(isOpening)) : closingBalances(lines);
  if (balances.length === 0) {
    throw new Refusal("Ce fichier ne contient pas d’écriture d’à-nouveaux.");
  }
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
