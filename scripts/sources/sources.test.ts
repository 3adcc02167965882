/*
 * Checks the truth that kept books are measured against, then one company's books as a whole. A
 * few sales are shared between invoices, closings and statements, and the answers and VAT expected
 * below follow from which papers tell the same sale. The last test keeps the books of a company
 * for one month and judges them.
 */
import { expect, test } from "vitest";
import type { Blocking } from "../../platform/accounting/records/blockings";
import { hangsAfter } from "../lib/running.mjs";
import { keepCompany } from "./keep-books";
import { isRight, isRightInTheEnd, listOf } from "./table";
import type { Sale, Source, TellingPaper } from "./told";
import { answerTo, type Known, vatDue } from "./truth";

/**
 * Amounts include VAT: 120 at 20 % holds 20 of it. A sale is paid in full on its own day unless
 * more says otherwise.
 */
const sale = (day: string, more: Partial<Sale> = {}): Sale => ({
  day,
  amount: 120,
  rate: 20,
  isService: false,
  way: "card",
  paid: [{ day, amount: 120 }],
  ...more,
});
/**
 * Counts no invoices before April and all of them from then on.
 */
const till: Source = {
  party: "Clients du magasin",
  habit: "all",
  changed: { on: "2026-04-01", before: "none" },
};
const terminal: Source = { party: "Clients de passage", habit: "paid" };
/**
 * Equal to the terminal's source in party and habit, so only the sales on the papers can tell the
 * two apart.
 */
const shopOnline: Source = { party: "Clients de passage", habit: "paid" };
const paper = (day: string, tells: readonly Sale[], source?: Source): TellingPaper => ({
  nature: "FACTURE_CLIENT",
  day,
  comes: day,
  file: `${day}.pdf`,
  data: {},
  tells,
  ...(source && { source }),
});

/**
 * The first two fall before the till's change on April 1st and the cord after it.
 */
const [glasses, frame, cord] = [sale("2026-03-02"), sale("2026-03-03"), sale("2026-04-03")];
const papers = new Map([
  ["invoice", paper("2026-03-02", [glasses])],
  ["of April", paper("2026-04-03", [cord])],
  ["of both", paper("2026-03-31", [glasses, frame])],
  ["closing", paper("2026-03-07", [glasses], till)],
  ["next closing", paper("2026-03-14", [frame], till)],
  ["cards", paper("2026-03-31", [frame], terminal)],
  ["orders", paper("2026-03-31", [sale("2026-03-05")], shopOnline)],
]);
/**
 * Only what these questions need: no payments, and the one till whatever is asked for.
 */
const known: Known = {
  papers,
  payments: new Map(),
  all: () => [...papers.values()],
  sourcesOf: () => [till],
};
/**
 * Cast because only the code, the context and the choices are filled in.
 */
const asked = (code: string, context: object, ...values: readonly string[]) =>
  ({
    code,
    description: "",
    details: { context },
    resolution_schema: { choices: values.map((value) => ({ value, label: value })) },
  }) as unknown as Blocking;
const inClosing = (other_document_id: string) =>
  asked("sold_at_till", { other_document_id }, "keep", "reject");

// Each row names the case, the paper that is asked about, the question and the answer expected.
// With isUntrue, no choice fits: of two sales on the invoice, the closing has one.
test.each<[string, string, Blocking, object]>([
  ["the closing has it", "invoice", inClosing("closing"), { value: "reject" }],
  ["another closing has it", "invoice", inClosing("next closing"), { value: "keep" }],
  [
    "the closing has a half of it",
    "of both",
    inClosing("closing"),
    { value: "keep", isUntrue: true },
  ],
  [
    "whether the till counts invoices, before another program",
    "invoice",
    asked("invoices_counted", { source_id: "of the till" }, "all", "paid", "none"),
    { value: "none" },
  ],
  [
    "the same since then",
    "of April",
    asked("invoices_counted", { source_id: "of the till" }, "all", "paid", "none"),
    { value: "all" },
  ],
  [
    "the till has the terminal’s sales, though not in the closing that is named",
    "cards",
    asked("sales_told_twice", { other_document_id: "closing" }, "same", "other"),
    { value: "same" },
  ],
  [
    "it has none of the shop on the net",
    "orders",
    asked("sales_told_twice", { other_document_id: "closing" }, "same", "other"),
    { value: "other" },
  ],
  [
    "deposits never reach it",
    "invoice",
    asked("deposits_counted", { source_id: "of the till" }, "counted", "apart"),
    { value: "apart" },
  ],
])("a truthful answer: %s", (_, id, question, truth) => {
  // A row without isUntrue also fails if the answer carries that key with a value.
  expect(answerTo(id, question, known)).toEqual(truth);
});

test("VAT is due once for what two papers tell, and for services when they are paid", () => {
  // Sold in March but paid in April, which is when its VAT falls due.
  const service = sale("2026-03-20", {
    isService: true,
    paid: [{ day: "2026-04-15", amount: 120 }],
  });
  const papers = [paper("2026-03-02", [glasses]), paper("2026-03-31", [glasses, frame], till)];
  // The glasses stand on both papers but count once: 20 for them, 20 for the frame, nothing yet
  // for the service.
  expect(vatDue([...papers, paper("2026-03-20", [service])], "2026-03-01")).toEqual([40, 40]);
  expect(vatDue([paper("2026-03-20", [service])], "2026-04-01")).toEqual([20, 20]);
  // A week's closing may be of the next month.
  const week = paper("2026-04-04", [frame], till);
  // Either amount is right here, as the closing of April 4th tells the same frame.
  expect(vatDue([paper("2026-03-31", [frame], terminal)], "2026-03-01", [week])).toEqual([20, 0]);
  // A till that counts it on account may declare it at once.
  expect(vatDue([paper("2026-03-31", [service], till)], "2026-03-01")).toEqual([0, 20]);
});

test("a craftsman's VAT is right beside his showroom's till", {
  timeout: hangsAfter(120_000),
}, async () => {
  const kept = await keepCompany(11, { months: 1, isJudged: true });
  // One true is for the single month, the other for the end. The list is the message shown on
  // failure.
  expect([...kept.months.map(isRight), isRightInTheEnd(kept)], listOf([kept])).toEqual([
    true,
    true,
  ]);
});
