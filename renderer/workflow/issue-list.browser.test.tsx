import { expect, test } from "vitest";
import { page } from "vitest/browser";
import type { WorkflowIssueExample } from "../data/workflow/issue-examples";
import { show } from "../kit/testing";
import { WorkflowActionIssueExampleList } from "./issue-list";

const piece = (text: string, date: string): WorkflowIssueExample => ({
  text,
  subject: { kind: "document", nature: "FRAIS", label: text, date },
});

test("pieces stand by their days, whatever is wrong with them", () => {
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
  expect(texts).toEqual([
    "8 octobre 2026 · Abonnement",
    "14 octobre 2026 · Lampes",
    "3 autres pièces",
  ]);
});
