import type { Translate } from "../../i18n/template";

/** One way to press a shortcut. */
interface Keybind {
  readonly key: string;
  readonly ctrl: boolean;
  readonly meta: boolean;
  readonly shift: boolean;
  readonly alt: boolean;
}

type Modifier = Exclude<keyof Keybind, "key">;

const IS_MAC = /Mac|iPod|iPhone|iPad/.test(globalThis.navigator?.platform ?? "");

const modifiers: Record<string, Modifier> = {
  ctrl: "ctrl",
  control: "ctrl",
  meta: "meta",
  cmd: "meta",
  command: "meta",
  alt: "alt",
  option: "alt",
  shift: "shift",
};

/** Keys whose own character means something in the written form. */
const namedCharacters: Record<string, string> = { ",": "comma", "+": "plus", " ": "space" };

function parseAlternative(text: string, mac: boolean): Keybind {
  const keybind = { key: "", ctrl: false, meta: false, shift: false, alt: false };
  for (const part of text.trim().toLowerCase().split("+")) {
    const modifier = part === "mod" ? (mac ? "meta" : "ctrl") : modifiers[part];
    if (modifier) keybind[modifier] = true;
    else keybind.key = part;
  }
  return keybind;
}

export const isNoKeybind = (text: string | undefined) => !text || text === "none";

/** Reads "mod+k,mod+p" into its alternatives; "none" and an empty text mean no shortcut. */
export function parseKeybind(text: string | undefined, mac = IS_MAC): Keybind[] {
  if (text === undefined || isNoKeybind(text)) return [];
  return text.split(",").map((alternative) => parseAlternative(alternative, mac));
}

/** The one form in which a shortcut and a key press are compared. */
export function signature({ key, ctrl, meta, shift, alt }: Keybind): string {
  return `${key}:${Number(ctrl) + 2 * Number(meta) + 4 * Number(shift) + 8 * Number(alt)}`;
}

const keyName = ({ key }: KeyboardEvent) => namedCharacters[key] ?? key.toLowerCase();

/** Keyboards that have AltGr need it for some characters: it counts as Alt. */
const isAltHeld = (event: KeyboardEvent) => event.altKey || event.getModifierState("AltGraph");

export function eventSignature(event: KeyboardEvent): string {
  return signature({
    key: keyName(event),
    ctrl: event.ctrlKey,
    meta: event.metaKey,
    shift: event.shiftKey,
    alt: isAltHeld(event),
  });
}

/** Keys that are held for others, or that don't say which one was pressed. */
const NO_SHORTCUT = /^(Shift|Control|Alt|AltGraph|Meta|CapsLock|Dead|Process|Unidentified)$/;

/** A key press in the written form of shortcuts, or nothing while more is to come. */
export function recordKeybind(event: KeyboardEvent, mac = IS_MAC): string | undefined {
  if (NO_SHORTCUT.test(event.key)) return undefined;
  const { ctrlKey, metaKey, shiftKey } = event;
  const alt = isAltHeld(event);
  const held = mac
    ? { mod: metaKey, ctrl: ctrlKey, alt, shift: shiftKey }
    : { mod: ctrlKey, meta: metaKey, alt, shift: shiftKey };
  const names = Object.entries(held).flatMap(([name, isHeld]) => (isHeld ? name : []));
  return [...names, keyName(event)].join("+");
}

const macSymbols: Record<Modifier, string> = { ctrl: "⌃", alt: "⌥", shift: "⇧", meta: "⌘" };
const symbols: Record<string, string> = {
  arrowup: "↑",
  arrowdown: "↓",
  arrowleft: "←",
  arrowright: "→",
  comma: ",",
  plus: "+",
};
/** Keys that people know by a word, with the last part of the word's dictionary key. */
const words = {
  backspace: "backspace",
  delete: "delete",
  end: "end",
  enter: "enter",
  esc: "esc",
  escape: "esc",
  home: "home",
  insert: "insert",
  pagedown: "pageDown",
  pageup: "pageUp",
  space: "space",
  tab: "tab",
} as const;

const isWord = (key: string): key is keyof typeof words => key in words;

/** Shows the first alternative as keyboards label it: "Ctrl+Maj+P", or "⇧⌘P" on a Mac. */
export function formatKeybind(text: string | undefined, t: Translate, mac = IS_MAC): string {
  const [keybind] = parseKeybind(text, mac);
  if (!keybind) return "";
  const held = (["ctrl", "alt", "shift", "meta"] as const)
    .filter((modifier) => keybind[modifier])
    .map((modifier) => (mac ? macSymbols[modifier] : t(`common.key.${modifier}`)));
  const key =
    symbols[keybind.key] ??
    (isWord(keybind.key)
      ? t(`common.key.${words[keybind.key]}`)
      : keybind.key.charAt(0).toUpperCase() + keybind.key.slice(1));
  return [...held, key].filter(Boolean).join(mac ? "" : "+");
}
