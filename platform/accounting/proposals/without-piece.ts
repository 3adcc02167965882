import { namedBy, saysAdvance } from "../records/bank-texts";
import { plainWords } from "../records/names";
import { inEuros, inFewWords, joined } from "../records/texts";
import { rentPaid } from "./billed-rents";
import { categoriesTold, isOnManagersDay } from "./categories-told";
import { noticed, saysSickPay, saysWord } from "./category-words";
import { proposeDepositBack } from "./fixed-deposits";
import { proposeInsurersMoney } from "./insurers-money";
import { fitsSide, isBilled } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { type Proposal, wholeLine } from "./proposal";
import { proposeLessDamage } from "./sureties";
import { proposeTaxes } from "./taxes";
import { isUnlikely } from "./unlikely-pieces";

const paidAhead = "avances_acomptes_personnel";

/** What the books owe without a piece, or what the movement's text means. */
export function proposeCategories(likely: Likely): readonly Proposal[] {
  const taxes = proposeTaxes(likely).filter(({ lines }) => !hasPaper(lines[0]?.choice, likely));
  if (taxes.length > 0) return taxes;
  const rent = hasPaper("location_materiel", likely) ? [] : proposeRent(likely);
  if (rent.length > 0) return rent;
  const deposit = [...proposeLessDamage(likely), ...proposeDepositBack(likely)];
  if (deposit.length > 0) return deposit;
  const told = proposeByText(likely);
  if (told.length > 0 || hasPaper("indemnite_assurance", likely)) return told;
  return proposeInsurersMoney(likely);
}

/**
 * Told without its paper, which is there, a cost would stand in the books twice. Banks write "DGFIP" for the office
 * whose whole name is on the notice.
 */
const hasPaper = (category: string | undefined, { payable, instalments }: Likely) =>
  instalments.length > 0 ||
  payable.some(
    (piece) =>
      piece.isExact &&
      ((piece.nature === "AVIS_FISCAL"
        ? noticed.includes(category ?? "")
        : piece.category === category) ||
        (forCustomers.has(category) && isBilled(piece))),
  );

/** Of insurers and factors, who pay customers' invoices too. */
const forCustomers: ReadonlySet<string | undefined> = new Set([
  "indemnite_assurance",
  "affacturage",
]);

/** Of several in one sum, without the excess or the part that is kept, which may still be open. */
const isForCustomer = (category: string, { moved, payable }: Likely) =>
  forCustomers.has(category) &&
  payable.filter(isBilled).reduce((sum, { open }) => sum + open, 0) > moved;

function proposeRent({ movement, rents, categories }: Likely): readonly Proposal[] {
  const rent = rentPaid(rents, movement.label, -movement.amount);
  const asRent = categories.find(({ category }) => category === "loyer");
  if (!rent || !asRent) return [];
  return [
    {
      label: asRent.label,
      description: `Échéance de «\u00a0${rent.lessor}\u00a0», dont ${inEuros(rent.vat)} de TVA`,
      lines: wholeLine("DIRECT", asRent.category, movement),
      state: "sure",
    },
  ];
}

/** "VIR ROSE HAMEL AVANCE": between the company and its manager it may be a loan, either way. */
const isLentToStaff = ({ movement: { label }, managers }: Likely) =>
  saysWord(plainWords(label), "avance") &&
  !managers.some(({ name }) => namedBy(label, { thirdParty: name }));

/** A payslip that was there by then, and has taken no such advance off: it is a part of this pay. */
const owesMorePay = (piece: LikelyPiece, likely: Likely) =>
  piece.nature === "BULLETIN_PAIE" &&
  piece.isNamed &&
  piece.isBefore &&
  piece.open > likely.moved &&
  !isUnlikely(piece, likely);

/** What such a movement was for before, and what the bank's words say. */
function proposeByText(likely: Likely): readonly Proposal[] {
  const { movement, pieces, payable, categories, usual, unpaidCapital, isTakings } = likely;
  /** Its paper may be there, though the bank names nobody. */
  const isOfOther = payable.some(({ isExact }) => isExact);
  /** "VIR KARIM BENALI ACOMPTE": payslips tell that he is no supplier. */
  const isAdvance =
    movement.amount < 0 &&
    (saysAdvance(movement.label) || isLentToStaff(likely)) &&
    pieces.some(({ nature, isNamed }) => isNamed && nature === "BULLETIN_PAIE");
  if (isAdvance && payable.some((piece) => owesMorePay(piece, likely))) return [];
  /** "CARROSSERIE LESAGE TVA": it goes to him, and not to the State. */
  const isOfSupplier = payable.some(
    ({ nature, isNamed }) => isNamed && nature === "FACTURE_FOURNISSEUR",
  );
  const byWords = isAdvance
    ? categories.filter(({ category }) => category === paidAhead)
    : categoriesTold(likely, movement).filter(
        ({ category }) => !(isOfSupplier && category === "tva_paiement"),
      );
  /** The same shop sells what the company needs, unless it was cash. */
  const isForBoth = (own: string) =>
    own === "depense_personnelle_associe" && !byWords.some(({ category }) => category === own);
  /** One fund takes what is due for staff and for the manager: another sum is rather for the other one. */
  const isForTwo = byWords.filter(({ category }) => contributions.has(category)).length > 1;
  const isForEither = (own: string) =>
    eithersOf(likely).some(
      (both) => both.has(own) && byWords.filter(({ category }) => both.has(category)).length > 1,
    );
  /** "PRLV CPAM INDU": it pays for what a shop's customers buy, too, and that refund belongs to the till. */
  const isOfTillsToo = (own: string) =>
    own === "indemnites_journalieres" &&
    likely.hasTill &&
    movement.amount < 0 &&
    !saysSickPay(movement.label);
  /** A payout whose closing was missing, or that was for something else once: the next one is for sales again. */
  const isOnce = ({ category, is_of_same_sum }: (typeof usual)[number]) =>
    isTakings && (category === "produit_exceptionnel" || is_of_same_sum === false);
  const [last] = usual.filter((one) => !(isForTwo && one.is_of_other_sum) && !isOnce(one));
  /** Who got his pay the last time takes money for himself now. */
  const isOther =
    last?.is_of_other_sum === true &&
    byWords.length > 0 &&
    !byWords.some(({ category }) => category === last.category);
  /** After an advance, staff get what their payslip still owes. */
  const isRestOfPay =
    last?.category === paidAhead &&
    last.is_of_other_sum === true &&
    !byWords.some(({ category }) => category === last.category) &&
    payable.some((piece) => piece.nature === "BULLETIN_PAIE" && piece.isNamed);
  /** Who gave may lend now, as public banks do. */
  const isOfOtherContract =
    movement.amount > 0 &&
    granted.has(last?.category) &&
    last?.is_of_other_sum === true &&
    last.is_of_same_file !== true &&
    !byWords.some(({ category }) => category === last.category);
  /** He owes an invoice now, or a part of it. */
  const isOfDebtor = payable.some((piece) => isBilled(piece) && piece.isNamed);
  const asBefore = (last ? [last] : []).flatMap(
    ({ category, date, is_undone }): readonly Proposal[] => {
      if (hasPaper(category, likely) || isRestOfPay) return [];
      const found = categories.find((one) => one.category === category);
      const label = found && fitsSide(found, movement) ? found.label : undefined;
      const description = `${is_undone ? "Annule" : "Comme"} le mouvement du ${inFewWords(date)}`;
      const lines = wholeLine("DIRECT", category, movement);
      const isDoubted =
        isOfOther ||
        isOfOtherContract ||
        isOther ||
        isOfDebtor ||
        isForBoth(category) ||
        isForCustomer(category, likely);
      return label ? [{ label, description, lines, state: isDoubted ? "doubtful" : "sure" }] : [];
    },
  );
  const told = byWords
    .filter(({ category }) => category !== last?.category)
    .filter(({ category }) => !hasPaper(category, likely))
    .map(
      ({ category, label, meaning }): Proposal => ({
        label,
        description: joined(
          "Sans pièce",
          meaning,
          category === "apport_associe" && movement.amount === unpaidCapital
            ? "Montant du capital"
            : "Nom reconnu",
        ),
        lines: wholeLine("DIRECT", category, movement),
        state:
          isOther ||
          isOfDebtor ||
          isForCustomer(category, likely) ||
          isForEither(category) ||
          isOfTillsToo(category)
            ? "doubtful"
            : "likely",
      }),
    );
  return forWhichYear(likely, isOther ? [...told, ...asBefore] : [...asBefore, ...told]);
}

/** By contract, each for itself. */
const granted: ReadonlySet<string | undefined> = new Set([
  "avance_remboursable",
  "emprunt_versement",
  "subvention_exploitation",
  "subvention_investissement",
]);

/** A mutual insurer takes what is due for staff's health, or for the company's own risks. */
const insurances: ReadonlySet<string> = new Set(["urssaf", "assurance"]);
/** Taken for oneself, or for the first till. */
const cash: ReadonlySet<string> = new Set(["depense_personnelle_associe", "retrait_especes"]);

/** What health insurance paid too much for staff who were ill, or for patients. */
const paidTooMuch: ReadonlySet<string> = new Set(["indemnites_journalieres", "honoraires_rendus"]);

const contributions: ReadonlySet<string | undefined> = new Set([
  "urssaf",
  "gerant_securite_sociale",
]);

/** Categories of which the same words may mean each. */
const eithersOf = ({ movement, hasTill, hasStaff }: Likely) => [
  insurances,
  paidTooMuch,
  ...(hasTill ? [] : [cash]),
  // The first payslips come weeks after a fund's first debit.
  ...(hasStaff || isOnManagersDay(movement) ? [] : [contributions]),
];

/**
 * The micro regime took all costs of its last year off at once: who pays contributions for it in the next one takes
 * money for himself. Which year they are for is left to him, and what he said then isn't so of later ones.
 */
function forWhichYear(
  { movement, categories, microYear }: Likely,
  found: readonly Proposal[],
): readonly Proposal[] {
  const own = categories.find(({ category }) => category === "remboursement_cca");
  const isOwn = ({ lines }: Proposal) => lines[0]?.choice === own?.category;
  const isPaid =
    movement.amount < 0 && found.some(({ lines }) => contributions.has(lines[0]?.choice));
  if (!own || !isPaid || !(microYear || found.some(isOwn))) return found;
  const unsure = found.map(
    (one): Proposal => ({ ...one, state: one.state === "sure" ? "likely" : one.state }),
  );
  const charges = unsure.filter((one) => !isOwn(one));
  if (!microYear) return [...charges, ...unsure.filter(isOwn)];
  return [
    {
      label: own.label,
      description: `Pour des cotisations sur vos recettes de ${microYear}\u00a0: le régime micro les couvre déjà, elles ne sont pas une charge`,
      lines: wholeLine("DIRECT", own.category, movement),
      state: "likely",
    },
    ...charges,
  ];
}
