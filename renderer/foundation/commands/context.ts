/*
 * Holds the commands that components register and runs them from the keyboard or by id.
 * Registrations flow through memos: registered options, then those with the user's shortcuts
 * applied, then the keymap in which a key press is looked up. A stored catalogue remembers
 * commands seen before, so that a shortcut can be shown while its command is not registered.
 * Suspensions and dialogs hold key presses back, but not trigger or show.
 */
import { createEffect, createMemo, createSignal, onCleanup, onMount } from "solid-js";
import { createStore, unwrap } from "solid-js/store";
import { createSimpleContext } from "../../kit/context";
import { useDialog } from "../../kit/dialog/stack";
import { useLanguage } from "../language/context";
import { useSettings } from "../settings/context";
import { persisted } from "../storage/persisted";
import { Persist } from "../storage/targets";
import { formatKeybind, isNoKeybind, parseKeybind, signature } from "./keybinds";
import {
  baseId,
  buildKeymap,
  type CatalogueEntry,
  type CommandOption,
  type CommandSource,
  DEFAULT_PALETTE_KEYBIND,
  effectiveOptions,
  newEntries,
  PALETTE_ID,
  registeredOptions,
  resolveKeyPress,
  TOLVO_ALLOWED_KEYBINDS,
} from "./registry";

interface Registration {
  readonly key?: string;
  readonly options: () => readonly CommandOption[];
}

const SEARCH_ID = "file.open";

function isTyping(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  const field = "[contenteditable=true], input, textarea, select";
  return target.isContentEditable || target.closest(field) !== null;
}

/**
 * Lower case is compared, since Shift or Caps Lock makes the key "R".
 */
const isReload = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  key === "F5" || ((ctrlKey || metaKey) && key.toLowerCase() === "r");

export const { provider: CommandProvider, use: useCommand } = createSimpleContext({
  name: "Command",
  init: () => {
    const settings = useSettings();
    const language = useLanguage();
    const dialog = useDialog();
    const [registrations, setRegistrations] = createSignal<readonly Registration[]>([]);
    // A count, as holders may overlap: two calls of keybinds(false) and one of keybinds(true)
    // leave 1, so shortcuts stay off. A surplus true stops at 0.
    const [suspensions, setSuspensions] = createSignal(0);
    const [catalogue, setCatalogue, , catalogueReady] = persisted(
      Persist.global("command.catalog.v1"),
      createStore<Record<string, CatalogueEntry>>({}),
    );

    const registered = createMemo(() =>
      registeredOptions(registrations().map((registration) => registration.options())),
    );
    const options = createMemo(() =>
      effectiveOptions(
        registered(),
        settings.keybinds.get,
        language.t("command.category.suggested"),
      ),
    );
    const keymap = createMemo(() => buildKeymap(options()));
    const paletteKeybind = () => settings.keybinds.get(PALETTE_ID) ?? DEFAULT_PALETTE_KEYBIND;
    // A set, because one setting may hold several shortcuts, such as "mod+k,mod+p".
    const paletteSignatures = createMemo(
      () => new Set(parseKeybind(paletteKeybind()).map(signature)),
    );

    // Waits for the stored catalogue, for until then known commands could look new. unwrap reads
    // it untracked; otherwise the write below could run the effect again.
    createEffect(() => {
      if (!catalogueReady()) return;
      const news = newEntries(registered(), unwrap(catalogue));
      if (Object.keys(news).length > 0) setCatalogue(news);
    });

    function register(key: string, options: Registration["options"]): void;
    function register(options: Registration["options"]): void;
    function register(
      ...args: [string, Registration["options"]] | [Registration["options"]]
    ): void {
      const registration: Registration =
        args.length === 2 ? { key: args[0], options: args[1] } : { options: args[0] };
      // A later registration under the same key takes the place of the earlier one; those without
      // a key stand side by side.
      setRegistrations((current) => [
        registration,
        ...current.filter(({ key }) => key === undefined || key !== registration.key),
      ]);
      // Compared by identity, so a component that was replaced under its key does not remove its
      // successor when it ends. The call needs a reactive owner, or the cleanup never runs.
      onCleanup(() =>
        setRegistrations((current) => current.filter((other) => other !== registration)),
      );
    }

    // The first match wins, by full id or by base id; an unknown id does nothing.
    const trigger = (id: string, source?: CommandSource) =>
      options()
        .find((option) => option.id === id || baseId(option.id) === id)
        ?.onSelect?.(source);

    const show = () => trigger(SEARCH_ID, "palette");
    const actionOf = (event: KeyboardEvent, typing: boolean) =>
      resolveKeyPress(event, keymap(), paletteSignatures(), typing);

    const onKeyDown = (event: KeyboardEvent) => {
      // The browser would load the page anew, and what was typed into the dialog would be gone.
      if (dialog.active && isReload(event)) event.preventDefault();
      // Comes after the reload check, which must hold even while shortcuts are suspended.
      if (suspensions() > 0 || dialog.isInUse) return;
      const action = actionOf(event, isTyping(event.target));
      if (!action) return;
      event.preventDefault();
      if (action.type === "palette") show();
      else action.option.onSelect?.("keybind");
    };
    onMount(() => document.addEventListener("keydown", onKeyDown));
    onCleanup(() => document.removeEventListener("keydown", onKeyDown));

    const keybindOf = (id: string): string | undefined => {
      if (id === PALETTE_ID) return paletteKeybind();
      // A shortcut that nothing listens to must not be promised.
      if (!TOLVO_ALLOWED_KEYBINDS.has(baseId(id))) return undefined;
      // A registered command's shortcut comes first, then the user's setting, then the catalogue.
      const mounted = options().find((option) => baseId(option.id) === baseId(id));
      if (mounted?.keybind) return mounted.keybind;
      const remembered = settings.keybinds.get(baseId(id)) ?? catalogue[baseId(id)]?.keybind;
      return isNoKeybind(remembered) ? undefined : remembered;
    };

    return {
      register,
      trigger,
      show,
      /** Whether a key press asks for the search, also for whoever is in it already. */
      asksForSearch(event: KeyboardEvent): boolean {
        // Asked as if nobody were typing, so the press counts inside the search field too;
        // suspensions are not looked at.
        const action = actionOf(event, false);
        return action?.type === "palette" || action?.option.id === SEARCH_ID;
      },
      /** The shortcut as keyboards label it, or an empty text. */
      keybind: (id: string) => formatKeybind(keybindOf(id), language.t),
      /** False holds the keyboard back until a matching true. */
      keybinds: (enabled: boolean) =>
        setSuspensions((count) => Math.max(0, count + (enabled ? -1 : 1))),
      suspended: () => suspensions() > 0,
      get catalog() {
        return Object.entries(catalogue).map(([id, entry]) => ({ id, ...entry }));
      },
      get options() {
        return options();
      },
    };
  },
});
