import type { Day } from "../../platform/accounting/records/days";
import type { CompanyProfile } from "./companies";
import { BookKeeper, type CallTool } from "./keep-books";
import { multiplyBooks } from "./multiply";
import { tellStory, withVat } from "./story";

export interface BooksOptions {
  readonly company: CompanyProfile;
  /** About as many; a month has at least two. */
  readonly pieces: number;
  /** The same books come of the same number on the same day. */
  readonly seed?: number;
  /** Where the story ends. */
  readonly today?: Day;
  /** Address of the database and working folder: needed above `mostByTools` pieces. */
  readonly place?: { readonly address: string; readonly folder: string };
  readonly report?: (done: number, of: number) => void;
}

/** Beyond this number pieces are copies of those that the tools wrote. */
const mostByTools = 600;

/** Fills the empty books of a company, which the tools are connected with. */
export async function fillBooks(
  callTool: CallTool,
  {
    company,
    pieces,
    seed = 1,
    today = new Date().toISOString().slice(0, 10),
    place,
    report,
  }: BooksOptions,
): Promise<void> {
  const times = Math.ceil(pieces / mostByTools);
  const months = tellStory({ company, pieces: Math.round(pieces / times), seed, today });
  const keeper = new BookKeeper(callTool);
  await keeper.open(company, months[0]?.first ?? today);
  // What came lately still waits for the user.
  const settled = months.at(-2)?.first ?? today;
  let vat = 0;
  let paid = 0;
  let isWhole = times === 1 || !place;
  for (const [index, month] of months.entries()) {
    const isSettled = month.first < settled;
    if (!isWhole && !isSettled && place) {
      // By now nothing waits for anybody: copies of open work would contradict themselves.
      await multiplyBooks(place.address, place.folder, times - 1);
      isWhole = true;
    }
    await keeper.keep(withVat(company, month, vat, paid), isSettled ? "approved" : "read");
    paid += vat;
    // Copies would change what was declared.
    vat = isSettled && times === 1 ? await keeper.declareVat(month.first, today) : 0;
    report?.(index + 1, months.length);
  }
  await keeper.endYears(settled);
  await keeper.declare(today);
  await keeper.approve(settled);
  await keeper.close(settled);
  // The balances that a closed exercise hands on.
  await keeper.approve(settled);
}
