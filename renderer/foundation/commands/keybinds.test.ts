/*
 * Pins how shortcut texts are parsed, shown and recorded, on a Mac and elsewhere. Signatures link
 * the two directions: the text recorded for a press must parse back to the signature of that same
 * press.
 */
import { expect, test } from "vitest";
import { eventSignature, formatKeybind, parseKeybind, recordKeybind, signature } from "./keybinds";

// `mod` gives another signature on a Mac, p:6 instead of p:5. Commas part alternatives, and "none"
// or an empty text has none.
test.each([
  ["mod+shift+p", false, ["p:5"]],
  ["mod+shift+p", true, ["p:6"]],
  ["mod+k, Mod+P", false, ["k:1", "p:1"]],
  ["none", false, []],
  ["", false, []],
  // Only whole alternatives are trimmed: the blanks make this a key of its own.
  ["mod + b", false, [" b:0"]],
])("%s (mac %s) answers to %o", (text, mac, signatures) => {
  expect(parseKeybind(text, mac).map(signature)).toEqual(signatures);
});

const french: Record<string, string> = {
  "common.key.ctrl": "Ctrl",
  "common.key.shift": "Maj",
  "common.key.backspace": "Retour arrière",
};

// Only the first alternative is shown. On a Mac the signs stand without a plus, Shift before
// Command.
test.each([
  ["mod+shift+p", false, "Ctrl+Maj+P"],
  ["mod+shift+p", true, "⇧⌘P"],
  ["mod+k,mod+p", false, "Ctrl+K"],
  ["mod+shift+backspace", false, "Ctrl+Maj+Retour arrière"],
  ["mod+comma", false, "Ctrl+,"],
  ["none", false, ""],
])("%s (mac %s) shows as %s", (text, mac, shown) => {
  expect(formatKeybind(text, (key) => french[key] ?? key, mac)).toBe(shown);
});

// `mod` is Command on a Mac and Ctrl elsewhere; the other of the two is written by its own name. A
// comma is spelled out, as a bare one would part alternatives.
test.each([
  [{ key: "k", metaKey: true }, true, "mod+k"],
  [{ key: "k", ctrlKey: true }, true, "ctrl+k"],
  [{ key: "k", metaKey: true }, false, "meta+k"],
  [{ key: "P", ctrlKey: true, shiftKey: true }, false, "mod+shift+p"],
  [{ key: ",", ctrlKey: true }, false, "mod+comma"],
  [{ key: " ", altKey: true }, false, "alt+space"],
  // French keyboards have the bracket behind AltGr.
  [{ key: "[", ctrlKey: true, isAltGraph: true }, false, "mod+alt+["],
])("%o (mac %s) is recorded as %s, and answers to it", (pressed, mac, text) => {
  const held = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false };
  // Answers for AltGraph only: that row must be recorded with alt although altKey is false.
  const getModifierState = (name: string) => name === "AltGraph" && "isAltGraph" in pressed;
  const event = { ...held, getModifierState, ...pressed } as KeyboardEvent;
  expect(recordKeybind(event, mac)).toBe(text);
  expect(parseKeybind(text, mac).map(signature)).toEqual([eventSignature(event)]);
});

test("a key that is only held records nothing", () => {
  const keys = ["Shift", "AltGraph", "Dead"].map((key) => recordKeybind({ key } as KeyboardEvent));
  expect(keys).toEqual([undefined, undefined, undefined]);
});
