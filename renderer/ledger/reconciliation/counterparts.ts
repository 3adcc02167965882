import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import { daysBetween } from "../../../platform/accounting/records/days";
import { toEuros, total } from "../../../platform/accounting/records/money";
import type {
  DirectCategory,
  ReconciliationGroup,
} from "../../../platform/accounting/records/reconciliation";
import { effectOf, sortedByFit } from "../../../platform/accounting/records/settling";
import type { Payer } from "../../../platform/accounting/records/takings";
import { formatDate } from "../../forms/document-values";
import { joined } from "../../foundation/values";
import { plainText } from "../../kit/plain-text";
import { formatAmount } from "../../tables/amount";
import { directReconciliationText, formatDirectCategoryLabel } from "../records/presentation";
import { kindOfItem, pieceOf } from "./counterpart-lines";
import type {
  Manager,
  OpenMovement,
  PayablePiece,
  TaxDebt,
  UsualCategory,
} from "./reconciliation-sql";
import type { SettlementChoice, SettlementKind } from "./settlement-lines";

const adjustments = [
  ["FEE", "Frais"],
  ["ROUNDING", "Arrondi"],
  ["FX_DIFF", "Écart de change"],
] as const;

export type Movement = Pick<BankTransactionRecord, "id" | "amount" | "label" | "operation_date">;

/** What can be chosen for a movement, as far as it was read. */
export interface Known {
  readonly pieces?: readonly PayablePiece[] | undefined;
  readonly movements?: readonly OpenMovement[] | undefined;
  readonly categories?: readonly DirectCategory[] | undefined;
  /** What movements of the same text were explained by. */
  readonly usual?: readonly UsualCategory[] | undefined;
  readonly managers?: readonly Manager[] | undefined;
  /** Of the statutes, and not paid in yet. */
  readonly unpaidCapital?: number | undefined;
  readonly payer?: Payer | undefined;
  readonly taxes?: readonly TaxDebt[] | undefined;
  /** The own name. */
  readonly company?: string | undefined;
  /** The last one of the micro regime, while contributions for it are paid. */
  readonly microYear?: string | null | undefined;
  /** Cash was taken or spent through it. */
  readonly hasTill?: boolean | undefined;
  /** Wages or their contributions are in its books. */
  readonly hasStaff?: boolean | undefined;
}

export const pieceName = ({ party, number, file, id }: PayablePiece) =>
  joined(party, number ?? file) || id;

export function pieceChoice(
  piece: PayablePiece,
  { amount }: Movement,
  isOwn = false,
): SettlementChoice {
  const moved = Math.abs(amount);
  const effect = effectOf(piece, amount);
  // What a foreign piece comes to is only known from its payment.
  const takesAll = piece.is_foreign || piece.open === 0 || effect === "refund";
  return {
    value: piece.id,
    label: piece.party ?? pieceName(piece),
    detail: joined(
      piece.party && (piece.number ?? piece.file),
      piece.date && formatDate(piece.date),
      !isOwn && stateOf(piece, effect),
    ),
    // As the statement prints it; what was paid may come back.
    found: joined(
      piece.file,
      piece.sign < 0 && formatAmount(-piece.open),
      piece.paid > 0 && formatAmount(piece.paid),
    ),
    figure: piece.open || undefined,
    amount: takesAll ? moved : Math.min(piece.open, moved),
    isAgainst: effect !== "payment",
    isRefundable: isOwn || effect === "refund",
  };
}

function stateOf(
  { is_overpaid, is_given_up, open }: PayablePiece,
  effect: ReturnType<typeof effectOf>,
) {
  if (is_overpaid) return "réglée en trop";
  if (is_given_up) return "soldée par une écriture";
  if (open === 0) return "déjà réglée";
  if (effect === "refund") return "réglée en partie";
  return effect ? undefined : "à déduire";
}

/** In days; what has no date is far away. */
export const distance = (one: string | null | undefined, other: string | null | undefined) =>
  one && other ? Math.abs(daysBetween(one, other)) : 10_000;

/** "REJET PRLV LE PHARE": money that the same account got back, or lost again. */
const saysUndone = (text: string) =>
  /\b(annul\w*|rejet\w*|extourne|impayes?|erreur|a tort)\b/.test(plainText(text));

/** Holidays hold a transfer up between two banks. */
const LONGEST_TRANSFER = 15;

export interface TransferChoice extends SettlementChoice {
  readonly isUndone: boolean;
}

/**
 * The other side of a transfer: as much the other way, on another account, within so many days. On the same
 * account it is a movement that was undone: where the bank doesn't say so, only who chooses it knows.
 */
export function transferChoices(
  movements: readonly OpenMovement[],
  { id, amount }: Movement,
  { days = LONGEST_TRANSFER, isChosen = false } = {},
): readonly TransferChoice[] {
  const own = movements.find((one) => one.id === id);
  return movements
    .filter(
      (one) =>
        one.id !== id &&
        one.amount === -amount &&
        (isChosen || one.place !== own?.place || saysUndone(one.label) || saysUndone(own.label)) &&
        distance(one.date, own?.date) <= days,
    )
    .map(({ id: value, date, label, bank, place }) => ({
      value,
      label,
      figure: -amount,
      isUndone: place === own?.place,
      detail: joined(date && formatDate(date), bank),
      amount: Math.abs(amount),
    }))
    .toSorted((one, next) => Number(one.isUndone) - Number(next.isUndone));
}

export const fitsSide = ({ side }: DirectCategory, { amount }: Pick<Movement, "amount">) =>
  !side || side === (amount > 0 ? "IN" : "OUT");

/**
 * What movements without piece are looked for by, besides the name of their category. A word before a dot means
 * it before others that have it too.
 */
const otherWords: Readonly<Record<string, string>> = {
  affacturage: "affacturage cession créances",
  amende: "PV contravention radar stationnement pénalité majoration intérêts de retard saisie",
  avance_groupe: "groupe holding filiale trésorerie prêt intégration fiscale",
  avance_remboursable: "BPI région prêt aide",
  avances_acomptes_personnel: "salarié salaire avis à tiers",
  bons_cadeaux: "chèque carte avoir",
  capital_rendu: "boni solde associé",
  charges_exceptionnelles: "prud'hommes litige retard pénalité chantier frais de recouvrement",
  concours_bancaires_courants: "Dailly escompte découvert",
  cotisations_adherents: "adhésion membre association",
  depense_personnelle_associe: `privé privée perso compte courant courses erreur achat personnel
    impôt sur le revenu`,
  depot_especes: "caisse liquide",
  depot_garantie_recu: "caution",
  dividendes_verses: "PFU prélèvements sociaux obligatoires associé bénéfice distribution",
  dons_recus: "générosité mécénat association",
  emprunt_versement: "crédit mensualité capital",
  gerant_securite_sociale: "URSSAF Madelin retraite prévoyance mutuelle dirigeant",
  honoraires_rendus: "trop-perçu indu CPAM remboursement rembourser",
  immo_autres_creances_immobilisees: "épargne compte à terme",
  immo_autres_titres: "parts sociales banque valeurs mobilières",
  immo_depot_caution: "fonds de garantie",
  immo_participation: "actions parts sociales",
  impot_benefice: "IS impôt sur les sociétés acompte saisie",
  indemnite_assurance: "sinistre dommage indemnisation",
  indemnites_journalieres: "arrêt maladie maternité IJ CPAM",
  loyer: "fermage bail",
  participation_salaries: "intéressement épargne salariale prime",
  pourboires: "reversés aux serveurs carte",
  prelevement_obligatoire: `impôts saisie administrative CVAE taxe sur les salaires véhicules
    apprentissage formation professionnelle`,
  produit_exceptionnel: `don indemnité dommages et intérêts retard litige créance perte prestation
    honoraires prime de parrainage banque`,
  produits_cession_vmp: "actions vente",
  remboursement_cca: `compte courant d'associé frais avancés frais kilométriques kilomètres
    prélèvements sociaux 2777 intérêts`,
  remboursement_tva: "TVA",
  remuneration_gerant: "salaire paie dirigeant",
  retrait_especes: "caisse liquide distributeur DAB",
  revenus_immeubles: "loyer du mois fermage APL versée par la CAF agence",
  services_bancaires: `banque · frais bancaires frais de dossier commission agios découvert cotisation
    carte bleue CB terminal TPE`,
  subvention_exploitation: "aide · prime apprentissage embauche trop-perçu OPCO formation",
  subvention_investissement: "aide",
  taxe_carburant_rendue: "accise gazole TICPE remboursement douane",
  taxe_sejour: "mairie commune",
  tva_paiement: "TVA · saisie",
  urssaf: "charges sociales caisse mutuelle congés payés saisie",
  vente_immobilisation: "vente matériel véhicule",
  versement_cca: "apport compte courant d'associé avance perso personnel remboursement courses",
  virement_par_erreur: "trop-perçu remboursement pas à moi inconnu",
};

/** The most common categories, of money that leaves and that comes in: they stand before similar names. */
const mostUsual: ReadonlySet<string> = new Set(["depense_personnelle_associe", "versement_cca"]);

export const LOST_PIECE = "LOST_DOC";

/** An ordinary expense is only deducted with its piece: without it, all of them are booked alike. */
const lostPiece = (amount: number): SettlementChoice => ({
  value: LOST_PIECE,
  label: "Pièce perdue\u00a0: dépense non déductible",
  found: `sans justificatif facture reçu ticket achat divers restaurant resto repas hôtel essence carburant
    péage parking taxi train fournitures matériel abonnement téléphone mobile internet électricité logiciel
    notaire greffe annonce légale honoraires comptable avocat formation transport douane`,
  amount: Math.abs(amount),
  isAlone: true,
});

/** A piece that this very movement paid too much asks for no refund from it. */
function beforePayment(piece: PayablePiece, group?: ReconciliationGroup): PayablePiece {
  const payment = group?.items.find((item) => !item.gives_back && pieceOf(item) === piece.id);
  const open = toEuros(total([payment?.amount, payment?.untold, -piece.open]));
  if (!payment || !piece.is_overpaid || open <= 0) return piece;
  return { ...piece, open, sign: -piece.sign, is_overpaid: false };
}

/** All that can explain a movement. A transfer has two sides: it is only taken back. */
export function counterpartKinds(
  known: Known,
  movement: Movement,
  group?: ReconciliationGroup,
): readonly SettlementKind[] {
  const waiting = "Chargement...";
  const transfer = {
    value: "TXN_TO_TXN",
    label: "Virement entre comptes",
    isAlone: true,
    placeholder: known.movements ? "Choisir l'autre mouvement" : waiting,
  };
  const pair = group?.items.find(({ role }) => role === "TXN_TO_TXN")?.metadata.paired_txn_id;
  if (pair) return [{ ...transfer, choices: [{ value: pair, label: "Mouvement lié" }] }];

  const own = new Set(group?.items.map(pieceOf));
  const { amount, operation_date: date } = movement;
  const payable = (known.pieces ?? []).map((piece) => beforePayment(piece, group));
  const pieces = sortedByFit(payable, (piece) => ({
    piece,
    movement: { amount, date },
  })).map((one) => pieceChoice(one, movement, own.has(one.id)));
  const stored = (group?.items ?? []).flatMap((item) => {
    const value = pieceOf(item);
    return value && !pieces.some((piece) => piece.value === value)
      ? { value, label: item.doc_label ?? value }
      : [];
  });
  const kept = group?.items.some((item) => kindOfItem(item) === "KEPT");
  const recorded = new Set(group?.items.map(({ metadata }) => metadata.direct_category));
  const rank = ({ category }: DirectCategory) => (mostUsual.has(category) ? 0 : 1);
  // A category that isn't offered any more still explains the movement that has it.
  const ended = [...recorded].flatMap((category) =>
    category && known.categories?.every((one) => one.category !== category)
      ? [{ category, label: formatDirectCategoryLabel(category, group?.owner_account) }]
      : [],
  );
  const categories: readonly DirectCategory[] = [...ended, ...(known.categories ?? [])]
    .filter((one) => fitsSide(one, movement) || recorded.has(one.category))
    .toSorted((one, other) => rank(one) - rank(other));
  return [
    {
      value: "PIECE",
      label: "Pièce",
      addLabel: "Pièce",
      choices: [...stored, ...pieces],
      placeholder: known.pieces ? "Choisir une pièce" : waiting,
      searchedBy: "Tiers, numéro, fichier, montant...",
    },
    {
      value: "DIRECT",
      label: "Sans pièce",
      addLabel: "Sans pièce",
      choices: [
        ...(!group && movement.amount < 0 ? [lostPiece(movement.amount)] : []),
        ...categories.map(({ category, label, meaning }) => ({
          value: category,
          label,
          meaning,
          found: joined(otherWords[category], meaning),
        })),
      ],
      placeholder: known.categories ? "Choisir une catégorie" : waiting,
    },
    ...(group
      ? []
      : [
          {
            ...transfer,
            addLabel: "Virement",
            choices: transferChoices(known.movements ?? [], movement, { isChosen: true }),
          },
        ]),
    ...adjustments.map(([value, label]) => ({
      value,
      label,
      addLabel: label,
      isAdjustment: true,
      ...(value === "FEE" && { feeOf: amount }),
    })),
    ...(group && kept ? [{ value: "KEPT", label: directReconciliationText(group) }] : []),
  ];
}
