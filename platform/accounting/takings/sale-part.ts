import type { Cents } from "../records/money";

/** What may count the sales of a statement already: a till's closing, or a platform's own statement. */
export interface CountingPiece {
  readonly id: string;
  readonly name: string;
  /** Whose sales it counts. */
  readonly says: string;
  /** A closing that is no statement of a card service or a platform. */
  readonly is_till: boolean;
  /** Of the month that the statement tells of. */
  readonly is_of_month: boolean;
  /** From its day to that of the statement. */
  readonly days: number;
  readonly amount: number;
  /** As its paper says, else what it doesn't tell as paid otherwise. */
  readonly by_card: number;
  /** A till's daily closings do, a platform's weeks beside them don't. */
  readonly tells_cards: boolean;
  /** What a till that tells its cards leaves untold: orders of a platform that it is tied to. */
  readonly by_others: number;
  /** It is no statement, or the one of two that the other is compared with. */
  readonly may_be_one: boolean;
}

/** What the sales of a statement are of a piece that counts them. */
export interface SalePart {
  readonly piece: CountingPiece;
  readonly amount: Cents;
  /** What it tells besides, though nobody paid it. */
  readonly sentBack?: Cents;
}
