import { isByCard, isTransfer, saysCheques } from "../records/bank-texts";
import { addMonths } from "../records/days";
import { groupBy } from "../records/group";
import { toCents } from "../records/money";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { stateBy } from "./proposal";
import type { Together } from "./several-customers";
import { summingUpTo, sumOf } from "./summing-up";

const goods: ReadonlySet<string | null> = new Set([
  "achat_marchandises",
  "achat_matieres_premieres",
  "achat_autres_approvisionnements",
  "fournitures_consommables",
  "marchandise_revente",
  "petit_materiel",
]);

/**
 * Members of a purchasing group are billed by its suppliers. It takes in one debit what these delivered in the month
 * before, less what was sent back, and no bill bears its name. All of a supplier's month or nothing: sums of any bills
 * would be too many to mean something.
 */
export function ofPurchasingGroup(likely: Likely): readonly Together[] {
  const { movement, moved, open, payable } = likely;
  const { label, amount, operation_date: day } = movement;
  const isTakenByName = !isTransfer(label) && !isByCard(label) && !saysCheques(label);
  if (amount >= 0 || !day || !isTakenByName) return [];
  if (payable.some(({ isExact }) => isExact)) return [];
  const month = addMonths(day, -1).slice(0, 7);
  const delivered = open.filter(
    ({ nature, party, date, category, is_foreign }) =>
      (nature === "FACTURE_FOURNISSEUR" || nature === "AVOIR_FOURNISSEUR") &&
      party !== null &&
      !is_foreign &&
      date?.startsWith(month) &&
      goods.has(category),
  );
  const suppliers = [...groupBy(delivered, ({ party }) => party).values()].map((own) => ({
    own,
    sign: 1,
    open: sumOf(own, -1) / 100,
  }));
  const cents = toCents(moved);
  const found = summingUpTo(suppliers, cents, 1);
  const bills = found?.flatMap(({ own }): readonly LikelyPiece[] => own) ?? [];
  // "Centrale des Artisans Réunis" shares a word with "Sanitaires Réunis", who only bills something else.
  if (bills.length < 2 || bills.some(({ isNamed }) => isNamed)) return [];
  /** Round sums, and those of many suppliers, come to it in several ways. */
  const isChance =
    cents % 100 === 0 ||
    suppliers.some(
      (one) =>
        found?.includes(one) &&
        summingUpTo(
          suppliers.filter((other) => other !== one),
          cents,
          1,
        ),
    );
  return [{ party: "", found: bills, state: stateBy(false, isChance) }];
}
