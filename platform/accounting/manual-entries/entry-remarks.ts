/*
 * Words hints about a manual entry from its lines: accounts that were replaced by coarser ones,
 * third parties left unnamed, opening balances that may have been meant otherwise. A hint that
 * doesn't apply comes out as false instead of text, so whoever shows them has to drop such values.
 * Only the hints on opening balances need the database.
 */
import type { Reader } from "../core/database";
import type { Day } from "../records/days";
import { allOf } from "../records/third-parties";

interface WrittenLine {
  readonly compte: string;
  readonly tiers_name?: string | null | undefined;
}

/** Which accounts an entry takes in place of finer ones that were asked for. */
export function coarserRemark(asked: readonly WrittenLine[], written: readonly WrittenLine[]) {
  // Zeros at the end only fill an account up.
  const coarser = asked.flatMap(({ compte }, index) => {
    // Lines are paired by their place, so both lists must keep the same order. 4081 written as 408
    // is told, 606100 written as 6061 isn't.
    const taken = written[index]?.compte ?? "";
    return compte.replace(/0+$/, "") === taken.replace(/0+$/, "")
      ? []
      : `${taken} au lieu de ${compte}`;
  });
  return (
    coarser.length > 0 &&
    `Le plan comptable est moins détaillé ici\u00a0: l’écriture prend le compte ${coarser.join(", ")}.`
  );
}

export function namelessRemark(lines: readonly WrittenLine[]) {
  const place = lines.findIndex(({ compte, tiers_name }) => allOf(compte) && !tiers_name);
  return (
    place >= 0 &&
    `Ligne ${place + 1}\u00a0: indiquez le tiers du compte ${lines[place]?.compte}, sinon son solde reste à part.`
  );
}

/** What whoever writes opening balances may have meant otherwise. */
export async function openingRemarks(
  tx: Reader,
  { date_piece, lignes }: { readonly date_piece: Day; readonly lignes: readonly WrittenLine[] },
) {
  // A name equal to the collective one of its account means that nobody was named. Several such
  // lines on one account give the name once, through the set below.
  const together = lignes.flatMap(({ compte, tiers_name }) =>
    tiers_name && tiers_name === allOf(compte) ? `«\u00a0${tiers_name}\u00a0»` : [],
  );
  const ofResult = lignes.some(({ compte }) => /^[67]/.test(compte));
  const inOneSum = !ofResult && lignes.some(({ compte }) => compte.startsWith("12"));
  // The same date question serves both hints with opposite answers, and is only asked when one of
  // them is possible.
  const isFirstDay = (ofResult || inOneSum) && (await beginsExercise(tx, date_piece));
  return [
    together.length > 0 &&
      `Sans le nom du client ou du fournisseur, ces montants se règlent ensemble, sous ${[...new Set(together)].join(" et ")}.`,
    inOneSum &&
      !isFirstDay &&
      "Les déclarations de l’exercice ont besoin des ventes et des charges de ses premiers mois\u00a0: saisissez-les compte par compte, au lieu du résultat en une somme (compte 12).",
    ofResult &&
      isFirstDay &&
      "Au premier jour d’un exercice, les comptes 6 et 7 deviennent le résultat du précédent. Si cette balance est celle d’un mois de l’exercice en cours, datez-la du lendemain de ce mois.",
  ];
}

const beginsExercise = async (tx: Reader, day: Day) =>
  (await tx.first("SELECT 1 FROM period WHERE type = 'EXERCICE' AND start_date = $1", [day])) !==
  undefined;
