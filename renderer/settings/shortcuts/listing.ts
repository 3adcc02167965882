import { parseKeybind, signature } from "../../foundation/commands/keybinds";
import {
  type CatalogueEntry,
  type CommandOption,
  DEFAULT_PALETTE_KEYBIND,
  PALETTE_ID,
  SUGGESTED_PREFIX,
  TOLVO_ALLOWED_KEYBINDS,
} from "../../foundation/commands/registry";
import { filterItems, groupItems } from "../../kit/list/filter";

/** A command whose shortcut can be changed. */
export interface Shortcut {
  readonly id: string;
  readonly title: string;
  readonly description: string;
  /** As written: "mod+k,mod+p", or "none". */
  readonly keybind: string | undefined;
  /** As keyboards label it. */
  readonly shown: string;
}

const GROUPS = ["general", "session", "navigation", "modelAndAgent"] as const;
type ShortcutGroup = (typeof GROUPS)[number];

/** By the first word of the commands' ids; all others are general ones. */
const groupOf: Readonly<Record<string, ShortcutGroup>> = {
  session: "session",
  message: "session",
  permissions: "session",
  review: "session",
  file: "navigation",
  model: "modelAndAgent",
};

/** The commands that the keyboard runs, those of screens that aren't open included. */
export function shortcutsOf(input: {
  palette: Pick<Shortcut, "title" | "description">;
  catalog: readonly (CatalogueEntry & { readonly id: string })[];
  options: readonly CommandOption[];
  overrides: Readonly<Record<string, unknown>>;
  shown: (id: string) => string;
}): Shortcut[] {
  const { palette, catalog, overrides, shown } = input;
  const options = input.options.filter(
    ({ id, hidden }) => !hidden && !id.startsWith(SUGGESTED_PREFIX),
  );
  const known = new Map<string, CatalogueEntry>([
    [PALETTE_ID, { ...palette, keybind: DEFAULT_PALETTE_KEYBIND }],
    ...[...catalog, ...options].map((entry) => [entry.id, entry] as const),
  ]);
  const ids = new Set([...known.keys(), ...Object.keys(overrides)]);
  return [...ids]
    .filter((id) => TOLVO_ALLOWED_KEYBINDS.has(id))
    .map((id) => {
      const { title = id, description = id, keybind } = known.get(id) ?? {};
      const own = overrides[id];
      const written = typeof own === "string" ? own : keybind;
      return { id, title, description, keybind: written, shown: shown(id) };
    });
}

/** By title, or with the best match first once something is searched. */
export function groupShortcuts(shortcuts: readonly Shortcut[], search: string) {
  const text = search.trim();
  const found = filterItems([...shortcuts], text, { filterKeys: ["title", "shown"] });
  const groups = groupItems(found, {
    groupBy: ({ id }) => groupOf[id.split(".")[0] ?? ""] ?? "general",
    ...(!text && { sortBy: (a: Shortcut, b: Shortcut) => a.title.localeCompare(b.title) }),
  });
  return GROUPS.flatMap((id) => {
    const group = groups.find(({ category }) => category === id);
    return group ? { id, shortcuts: group.items } : [];
  });
}

/** The other commands that answer to these keys. */
export function conflictsOf(id: string, keybind: string, shortcuts: readonly Shortcut[]) {
  const wanted = new Set(parseKeybind(keybind).map(signature));
  return shortcuts.filter(
    (other) =>
      other.id !== id && parseKeybind(other.keybind).some((each) => wanted.has(signature(each))),
  );
}
