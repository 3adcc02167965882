/*
 * Plays a group of papers in many ways and compares what is held after each with what the counted
 * papers give alone. playGroup takes that target once, then for each way lays out the papers and
 * the statement, answers questions from what the group says its papers tell, and judges sum and
 * VAT.
 */
import { statement, type Telling } from "../../platform/accounting/testing/tellings";
import type { Group } from "./groups";
import { isSame } from "./measure";
import type { Held, Manner, Owner, Played } from "./owner";

/** In which order papers come: the last one may tell of the first, or of the one in the middle. */
const orders = {
  "as written": <One>(papers: readonly One[]) => papers,
  "turned round": <One>(papers: readonly One[]) => papers.toReversed(),
  "last one first": <One>(papers: readonly One[]) => [...papers.slice(-1), ...papers.slice(0, -1)],
} as const;

interface GroupWay {
  readonly order: keyof typeof orders;
  readonly paid: "statement first" | "statement between" | "statement last";
  readonly approved: "approved one by one" | "approved at the end";
}

/**
 * Three orders, three places of the statement and two manners of approval give 18 ways.
 */
const allWays: readonly GroupWay[] = (Object.keys(orders) as GroupWay["order"][]).flatMap((order) =>
  (["statement first", "statement between", "statement last"] as const).flatMap((paid) =>
    (["approved one by one", "approved at the end"] as const).map((approved) => ({
      order,
      paid,
      approved,
    })),
  ),
);

export const groupOutcomes = ["right", "one twice", "one lost"] as const;

export interface GroupResult extends GroupWay, Omit<Played, "aside"> {
  readonly kind: string;
  readonly name: string;
  readonly way: string;
  readonly outcome: (typeof groupOutcomes)[number];
  readonly should: Held;
}

/** He knows which paper is which, and says so. */
const truthful = ({ tells }: Group, { approved }: GroupWay): Manner => ({
  approvesEach: approved === "approved one by one",
  choose({ id, question }, paperOf) {
    const choices = question.resolution_schema?.choices ?? [];
    // Object turns a missing context into an empty object, so the destructuring holds without one.
    const { list_document_id, listed_document_ids = [] } = Object(question.details?.context);
    // Papers are matched by identity, so a copy of a paper is not found and tells an empty list.
    const toldBy = (piece: string) => {
      const paper = paperOf(piece);
      return [...tells].find(([one]) => one === paper)?.[1] ?? [];
    };
    const own = toldBy(id);
    const about = [...(question.about ?? []), ...listed_document_ids];
    const others = list_document_id ? [String(list_document_id)] : about;
    // A movement that pays it.
    if (!others.some(paperOf)) return choices[0];
    const isToldAgain = others.some((other) => toldBy(other).some((thing) => own.includes(thing)));
    // If a thing is told again, the first choice that is neither "keep" nor "other" is taken; if
    // not, the first that is one of them. Where none fits, the first choice stands.
    return (
      choices.find(({ value }) => ["keep", "other"].includes(value) !== isToldAgain) ?? choices[0]
    );
  },
});

function inOrder({ papers, moved }: Group, { order, paid }: GroupWay): readonly Telling[] {
  const told: Telling[] = [...orders[order](papers)];
  // With three or four papers the middle is 2. These keys must match the words after "statement "
  // in paid: the cast hides a mismatch from the compiler.
  const place = { first: 0, between: Math.ceil(told.length / 2), last: told.length };
  const at = place[paid.replace("statement ", "") as keyof typeof place];
  return moved.length > 0 ? told.toSpliced(at, 0, statement(...moved.toSorted())) : told;
}

/**
 * Sums are compared without their sign: 200 held where 100 is due is "one twice". A right sum with
 * a wrong VAT ends as "one lost".
 */
function judge(held: Held, should: Held): GroupResult["outcome"] {
  if (isSame(held, should)) return "right";
  return Math.abs(held.sum) > Math.abs(should.sum) + 0.03 ? "one twice" : "one lost";
}

export async function playGroup(
  owner: Owner,
  group: Group,
  chosen = allWays,
): Promise<GroupResult[]> {
  const { kind, name } = group;
  const should = await owner.alone(group.counted);
  const results: GroupResult[] = [];
  for (const one of chosen) {
    const { aside: _, ...played } = await owner.play(inOrder(group, one), truthful(group, one));
    const way = Object.values(one).join(", ");
    const outcome = judge(played.held, should);
    results.push({ kind, name, way, ...one, ...played, outcome, should });
  }
  return results;
}
