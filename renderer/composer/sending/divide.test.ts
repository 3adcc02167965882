/*
 * Checks how `divide` splits what was typed or dropped after a prompt was sent: file references
 * join the sent prompt, words stay for the next one, and an edit to the sent text itself gives
 * undefined.
 */
import { expect, test } from "vitest";
import { type Prompt, promptText } from "../../state/prompt/parts";
import { divide } from "./divide";

const said = (content: string): Prompt => [
  { type: "text", content, start: 0, end: content.length },
];
const file = "[Fichier déposé : /d/a.pdf]";

test.each([
  ["Range", "Range", "Range", ""],
  ["Range", "Range Merci", "Range", " Merci"],
  ["Range", `Range Merci\n${file}\n${file}`, `Range\n${file}\n${file}`, " Merci"],
  ["", `${file}\nMerci`, `${file}\n`, "Merci"],
  ["Range", `Rang\n${file}`, undefined, undefined],
])("of %j, by now %j, %j leaves and %j stays", (written, now, sent, rest) => {
  const divided = divide(said(written), said(now));
  expect(divided && promptText(divided.sent)).toBe(sent);
  expect(divided && promptText(divided.rest)).toBe(rest);
});
