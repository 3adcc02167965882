import { groupBy } from "../../platform/accounting/records/group";
import { isSame, outcomes, type Result, type Table } from "./measure";
import { ways } from "./owner";

export { pairs } from "./measure";

const places = (table: Table): readonly string[] => outcomes[table];

/** Pairs count by the worst of their ways. */
function worst(results: readonly Result[]): readonly Result[] {
  return [...groupBy(results, ({ name }) => name).values()].flatMap((own) =>
    own
      .toSorted((one, other) => {
        const order = places(one.table);
        return order.indexOf(other.outcome) - order.indexOf(one.outcome);
      })
      .slice(0, 1),
  );
}

function tableOf(table: Table, results: readonly Result[]): string {
  const columns = [...places(table), "questions", "payments"];
  const cells = (played: readonly Result[]) => [
    ...places(table).map((name) => worst(played).filter(({ outcome }) => outcome === name).length),
    played.reduce((sum, { asked }) => sum + asked.length, 0),
    played.reduce((sum, { waiting }) => sum + waiting, 0),
  ];
  const rows: readonly (readonly [string, readonly Result[]])[] = [
    ...groupBy(results, ({ kind }) => kind),
    ["all, by the worst way", results],
    ...Object.keys(ways).map((way) => [way, results.filter((one) => one.way === way)] as const),
  ];
  const width = Math.max(...rows.map(([name]) => name.length), table.length);
  const line = (name: string, told: readonly (string | number)[]) =>
    [
      name.padEnd(width),
      ...told.map((cell, at) => `${cell}`.padStart(columns[at]?.length ?? 0)),
    ].join(" | ");
  return [line(table, columns), ...rows.map(([name, played]) => line(name, cells(played)))].join(
    "\n",
  );
}

export const tablesOf = (results: readonly Result[]): string =>
  (Object.keys(outcomes) as Table[])
    .map((table) => [table, results.filter((one) => one.table === table)] as const)
    .filter(([, own]) => own.length > 0)
    .map(([table, own]) => tableOf(table, own))
    .join("\n\n");

const euros = ({ sum, vat }: Result["held"]) => `${sum.toFixed(2)} (VAT ${vat.toFixed(2)})`;

/** Each pair with what was asked and what came of it; ways that went alike are told once. */
export function listOf(results: readonly Result[]): string {
  const pairs = groupBy(results, ({ table, name }) => `${table}: ${name}`);
  return [...pairs]
    .map(([name, own]) => {
      const stories = groupBy(own, ({ outcome, asked, waiting, held, should, broken }) =>
        [
          `  ${outcome}`,
          ...asked.map(({ question, answer }) => `    ${question} -> ${answer}`),
          ...(waiting > 0 ? [`    asks for ${waiting} payments`] : []),
          ...(isSame(held, should) ? [] : [`    ${euros(held)}, not ${euros(should)}`]),
          ...(broken ? [`    breaks the rule ${broken}`] : []),
        ].join("\n"),
      );
      const told = [...stories].map(([story, those]) =>
        those.length === own.length
          ? story
          : `  [${those.map(({ way }) => way).join("; ")}]\n${story}`,
      );
      return [name, ...told].join("\n");
    })
    .join("\n");
}
