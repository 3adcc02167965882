import type { Transaction } from "../core/database";
import { advanceQuestions, followDeposits } from "../deposits/advances";
import { changedDepositQuestions } from "../deposits/changed";
import { creditedDepositQuestions, nameCreditedDeposit } from "../deposits/credited";
import { followInvoiced, invoicedDepositQuestions } from "../deposits/invoiced";
import { lateDepositQuestions } from "../deposits/late";
import { loneDepositQuestions } from "../deposits/lone";
import { unsplitLoanPayments } from "../entries/loan-payments";
import type { CompanyRules } from "../entries/work";
import { recordContract } from "../made-records/contracts";
import { outdatedAssetQuestions } from "../made-records/outdated-equipment";
import { settleOutsideBank } from "../made-records/outside-bank";
import { nameNotedSales } from "../made-records/sold-equipment";
import { type FiledStatement, fileStatement } from "../made-records/statement-movements";
import { covers } from "../pieces/answers";
import { assetQuestions } from "../pieces/assets";
import { type Raised, raise } from "../pieces/blocking";
import { changeColumns, columnsOf, metadataOf } from "../pieces/columns";
import { type CompanyFacts, chargedVatOn } from "../pieces/company-facts";
import type { Piece, Stage } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { hasSection } from "../pieces/progress";
import { recoverableVat } from "../pieces/qualification";
import { identify } from "../pieces/third-parties";
import { boughtBeforeQuestions } from "../qualification/bought-before";
import { creditedQuestions } from "../qualification/credited-assets";
import { ofFormerRegime } from "../qualification/former-regime";
import { isImport, treatAsBefore } from "../qualification/known-treatment";
import { qualifyPiece } from "../qualification/qualify-piece";
import { deductibilityQuestions, vatQuestions } from "../qualification/questions";
import type { RulesOn } from "../qualification/rules";
import { secondHandQuestions } from "../qualification/second-hand-cost";
import { saleQuestions } from "../qualification/sold-assets";
import { exportAsBefore, tipsQuestions } from "../qualification/tips";
import { owedAsBefore, untaxedSaleQuestions } from "../qualification/untaxed-sales";
import { takeBankRate } from "../reconciliation/bank-rates";
import { paymentsBesidePieces } from "../reconciliation/category-payments";
import { movementQuestions } from "../reconciliation/open-movements";
import {
  isTotalPaid,
  loadSettlementState,
  repairQuestions,
  settlementQuestions,
} from "../reconciliation/settlement";
import { unevenTransfers } from "../reconciliation/transfers";
import { findPenalties, penaltyQuestion } from "../reconciliation/vat-penalties";
import type { Day } from "../records/days";
import { isEnded } from "../records/stages";
import { findBilledPayouts } from "../takings/billed-payouts";
import {
  changedRatesQuestions,
  countsInvoices,
  followCountedRates,
} from "../takings/counted-rates";
import {
  namePayment,
  payPapersInstead,
  payTakings,
  takePaymentsBack,
} from "../takings/customer-payments";
import { followFiled } from "../takings/filed-invoices";
import { changedRestQuestions, followInvoicedSales } from "../takings/rest-of-sales";
import { nameSources } from "../takings/sales-source";
import { findAside, isAside } from "./aside";
import { awaitedBefore, awaitedSinceQuestions } from "./awaited-bills";
import { awaitedTakingsQuestions, countedQuestions, hangingQuestions } from "./counted-questions";
import { deliveryQuestions } from "./deliveries";
import { changedPartQuestions, followTakings } from "./deposit-alone";
import { billedPayoutQuestion } from "./double-questions";
import { countedPaymentQuestions, doubleQuestions, feeQuestions } from "./doubts";
import { formerBalance, unjoinedBalances } from "./former-balance";
import { unexplainedPay } from "./pay-advances";
import { type Aside, countAgain, putAside } from "./put-aside";
import { dataQuestions, isReadable } from "./questions";
import { sentBackQuestion } from "./sent-back-question";
import type { StatementPlace } from "./statement-questions";
import type { PieceState } from "./states";
import {
  classificationOf,
  missingFields,
  payingStatement,
  periodAt,
  twinStatement,
} from "./surroundings";
import { toldTwiceQuestions } from "./told-twice-question";
import { unanswered } from "./unanswered";

export interface Context extends CompanyRules {
  readonly today: Day;
  readonly now: string;
  /** The company's first day, where all of its books are here. */
  readonly founding: Day | undefined;
  readonly rulesOn: RulesOn;
}

/** What was found out about a piece before its entries are written. */
export interface Examined {
  readonly piece: Piece;
  /** Something was read from it, or it came with its entries. */
  readonly known: boolean;
  readonly open: readonly Raised[];
  /** It stays so, whatever is asked about it since. */
  readonly isApproved?: true;
}

const noStatement: FiledStatement = {
  accountId: undefined,
  doubt: undefined,
  doubled: new Map(),
};

/** Stages that only someone's decision ends. */
export function isFixed(stage: Stage): boolean {
  return stage === "draft" || isEnded(stage);
}

/** A piece that never comes to rest would hold up all other changes: its own fails. */
const mostRounds = 50;

/**
 * Fills the record from the data, and asks what comes first among the open questions. `aside` is what the piece was just
 * put aside for.
 */
export async function examine(
  tx: Transaction,
  piece: Piece,
  state: Pick<PieceState, "entries" | "follows">,
  context: Context,
  round = 1,
  aside?: Aside,
): Promise<Examined> {
  const again = async (next?: Aside) => {
    if (round === mostRounds) throw new Error(`The rules disagree on piece ${piece.id}`);
    const [renewed = piece] = await loadPieces(tx, [piece.id], context.assets);
    return examine(tx, renewed, state, context, round + 1, next);
  };
  const { approved } = state.entries;
  if (isAside(piece)) {
    const cause = aside ?? (await findAside(tx, piece, context.company));
    if (!cause) {
      await bringBack(tx, piece);
      return again();
    }
    if (cause.code === "invoices_counted") await followPapers(tx, piece, cause);
  }
  // Nobody has sent, paid or told twice what only takes back or corrects an entry.
  const isDone = state.follows && approved > 0;
  if (isDone || isEnded(piece.stage)) return { piece, known: true, open: [] };
  if (piece.stage === "draft") return { piece, known: true, open: [draftQuestion] };
  if (!piece.data) return { piece, known: approved > 0, open: [] };
  const { facts } = piece;
  if (facts.kind !== "none") {
    const ofBank = piece.answers.bank_rate && { booking_rate_source: "bank_statement" };
    await changeColumns(tx, piece.id, { ...columnsOf(facts), ...ofBank });
  }
  if (state.follows) {
    await changeMetadata(tx, piece);
    return { piece, known: true, open: [] };
  }
  const isStatement = facts.kind === "statement";
  const filed = isStatement ? await fileStatement(tx, piece, facts) : noStatement;
  // What was approved answered everything before it; statements are approved line by line.
  if (approved > 0 && !isStatement) {
    const since = await questionsSince(tx, piece, context);
    return { piece, known: true, open: unanswered(since, piece), isApproved: true };
  }
  return examineOpen(tx, piece, { ...filed, isBooked: approved > 0 }, context, again);
}

interface Filed extends FiledStatement {
  /** Some of its movements are approved already. */
  readonly isBooked: boolean;
}

/** One that nobody has approved yet, or not all of it. `again` begins anew once it says something else. */
async function examineOpen(
  tx: Transaction,
  piece: Piece,
  filed: Filed,
  context: Context,
  again: (aside?: Aside) => Promise<Examined>,
): Promise<Examined> {
  if (await followDeposits(tx, piece)) return again();
  if (await followInvoicedSales(tx, piece)) return again();
  if (await takeBankRate(tx, piece)) return again();

  const { company } = context;
  const { facts } = piece;
  const chargesVat = chargedVatOn(company, "date" in facts ? facts.date : undefined);
  const asked = await questionsOnData(tx, piece, filed, chargesVat, context);
  const onData = unanswered(asked, piece);
  const other = isReadable(onData) ? await identify(tx, piece, company) : undefined;
  const thirdPartyId = other ? other.id : piece.thirdPartyId;
  const rules = context.rulesOn(facts.date);
  const qualification = qualifyPiece(piece, other?.name ?? null, company, rules);
  const found: Piece = { ...piece, thirdPartyId, qualification };
  await changeMetadata(tx, found);
  await nameSources(tx, [found]);
  // The deposits or the equipment that it takes off may be those of somebody else.
  const isOfParty = piece.answers.advance_to_deduct?.data || piece.nature === "AVOIR_FOURNISSEUR";
  if (isOfParty && thirdPartyId !== piece.thirdPartyId) return again();
  if (onData.length === 0) await recordContract(tx, found);
  if (await followOthers(tx, found, chargesVat, company)) return again();
  const cause = await findAside(tx, found, company);
  if (cause) {
    await putAside(tx, [[piece.id, cause]]);
    if (cause.paid) await payTakings(tx, piece.id, cause.paid);
    return again(cause);
  }

  const steps: readonly (() => Promise<readonly Raised[]>)[] = [
    async () => [...onData, ...(other?.questions ?? []), ...(await doubleQuestions(tx, found))],
    () => deliveryQuestions(tx, found),
    () => awaitedTakingsQuestions(tx, found),
    () => creditedDepositQuestions(tx, found),
    () => bookingQuestions(tx, found, chargesVat, context),
    () => paymentQuestions(tx, found, filed.accountId, context.founding),
  ];
  for (const step of steps) {
    const open = unanswered(await step(), piece);
    if (open.length > 0) return { piece: found, known: true, open };
  }
  return { piece: found, known: true, open: [] };
}

/** What it was put aside for is no longer so. */
async function bringBack(tx: Transaction, piece: Piece): Promise<void> {
  await countAgain(tx, piece);
  if (piece.asideFor === "invoices_counted") await takePaymentsBack(tx, piece);
}

/** Its sale is in a paper of a till, which gets its payments. The closing of its week may have come since. */
async function followPapers(tx: Transaction, piece: Piece, aside: Aside): Promise<void> {
  const { about = [], paidThere } = piece.answers.invoices_counted ?? {};
  if (about[0] !== aside.about[0] || paidThere !== aside.paidThere) {
    await putAside(tx, [[piece.id, aside]]);
  }
  await payPapersInstead(tx, [piece.id]);
  if (!aside.paidThere) await namePayment(tx, piece.id);
}

/** What is missing in a piece, or can't be. */
async function questionsOnData(
  tx: Transaction,
  piece: Piece,
  filed: Filed,
  chargesVat: boolean,
  { today, company }: Context,
): Promise<readonly Raised[]> {
  const period = filed.isBooked ? "open" : await periodAt(tx, piece, chargesVat);
  return dataQuestions(piece, {
    today,
    company,
    missing: [...missingFields(piece, chargesVat), ...(await unexplainedPay(tx, piece))],
    period,
    awaited: period === "open" ? undefined : (await awaitedBefore(tx, piece))?.amount,
    classification: classificationOf(piece.data),
    statement: await besideOthers(tx, piece, filed),
  });
}

/** What needs no question, since the books tell it by now. Gives whether the piece says something else for it. */
async function followOthers(
  tx: Transaction,
  piece: Piece,
  chargesVat: boolean,
  company: CompanyFacts | undefined,
): Promise<boolean> {
  if (await nameCreditedDeposit(tx, piece)) return true;
  if (await followInvoiced(tx, piece)) return true;
  if (await treatAsBefore(tx, piece, chargesVat)) return true;
  if (chargesVat && (await exportAsBefore(tx, piece))) return true;
  if (chargesVat && (await owedAsBefore(tx, piece))) return true;
  if (chargesVat && (await followCountedRates(tx, piece, company))) return true;
  return (await followTakings(tx, piece)) || followFiled(tx, piece);
}

/** What other pieces, movements or settings have brought into question since a piece was approved. */
async function questionsSince(
  tx: Transaction,
  piece: Piece,
  { company, assets, rulesOn }: Context,
): Promise<readonly Raised[]> {
  await nameNotedSales(tx, piece, assets);
  return [
    ...(await hangingQuestions(tx, piece)),
    ...(await ofFormerRegime(tx, piece, company, rulesOn)),
    ...(await saleQuestions(tx, piece, assets)),
    ...(await changedDepositQuestions(tx, piece)),
    ...(await creditedDepositQuestions(tx, piece)),
    ...billedPayoutQuestion(await findBilledPayouts(tx, piece), true),
    ...(await feeQuestions(tx, piece)),
    ...(await awaitedSinceQuestions(tx, piece)),
    ...(await changedRestQuestions(tx, piece)),
    ...(await changedRatesQuestions(tx, piece)),
    ...(await changedPartQuestions(tx, piece)),
    ...(await toldTwiceQuestions(tx, piece, true)),
    ...(await countedPaymentQuestions(tx, piece)),
    ...(await countedQuestions(tx, piece, true)),
    ...(await repairQuestions(tx, piece)),
    ...(await sentBackQuestion(tx, piece)),
  ];
}

/** On which accounts it goes, and with how much VAT. */
async function bookingQuestions(
  tx: Transaction,
  piece: Piece,
  chargesVat: boolean,
  { company, assets, founding }: Context,
): Promise<readonly Raised[]> {
  const { facts, qualification } = piece;
  await nameNotedSales(tx, piece, assets);
  const before = boughtBeforeQuestions(piece, founding, company, assets);
  // What is asked of its VAT and its price follows from that.
  if (unanswered(before, piece).length > 0) return before;
  return [
    ...deductibilityQuestions(qualification),
    ...vatQuestions(facts, chargesVat, company?.standardVat, await isImport(tx, facts)),
    ...(await untaxedSaleQuestions(tx, piece, company, () => countsInvoices(tx, piece.id))),
    ...(await tipsQuestions(tx, piece, chargesVat)),
    ...secondHandQuestions(piece, chargesVat),
    ...loneDepositQuestions(piece),
    ...(await invoicedDepositQuestions(tx, piece)),
    ...(await advanceQuestions(tx, piece, () => isTotalPaid(tx, piece))),
    ...(await lateDepositQuestions(tx, piece)),
    ...(await saleQuestions(tx, piece, assets)),
    ...(await creditedQuestions(tx, piece, assets)),
    ...(await outdatedAssetQuestions(tx, piece, assets, company)),
    ...assetQuestions(piece, assets, (invoice, category) =>
      recoverableVat(invoice, qualification, category, chargesVat),
    ),
  ];
}

/** How it was paid; of a statement, what its movements were for. */
async function paymentQuestions(
  tx: Transaction,
  piece: Piece,
  accountId: string | undefined,
  founding: Day | undefined,
): Promise<readonly Raised[]> {
  const { id, nature, facts } = piece;
  // Also of a statement, which may have been taken for a receipt.
  await settleOutsideBank(tx, piece, founding);
  if (facts.kind === "statement") {
    const [loans, beside] = [await unsplitLoanPayments(tx, id), await paymentsBesidePieces(tx, id)];
    return [
      ...(await movementQuestions(tx, id, loans, beside)),
      ...(await unjoinedBalances(tx, id, accountId, facts)),
      ...(await unevenTransfers(tx, id)),
      ...penaltyQuestion(await findPenalties(tx, id)),
    ];
  }
  if (!hasSection(nature, "reconciliation", entryKindOf(piece))) return [];
  const hanging = await hangingQuestions(tx, piece);
  const sentBack = await sentBackQuestion(tx, piece);
  if (sentBack.length > 0) return [...hanging, ...sentBack];
  const settlement = await loadSettlementState(tx, piece);
  return [...hanging, ...settlementQuestions(piece, settlement, founding)];
}

/** Whoever keeps both of two statements, or has booked a part of one, still says what happened once. */
async function besideOthers(
  tx: Transaction,
  { id, facts, answers }: Piece,
  { accountId, doubt, doubled, isBooked }: Filed,
): Promise<StatementPlace> {
  const unknown = { doubt, twin: undefined, doubled, former: undefined };
  if (!accountId || facts.kind !== "statement" || isBooked) return unknown;
  const place = { ...unknown, former: await formerBalance(tx, id, accountId, facts) };
  const own = facts.operations.flatMap((operation) =>
    operation.type === "movement" && !doubled.has(operation) ? (operation.date ?? []) : [],
  );
  // Beside what another one tells too, the rest is new: put aside as a whole, this one would take it along.
  if (doubled.size > 0 && own.length > 0) return place;
  const twin =
    (await payingStatement(tx, id, accountId)) ?? (await twinStatement(tx, id, accountId, own));
  const kept = answers.bank_statement_duplicate;
  return twin && kept && covers(kept, [twin.id, twin.span]) ? place : { ...place, twin };
}

const draftQuestion = raise(
  "draft_pending_confirmation",
  "Ce brouillon attend votre confirmation.",
  {
    resolution_schema: {
      layout: "choice",
      choice_key: "action",
      choices: [
        { value: "confirm", label: "Confirmer" },
        { value: "reject", label: "Rejeter" },
      ],
      extra_fields: { reason: { type: "string", label: "Motif" } },
    },
  },
);

export function entryKindOf({ facts }: Piece): string | undefined {
  return facts.kind === "entry" ? facts.entryKind : undefined;
}

async function changeMetadata(tx: Transaction, { id, facts, qualification }: Piece) {
  await tx.run(
    `UPDATE document SET metadata = (metadata - '{qualification,is_refund}'::text[]) || $2::jsonb
     WHERE id = $1
       AND metadata IS DISTINCT FROM (metadata - '{qualification,is_refund}'::text[]) || $2::jsonb`,
    [id, { ...metadataOf(facts), ...(qualification && { qualification }) }],
  );
}
