import { expect, test } from "vitest";
import { formatKeybind, parseKeybind, signature } from "./keybinds";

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
