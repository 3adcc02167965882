/*
 * Checks the one-line text of an issue example, taken from its subject where that gives one and
 * else from its sentence. Both ways go through issueLine and then issueText.
 */
import { expect, test } from "vitest";
import type { IssueSubject } from "../../platform/accounting/records/workflow-actions";
import type { WorkflowIssueExample } from "../data/workflow/issue-examples";
import { issueLine, issueText } from "./issue-texts";

const told = (example: WorkflowIssueExample, isHeaded = false) =>
  issueText(issueLine(example, isHeaded));

// The rows cover a lower-case nature whose amount loses its sign, an outflow that gains a minus, a
// name of 39 letters cut to 38, and month 13, which isn't a date and leaves the day out.
test.each<[IssueSubject, string]>([
  [
    {
      nature: "facture_fournisseur",
      third_party: "EDF",
      description: "Électricité mars",
      date: "2025-03-31T10:00",
      amount_label: "-120,00 €",
    },
    "31 mars 2025 · 120,00 € · EDF · Électricité mars",
  ],
  [
    { kind: "bank_transaction", amount_label: "12,00 €", direction: "outflow", label: "CB" },
    "\u221212,00 € · CB",
  ],
  [{ third_party: "x".repeat(39), nature: "AVOIR_CLIENT" }, `${"x".repeat(38)}...`],
  [{ nature: "RELEVE_BANCAIRE", label: "avril.pdf", date: "2025-13-01" }, "avril.pdf"],
])("%o is told in a line", (subject, line) => {
  // "phrase" would show up only if the subject gave no line at all.
  expect(told({ text: "phrase", subject })).toBe(line);
});

// The last two rows match neither pattern and stay whole, but for the doubled space.
test.each([
  [
    "décaissement bancaire du 2 avril 2025 : VIR SALAIRE AVRIL 2 450,00 €",
    "2 avril 2025 · \u22122 450,00 € · VIR SALAIRE AVRIL",
  ],
  ["Facture EDF du 3 mars 2025 1 120,00 €", "3 mars 2025 · 1 120,00 € · Facture EDF"],
  ["Compte 4561 : solde de  -25 000,00 €", "Compte 4561 : solde de -25 000,00 €"],
  ["Banque du Port : 5,00 € indiqués, 4,00 €", "Banque du Port : 5,00 € indiqués, 4,00 €"],
])("%s: day and amount come first", (text, line) => {
  expect(told({ text })).toBe(line);
});

test("without a heading, a piece's line leaves out what is wrong with it", () => {
  // " sur " is tried before " : ", so what stays is "facture.pdf" and not "manquant sur
  // facture.pdf".
  const example = { text: "Tiers : manquant sur facture.pdf", entityType: "document" } as const;
  expect(told(example)).toBe("facture.pdf");
  expect(told(example, true)).toBe(example.text);
});
