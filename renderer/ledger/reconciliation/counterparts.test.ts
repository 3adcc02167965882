/*
 * Tests what `counterpartKinds` offers for a movement, and how the form's lines work with it:
 * which choices are left, their order, the amounts they suggest, the words that find them, and the
 * way of stored items into lines and back. The shared `movement` is a payment of 120, so choices
 * for incoming money need a copy with a positive amount. Partial groups are cast, since they hold
 * just the fields that this code reads.
 */
import { expect, test } from "vitest";
import type { OpenMovement, PayablePiece } from "../../../platform/accounting/proposals/known";
import { movement, piece } from "../../../platform/accounting/proposals/testing/rent";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { wordsText } from "../../kit/plain-text";
import { meantBy } from "../../kit/select/options";
import { counterpartItems, counterpartLines } from "./counterpart-lines";
import { counterpartKinds } from "./counterparts";
import {
  choicesFor,
  choiceText,
  foundBy,
  refundsIn,
  type SettlementChoice,
  type SettlementLine,
  shareProblem,
} from "./settlement-lines";

// Each row changes one piece and tells the amount it should suggest against the 120 that were
// moved.
test.each<[string, Partial<PayablePiece>, number | undefined]>([
  ["no more than is open", { open: 80 }, 80],
  ["no more than was moved", { open: 300 }, 120],
  ["all of it for a foreign piece, whose rate it tells", { open: 118, is_foreign: true }, 120],
  ["all of it when the piece is paid twice", { open: 0 }, 120],
])("a chosen piece gets %s", (_, more, amount) => {
  const [pieces] = counterpartKinds({ pieces: [piece("a", more)] }, movement);
  expect(pieces?.choices?.[0]?.amount).toBe(amount);
});

test("a customer who paid twice got nothing back, also when his second payment is opened again", () => {
  const twice = piece("sale", { sign: -1, open: 120, is_overpaid: true });
  // The piece is overpaid by 120 and this payment brought 120, so 120 + 0 - 120 leaves 0 open
  // before it. The piece then counts as an ordinary one, and the line as its payment instead of a
  // refund.
  const items = [{ doc_id: "sale", amount: 120, untold: 0, gives_back: false, metadata: {} }];
  const group = { items } as unknown as ReconciliationGroup;
  const kinds = counterpartKinds({ pieces: [twice] }, { ...movement, amount: 120 }, group);
  expect(refundsIn(kinds, [{ kind: "PIECE", choice: "sale", amount: "120" }])).toEqual([]);
});

test("what fits a movement comes first, what belongs to the other side not at all", () => {
  // The pieces are listed out of order on purpose, so that the result shows the sorting.
  const pieces = [
    piece("sale", { sign: 1, open: 120 }),
    piece("half paid sale", { sign: 1, open: 60, paid: 60 }),
    piece("far", { open: 2991.85 }),
    piece("paid before", { open: 0, paid: 120 }),
    piece("near", { open: 119 }),
  ];
  const categories = [
    { category: "apport_associe", label: "Apport d'associé", side: "IN" },
    { category: "urssaf", label: "URSSAF" },
  ] as const;
  const kinds = counterpartKinds({ pieces, categories }, movement);
  // Offers choices to an empty line of the given kind, in the presence of the other lines.
  const offered = (kind: string, ...others: SettlementLine[]) => {
    const line = { kind, choice: "", amount: "" };
    return choicesFor(kinds, [line, ...others], line)?.map(({ value }) => value);
  };
  // "sale" is missing because it is owed to the company while money leaves. "half paid sale"
  // stays, last, since the 60 already received may be given back.
  const fitting = ["near", "far", "paid before", "half paid sale"];
  expect(offered("PIECE")).toEqual(fitting);
  // With 240 paid on another piece, 120 too much is explained, and deducting the sale of 120
  // closes the gap.
  expect(offered("PIECE", { kind: "PIECE", choice: "far", amount: "240" })).toContain("sale");
  // The lost piece precedes the categories, and the contribution is dropped because its side is
  // "IN".
  expect(offered("DIRECT")).toEqual(["LOST_DOC", "urssaf"]);
});

test("money that comes in without a piece is lent by a partner before it is capital", () => {
  const categories = [
    { category: "apport_associe", label: "Apport d'associé", side: "IN" },
    { category: "versement_cca", label: "Versement CCA", side: "IN" },
  ] as const;
  // The loan is given second and must come out first, which its place in `mostUsual` brings about.
  const kinds = counterpartKinds({ categories }, { ...movement, amount: 120 });
  const [first] = kinds.find(({ value }) => value === "DIRECT")?.choices ?? [];
  expect(first).toMatchObject({ value: "versement_cca", found: expect.stringMatching(/^apport/) });
});

test.each([
  ["banque", -120, "services_bancaires"],
  ["tva", -120, "tva_paiement"],
  ["tva", 120, "remboursement_tva"],
  ["aide", 120, "subvention_exploitation"],
])("whoever types %s for %d means %s before what only names it", (typed, amount, meant) => {
  // Several of these share a word: "banque" is also among the search words of the securities, and
  // "TVA" in the name of the one-stop shop. The word before the dot, or the side, must settle it.
  const categories = [
    { category: "immo_autres_titres", label: "Autres titres immobilisés" },
    { category: "tva_paiement", label: "Paiement de TVA", side: "OUT" },
    { category: "remboursement_tva", label: "Remboursement TVA", side: "IN" },
    { category: "services_bancaires", label: "Services bancaires" },
    { category: "subvention_exploitation", label: "Subvention d'exploitation" },
    { category: "subvention_investissement", label: "Subvention d'investissement" },
    { category: "tva_guichet_unique", label: "TVA d’autres pays (guichet unique)" },
  ] as const;
  const kinds = counterpartKinds({ categories }, { ...movement, amount });
  const choices = kinds.find(({ value }) => value === "DIRECT")?.choices ?? [];
  const texts = (one: SettlementChoice) => [choiceText(one), one.value, ...(foundBy(one) ?? [])];
  // When `meantBy` has no preference, `Boolean` takes the first choice, so the order of the
  // choices counts too.
  expect(choices.find(meantBy(typed, texts, choices) ?? Boolean)?.value).toBe(meant);
});

test("a piece is found by its file and by its amount as the statement prints it", () => {
  // The file is searchable although the number is what the detail shows.
  const told = { party: "Kilo", number: "2026/77", file: "scan-0042.txt", open: 1234.56 };
  const [pieces] = counterpartKinds({ pieces: [piece("a", told)] }, movement);
  const found = wordsText(pieces?.choices?.[0]?.found ?? "");
  // The minus sign belongs to the search text, as a piece to pay appears on the statement as money
  // that leaves.
  for (const typed of ["scan-0042", "-1234,56"]) expect(found).toContain(wordsText(typed));
});

test("an expense whose piece is lost is found by what was bought, and explains all of its movement", () => {
  const kinds = counterpartKinds({ categories: [] }, movement);
  const [lost] = kinds.find(({ value }) => value === "DIRECT")?.choices ?? [];
  expect(wordsText(lost?.found ?? "")).toContain("restaurant");
  const line = { kind: "DIRECT", choice: lost?.value ?? "", amount: "120" };
  expect(shareProblem(kinds, [line])).toBeUndefined();
  // The three cases below break the rule in different ways: 100 alone explains too little, 100 and
  // 20 add up to 120 but share the movement, and 120 and 20 do both wrong.
  const rest = { kind: "DIRECT", choice: "urssaf", amount: "20" };
  for (const lines of [
    [{ ...line, amount: "100" }],
    [{ ...line, amount: "100" }, rest],
    [line, rest],
  ]) {
    expect(shareProblem(kinds, lines)).toContain(
      "«\u00a0Pièce perdue\u00a0: dépense non déductible\u00a0» vaut pour tout",
    );
  }
});

test("a transfer has its other side on another account, then on its own, a holiday later at most", () => {
  // By default a match: the opposite amount, two days later, on another account. Each movement
  // below departs from it in what its id says.
  const other = (id: string, more: Partial<OpenMovement>): OpenMovement => ({
    id,
    date: "2026-03-12",
    label: "VIR",
    amount: 120,
    place: "b",
    bank: "Livret",
    waits: false,
    ...more,
  });
  const movements = [
    other("m", { amount: -120, place: "a", date: "2026-03-10" }),
    other("given back", { place: "a" }),
    other("yes", { waits: true }),
    other("late", { date: "2026-03-26" }),
    other("other amount", { amount: 119.99 }),
  ];
  // No other kind is marked `isAlone`; the lost piece has that mark on a choice, not on its kind.
  const transfer = counterpartKinds({ movements }, movement).find(({ isAlone }) => isAlone);
  expect(transfer?.choices?.map(({ value }) => value)).toEqual(["yes", "given back"]);
});

test("what was stored goes back as it was", () => {
  const item = (role: string, amount: number, doc_id: string | null, metadata = {}) => ({
    role,
    amount,
    doc_id,
    metadata,
  });
  // The amounts add up to the whole movement: 90 - 2 + 5 + 27 = 120.
  const items = [
    item("ADVANCE", 90, "a"),
    item("FX_DIFF", -2, null),
    item("DIRECT", 5, null, { direct_category: "urssaf" }),
    item("DIRECT", 27, null),
  ];
  const group = { items } as unknown as ReconciliationGroup;
  // No pieces are passed, so "ADVANCE" can only come from the stored item. The last item has no
  // category: it becomes a "KEPT" line and returns as "DIRECT" without metadata.
  expect(counterpartItems(counterpartLines(group), [], group)).toEqual([
    { role: "ADVANCE", amount_eur: 90, document_id: "a" },
    { role: "FX_DIFF", amount_eur: -2 },
    { role: "DIRECT", amount_eur: 5, metadata: { direct_category: "urssaf" } },
    { role: "DIRECT", amount_eur: 27 },
  ]);
});
