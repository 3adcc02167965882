/*
 * Works out what can explain a bank movement, as kinds with their choices for the reconciliation
 * form. `counterpartKinds` is the way in: it corrects the known pieces with `beforePayment`, sorts
 * them by fit and turns them into choices, then adds counted invoices, categories, transfers and
 * adjustments. A stored group changes the result, because what it already uses must remain
 * selectable even if it would no longer be offered. There is no state here: lists that aren't read
 * yet are undefined, and the caller asks again once they are there.
 */
import { countedApart } from "../../../platform/accounting/proposals/counted-invoices";
import {
  fitsSide,
  isInsured,
  type Known,
  type Movement,
  type OpenMovement,
  type PayablePiece,
  pieceName,
} from "../../../platform/accounting/proposals/known";
import { namedInvoices } from "../../../platform/accounting/proposals/owed-by-payer";
import { partOf } from "../../../platform/accounting/proposals/proposal";
import { returnedPayments } from "../../../platform/accounting/proposals/returned-payments";
import { otherSidesOf } from "../../../platform/accounting/proposals/transfers";
import { toEuros, total } from "../../../platform/accounting/records/money";
import type {
  DirectCategory,
  ReconciliationGroup,
} from "../../../platform/accounting/records/reconciliation";
import { effectOf, sortedByFit } from "../../../platform/accounting/records/settling";
import { formatDate } from "../../forms/document-values";
import { joined } from "../../foundation/values";
import { formatAmount } from "../../tables/amount";
import { directReconciliationText, formatDirectCategoryLabel } from "../records/presentation";
import { kindOfItem, pieceOf } from "./counterpart-lines";
import type { SettlementChoice, SettlementKind } from "./settlement-lines";

/**
 * These have no choices of their own, just an amount.
 */
const adjustments = [
  ["FEE", "Frais"],
  ["ROUNDING", "Arrondi"],
  ["FX_DIFF", "Écart de change"],
] as const;

/** What can be chosen for a movement, as far as it was read. */
export type Choosable = Partial<Pick<Known, "pieces" | "movements" | "categories" | "counted">>;

/**
 * `isOwn` marks a piece of the stored group. Its state is left out, since "déjà réglée" could be
 * due to this very movement, and it counts as refundable whatever its effect.
 */
function pieceChoice(piece: PayablePiece, { amount }: Movement, isOwn = false): SettlementChoice {
  // Depends on the piece and on the direction of the money. Anything but "payment" makes the
  // choice one that goes against the movement. The suggested amount is separate from the figure:
  // 300 open against 120 moved shows 300 and suggests 120.
  const effect = effectOf(piece, amount);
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
    amount: partOf(piece, { amount }),
    isAgainst: effect !== "payment",
    isRefundable: isOwn || effect === "refund",
  };
}

/**
 * The first state that applies wins, so the order matters: a piece with nothing open reads "déjà
 * réglée" before its refund could make it "réglée en partie".
 */
function stateOf(piece: PayablePiece, effect: ReturnType<typeof effectOf>) {
  const { is_overpaid, is_given_up, open } = piece;
  if (isInsured(piece)) return "notée comme payée par l'assurance";
  if (is_overpaid) return "réglée en trop";
  if (is_given_up) return "soldée par une écriture";
  if (open === 0) return "déjà réglée";
  if (effect === "refund") return "réglée en partie";
  // An open piece without any effect runs against the movement, so it can only reduce what other
  // pieces explain.
  return effect ? undefined : "à déduire";
}

/** Customers' invoices whose sales a till counts come last. That it doesn't count one is said by its payment. */
function countedChoices(
  { counted = [] }: Choosable,
  movement: Movement,
): readonly SettlementChoice[] {
  // Names are looked for when money comes in. Otherwise the set is empty and an invoice needs the
  // exact amount, sign included: -50 unpaid matches -50 moved.
  const named = new Set(movement.amount > 0 ? namedInvoices(counted, movement) : []);
  return counted
    .filter((one) => named.has(one) || one.unpaid === movement.amount)
    .flatMap(({ id, party, number, date, unpaid }) => {
      // Capped by the movement: 200 unpaid against 120 gives 120. An invoice with nothing unpaid
      // suggests the whole movement instead of 0.
      const choice = {
        label: party,
        figure: Math.abs(unpaid) || undefined,
        amount: Math.min(Math.abs(unpaid || movement.amount), Math.abs(movement.amount)),
      };
      const told = (value: string, ...state: readonly (string | false)[]) => ({
        ...choice,
        value,
        detail: joined(number, date && formatDate(date), ...state),
      });
      // Every invoice is offered twice, and the value alone carries the difference: the plain id
      // for one that the till counted, the `countedApart` id for one that it didn't.
      return [
        told(id, "comptée avec vos recettes", unpaid === 0 && "déjà réglée"),
        told(countedApart(id), "pas comprise dans vos recettes"),
      ];
    });
}

/** The other side of a transfer, which somebody chooses, or a payment that came back. */
const transferChoices = (
  movements: readonly OpenMovement[],
  movement: Movement,
): readonly SettlementChoice[] =>
  [
    ...new Set([
      ...otherSidesOf(movement, movements, { isChosen: true }).map((one) => one.movement),
      ...returnedPayments(movement, movements),
    ]),
  ].map((other) => ({
    value: other.id,
    label: other.label,
    figure: other.amount,
    detail: joined(other.date && formatDate(other.date), other.bank),
    amount: Math.abs(other.amount),
  }));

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
  avant_reprise: "ancien client fournisseur avant reprise vente facture",
  gerant_securite_sociale: "URSSAF Madelin retraite prévoyance mutuelle dirigeant",
  honoraires_rendus: "trop-perçu indu CPAM remboursement rembourser",
  immo_autres_creances_immobilisees: "épargne compte à terme",
  immo_autres_titres: "parts sociales banque valeurs mobilières",
  immo_depot_caution: "fonds de garantie",
  immo_participation: "actions parts sociales",
  impot_benefice: "IS impôt sur les sociétés acompte saisie",
  indemnite_assurance: "sinistre dommage indemnisation",
  indemnites_journalieres: "arrêt maladie maternité IJ CPAM indu trop-perçu",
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
  valeurs_encaissement: "titres-restaurant tickets chèques cartes remise reprise",
  vente_immobilisation: "vente matériel véhicule",
  versement_cca: "apport compte courant d'associé avance perso personnel remboursement courses",
  virement_par_erreur: "trop-perçu remboursement pas à moi inconnu",
};

/** The most common categories, of money that leaves and that comes in: they stand before similar names. */
const mostUsual: ReadonlySet<string> = new Set(["depense_personnelle_associe", "versement_cca"]);

/**
 * Stands among the category codes of "DIRECT" without being one of the known categories, so code
 * that looks a choice up as a category must expect it.
 */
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
  // Items that give money back are skipped: what counts is the item that paid the piece.
  const payment = group?.items.find((item) => !item.gives_back && pieceOf(item) === piece.id);
  // What was open before this payment. With 120 paid, nothing untold and 30 too much, it was 90.
  const open = toEuros(total([payment?.amount, payment?.untold, -piece.open]));
  // A negative result means that the piece was overpaid even without this payment: 50 paid with 80
  // too much gives -30. Its refund is then real, and the piece stays as it is.
  if (!payment || !piece.is_overpaid || open < 0) return piece;
  // An overpaid piece has the sign of its refund, so the sign turns around along with the amount.
  // The known piece itself isn't changed.
  return { ...piece, open, sign: -piece.sign, is_overpaid: false };
}

/** All that can explain a movement. A transfer has two sides: it is only taken back. */
export function counterpartKinds(
  known: Choosable,
  movement: Movement,
  group?: ReconciliationGroup,
): readonly SettlementKind[] {
  // Shown while a list is undefined. An empty list was read and gets the ordinary placeholder.
  const waiting = "Chargement...";
  const transfer = {
    value: "TXN_TO_TXN",
    label: "Virement entre comptes",
    isAlone: true,
    placeholder: known.movements ? "Choisir l'autre mouvement" : waiting,
  };
  // A stored transfer ends here, with its pair as the sole choice, whether or not the other
  // movement is among the known ones.
  const pair = group?.items.find(({ role }) => role === "TXN_TO_TXN")?.metadata.paired_txn_id;
  if (pair) return [{ ...transfer, choices: [{ value: pair, label: "Mouvement lié" }] }];

  // Items without a piece add an empty value to this set, which matches no piece.
  const own = new Set(group?.items.map(pieceOf));
  const { amount, operation_date: date } = movement;
  // Has to happen before the sorting, so that a piece which this movement paid is ranked by what
  // was open before.
  const payable = (known.pieces ?? []).map((piece) => beforePayment(piece, group));
  const pieces = sortedByFit(payable, (piece) => ({
    piece,
    movement: { amount, date },
  })).map((one) => pieceChoice(one, movement, own.has(one.id)));
  // Pieces of the group that the known ones lack, also while those are still loading. They have no
  // amount to suggest, but without them the stored line would point to a choice that doesn't
  // exist.
  const stored = (group?.items ?? []).flatMap((item) => {
    const value = pieceOf(item);
    return value && !pieces.some((piece) => piece.value === value)
      ? { value, label: item.doc_label ?? value }
      : [];
  });
  // "KEPT" is offered just for a group that has such an item; nobody can pick it for a new
  // reconciliation.
  const kept = group?.items.some((item) => kindOfItem(item) === "KEPT");
  // Exempts the group's categories from the check of sides below. Those that the known list lacks
  // are added with a label of their own, but not before that list is read, or all of them would
  // seem to have ended.
  const recorded = new Set(group?.items.map(({ metadata }) => metadata.direct_category));
  const rank = ({ category }: DirectCategory) => (mostUsual.has(category) ? 0 : 1);
  // A category that isn't offered any more still explains the movement that has it.
  const ended = [...recorded].flatMap((category) =>
    category && known.categories?.every((one) => one.category !== category)
      ? [{ category, label: formatDirectCategoryLabel(category, group?.owner_account) }]
      : [],
  );
  // The sort is stable: the usual categories move to the front and the rest keep the order they
  // came in, ended ones first.
  const categories: readonly DirectCategory[] = [...ended, ...(known.categories ?? [])]
    .filter((one) => fitsSide(one, movement) || recorded.has(one.category))
    .toSorted((one, other) => rank(one) - rank(other));
  // Lost pieces are for money that leaves, and a new transfer can't be chosen once there is a
  // group. "FEE" alone receives the movement's signed amount.
  return [
    {
      value: "PIECE",
      label: "Pièce",
      addLabel: "Pièce",
      choices: [...stored, ...pieces, ...countedChoices(known, movement)],
      placeholder: known.pieces ? "Choisir une pièce" : waiting,
      searchedBy: "Tiers, numéro, fichier, montant...",
    },
    {
      value: "DIRECT",
      label: "Sans pièce",
      addLabel: "Sans pièce",
      choices: [
        ...(movement.amount < 0 ? [lostPiece(movement.amount)] : []),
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
            choices: transferChoices(known.movements ?? [], movement),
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
