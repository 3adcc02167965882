import { accounts } from "../core/accounts";
import { type AssetRules, withoutSmallAssets } from "../pieces/assets";
import type { Piece } from "../pieces/facts";
import { balanceOf, type Line, mergeLines, mirrored } from "./rules/entry";
import { type BookedPiece, type Books, bookPiece } from "./rules/piece";
import { isSelfAssessed, isTakenAtTill } from "./rules/vat";
import { readLine, type StoredEntry } from "./store";

/** Pieces as the books see them. */
export interface Booking {
  /** Refuses what cannot be booked. */
  booked(piece: Piece): BookedPiece;
  /** VAT on goods, which waits only where they are paid ahead. */
  waitingAhead(piece: Piece): readonly Line[];
}

interface Around {
  readonly books: Books;
  readonly assets: AssetRules;
  /** Pieces that were wholly paid in a month before their own. */
  readonly paidAhead: ReadonlySet<string>;
}

/** What was approved is paid as it was booked then, whatever its company or this program make of it today. */
export function bookingOf(
  entries: readonly StoredEntry[],
  { books, assets, paidAhead }: Around,
): Booking {
  const standing = entries.filter(({ decision, reversed }) => decision !== "REJECTED" && !reversed);
  const approved = new Map(
    standing
      .filter((entry) => entry.decision === "APPROVED" && isOfInvoice(entry))
      .map((entry) => [entry.source_doc_id, entry]),
  );
  const bookedThen = (piece: Piece, isPaidAhead: boolean) => {
    const then = approved.get(piece.id);
    const charged = then ? chargedThen(piece, then, assets) : piece;
    return bookPiece(charged, { ...asThen(books.on(piece.facts.date), then), isPaidAhead });
  };
  return {
    booked: (piece) => {
      const booked = bookedThen(piece, paidAhead.has(piece.id));
      if (!approved.has(piece.id) || !isTaxedBySeller(piece)) return booked;
      const own = standing.filter(({ source_doc_id }) => source_doc_id === piece.id);
      const waited = waitingIn(own.filter(isOfInvoice));
      if (waited === balanceOf(booked.waiting)) return booked;
      // The money that had come ahead may be gone since.
      const { waiting } = bookedThen(piece, true);
      const isAhead = waited === balanceOf(waiting);
      return { ...booked, waiting: isAhead ? waiting : waitingThen(piece, own) };
    },
    waitingAhead: (piece) =>
      mergeLines([
        ...bookedThen(piece, true).waiting,
        ...bookedThen(piece, false).waiting.map(mirrored),
      ]),
  };
}

function isOfInvoice({ journal_code }: StoredEntry): boolean {
  return journal_code === "AC" || journal_code === "VE";
}

/** A piece keeps the VAT regime under which it was approved, whatever the company's is today. */
function asThen(books: Books, approved: StoredEntry | undefined): Books {
  if (!approved || !books.company) return books;
  const chargesVat = approved.lines.some(({ account_code }) => account_code.startsWith("445"));
  return { ...books, company: { ...books.company, chargesVat } };
}

/** What was approved as a charge is paid as one, also when an asset was recorded from it since. */
function chargedThen(read: Piece, approved: StoredEntry, rules: AssetRules): Piece {
  const piece = waitingAsThen(read, approved);
  const isAsset = approved.lines.some(({ account_code }) => account_code.startsWith("2"));
  return isAsset ? piece : { ...piece, facts: withoutSmallAssets(piece.facts, rules, () => true) };
}

/** The VAT of a till's closing waited for the bank in former versions: it falls due as it was approved. */
function waitingAsThen(piece: Piece, { lines }: StoredEntry): Piece {
  const { facts } = piece;
  const isWaiting = lines.some(({ account_code }) => account_code === accounts.vatWaiting);
  return facts.kind === "invoice" && isWaiting && isTakenAtTill(facts)
    ? { ...piece, facts: { ...facts, settlementChannel: "unknown" } }
    : piece;
}

const isTaxedBySeller = ({ facts }: Piece) => facts.kind === "invoice" && !isSelfAssessed(facts);

/**
 * Versions differ in which VAT waits for its payment, as that on works does by now, and in what they read of it: it falls
 * due as it was booked. What the return of the next year deducts waits for no payment.
 */
function waitingThen({ facts }: Piece, own: readonly StoredEntry[]): readonly Line[] {
  const isSale = facts.kind === "invoice" && facts.side === "sale";
  const account = isSale ? accounts.vatCollected : accounts.vatOnPurchases;
  return mergeLines([{ account, amount: waitingIn(own) }]);
}

const waitingIn = (entries: readonly StoredEntry[]) =>
  balanceOf(
    entries.flatMap(({ lines }) =>
      lines.filter(({ account_code }) => account_code === accounts.vatWaiting).map(readLine),
    ),
  );
