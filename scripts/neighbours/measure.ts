/*
 * Plays each case in up to four ways and gives every run one outcome. playPair takes the target
 * once from the counted papers alone, then plays the chosen ways one after the other with hurried
 * answers. judge turns the sums, the questions and the papers put aside into an outcome, by the
 * table with which the case was tagged. The tolerance in isSame serves the groups too, so a change
 * to it moves both measures.
 */
import { statement } from "../../platform/accounting/testing/tellings";
import { doubles } from "./doubles";
import { noDoubles } from "./no-doubles";
import { type Asked, type Held, hurried, type Owner, type Played } from "./owner";
import type { Pair } from "./pairs";

/** In which order papers come, and whether the statement is there before them. */
export const ways = {
  "as written": { isTurned: false, isPaidFirst: false },
  "as written, after the statement": { isTurned: false, isPaidFirst: true },
  "turned round": { isTurned: true, isPaidFirst: false },
  "turned round, after the statement": { isTurned: true, isPaidFirst: true },
} as const;

export type Way = keyof typeof ways;

/**
 * Without movements there is no statement, and both ways of one order give the same list. toSorted
 * leaves the pair's own list as it is.
 */
function inOrder({ papers, moved }: Pair, way: Way) {
  const { isTurned, isPaidFirst } = ways[way];
  const payments = moved.length > 0 ? [statement(...moved.toSorted())] : [];
  const told = isTurned ? papers.toReversed() : papers;
  return isPaidFirst ? [...payments, ...told] : [...told, ...payments];
}

/** What comes of the first answers, from the best to the worst. */
export const outcomes = {
  "no doubles": [
    "quiet and right",
    "asked, keeps all",
    "asked, loses one",
    "aside unasked",
    "wrong otherwise",
  ],
  doubles: [
    "counts once",
    "asks for payment",
    "asked, twice",
    "loses VAT or more",
    "twice unasked",
  ],
} as const;

export type Table = keyof typeof outcomes;
/**
 * Joins the outcomes of both tables, so the compiler does not stop judge from giving one table an
 * outcome of the other.
 */
export type Outcome = (typeof outcomes)[Table][number];

export interface Result {
  readonly table: Table;
  readonly kind: string;
  readonly name: string;
  readonly way: Way;
  readonly outcome: Outcome;
  readonly asked: readonly Asked[];
  /** Payments that it asks for. */
  readonly waiting: number;
  readonly held: Held;
  readonly should: Held;
  readonly broken: string | undefined;
}

/**
 * The tag chooses the branch in judge. A search by name takes the first match, so the order of the
 * two lists matters if a name occurs in both.
 */
export const pairs: readonly (Pair & { readonly table: Table })[] = [
  ...noDoubles.map((pair) => ({ ...pair, table: "no doubles" as const })),
  ...doubles.map((pair) => ({ ...pair, table: "doubles" as const })),
];

/** Several papers round their VAT several times. */
const isNear = (one: number, other: number) => Math.abs(one - other) < 0.03;

/**
 * Sum and VAT must both be near: 0.02 apart passes, 0.05 does not.
 */
export const isSame = (one: Held, other: Held): boolean =>
  isNear(one.sum, other.sum) && isNear(one.vat, other.vat);

/**
 * The order of the tests decides. Take a double with 100 due: 100 held with a wrong VAT is "loses
 * VAT or more", as 100 is under 100.03, while 200 held goes on to the questions, and only without
 * any to the payments waited for.
 */
function judge(table: Table, { asked, waiting, aside, held }: Played, should: Held): Outcome {
  const isRight = isSame(held, should);
  if (table === "no doubles") {
    if (isRight) return asked.length > 0 ? "asked, keeps all" : "quiet and right";
    if (aside > 0) return "aside unasked";
    return asked.length > 0 ? "asked, loses one" : "wrong otherwise";
  }
  if (isRight) return "counts once";
  if (Math.abs(held.sum) < Math.abs(should.sum) + 0.03) return "loses VAT or more";
  if (asked.length > 0) return "asked, twice";
  return waiting > 0 ? "asks for payment" : "twice unasked";
}

const allWays = Object.keys(ways) as Way[];

export async function playPair(
  owner: Owner,
  { table, ...pair }: (typeof pairs)[number],
  chosen = allWays,
): Promise<Result[]> {
  const { kind, name } = pair;
  const should = await owner.alone(pair.counted);
  const results: Result[] = [];
  for (const way of chosen) {
    const played = await owner.play(inOrder(pair, way), hurried);
    const outcome = judge(table, played, should);
    const { asked, waiting, held, broken } = played;
    results.push({ table, kind, name, way, outcome, asked, waiting, held, should, broken });
  }
  return results;
}
