import { eventSignature, isNoKeybind, parseKeybind, signature } from "./keybinds";

export type CommandSource = "keybind" | "palette" | "slash";

/** An action that a user can run by name. */
export interface CommandOption {
  readonly id: string;
  readonly title?: string;
  readonly description?: string;
  readonly category?: string;
  readonly keybind?: string;
  readonly slash?: string;
  readonly suggested?: boolean;
  readonly disabled?: boolean;
  readonly hidden?: boolean;
  readonly onSelect?: (source?: CommandSource) => void;
  /** Previews the command where it is pointed at in a list; what it returns undoes that. */
  readonly onHighlight?: () => (() => void) | undefined;
}

/** What is remembered of a command whose screen is not mounted. */
export type CatalogueEntry = Pick<
  CommandOption,
  "title" | "description" | "category" | "keybind" | "slash"
>;

export const PALETTE_ID = "command.palette";
export const DEFAULT_PALETTE_KEYBIND = "mod+shift+p";
export const SUGGESTED_PREFIX = "suggested.";

/** Commands that keep their shortcut while the user types. */
const EDITABLE_KEYBIND_IDS: readonly string[] = ["terminal.toggle", "terminal.new", "file.attach"];

/** The keyboard runs these and no others; the palette and the menu run every command. */
export const TOLVO_ALLOWED_KEYBINDS: ReadonlySet<string> = new Set([
  PALETTE_ID,
  "settings.open",
  "session.new",
  "session.archive",
  "session.undo",
  "session.redo",
  "sidebar.toggle",
  "review.toggle",
  "input.focus",
  "tab.close",
  "file.attach",
  "file.open",
  "model.choose",
  "message.previous",
  "message.next",
  "session.previous",
  "session.next",
  "provider.connect",
  "permissions.autoaccept",
]);

export const baseId = (id: string) =>
  id.startsWith(SUGGESTED_PREFIX) ? id.slice(SUGGESTED_PREFIX.length) : id;

/** The options of all screens, the newest registration first; the first option of an id counts. */
export function registeredOptions(registrations: readonly (readonly CommandOption[])[]) {
  const byId = new Map<string, CommandOption>();
  for (const option of registrations.flat()) {
    if (!byId.has(option.id)) byId.set(option.id, option);
  }
  return [...byId.values()];
}

/** What the catalogue does not know yet of the options that have a title. */
export function newEntries(
  options: readonly CommandOption[],
  known: Readonly<Record<string, CatalogueEntry>>,
): Record<string, CatalogueEntry> {
  const entries = options
    .filter((option) => option.title)
    .map(({ id, title, description, category, keybind, slash }) => {
      return [baseId(id), { title, description, category, keybind, slash }] as const;
    });
  return Object.fromEntries(
    entries.filter(([id, entry]) => JSON.stringify(entry) !== JSON.stringify(known[id])),
  );
}

/** The options as the user has them: own shortcuts, and the suggested ones once more on top. */
export function effectiveOptions(
  registered: readonly CommandOption[],
  customKeybind: (id: string) => string | undefined,
  suggestedCategory: string,
): CommandOption[] {
  const resolved = registered.map((option) => {
    const keybind = customKeybind(baseId(option.id)) ?? option.keybind;
    return { ...option, keybind: isNoKeybind(keybind) ? undefined : keybind };
  });
  const suggested = resolved
    .filter((option) => option.suggested && !option.disabled)
    .map((option) => ({
      ...option,
      id: SUGGESTED_PREFIX + option.id,
      category: suggestedCategory,
    }));
  return [...suggested, ...resolved];
}

/** Which option a key press runs; the first option wins a shortcut that two commands share. */
export function buildKeymap(options: readonly CommandOption[]): Map<string, CommandOption> {
  const keymap = new Map<string, CommandOption>();
  for (const option of options) {
    if (option.disabled || !TOLVO_ALLOWED_KEYBINDS.has(option.id)) continue;
    for (const keybind of parseKeybind(option.keybind)) {
      const pressed = signature(keybind);
      if (keybind.key && !keymap.has(pressed)) keymap.set(pressed, option);
    }
  }
  return keymap;
}

type KeyAction = { type: "palette" } | { type: "run"; option: CommandOption } | undefined;

/** What a key press does, given whether the user is typing somewhere. */
export function resolveKeyPress(
  event: KeyboardEvent,
  keymap: ReadonlyMap<string, CommandOption>,
  paletteSignatures: ReadonlySet<string>,
  typing: boolean,
): KeyAction {
  const pressed = eventSignature(event);
  if (paletteSignatures.has(pressed)) return { type: "palette" };
  const option = keymap.get(pressed);
  if (!option) return undefined;
  const held = event.ctrlKey || event.metaKey || event.altKey || event.key === "Tab";
  const allowed = !typing || held || EDITABLE_KEYBIND_IDS.includes(option.id);
  return allowed ? { type: "run", option } : undefined;
}
