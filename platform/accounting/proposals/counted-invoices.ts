import { add, negate, toCents } from "../records/money";
import { hasRoomFor, sharesOnAccount } from "../records/on-account";
import { inEuros, joined } from "../records/texts";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import type { Proposal, ProposedLine } from "./proposal";

/** What a proposal pays of such invoices, and the papers of their till that get it. */
export function paidOnAccount(
  { counted, papers, movement }: Pick<Likely, "counted" | "papers" | "movement">,
  lines: readonly ProposedLine[],
) {
  const bought = lines.flatMap(({ choice, amount }) => {
    const invoice = counted.find(({ id }) => id === choice);
    if (!invoice || invoice.unpaid === 0) return [];
    const cents = toCents(amount);
    return [{ ...invoice, amount: invoice.unpaid > 0 ? cents : negate(cents) }];
  });
  const sources = new Set(bought.map(({ source }) => source));
  const own = papers.filter(({ source = null }) => sources.has(source));
  const shares = sharesOnAccount(bought, movement.operation_date, own);
  const paid = add(...bought.map(({ amount }) => amount));
  return { bought, shares, hasRoom: hasRoomFor(paid, shares) };
}

/** Of several that he may have paid, one that the till's papers have no room for is behind one that they have. */
export function withRoomFirst(
  pieces: readonly LikelyPiece[],
  likely: Likely,
): readonly LikelyPiece[] {
  const counted = pieces.filter(({ id }) => likely.counted.some((one) => one.id === id));
  if (likely.movement.amount <= 0 || counted.length < 2) return pieces;
  const inTill = counted.filter(
    ({ id, open, isWritten }) =>
      isWritten && paidOnAccount(likely, [{ kind: "PIECE", choice: id, amount: open }]).hasRoom,
  );
  const behind = inTill.length > 0 ? counted.filter((piece) => !inTill.includes(piece)) : [];
  return [...pieces.filter((piece) => !behind.includes(piece)), ...behind];
}

/** Behind the id of an invoice that the till doesn't count, whatever was said of it. */
const APART = " apart";

export const countedApart = (id: string) => id + APART;
export const isCountedApart = (choice: string) => choice.endsWith(APART);

/** What the till's papers have no room for isn't in there: whoever said so may have been wrong, and is asked. */
export function unlessApart(proposal: Proposal, likely: Likely): Proposal {
  const { bought, hasRoom } = paidOnAccount(likely, proposal.lines);
  if (likely.movement.amount <= 0 || hasRoom) return proposal;
  const isOfThese = ({ choice }: ProposedLine) => bought.some(({ id }) => id === choice);
  return {
    ...proposal,
    description: joined(
      "Pas comprise dans vos recettes\u00a0: elle compte à part",
      inEuros(likely.moved),
    ),
    lines: proposal.lines.map((line) =>
      isOfThese(line) ? { ...line, choice: countedApart(line.choice) } : line,
    ),
    state: "doubtful",
  };
}
