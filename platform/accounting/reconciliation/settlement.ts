import { ownerAccount } from "../core/accounts";
import type { Reader } from "../core/database";
import { acknowledge, choices, type Raised, raise } from "../pieces/blocking";
import type { Facts, InvoiceFacts, Piece } from "../pieces/facts";
import { thirdPartyName } from "../pieces/third-parties";
import type { PieceBlockingCode } from "../records/blockings";
import { type Day, formatDay } from "../records/days";
import {
  abs,
  add,
  type Cents,
  formatAmount,
  noCents,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import { type Candidate, debtOf, findCandidates } from "./candidates";
import { findReversedPayments } from "./credits";
import { besideInsurer, isRepair, ownClaim, restQuestion } from "./unpaid-rest";

/** What a piece asks to be paid, with the sign of the movement that settles it. */
export function amountDue(facts: Facts): Cents {
  switch (facts.kind) {
    case "invoice": {
      const inward = (facts.side === "sale") !== (facts.variant === "credit_note");
      const total = facts.total ?? noCents;
      return inward ? total : subtract(noCents, total);
    }
    case "payslip":
      return subtract(noCents, facts.net);
    case "tax_notice":
      return subtract(noCents, facts.amount);
    case "entry":
      // Of the entries written by hand only mileage claims are paid back, and to no sole trader.
      return facts.entryKind === "ik_bareme" &&
        !facts.lines.some(({ account }) => account === ownerAccount({ soleTrader: true }))
        ? subtract(noCents, add(...facts.lines.map(({ debit }) => debit)))
        : noCents;
    default:
      return noCents;
  }
}

/** Of a till that takes cards too: what its closing tells of its cash, else what wasn't paid otherwise. */
export const cashTaken = (facts: InvoiceFacts): Cents =>
  facts.settlementChannel === "company_cash_530"
    ? (facts.paidInCash ?? subtract(abs(amountDue(facts)), facts.paidOtherwise))
    : noCents;

/** Part of a foreign debt within which another rate explains the difference. */
export const rateTolerance = 0.1;

type Shown = Pick<Candidate, "label" | "date" | "amount">;

interface SettlementState {
  /** Without sign: what is due, and what was paid of it or given up. */
  readonly due: Cents;
  readonly settled: Cents;
  /** Free movements of exactly this amount; without one, what was paid for a piece that was taken back. */
  readonly candidates: readonly Shown[];
  /** These bear a name that the books don't know. */
  readonly isOfAnother?: boolean;
  /** Without any, what was paid to its party and waits for its piece: a deposit. */
  readonly ahead?: readonly Shown[];
  /** An insurer paid the rest to the company itself. */
  readonly isClaimed?: boolean;
}

/**
 * In SQL: what these rows of `v_doc_payment payment` paid of their piece. What it got beyond its amount goes back first,
 * whether somebody told it or not: of 150 for an invoice of 120, of which 30 went back, the 120 stay paid.
 */
export const sumPaid = (amount: string) => `coalesce(sum(payment.amount) + CASE
  WHEN sum(payment.amount) FILTER (WHERE NOT gives_back) >= ${amount} THEN sum(untold) ELSE 0 END, 0)`;

export async function loadSettlementState(tx: Reader, piece: Piece): Promise<SettlementState> {
  const { id, facts, thirdPartyId } = piece;
  const due = amountDue(facts);
  const items = await tx.first<{ settled: number }>(
    `SELECT ${sumPaid("$2")} + coalesce((SELECT -debited * $3 FROM v_given_up WHERE doc_id = $1), 0) AS settled
     FROM v_doc_payment payment WHERE doc_id = $1`,
    [id, toEuros(abs(due)), Math.sign(due)],
  );
  const settled = toCents(items?.settled ?? 0);
  if (settled !== 0 || due === 0) {
    const rest = toEuros(subtract(abs(due), settled));
    const isClaimed =
      isRepair(facts) &&
      !!(await tx.first(ownClaim("$1", "$2"), [rest, "date" in facts ? facts.date : null]));
    return { due: abs(due), settled, candidates: [], isClaimed };
  }
  const debt = debtOf(piece, due, await thirdPartyName(tx, thirdPartyId));
  const [likeliest, ...others] = await findCandidates(tx, debt, "sum");
  if (likeliest) {
    const { whose } = likeliest;
    const candidates = [likeliest, ...others.filter((one) => one.whose === whose)];
    return {
      due: abs(due),
      settled,
      candidates: candidates.map(({ movement }) => movement),
      isOfAnother: whose === "unknown",
    };
  }
  const credits = (await findReversedPayments(tx, id))
    .map((credit) => ({ ...credit, amount: toCents(credit.amount) }))
    .filter(({ amount }) => amount === due);
  const mayWait = credits.length === 0 && facts.kind === "invoice" && due < 0;
  const waiting = mayWait ? await findCandidates(tx, debt, "waiting") : [];
  return {
    due: abs(due),
    settled,
    candidates: credits,
    ahead: waiting.filter(({ told, gap }) => told && gap < 0).map(({ movement }) => movement),
  };
}

/** Whether a payment brought just the total of the piece, or one that nobody has explained seems to. */
export async function isTotalPaid(tx: Reader, piece: Piece): Promise<boolean> {
  const { due, settled, candidates } = await loadSettlementState(tx, piece);
  return settled > 0 ? settled === due : candidates.length > 0;
}

/** Whether and how a piece was paid. */
export function settlementQuestions(
  { facts, skipped, answers }: Piece,
  { due, settled, candidates, isOfAnother, ahead = [], isClaimed }: SettlementState,
  founding: Day | undefined,
): Raised[] {
  const isTold = (...codes: readonly PieceBlockingCode[]) =>
    codes.some((code) => code in answers || skipped.some((one) => one.code === code));
  const misfit = rateQuestion(facts, due, settled);
  if (misfit && !isTold("rate_misfit")) return [misfit];
  if (due - settled <= 1) return [];
  if (isTold("partial_payment", "rate_misfit")) return [];
  // Whoever left it unpaid on purpose is not asked again in other words.
  if (isTold("no_match", "ambiguous_match") && besideInsurer(facts, settled) === undefined) {
    return [];
  }
  if (settled > 0) return [restQuestion(facts, settled, subtract(due, settled), isClaimed)];
  const channel = facts.kind === "invoice" ? facts.settlementChannel : "bank";
  if (facts.kind === "invoice" && facts.variant === "expense" && channel === "unknown") {
    return [
      raise(
        "payment_method_undetermined",
        "Comment cette dépense a-t-elle été payée\u00a0?",
        choices(
          { value: "bank", label: "Par la banque, ou par un salarié à rembourser" },
          { value: "manager_personal_455", label: "Par le dirigeant" },
          { value: "company_cash_530", label: "En espèces" },
          { value: "billed_later", label: "Pas encore\u00a0: une facture suivra" },
        ),
      ),
    ];
  }
  const isFromBefore = !!founding && "date" in facts && !!facts.date && facts.date < founding;
  const isPurchase = facts.kind === "invoice" && facts.side === "purchase";
  if (
    isFromBefore &&
    isPurchase &&
    candidates.length === 0 &&
    !answers.payment_method_undetermined
  ) {
    return [
      raise(
        "payment_method_undetermined",
        "Cet achat date d’avant la création. Qui l’a payé\u00a0?",
        choices(
          { value: "manager_personal_455", label: "Le dirigeant" },
          { value: "bank", label: "L’entreprise, par sa banque" },
        ),
      ),
    ];
  }
  const builder = {
    resolution_schema: { variant: "reconciliation_builder" },
    skip_consequence:
      "La pièce sera comptabilisée comme non réglée\u00a0; son règlement pourra être rapproché plus tard.",
  } as const;
  if (candidates.length > 1) {
    return [
      raise("ambiguous_match", "Plusieurs mouvements bancaires peuvent régler cette pièce.", {
        ...builder,
        details: { display: candidates.map(displayed) },
      }),
    ];
  }
  const found = (text: string, movements: readonly Shown[]) => [
    raise("no_match", text, { ...builder, details: { display: movements.map(displayed) } }),
  ];
  if (candidates.length > 0) {
    return found(
      isOfAnother
        ? "Un mouvement bancaire a ce montant, mais il est à un autre nom. S’il règle cette pièce, rapprochez-le."
        : "Un mouvement bancaire du même montant attend d’être rapproché.",
      candidates,
    );
  }
  if (ahead.length > 0) {
    return found(
      "Aucun mouvement bancaire n’a ce montant, mais un paiement à ce tiers attend sa pièce.",
      ahead,
    );
  }
  return [raise("no_match", "Aucune transaction bancaire ne correspond à cette pièce.", builder)];
}

/** Bills are often approved before the bank shows what was paid of them. */
export async function repairQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  if (!isRepair(piece.facts)) return [];
  const { due, settled, isClaimed } = await loadSettlementState(tx, piece);
  return due - settled > 1 && !isClaimed && besideInsurer(piece.facts, settled) !== undefined
    ? [restQuestion(piece.facts, settled, subtract(due, settled), isClaimed)]
    : [];
}

/** A rate written the other way round shows as soon as the piece is paid. */
function rateQuestion(facts: Facts, due: Cents, settled: Cents): Raised | undefined {
  const foreign = facts.kind === "invoice" ? facts.foreign : undefined;
  const fits = Math.abs(due - settled) <= due * rateTolerance;
  if (!foreign?.rate || settled === 0 || fits) return undefined;
  const rate = String(foreign.rate).replace(".", ",");
  return raise(
    "rate_misfit",
    `Réglée ${formatAmount(settled)}, cette pièce est comptée pour ${formatAmount(due)}. Si elle est soldée, corrigez le cours\u00a0: il dit combien d’euros vaut 1 ${foreign.currency} (ici ${rate}\u00a0€).`,
    { ...acknowledge, details: { targets: [["booking_rate"]] } },
  );
}

function displayed({ label, date, amount }: Shown) {
  return { label: formatDay(date), value: `${label} (${formatAmount(amount)})` };
}
