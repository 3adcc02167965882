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
 * before, less what was sent back, and only what it bills for itself bears its name. All of a supplier's month or nothing:
 * sums of any bills would be too many to mean something.
 */
export function ofPurchasingGroup(likely: Likely): readonly Together[] {
  const { movement, moved, open, payable } = likely;
  const { label, amount, operation_date: day } = movement;
  const isTakenByName = !isTransfer(label) && !isByCard(label) && !saysCheques(label);
  if (amount >= 0 || !day || !isTakenByName) return [];
  if (payable.some(({ isExact }) => isExact)) return [];
  const month = addMonths(day, -1).slice(0, 7);
  const billed = open.filter(
    ({ nature, party, is_foreign }) =>
      (nature === "FACTURE_FOURNISSEUR" || nature === "AVOIR_FOURNISSEUR") &&
      party !== null &&
      !is_foreign,
  );
  const delivered = billed.filter(
    ({ date, category }) => date?.startsWith(month) && goods.has(category),
  );
  const dues = billed.filter(
    ({ date, category, isNamed, isBefore }) =>
      isNamed && isBefore && (date ?? "") >= month && !goods.has(category),
  );
  const suppliers = [...groupBy(delivered, ({ party }) => party).values()].map((own) => ({
    own,
    sign: 1,
    open: sumOf(own, -1) / 100,
  }));
  const found = [[], ...(dues.length > 0 ? [dues] : [])].flatMap((own) => {
    const cents = toCents(moved) - sumOf(own, -1);
    const summed = summingUpTo(suppliers, cents, 1) ?? [];
    const bills = summed.flatMap((one): readonly LikelyPiece[] => one.own);
    const all = [...bills, ...own];
    // "Centrale des Artisans Réunis" shares a word with "Sanitaires Réunis", who only bills something else.
    if (all.length < 2 || bills.length === 0 || bills.some(({ isNamed }) => isNamed)) return [];
    /** Round sums, and those of many suppliers, come to it in several ways. */
    const isChance =
      cents % 100 === 0 ||
      summed.some((one) => {
        const others = suppliers.filter((other) => other !== one);
        return summingUpTo(others, cents, 1) !== undefined;
      });
    return [{ party: "", found: all, state: stateBy(false, isChance) }];
  });
  return found.slice(0, 1);
}
