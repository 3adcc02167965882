/*
 * Carries out the answers given to questions about something counted twice in the books. Each
 * entry of the exported table belongs to one blocking code and receives the change call, the
 * piece's id, the raw resolution and, where it needs it, a `remember` callback. Answers that touch
 * one piece mostly go through `settledBy`, which hands that piece to a function of the form
 * `(call, piece)`. Answers that hold for a whole source are stored with `tellSource` first and the
 * papers concerned are counted again afterwards, so the recount sees the new answer. The source's
 * id comes from the context of the stored question, not from the resolution.
 */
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
import { loadPieces } from "../pieces/load";
import { answerBesidePiece, takeCategoryPayments } from "../reconciliation/category-payments";
import type { PieceBlockingCode } from "../records/blockings";
import { depositsCounted, invoicesCounted, salesShared } from "../records/sales-sources";
import { payByKept } from "../takings/kept-fees";
import { findKept } from "../takings/kept-repairs";
import { takeMisplacedPayouts } from "../takings/misplaced-payouts";
import { tellSource } from "../takings/sales-source";
import { takeToldPayouts } from "../takings/told-payouts";
import { findToldTwice } from "../takings/told-twice";
import { type Answerer, chosen, keepOrReject, settledBy } from "./answerer";
import {
  countOnce,
  countRestAgain,
  leaveRefund,
  leaveSentBack,
  leaveToTill,
  recountInvoices,
  recountPapers,
} from "./count-once";
import { settleAsReceipt, takeItsPlace } from "./doubled-receipt";
import { reverseList } from "./reverse-list";
import { takeExpected } from "./take-expected";

/**
 * Read from the context stored with a question. Zod drops keys that the schema doesn't name, so a
 * context may hold more than these ids.
 */
const ofSource = z.object({ source_id: text });
const ofPair = ofSource.extend({ holder_id: text });

/** Those that were told for something else pay this piece. */
async function takePayments(call: ChangeCall, piece: Piece): Promise<void> {
  // The order sets the priority: each step runs only if the one before reported that it took
  // nothing, and payments by category are the last resort.
  if (await takeMisplacedPayouts(call.tx, piece)) return;
  if (!(await takeToldPayouts(call, piece))) await takeCategoryPayments(call, piece);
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
    // Returns at once: here the other document gives way and this piece stays, so the rejection
    // below must not run.
    if (action === "replace") return settledBy(takeItsPlace, call, id);
    // Has to come before the rejection. `rejectPiece` releases the payments of a piece, so they
    // must have passed to the twin by then, along with what the receipt tells of a payment by the
    // manager or the till.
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
  // The action is free text and not one of a fixed list: apart from `keep`, `nextYear` and
  // `takeBack`, its value is handed to `takeExpected` as it is.
  bill_expected: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    if (action === "keep") return remember("keep");
    await settledBy(
      async ({ tx }, piece) => {
        if (action === nextYear) return countLater(tx, piece, "awaited");
        if (action !== takeBack) return takeExpected(call, piece, action);
        // Two independent steps: without an awaited bill nothing is remembered, and a piece whose
        // stage isn't `done` skips the reversal.
        const awaitedBill = (await awaitedBefore(tx, piece))?.awaitedBill;
        if (awaitedBill) await remember(awaitedAnswer(awaitedBill));
        if (piece.stage === "done") await reverseDocument(call, id, undefined, true);
      },
      call,
      id,
    );
  },
  fuel_in_mileage: async (call, id, resolution, remember) => {
    // Only `reverse` is handled here. `reject` and `keep` fall through to `keepOrReject`, which
    // reads the same resolution again.
    if (chosen(resolution, ["reject", "reverse", "keep"]) === "reverse") {
      return reverseFuel(call, id);
    }
    await keepOrReject("Compris dans les indemnités kilométriques")(call, id, resolution, remember);
  },
  payment_counted: async (call, id, resolution, remember) => {
    // The answer `same` is the one that reaches the end: it is settled by `leaveRefund` and then
    // remembered as `reject`, not under its own word.
    const answer = chosen(resolution, ["paid", "same", "keep"]);
    if (answer === "paid") return settledBy(takePayments, call, id);
    if (answer === "keep") return remember("keep");
    await settledBy(leaveRefund, call, id);
    await remember("reject");
  },
  // Takes no `remember`, because the answer belongs to the source and is stored there under
  // `deposits`.
  deposits_counted: async (call, id, resolution) => {
    const { details } = await findQuestion(call.tx, "document", id, "deposits_counted");
    const { source_id } = parse(ofSource, details?.context);
    const answer = chosen(resolution, depositsCounted);
    await tellSource(call.tx, source_id, { about: "deposits", answer });
    await recountInvoices(call, source_id);
  },
  part_changed: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["again", "keep"]) === "keep") return remember("keep");
    await settledBy(countRestAgain, call, id);
  },
  sales_told_twice: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, salesShared);
    const { details } = await findQuestion(call.tx, "document", id, "sales_told_twice");
    const { source_id, holder_id } = parse(ofPair, details?.context);
    const [piece] = await loadPieces(call.tx, [id]);
    // When the pair is already held to be the same, the answer `other` is an exception: it is
    // remembered on this piece and the source's own answer stays untouched. A piece that can't be
    // loaded counts as not known.
    const isKnown = piece && (await findToldTwice(call.tx, piece))?.is === "same";
    // Of this paper alone it isn't so.
    if (isKnown && answer === "other") return remember("keep");
    // Stored under the holder's id, so one source can have a different answer for each holder it
    // shares sales with.
    await tellSource(call.tx, source_id, { about: holder_id, answer });
    if (answer === "same") await recountPapers(call, id);
    // What its service paid out was told to the other one, while that was the only one there.
    else if (piece) await takeMisplacedPayouts(call.tx, piece);
  },
  debits_sent_back: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["sent_back", "keep"]) === "keep") await remember("keep");
    else await settledBy(leaveSentBack, call, id);
  },
  sold_at_till: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["reject", "keep"]);
    // The context is read before the answer is applied, though it serves only in the last step.
    const { details } = await findQuestion(call.tx, "document", id, "sold_at_till");
    if (answer === "reject") await settledBy(leaveToTill, call, id);
    await remember(answer);
    // Others that don't say it either follow.
    const source = ofSource.safeParse(details?.context);
    // Unlike the handlers that use `parse`, this one accepts a context without a source: the
    // answer then stays with this piece and nothing else is recounted.
    if (source.success) await recountInvoices(call, source.data.source_id);
  },
  invoices_counted: async (call, id, resolution) => {
    const { details } = await findQuestion(call.tx, "document", id, "invoices_counted");
    const { source_id } = parse(ofSource, details?.context);
    const answer = chosen(resolution, invoicesCounted);
    await tellSource(call.tx, source_id, { about: "invoices", answer });
    await recountInvoices(call, source_id);
  },
  payout_billed: async (call, id, resolution, remember) => {
    // `keep` and `alone` change no count here and are remembered as given, while `once` is settled
    // first and then remembered as `reject`.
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
