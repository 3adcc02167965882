/*
 * Turns the answers to VAT questions into data remembered with a piece, and undoes bookings that
 * an answer contradicts. As a rule a handler checks the resolution, reads the piece afresh, works
 * out the data and passes both to remember, whose blocking code is the key of the handler. Where a
 * booked entry has to go, the answer is remembered or forgotten first and reverseDocument comes
 * last. Sales told of at a rate share taxedAs, which falls back on vatTreatment for exempt ones.
 */
import { z } from "zod";
import type { Transaction } from "../core/database";
import {
  amountAboveZero,
  choice,
  optional,
  parse,
  positiveAmount,
  record,
  text,
} from "../core/fields";
import { wholeData } from "../deposits/taken-off";
import { reverseDocument } from "../entries/reverse";
import { forget } from "../pieces/answers";
import type { Data, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { broughtAlong } from "../qualification/bought-before";
import { exported, withOperation } from "../qualification/known-treatment";
import { secondHand } from "../qualification/second-hand";
import { tellCost } from "../qualification/second-hand-cost";
import { withPassedOn } from "../qualification/tips";
import { toldUntaxed } from "../qualification/untaxed-sales";
import { rateWithin, withVatInside } from "../qualification/vat-inside";
import type { PieceBlockingCode } from "../records/blockings";
import { toCents } from "../records/money";
import { type Answerer, chosen } from "./answerer";
import { rejectPiece } from "./reject-piece";
import { vatTreatment } from "./vat-treatment";

/** The data of a sale once somebody has told of its VAT: "included_10" says at which rate its price holds it. */
async function taxedAs(tx: Transaction, id: string, answer: string): Promise<Data> {
  // The facts come from wholeData rather than from the loaded piece, so the amounts are those that
  // wholeData gives back.
  const [piece] = await loadPieces(tx, [id]);
  const facts = piece && (await wholeFacts(tx, piece));
  // A piece that is missing or is no invoice has no price to split, so it ends as untaxed whatever
  // the answer was.
  if (answer === "exempt" || facts?.kind !== "invoice") return vatTreatment(tx, id, "exempt");
  // Second-hand goods get no data here: the answer itself is all that is remembered.
  if (answer === secondHand) return {};
  // toldUntaxed goes first. Where it has nothing for the answer, the whole price (one share of
  // size 1) is taken to hold VAT at the rate named in the answer, 10 for "included_10".
  return (
    toldUntaxed(facts, answer) ?? withVatInside(facts, [{ vatRate: rateWithin(answer), size: 1 }])
  );
}

const wholeFacts = async (tx: Transaction, piece: Piece) =>
  readFacts(piece.nature, await wholeData(tx, piece));

/** To what asks whether VAT is due on a piece, or comes back. */
export const vatAnswers = {
  bought_before: async ({ tx }, id, resolution, remember) => {
    const { action, value } = parse(
      z.object({ action: choice(["company", "own"]), value: optional(amountAboveZero) }),
      resolution,
    );
    const [piece] = await loadPieces(tx, [id]);
    // Data is added for an invoice alone. For another piece "own" is still remembered, but with
    // nothing beside it.
    const isOwn = action === "own" && piece?.facts.kind === "invoice";
    const worth = value === undefined ? undefined : toCents(value);
    await remember(action, isOwn ? { data: broughtAlong(piece.facts, worth) } : {});
  },
  tva_treatment_undetermined: async ({ tx }, id, resolution, remember) => {
    // Two shapes are accepted: a list of fiscal categories, or a plain choice. safeParse doesn't
    // throw, so a resolution that isn't the first is tried as the second, which reports the error.
    const told = z.object({ fiscal_categories: z.array(record).min(1) }).safeParse(resolution);
    if (told.success) return remember("told", { data: told.data });
    const answer = chosen(resolution, ["usual", "exempt"]);
    await remember(answer, { data: await vatTreatment(tx, id, answer) });
  },
  untaxed_sale: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    // A replaced sale is rejected, and nothing is remembered for it.
    if (action === "replaced") return rejectPiece(call, id, "Remplacée par une facture avec TVA");
    await remember(action, { data: await taxedAs(call.tx, id, action) });
  },
  booked_in_franchise: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    // Any other action is taken as a statement about a sale, such as a rate, and gets its data
    // from taxedAs.
    const isToldSale = !["replaced", "deduct", "keep"].includes(action);
    await remember(action, isToldSale ? { data: await taxedAs(call.tx, id, action) } : {});
    if (action === "keep") return;
    // Of the three fixed answers "keep" alone leaves the booking. "replaced" differs from the
    // others in the last argument.
    await reverseDocument(call, id, undefined, action !== "replaced");
  },
  taxed_in_franchise: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["untax", "keep"]);
    await remember(answer);
    if (answer === "keep") return;
    // Its price holds no VAT any more.
    for (const code of ["untaxed_sale", "booked_in_franchise"] as const) {
      // Earlier answers may have put VAT inside the price. They go before the reversal, so that
      // they don't count when the piece is looked at again.
      await forget(call.tx, id, code);
    }
    await reverseDocument(call, id, undefined, true);
  },
  untaxed_takings: async ({ tx }, id, resolution, remember) => {
    const answer = chosen(resolution, [
      "tips",
      "gift_cards",
      "tourist_tax",
      "disbursed",
      secondHand,
      "export",
      "sale",
    ]);
    const [piece] = await loadPieces(tx, [id]);
    if (answer === "export") {
      // An export is noted on the stored data as it is, so this answer needs no facts and works
      // for any kind of piece.
      return remember(answer, { data: withOperation(piece?.data, exported) });
    }
    const facts = piece && (await wholeFacts(tx, piece));
    // An ordinary sale and second-hand goods change no data, and without an invoice there is
    // nothing to pass on.
    if (answer === "sale" || answer === secondHand || facts?.kind !== "invoice") {
      return remember(answer);
    }
    await remember(answer, { data: withPassedOn(facts, answer) });
  },
  second_hand_cost: async ({ tx, tellAtEnd }, id, resolution) => {
    // This handler leaves remember aside: tellCost takes the cost, in cents, and a loss it returns
    // is shown once the call ends.
    const { cost } = parse(z.object({ cost: positiveAmount }), resolution);
    const loss = await tellCost(tx, id, toCents(cost));
    if (loss) tellAtEnd(async () => ({ to_check: [loss] }));
  },
} satisfies Partial<Record<PieceBlockingCode, Answerer>>;
