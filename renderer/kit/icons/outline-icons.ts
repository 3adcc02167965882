import set from "./outline-icons.json";

const icons: Readonly<Record<string, string>> = set.icons;

/** An icon of the line set: "chart-column"; names that it had before ("bar-chart-3") hold too. */
export type OutlineIconName = keyof typeof set.icons | keyof typeof set.formerNames;

const pascal = (name: string) =>
  name.replace(/(?:^|-)(\w)/g, (_, first: string) => first.toUpperCase());

const todaysNames = Object.keys(icons) as OutlineIconName[];

/** Both ways to write each name; a Map, since names also come from files. */
const byName = new Map<string, OutlineIconName>([
  ...Object.entries(set.formerNames).flatMap(([former, today]) => bothWays(former, today)),
  ...todaysNames.flatMap((name) => bothWays(name, name)),
]);

function bothWays(written: string, name: string) {
  const icon = name as OutlineIconName;
  return [[pascal(written), icon] as const, [written, icon] as const];
}

/** The icon that files call "BarChart3" and code "bar-chart-3"; nothing for an unknown name. */
export const resolveIcon = (name: string | null | undefined) =>
  name ? byName.get(name) : undefined;

/** The names that files carry, in the order of their characters. */
export const outlineIconNames: readonly string[] = [...new Set(todaysNames.map(pascal))].sort();

export const outlinePath = (name: string) => icons[resolveIcon(name) ?? ""];
