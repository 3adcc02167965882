/*
 * Renders the issue list in a real browser and checks two things: the order and full text of its
 * rows, and where their amounts end on screen.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { WorkflowIssueExample } from "../data/workflow/issue-examples";
import { show } from "../kit/testing";
import { WorkflowActionIssueExampleList } from "./issue-list";

const piece = (text: string, date: string, amount_label?: string): WorkflowIssueExample => ({
  text,
  subject: {
    kind: "document",
    nature: "FRAIS",
    label: text,
    date,
    ...(amount_label && { amount_label }),
  },
});

test("pieces stand by their days, whatever is wrong with them", () => {
  // The one without a subject has no date, sorts as "9" and so ends up behind any "2026-..." day.
  const examples = [
    { text: "3 autres pièces" },
    piece("Lampes", "2026-10-14"),
    piece("Abonnement", "2026-10-08"),
  ];
  show(() => <WorkflowActionIssueExampleList examples={examples} />);
  const texts = page
    .getByRole("listitem")
    .elements()
    .map((one) => one.textContent);
  // The " · " belongs to the text though the eye doesn't get it: it comes from the "sr-only" span
  // between columns.
  expect(texts).toEqual([
    "8 octobre 2026 · Abonnement",
    "14 octobre 2026 · Lampes",
    "3 autres pièces",
  ]);
});

test("amounts stand below each other, however long their days are", () => {
  const examples = [
    piece("Lampes", "2026-05-08", "9,00 €"),
    piece("Abonnement", "2026-09-28", "12 345,00 €"),
  ];
  show(() => <WorkflowActionIssueExampleList examples={examples} />);
  const ends = [/^9,00/, /^12 345/].map((amount) => {
    // Measures the text itself, since the box of its element may be wider than the digits.
    const range = document.createRange();
    range.selectNodeContents(page.getByText(amount).element());
    return range.getBoundingClientRect().right;
  });
  // With 0 digits, the right edges may differ by less than half a pixel.
  expect(ends[0]).toBeCloseTo(ends[1] ?? 0, 0);
});
