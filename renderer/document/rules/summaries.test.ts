/*
 * Checks the lines that leafSummary gives for payments, for open questions and for an entry with
 * reverse charge. The fixtures hold just the fields that these paths read and are cast to the full
 * types. Expected amounts go through formatAmount too, so its spacing isn't pinned here.
 */
import { expect, test } from "vitest";
import type { Blocking } from "../../../platform/accounting/records/blockings";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { formatAmount } from "../../tables/amount";
import { leafSummary } from "./summaries";

const payment = (decision: string, amount: number, more: object = {}) => ({
  decision,
  items: [{ role: "PAYMENT", doc_id: "d1", amount, ...more }],
});
const invoice = { id: "d1", nature: "FACTURE_FOURNISSEUR" };
const euros = formatAmount;
/**
 * Fixed, so that the case with a due date doesn't depend on the clock.
 */
const today = "2026-11-12";
const dollars = { original_currency: "USD" };

// Proposed payments count as well: 50 + 30 leaves 40 of 120. In the second case no payment has a
// rate, so the booking rate gives 100 × 0.9 = 90. In the third the payment's own rate wins: 100 ×
// 0.88 = 88, though the books hold 90.
test.each([
  [
    { ...invoice, amount: 120 },
    [payment("APPROVED", 50), payment("PROPOSED", 30)],
    ["2 rapprochements 1 val. 1 prop.", `${euros(80)} / ${euros(120)}`, `Reste ${euros(40)}`],
  ],
  [
    { ...invoice, amount: 90, original_amount: 100, original_currency: "USD", booking_rate: 0.9 },
    [payment("APPROVED", 90, { original_amount: 100, original_currency: "USD" })],
    ["1 rapprochement validé", `${euros(90)} EUR / ${euros(100)} USD`, "taux 0,9"],
  ],
  [
    { ...invoice, amount: 90, original_currency: "USD" },
    [payment("APPROVED", 90, { original_amount: 100, exchange_rate: 0.88, ...dollars })],
    ["1 rapprochement validé", `${euros(88)} EUR / ${euros(100)} USD`, "taux 0,88"],
  ],
  [
    { ...invoice, due_date: "2026-12-02", blocking_reasons: [{ code: "no_match" }] },
    [],
    ["Règlement attendu d’ici au 2 déc."],
  ],
])(
  "payments tell how far they go, and in which money",
  (document, reconciliation_groups, lines) => {
    const detail = { document, reconciliation_groups } as unknown as DocumentDetail;
    expect(leafSummary(detail, [], "reconciliation-overview", today)).toEqual(lines);
  },
);

test("an open question says what is missing, but none of its possible answers as if it were chosen", () => {
  const question = (details: Blocking["details"]) =>
    ({
      section: "tiers",
      description: "Plusieurs tiers peuvent correspondre.",
      details,
    }) as Blocking;
  // An empty detail is enough, as an open question keeps the summary of the leaf from being built.
  const summary = (details: Blocking["details"]) =>
    leafSummary({} as DocumentDetail, [question(details)], "annotation-tiers", today);
  expect(summary({ display: [{ label: "Garage Martin", value: "552100554" }] })).toEqual([
    "Plusieurs tiers peuvent correspondre.",
  ]);
  expect(summary({ context: { errors: ["sender.nom: Valeur obligatoire"] } })).toEqual([
    "Émetteur · Nom\u00a0: Valeur obligatoire",
  ]);
});

test("an entry with reverse charge tells the bill's amount, as its VAT stands on both sides", () => {
  const lines = [
    { account_code: "623", debit: 167.07, credit: 0 },
    { account_code: "44566", debit: 33.41, credit: 0 },
    { account_code: "44571", debit: 0, credit: 33.41 },
    { account_code: "401", debit: 0, credit: 167.07 },
  ];
  // The total is 167.07 + 33.41 = 200.48, while the 401 line alone gives the 167.07 that is
  // expected.
  const header = { id: "e1", journal_code: "AC", total_debit: 200.48 };
  const detail = {
    document: invoice,
    journal_entries: [{ header, lines }],
    linked_ods: { children: [] },
  } as unknown as DocumentDetail;
  expect(leafSummary(detail, [], "comptabilisation-entries", today)).toContain(euros(167.07));
});
