/*
 * Turns the results of plays into text for the console: tables that count outcomes, and stories
 * that tell what was asked. For pairs, `tablesOf` splits the results by table and `tableOf` fills
 * each one, with `worst` reducing the ways of a pair to one result. `tableOfGroups` counts each
 * play by itself instead. `listOf` writes the questions, answers and sums out under each name.
 */
import { groupBy } from "../../platform/accounting/records/group";
import { inColumns } from "../lib/columns";
import { isSame, outcomes, type Result, type Table, ways } from "./measure";
import { type GroupResult, groupOutcomes } from "./measure-groups";

/**
 * The order matters: `worst` takes a later outcome as a worse one.
 */
const places = (table: Table): readonly string[] => outcomes[table];

/** Pairs count by the worst of their ways. */
function worst(results: readonly Result[]): readonly Result[] {
  return [...groupBy(results, ({ name }) => name).values()].flatMap((own) =>
    own
      .toSorted((one, other) => {
        // With outcomes at places 0, 2 and 1, the one at place 2 comes first and is kept. On a tie
        // the earlier result stays first, as the sort is stable.
        const order = places(one.table);
        return order.indexOf(other.outcome) - order.indexOf(one.outcome);
      })
      .slice(0, 1),
  );
}

function tableOf(table: Table, results: readonly Result[]): string {
  const sum = (counts: readonly number[]) => counts.reduce((all, one) => all + one, 0);
  // Outcomes count pairs, but questions and payments are summed over all ways: a pair played in
  // three ways adds one outcome and the questions of all three.
  const cells = (played: readonly Result[]) =>
    [
      ...places(table).map(
        (name) => worst(played).filter(({ outcome }) => outcome === name).length,
      ),
      sum(played.map(({ asked }) => asked.length)),
      sum(played.map(({ waiting }) => waiting)),
    ].map(String);
  const rows: readonly (readonly [string, readonly Result[]])[] = [
    ...groupBy(results, ({ kind }) => kind),
    ["all, by the worst way", results],
    ...Object.keys(ways).map((way) => [way, results.filter((one) => one.way === way)] as const),
  ];
  return inColumns(
    [...places(table), "questions", "payments"],
    rows.map(([name, played]) => [name, cells(played)]),
  );
}

export const tablesOf = (results: readonly Result[]): readonly string[] =>
  (Object.keys(outcomes) as Table[]).flatMap((table) => {
    // A table without results gives an empty list, which `flatMap` drops, so no bare heading is
    // printed.
    const own = results.filter((one) => one.table === table);
    return own.length > 0 ? `${table}\n${tableOf(table, own)}` : [];
  });

const euros = ({ sum, vat }: Result["held"]) => `${sum.toFixed(2)} (VAT ${vat.toFixed(2)})`;

interface Story extends Pick<Result, "name" | "asked" | "waiting" | "held" | "should" | "broken"> {
  readonly way: string;
  readonly outcome: string;
}

/** Papers with what was asked about them and what came of it; ways that went alike are told once. */
export function listOf(results: readonly Story[]): string {
  return [...groupBy(results, ({ name }) => name)]
    .map(([name, own]) => {
      // The finished text is itself the key, so ways are told together only if every line agrees.
      // Sums that `isSame` accepts write no line and can't split them.
      const stories = groupBy(own, ({ outcome, asked, waiting, held, should, broken }) =>
        [
          `  ${outcome}`,
          ...asked.map(({ question, answer }) => `    ${question} -> ${answer}`),
          ...(waiting > 0 ? [`    asks for ${waiting} payments`] : []),
          ...(isSame(held, should) ? [] : [`    ${euros(held)}, not ${euros(should)}`]),
          ...(broken ? [`    breaks the rule ${broken}`] : []),
        ].join("\n"),
      );
      // The ways are named only where they differ: if one story covers them all, it stands without
      // the bracket.
      const told = [...stories].map(([story, those]) =>
        those.length === own.length
          ? story
          : `  [${those.map(({ way }) => way).join("; ")}]\n${story}`,
      );
      return [name, ...told].join("\n");
    })
    .join("\n");
}

/** Each way counts: which paper came first, and when, is chance. */
export function tableOfGroups(results: readonly GroupResult[]): string {
  const sum = (counts: readonly number[]) => counts.reduce((all, one) => all + one, 0);
  // After the kinds and the total, the same plays are cut anew by order, payment and approval, so
  // rows of different cuts must not be added up.
  const rows = [
    ...groupBy(results, ({ kind }) => kind),
    ["all", results] as const,
    ...groupBy(results, ({ order }) => order),
    ...groupBy(results, ({ paid }) => paid),
    ...groupBy(results, ({ approved }) => approved),
  ];
  return inColumns(
    ["plays", ...groupOutcomes, "questions", "again"],
    rows.map(([name, played]) => [
      name,
      [
        played.length,
        ...groupOutcomes.map((one) => played.filter(({ outcome }) => outcome === one).length),
        sum(played.map(({ asked }) => asked.length)),
        sum(played.map(({ again }) => again)),
      ].map(String),
    ]),
  );
}
