import type { CompanyProfile } from "./companies";
import { BookKeeper, type CallTool } from "./keep-books";
import { multiplyBooks } from "./multiply";
import { tellStory } from "./story";

export interface BooksOptions {
  readonly company: CompanyProfile;
  /** About as many; a month has at least two. */
  readonly pieces: number;
  /** The same books come of the same number on the same day. */
  readonly seed?: number;
  /** Address of the database and working folder: needed above `mostByTools` pieces. */
  readonly place?: { readonly address: string; readonly folder: string };
  readonly report?: (done: number, of: number) => void;
}

/** Beyond this number pieces are copies of those that the tools wrote. */
const mostByTools = 600;

/** Fills the empty books of a company, which the tools are connected with. */
export async function fillBooks(
  callTool: CallTool,
  { company, pieces, seed = 1, place, report }: BooksOptions,
): Promise<void> {
  const times = Math.ceil(pieces / mostByTools);
  const today = new Date().toISOString().slice(0, 10);
  const months = tellStory({ company, pieces: Math.round(pieces / times), seed, today });
  const keeper = new BookKeeper(callTool);
  await keeper.open(company, months[0]?.first ?? today);
  // What came lately still waits for the user.
  const settled = months.at(-2)?.first ?? today;
  for (const [index, month] of months.entries()) {
    await keeper.keep(month, month.first < settled ? "approved" : "read");
    report?.(index + 1, months.length);
  }
  if (times > 1 && place) await multiplyBooks(place.address, place.folder, times - 1);
  await keeper.declare(today);
  await keeper.approve(settled);
  await keeper.close(settled);
  // The balances that a closed exercise hands on.
  await keeper.approve(settled);
}
