import { createSignal } from "solid-js";
import formerIconNames from "./former-icon-names.json";
import type all from "./outline-icons.json";
import { iconNames, ownDrawings } from "./own-drawings";

const icons: ReadonlySet<string> = new Set(iconNames);
const formerNames: Readonly<Record<string, string>> = formerIconNames;

/** An icon of the line set: "chart-column"; names that it had before ("bar-chart-3") hold too. */
export type OutlineIconName = keyof typeof all | keyof typeof formerIconNames;

/** By its name as code writes it. Asks for own names alone, since they also come from files. */
function find(name: string) {
  const today = Object.hasOwn(formerNames, name) ? formerNames[name] : name;
  return today !== undefined && icons.has(today) ? (today as OutlineIconName) : undefined;
}

const kebab = (name: string) =>
  name.replace(/(?<=.)[A-Z]|(?<=[A-Za-z])\d/g, (part) => `-${part}`).toLowerCase();

const pascal = (name: string) =>
  name.replace(/(?:^|-)(\w)/g, (_, first: string) => first.toUpperCase());

let fileNames: ReadonlyMap<string, string> | undefined;

/** The few names that don't tell where their words end, such as "ArrowDown01". */
function findAmongAll(name: string) {
  fileNames ??= new Map(
    [...Object.keys(formerNames), ...icons].map((icon) => [pascal(icon), icon]),
  );
  return find(fileNames.get(name) ?? "");
}

/** The icon that files call "BarChart3" and code "bar-chart-3"; nothing for an unknown name. */
export const resolveIcon = (name: string | null | undefined) =>
  name ? (find(name) ?? find(kebab(name)) ?? findAmongAll(name)) : undefined;

/** The names that files carry, in the order of their characters. */
export const outlineIconNames = (): string[] => [...new Set([...icons].map(pascal))].sort();

const [drawings, setDrawings] = createSignal<Readonly<Record<string, string>>>(ownDrawings);

/** Its drawing, at once for icons that code names; those of files come with the first of them. */
export function outlinePath(name: string): string | undefined {
  const icon = find(name) ?? resolveIcon(name);
  if (!icon) return undefined;
  const drawing = drawings()[icon];
  if (!drawing) void import("./outline-icons.json").then((set) => setDrawings(set.default));
  return drawing;
}
