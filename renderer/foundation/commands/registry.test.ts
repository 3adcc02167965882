/*
 * Passes small literal command lists through the registry functions, first along the path from
 * registration to keymap, then through newEntries.
 */
import { expect, test } from "vitest";
import { buildKeymap, effectiveOptions, newEntries, registeredOptions } from "./registry";

test("the newest screen's command counts, with the user's own shortcut", () => {
  const options = registeredOptions([
    [{ id: "tab.close", title: "new", keybind: "mod+w", suggested: true }],
    [
      { id: "tab.close", title: "old" },
      { id: "terminal.toggle", keybind: "mod+t" },
      { id: "file.open", keybind: "mod+w", title: "late" },
    ],
  ]);
  const custom: Record<string, string> = { "tab.close": "ctrl+q,ctrl+w" };
  const effective = effectiveOptions(options, (id) => custom[id], "Suggested");
  expect(effective.map(({ id }) => id)).toEqual([
    "suggested.tab.close",
    "tab.close",
    "terminal.toggle",
    "file.open",
  ]);
  // Ctrl counts 1 in a signature, so the user's two shortcuts give q:1 and w:1. Where mod means
  // Ctrl, file.open's mod+w is w:1 too, and the option listed earlier keeps it. The suggested copy
  // and terminal.toggle are not among the allowed ids.
  const keymap = [...buildKeymap(effective)].map(([pressed, { title }]) => [pressed, title]);
  expect(keymap).toEqual([
    ["q:1", "new"],
    ["w:1", "new"],
  ]);
});

test("the catalogue is only told what it does not know", () => {
  const known = { "file.open": { title: "Open", keybind: "mod+k" } };
  const told = newEntries(
    [
      { id: "file.open", title: "Open", keybind: "mod+k", disabled: true },
      { id: "suggested.tab.close", title: "Close" },
      { id: "untitled" },
    ],
    known,
  );
  // Only the five remembered fields are compared, so being disabled is no news.
  expect(told).toEqual({ "tab.close": { title: "Close" } });
});
