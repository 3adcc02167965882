import { z } from "zod";
import type { Transaction } from "../core/database";
import { parse, text } from "../core/fields";
import type { ChangeCall } from "../core/tool";
import { reverseDocument } from "../entries/reverse";
import { awaitedBefore, nextYear, takeBack } from "../evaluation/awaited-bills";
import { reverseFuel } from "../evaluation/fuel-in-mileage";
import { findQuestion } from "../open-questions";
import { remember as rememberAnswer, subjectOf } from "../pieces/answers";
import { awaitedAnswer } from "../pieces/awaited-bill";
import type { Piece } from "../pieces/facts";
import { answerBesidePiece, takeCategoryPayments } from "../reconciliation/category-payments";
import type { PieceBlockingCode } from "../records/blockings";
import { invoicesCounted } from "../records/sales-sources";
import { tellCounted } from "../takings/counted-by-source";
import { payByKept } from "../takings/kept-fees";
import { findKept } from "../takings/kept-repairs";
import { takeMisplacedPayouts } from "../takings/misplaced-payouts";
import { answerInTill } from "../takings/same-sales";
import { type Answerer, chosen, keepOrReject, settledBy } from "./answerer";
import {
  countOnce,
  countRestAgain,
  leaveApprovedStatements,
  leaveSentBack,
  leaveStatement,
  leaveToTill,
  recountInvoices,
} from "./count-once";
import { settleAsReceipt, takeItsPlace } from "./doubled-receipt";
import { reverseList } from "./reverse-list";
import { takeExpected } from "./take-expected";

const ofSource = z.object({ source_id: text, says: text.optional() });

/** Those that were told for something else pay this piece. */
async function takePayments(call: ChangeCall, piece: Piece): Promise<void> {
  if (!(await takeMisplacedPayouts(call.tx, piece))) await takeCategoryPayments(call, piece);
}

async function takeKeptFees({ tx }: ChangeCall, piece: Piece): Promise<void> {
  const found = await findKept(tx, piece);
  if (found) await payByKept(tx, piece, found);
}

/** In the exercise after its own, or in the one that runs: as long as its date is the same. */
export const countLater = (tx: Transaction, { id, read }: Piece, answer: string) =>
  rememberAnswer(tx, id, "counted_later", { answer, about: subjectOf("counted_later", read) });

/** To what asks whether the books hold the same already. */
export const doubleAnswers = {
  duplicate_suspect: async (call, id, resolution, remember) => {
    const { action } = Object(resolution);
    if (action === "replace") return settledBy(takeItsPlace, call, id);
    if (action === "reject") await settleAsReceipt(call, id);
    await keepOrReject("Doublon")(call, id, resolution, remember);
  },
  number_used_twice: keepOrReject("Doublon"),
  bills_listed: keepOrReject("Doublon"),
  fees_withheld: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["paid", "keep"]) === "keep") return remember("keep");
    await settledBy(takeKeptFees, call, id);
  },
  list_booked: (call, id, resolution, remember) =>
    chosen(resolution, ["reverse_list", "keep"]) === "keep"
      ? remember("keep")
      : settledBy(reverseList, call, id),
  bill_expected: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    if (action === "keep") return remember("keep");
    await settledBy(
      async ({ tx }, piece) => {
        if (action === nextYear) return countLater(tx, piece, "awaited");
        if (action !== takeBack) return takeExpected(call, piece, action);
        const awaitedBill = (await awaitedBefore(tx, piece))?.awaitedBill;
        if (awaitedBill) await remember(awaitedAnswer(awaitedBill));
        if (piece.stage === "done") await reverseDocument(call, id, undefined, true);
      },
      call,
      id,
    );
  },
  fuel_in_mileage: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["reject", "reverse", "keep"]) === "reverse") {
      return reverseFuel(call, id);
    }
    await keepOrReject("Compris dans les indemnités kilométriques")(call, id, resolution, remember);
  },
  payment_counted: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["paid", "same", "again", "keep"]);
    if (answer === "paid") return settledBy(takePayments, call, id);
    if (answer === "again") return settledBy(countRestAgain, call, id);
    const { details } = await findQuestion(call.tx, "document", id, "payment_counted");
    if (answer === "keep") await remember("keep");
    else await settledBy(async (_, piece) => remember(await leaveStatement(call, piece)), call, id);
    const beside = z.array(text).safeParse(Object(details?.context).listed_document_ids);
    if (!beside.success || !(await answerInTill(call.tx, id, beside.data, answer))) return;
    if (answer === "same") await leaveApprovedStatements(call, id);
  },
  debits_sent_back: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["sent_back", "keep"]) === "keep") await remember("keep");
    else await settledBy(leaveSentBack, call, id);
  },
  sold_at_till: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["reject", "keep"]);
    const { details } = await findQuestion(call.tx, "document", id, "sold_at_till");
    if (answer === "reject") await settledBy(leaveToTill, call, id);
    await remember(answer);
    // Others that don't say it either follow.
    const source = ofSource.safeParse(details?.context);
    if (source.success) await recountInvoices(call, source.data.source_id);
  },
  invoices_counted: async (call, id, resolution) => {
    const { details } = await findQuestion(call.tx, "document", id, "invoices_counted");
    const { source_id, says } = parse(ofSource, details?.context);
    const which = chosen(resolution, invoicesCounted);
    await tellCounted(call.tx, source_id, { which, says });
    await recountInvoices(call, source_id);
  },
  payout_billed: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["once", "keep", "alone"]);
    if (answer !== "once") return remember(answer);
    await settledBy(countOnce, call, id);
    // Put aside, it comes back when that money pays no closing any more.
    await remember("reject");
  },
  charge_counted_twice: (call, id, resolution) =>
    answerBesidePiece(call, id, chosen(resolution, ["paid", "keep"])),
  duplicate_movements: (_call, _id, resolution, remember) =>
    remember(chosen(resolution, ["drop", "keep"])),
  bank_statement_duplicate: keepOrReject("Doublon"),
} satisfies Partial<Record<PieceBlockingCode, Answerer>>;
