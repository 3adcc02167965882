import { saysRent } from "../../../platform/accounting/proposals/category-words";
import {
  type Movement,
  type NetClosing,
  type PayablePiece,
  pieceName,
} from "../../../platform/accounting/proposals/known";
import { saysBounced, saysGivenBack } from "../../../platform/accounting/proposals/says-given-back";
import { isOfService, meansOf, saysAdvance } from "../../../platform/accounting/records/bank-texts";
import { todayIso } from "../../../platform/accounting/records/days";
import {
  discountTerms,
  linesEnding,
  type VatPart,
} from "../../../platform/accounting/records/given-up";
import { priceWithin } from "../../../platform/accounting/records/invoice-lines";
import { monthlyPrefix } from "../../../platform/accounting/records/invoice-mentions";
import {
  type Cents,
  formatAmount,
  subtract,
  toCents,
} from "../../../platform/accounting/records/money";
import { isUsualFee } from "../../../platform/accounting/records/takings";
import { forPayer } from "../../../platform/accounting/records/till-reports";
import type { ProposedEntry } from "../../../platform/accounting/records/workflow-actions";
import type { Fields } from "../../foundation/values";
import { plainText } from "../../kit/plain-text";
import { parseTypedAmount } from "../../tables/amount";
import { amountCents } from "../records/amounts";
import type { LastInvoices } from "./reconciliation-sql";
import type { SettlementLine } from "./settlement-lines";

/** "VIR BUREAUTIQUE DU CENTRE AVOIR" */
const saysRefund = (text: string) => /\b(avoirs?|remb\w*)\b/.test(plainText(text));

/** "VIR VERS LIVRET" */
const saysOwnAccount = (text: string) => /\b(vers|compte|livret|epargne)\b/.test(plainText(text));

/** "PRLV SATD 0042", "SAISIE ADMINISTRATIVE" */
const saysSeizure = (text: string) => /\b(saisies?|satd|avis a tiers)\b/.test(plainText(text));

/** "VIR ANA CORVAISIER FRAIS KM": paid back, the trips are no charge yet. */
export const saysMileage = (text: string) => /\b(km|kilometr\w*|ik)\b/.test(plainText(text));

const saysPay = (text: string) => /\b(salaires?|paie|paye)\b/.test(plainText(text));

export const missingPiece =
  "Sa facture ou son ticket manque\u00a0? Ajoutez-le aux pièces. Un achat privé\u00a0? Choisissez «\u00a0Sans pièce\u00a0».";

/** What to do about a movement that nothing in the books explains. */
export function wayOn(
  { label, amount }: Pick<Movement, "label" | "amount">,
  netClosing?: NetClosing | undefined,
) {
  if (saysOwnAccount(label)) {
    return "Vers un autre de vos comptes, ou de là\u00a0? Ajoutez aussi le relevé de celui-ci.";
  }
  if (saysBounced(label)) {
    return "Un paiement revenu impayé\u00a0? Choisissez la pièce qu’il réglait\u00a0: elle sera de nouveau due.";
  }
  if (amount < 0 && saysPay(label))
    return "Un salaire\u00a0? Ajoutez son bulletin de paie aux pièces.";
  if (amount < 0 && saysSeizure(label)) {
    return "Une saisie sur votre compte\u00a0? Choisissez la dette qu’elle règle\u00a0: TVA, impôt, cotisations, amende...";
  }
  if (amount < 0 && saysGivenBack(label)) {
    return netClosing
      ? `Un client remboursé\u00a0? «\u00a0${netClosing.name}\u00a0» l’a sans doute déjà déduit\u00a0: choisissez cette pièce, une fois ses paiements rapprochés.`
      : "Un client remboursé\u00a0? Si un récapitulatif compte cette vente, ajoutez-le aux pièces\u00a0: il déduit le remboursement. Sinon, ajoutez son avoir.";
  }
  if (amount < 0) return missingPiece;
  // To a practice they pay back what its patients owe.
  if (saysRefund(label) && meansOf(label) !== "insurer")
    return "Un fournisseur vous rembourse\u00a0? Ajoutez son avoir aux pièces. Pour une aide ou une indemnité, choisissez «\u00a0Sans pièce\u00a0».";
  return undefined;
}

/** The entry of gift vouchers that paid a part of a till closing: how many were used, only the till knows. */
export const vouchersOn = (
  { id: document_id, ...piece }: PayablePiece,
  { operation_date }: Pick<Movement, "operation_date">,
): ProposedEntry => ({
  type_od: "bon_cadeau_utilise",
  date_piece: piece.date ?? operation_date ?? todayIso(),
  libelle: `Bons cadeaux utilisés ${pieceName({ ...piece, id: document_id })}`,
  justification: "Selon le récapitulatif de la caisse",
  lignes: [
    { compte: "4197", debit: null, credit: null },
    { compte: "411", debit: null, credit: null, document_id },
  ],
});

/**
 * Invoices are numbered in the order of their days, and the VAT on goods is due in the month of theirs, however late
 * a payment is billed: it follows the last one of its month, or begins a series for this month.
 */
function placeInSeries(day: string, { usual, of_month }: LastInvoices): Fields {
  if (!usual || usual <= day) return { issue_date: day };
  if (usual.slice(0, 7) === day.slice(0, 7)) return { issue_date: usual };
  const issue_date = of_month && of_month > day ? of_month : day;
  return { issue_date, numbering_prefix: monthlyPrefix(day) };
}

/** What the form of the invoice begins with that a client's payment asks for. */
export function invoiceFor(
  { amount, label, operation_date }: Pick<Movement, "amount" | "label" | "operation_date">,
  usual_rate: number,
  last: LastInvoices,
  is_deposit = saysAdvance(label),
): Fields {
  const isRent = saysRent(label) || typeof last.rent_rate === "number";
  // Of a dwelling, unless the last one had some.
  const vat_rate = isRent && usual_rate > 0 ? (last.rent_rate ?? 0) : usual_rate;
  const unit_price = priceWithin(toCents(amount), vat_rate);
  // Who paid by card paid its fee too, and nobody knows yet how much that was.
  const isWhole = !isOfService(label);
  const description = is_deposit ? "Acompte" : "";
  return {
    ...(operation_date && placeInSeries(operation_date, last)),
    is_deposit,
    is_paid: true,
    ...(isWhole && { received: amount }),
    ...(isRent && { accounting_category: "revenus_immeubles" }),
    lines: [
      {
        description,
        quantity: 1,
        vat_rate,
        proposed_rate: vat_rate,
        ...(isWhole && { unit_price, received: amount }),
      },
    ],
  };
}

/** An invoice that is paid, but for a rest. */
export interface PartPaid {
  readonly piece: PayablePiece;
  readonly left: number;
  /** What its party bills the company, and may have kept: a manager's fee. */
  readonly ownBill?: PayablePiece | undefined;
}

/** The invoice that a movement alone pays by these lines, and not all of it. */
export function partPaid(
  lines: readonly SettlementLine[],
  pieces: readonly PayablePiece[],
  { amount }: Pick<Movement, "amount">,
): PartPaid | undefined {
  const [line, ...others] = lines;
  const piece = pieces.find(({ id }) => id === line?.choice);
  if (!line || !piece || others.length > 0) return undefined;
  const isPayment = piece.sign * amount > 0 && !piece.is_foreign;
  const left = (amountCents(piece.open) - amountCents(parseTypedAmount(line.amount) ?? 0)) / 100;
  if (!isPayment || !piece.nature.startsWith("FACTURE") || left <= 0) return undefined;
  const ownBill = pieces.find(
    (one) =>
      one.party !== null && one.party === piece.party && one.sign * amount < 0 && one.open > 0,
  );
  return { piece, left, ownBill };
}

/** Whether an insurer may have paid the rest to the garage, who pays damage without its VAT. */
export const mayBeInsured = ({ piece }: PartPaid) =>
  piece.sign < 0 && piece.category === "entretien_reparation";

/** What to think of the rest of a till's closing: vouchers and cheques come in on other days, and are no fee. */
export function tillRest({ piece, left }: PartPaid, { label }: Pick<Movement, "label">) {
  const [open, rest] = [toCents(piece.open), toCents(left)];
  const own = forPayer(label, { open, means: piece.means }).open;
  const kept = Math.max(0, subtract(own, subtract(open, rest))) as Cents;
  const later = subtract(rest, kept);
  const fee = "Ajoutez «\u00a0Frais\u00a0».";
  // A month's sales are paid out in several parts.
  const sold = toCents(piece.means?.[meansOf(label)] ?? piece.open);
  if (later > 0) {
    const others = `${formatAmount(later)} payés autrement viendront plus tard.`;
    if (kept === 0) return others;
    return isUsualFee(kept, sold)
      ? `${others} ${formatAmount(kept)} de frais gardés\u00a0? ${fee}`
      : `${others} N’ajoutez en «\u00a0Frais\u00a0» que ce que le service a gardé.`;
  }
  if (isUsualFee(rest, sold)) return `Des frais gardés\u00a0? ${fee}`;
  const isTold = typeof piece.means?.[meansOf(label)] === "number";
  const others = isTold ? "Le reste viendra" : "Titres-restaurant et chèques viendront";
  return `${others} plus tard. N’ajoutez en «\u00a0Frais\u00a0» que ce que le service a gardé.`;
}

export type NamedPiece = Pick<PayablePiece, "id" | "sign" | "party" | "number" | "file">;

/** The entry of a discount: what nobody pays of an invoice any more, and the VAT in it. */
export function discountOn(
  piece: NamedPiece,
  left: number,
  vat: readonly VatPart[],
  day: string | null | undefined,
): ProposedEntry {
  const isSale = piece.sign > 0;
  const { result, ...terms } = discountTerms(isSale);
  return {
    ...terms,
    date_piece: day ?? todayIso(),
    libelle: `Escompte ${pieceName(piece)}`,
    lignes: linesEnding({ invoice: piece.id, isSale, left, vat, result }),
  };
}
