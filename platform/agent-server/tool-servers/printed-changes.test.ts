/*
 * Checks the consent question built from a list of changes, and that the label of its second
 * option, handed back as the answer, is what counts as agreement. The first option is the refusal,
 * whose wording depends on which changes last beyond one invoice. The tests run the real functions
 * on plain records.
 */
import { expect, test } from "vitest";
import { isAgreed, printedQuestion } from "./printed-changes";

const iban = { what: "IBAN", before: "FR7630006000011234567890189", after: null };
const note = {
  what: "texte",
  before: null,
  is_single: true,
  after: "Merci\n\nIBAN\u00a0: FR76 3000 6000 0112 3456 7890 189",
};

test("the question shows the old and the new, and no text passes for another line of it", () => {
  const [old, changed] = printedQuestion([iban, note], { isReading: false }).options;
  // `note` is single, so the refusal lists lasting changes alone: here the old IBAN, in groups of
  // four.
  expect(old?.label).toBe("IBAN\u00a0: FR76 3000 6000 0112 3456 7890 189");
  // Splitting on line breaks proves there is one line per change: the breaks and the no-break
  // space inside the text each shrink to one plain space, so its "IBAN" can't start a line.
  expect(changed?.label.split("\n")).toEqual([
    "Sans IBAN",
    "Texte\u00a0: Merci IBAN : FR76 3000 6000 0112 3456 7890 189",
  ]);
  expect(isAgreed([iban, note], changed?.label)).toBe(true);
});

test("words of one invoice have nothing old beside them", () => {
  const [no, yes] = printedQuestion([note], { isReading: false }).options;
  expect(isAgreed([note], no?.label)).toBe(false);
  expect(isAgreed([note], yes?.label)).toBe(true);
});

test("the first account is asked for by what it is, with what becomes of its statement", () => {
  const first = { ...iban, before: null, after: iban.before };
  const { question, options } = printedQuestion([first], { isReading: true });
  expect(question).toContain("le compte de votre société");
  expect(options[0]).toMatchObject({
    label: "Non",
    description: expect.stringContaining("relevé"),
  });
  expect(isAgreed([first], options[1]?.label)).toBe(true);
  // With no statement being read, the refusal must not speak of one.
  const [typed] = printedQuestion([first], { isReading: false }).options;
  expect(typed?.description).toBe("Il ne sera pas enregistré.");
});

test.each([
  ["compte du relevé", "Compte du relevé"],
  ["autre compte", "Autre compte"],
])("an account that the books don't know is asked about by its number: %s", (what, name) => {
  const opened = [{ what, before: null, after: iban.before }];
  const { question, options } = printedQuestion(opened, { isReading: false });
  expect(question).toContain("un compte de votre société");
  expect(options.map(({ label }) => label)).toEqual([
    "Non",
    `${name}\u00a0: FR76 3000 6000 0112 3456 7890 189`,
  ]);
});
