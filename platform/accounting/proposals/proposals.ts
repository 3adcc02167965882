/*
 * Gathers the explanations for one bank movement and returns at most three, the best first. Each
 * kind starts from what likelyFor prepares, and some build on others: payouts are given the joint
 * proposals, the former-books proposal is given the payouts, and open pieces are given the results
 * of all these. Nothing sorts the proposals at the end, so a position in the lists is a rank.
 */
import { proposeBooked, proposeMore } from "./closings";
import { unlessApart } from "./counted-invoices";
import { proposeDeposits } from "./deposits-paid-out";
import { proposeFactored } from "./factored";
import { firstParts } from "./first-parts";
import { type FormerPlace, proposeFormer, proposeSharedWeek } from "./former-books";
import type { Known, Movement } from "./known";
import { likelyFor } from "./likely";
import { proposeNetClosing } from "./net-closing";
import { proposePiece } from "./one-piece";
import { openPieces } from "./open-pieces";
import { proposePaidOut } from "./paid-out";
import { paidPieces } from "./paid-pieces";
import type { Proposal } from "./proposal";
import { proposeReturned } from "./returned-payments";
import { proposeTogether } from "./several-pieces";
import { proposeToldParts } from "./told-parts";
import { proposeTransfers } from "./transfers";
import { proposeCategories } from "./without-piece";

/** What a movement was most likely for: the kinds of proposals in their order. */
export function proposalsFor(known: Known, movement: Movement): readonly Proposal[] {
  const likely = likelyFor(known, movement);
  const together = [...proposeFactored(likely), ...proposeTogether(likely)];
  const toldParts = proposeToldParts(likely);
  const netClosing = proposeNetClosing(likely);
  const paidOut = proposePaidOut(likely, together);
  const former = proposeFormer(likely, paidOut);
  // Only openPieces reads this list. What is shown takes the same proposals again in `found`, so a
  // kind added here alone isn't displayed.
  const others = [
    ...toldParts,
    ...together,
    ...netClosing.sure,
    ...netClosing.doubtful,
    ...(former ? [former.proposal] : []),
  ];
  // What a customer is billed later comes behind a sale of before only where that is likelier than all others.
  const isBehind = movement.amount > 0 ? former?.place === "first" : former !== undefined;
  // For money that comes in, only a former proposal placed "first" sets isBehind. For an amount of
  // zero or less, any former proposal does.
  const open = openPieces(likely, paidOut, others, isBehind);
  const paid = paidPieces(likely);
  const transfers = proposeTransfers(likely);
  // A former proposal has one place, so at most one of the three calls below yields it.
  const ofBefore = (place: FormerPlace) => (former?.place === place ? [former.proposal] : []);
  // The order is the rank, and the slice below drops whatever comes fourth. A returned payment is
  // looked for only where there is no transfer, neither usual nor slow.
  const found = [
    ...netClosing.sure,
    ...open.byDeposit,
    ...open.byBoth,
    ...toldParts,
    ...open.byText,
    ...likely.instalments,
    ...together,
    ...transfers.usual,
    ...open.byInsurer,
    ...proposeCategories(likely),
    ...ofBefore("first"),
    ...(transfers.usual.length + transfers.slow.length > 0 ? [] : proposeReturned(likely)),
    ...paid.onceMore,
    ...paidOut.awaited,
    ...paidOut.order,
    ...open.byOne,
    ...proposeSharedWeek(likely, paidOut),
    ...paidOut.likeliest,
    ...ofBefore("beside"),
    ...open.afterFormer,
    ...paidOut.others,
    ...transfers.slow,
    ...paidOut.lessFee,
    ...proposeDeposits(likely),
    ...paid.others,
    ...netClosing.doubtful,
    ...paid.takenBack,
  ];
  // A fallback only: a single entry in `found` hides all of these, even if two of the three places
  // stay free.
  const last = [
    ...proposeBooked(likely),
    ...proposeMore(likely),
    ...firstParts(likely),
    ...ofBefore("last"),
    ...open.byCustomer,
  ];
  // A piece that stands alone is told in words only where it is shown.
  return (found.length > 0 ? found : last)
    .slice(0, 3)
    .map((one) => ("lines" in one ? one : proposePiece(one, likely, former !== undefined)))
    .map((one) => unlessApart(one, likely));
}
