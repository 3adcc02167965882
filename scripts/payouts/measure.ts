import { groupBy } from "../../platform/accounting/records/group";
import { add, type Cents, noCents, toCents } from "../../platform/accounting/records/money";
import { type Business, businessFrom, type Parts, type Story } from "./business";
import { type Kept, keepBooks, type Outcome } from "./keep-books";

/** What came of the payouts of one kind of payer, or of all. */
export interface Score {
  payouts: number;
  /** 90 % of them are told to their own closings. */
  right: number;
  /** Told elsewhere, and nobody was asked. */
  wrong: number;
  asked: number;
  paid: number;
  /** As much as each closing has of them. */
  placed: number;
  closings: number;
  /** All their money came, and a part of them still seems to be owed. */
  open: number;
  /** The same, and no money was told to them at all. */
  unpaid: number;
  kept: number;
  /** Fees that were kept, and not told as such; and the other way. */
  untold: number;
  invented: number;
}

const none = (): Score => ({
  payouts: 0,
  right: 0,
  wrong: 0,
  asked: 0,
  paid: 0,
  placed: 0,
  closings: 0,
  open: 0,
  unpaid: 0,
  kept: 0,
  untold: 0,
  invented: 0,
});

function sum(all: readonly Score[]): Score {
  const result = none();
  for (const one of all) {
    for (const name of Object.keys(result) as (keyof Score)[]) result[name] += one[name];
  }
  return result;
}

const sumOf = (parts: Parts) => add(...parts.values());

/** How much of a payout lies where it belongs, of each closing at most `least` of its own part. */
function own({ payout, parts }: Outcome, isCapped: boolean): Cents {
  const shares = [...parts].map(([closing, amount]) => {
    const part = payout.parts.get(closing) ?? noCents;
    return isCapped ? (Math.min(amount, part) as Cents) : part > 0 ? amount : noCents;
  });
  return add(...shares);
}

function isRight(outcome: Outcome): boolean {
  const { payout, parts } = outcome;
  const expected = Math.min(payout.amount, sumOf(payout.parts));
  const elsewhere = sumOf(parts) - own(outcome, false);
  return own(outcome, false) >= 0.9 * expected && elsewhere <= 0.1 * payout.amount;
}

const tooMuch = 0.1;

function scoreOf(
  outcomes: readonly Outcome[],
  { payouts, pieces: printed }: Business,
  { pieces }: Kept,
): Score {
  const score = none();
  let told = 0;
  for (const outcome of outcomes) {
    const { payout, proposed, fee, isAsked } = outcome;
    score.payouts += 1;
    if (isAsked) score.asked += 1;
    if (isRight(outcome)) score.right += 1;
    else if (proposed && !isAsked) score.wrong += 1;
    score.paid += sumOf(payout.parts);
    score.placed += own(outcome, true);
    score.kept += payout.kept;
    told += fee;
  }
  score.untold = Math.max(0, score.kept - told);
  score.invented = Math.max(0, told - score.kept);
  const closings = new Set(outcomes.flatMap((one) => [...one.payout.parts.keys()]));
  for (const id of closings) {
    const sold = toCents(printed.find((one) => one.id === id)?.open ?? 0);
    const came = add(...payouts.map(({ parts }) => parts.get(id) ?? noCents));
    // Some of it is still to come.
    if (came < sold * 0.99) continue;
    const piece = pieces.get(id);
    score.closings += 1;
    if (toCents(piece?.open ?? 0) > sold * tooMuch) score.open += 1;
    if (piece?.paid === 0) score.unpaid += 1;
  }
  return score;
}

export interface Measured {
  readonly payers: ReadonlyMap<string, Score>;
  readonly all: Score;
  /** By what tells businesses from each other. */
  readonly groups: ReadonlyMap<string, Score>;
}

/** Made-up businesses, each for half a year. */
export function measure(seed: number, businesses: number, story: Story = "new"): Measured {
  const payers = new Map<string, Score[]>();
  const groups = new Map<string, Score[]>();
  const note = (scores: Map<string, Score[]>, name: string, score: Score) =>
    scores.set(name, [...(scores.get(name) ?? []), score]);
  for (let index = 0; index < businesses; index += 1) {
    const business = businessFrom(seed * 100_000 + index, story);
    const kept = keepBooks(business);
    for (const [name, outcomes] of groupBy(kept.outcomes, (one) => one.payout.payer.name)) {
      const score = scoreOf(outcomes, business, kept);
      note(payers, name, score);
      note(groups, `papers ${business.handsIn}`, score);
      note(groups, business.tellsMeans ? "closings tell means" : "closings tell totals", score);
    }
  }
  const summed = (scores: typeof payers) =>
    new Map([...scores].map(([name, all]) => [name, sum(all)]));
  return {
    payers: summed(payers),
    all: sum([...payers.values()].flat()),
    groups: summed(groups),
  };
}
