/*
 * Checks the judging of proposals on small made-up cases, then runs a whole company through the
 * books. The small cases build papers, a movement whose purpose is the truth, and a proposal, and
 * compare the verdict. The long one asks that nearly all movements be proposed rightly and hardly
 * any wrongly.
 */
import { expect, test } from "vitest";
import { hangsAfter } from "../lib/running.mjs";
import { judge, type Known, type Proposed } from "./judge";
import { keepCompany } from "./keep-books";
import { listOf, share } from "./table";
import type { Movement, Paper } from "./told";

const bill = (number: string): Paper => ({
  nature: "FACTURE_FOURNISSEUR",
  day: "2025-03-01",
  file: `${number}.pdf`,
  comes: "2025-03-01",
  data: { numero_facture: number, sender: { nom: "Mobilix" } },
});
const [march, april] = [bill("F-3"), bill("F-4")];
/**
 * The invoice number serves as document id here, so a proposal for "F-3" points at the March bill.
 * Leaving a paper out stands for one that has not come yet.
 */
const known = (...papers: readonly Paper[]): Known => ({
  papers: new Map(papers.map((paper) => [String(paper.data.numero_facture), paper])),
  movements: new Map(),
  debts: new Map(),
});
const pays = (document_id: string, more: object = {}): Proposed => ({
  for: document_id,
  items: [{ role: "PAYMENT", amount_eur: 30, document_id }],
  ...more,
});

// The movement below truly pays F-3. Proposing nothing is "none" while that bill is in the books
// but "right" while it is missing, and a wrong bill put as a question is "asked" instead of
// "wrong".
test.each<[string, Proposed | undefined, Known, string]>([
  ["its own bill", pays("F-3"), known(march, april), "right"],
  ["another bill", pays("F-4"), known(march, april), "wrong"],
  ["another bill, as a question", pays("F-4", { doubtful: true }), known(march, april), "asked"],
  ["nothing", undefined, known(march, april), "none"],
  ["another bill, while its own isn't there", pays("F-4"), known(april), "wrong"],
  ["nothing, while its own isn't there", undefined, known(april), "right"],
])("what is proposed: %s", (_, proposed, books, verdict) => {
  const movement: Movement = {
    kind: "Monthly bills",
    day: "2025-03-04",
    label: "PRLV MOBILIX",
    amount: -30,
    purpose: { pays: [{ paper: march, amount: 30 }] },
  };
  expect(judge(movement, proposed, books).verdict).toBe(verdict);
});

/**
 * Day and file are still those of the March bill; only the nature and the data differ. The name
 * doubles as invoice number, and so as document id.
 */
const sold = (nom: string): Paper => ({
  ...march,
  nature: "FACTURE_CLIENT",
  data: { numero_facture: nom, receiver: { nom } },
});
const [shop, nextMonth, invoice] = [
  sold("Clients de mars"),
  sold("Clients d’avril"),
  sold("Orsel"),
];

// In truth 300 belongs to the shop's sales and 100 to the invoice. The split of 270 and 30 over
// two months still gives the shop 300 and passes, whereas 400 on the shop alone leaves the invoice
// out.
test.each<[string, readonly (readonly [Paper, number])[], string]>([
  [
    "both",
    [
      [shop, 300],
      [invoice, 100],
    ],
    "right",
  ],
  ["the shop's alone", [[shop, 400]], "wrong"],
  [
    "some of the next month as well",
    [
      [shop, 270],
      [nextMonth, 30],
      [invoice, 100],
    ],
    "right",
  ],
])("a payout of a shop's sales and an invoice, proposed for %s", (_, parts, verdict) => {
  const movement: Movement = {
    kind: "Takings",
    day: "2025-04-04",
    label: "VIR MOLLIE",
    amount: 400,
    purpose: {
      pays: [
        { paper: shop, amount: 300 },
        { paper: invoice, amount: 100 },
      ],
    },
  };
  // The amounts of each case add up to the 400 of the movement, so the verdict turns on which
  // papers are named, not on the sum.
  const items = parts.map(([paper, amount_eur]) => ({
    role: "PAYMENT" as const,
    amount_eur,
    document_id: String(paper.data.numero_facture),
  }));
  const books = known(shop, nextMonth, invoice);
  expect(judge(movement, { for: "", items }, books).verdict).toBe(verdict);
});

test("movements of a garage in its first months here find what they were for", {
  timeout: hangsAfter(120_000),
}, async () => {
  const judged = await keepCompany(14, { months: 2, isJudged: true });
  expect(judged.length).toBeGreaterThan(70);
  // Handed to the expectations as their message, so a failure prints the list of what was judged.
  const story = listOf(judged);
  // One point apart from what it gets today.
  expect(share(judged, "right") + share(judged, "asked rightly"), story).toBeGreaterThan(95);
  expect(share(judged, "wrong"), story).toBeLessThan(1);
});
