import set from "./outline-icons.json";

const icons: Readonly<Record<string, string>> = set.icons;
const formerNames: Readonly<Record<string, string>> = set.formerNames;

/** An icon of the line set: "chart-column"; names that it had before ("bar-chart-3") hold too. */
export type OutlineIconName = keyof typeof set.icons | keyof typeof set.formerNames;

/** By its name as code writes it. Asks for own names alone, since they also come from files. */
function find(name: string) {
  const today = Object.hasOwn(formerNames, name) ? formerNames[name] : name;
  return today !== undefined && Object.hasOwn(icons, today)
    ? (today as OutlineIconName)
    : undefined;
}

const kebab = (name: string) =>
  name.replace(/(?<=.)[A-Z]|(?<=[A-Za-z])\d/g, (part) => `-${part}`).toLowerCase();

const pascal = (name: string) =>
  name.replace(/(?:^|-)(\w)/g, (_, first: string) => first.toUpperCase());

let fileNames: ReadonlyMap<string, string> | undefined;

/** The few names that don't tell where their words end, such as "ArrowDown01". */
function findAmongAll(name: string) {
  fileNames ??= new Map(
    [...Object.keys(formerNames), ...Object.keys(icons)].map((icon) => [pascal(icon), icon]),
  );
  return find(fileNames.get(name) ?? "");
}

/** The icon that files call "BarChart3" and code "bar-chart-3"; nothing for an unknown name. */
export const resolveIcon = (name: string | null | undefined) =>
  name ? (find(name) ?? find(kebab(name)) ?? findAmongAll(name)) : undefined;

/** The names that files carry, in the order of their characters. */
export const outlineIconNames = (): string[] => [...new Set(Object.keys(icons).map(pascal))].sort();

export const outlinePath = (name: string) => icons[find(name) ?? resolveIcon(name) ?? ""];
