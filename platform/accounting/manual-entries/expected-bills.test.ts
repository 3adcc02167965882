/*
 * Checks without a database how bills are read out of an accrual, how near a coming bill must be
 * to fit one, and what remains of the entry once that bill is taken out. Entries are written as
 * short strings, which `entry` turns into the facts that `expectedIn` reads. The first table feeds
 * its result to `distance`, the second to `without`.
 */
import { describe, expect, test } from "vitest";
import type { EntryFacts } from "../pieces/facts";
import { noCents, toCents, toEuros } from "../records/money";
import { distance, expectedIn, without } from "./expected-bills";

/** "408 EDF -250" is a credit of 250 for EDF. */
const entry = (label: string, ...lines: readonly string[]): EntryFacts => ({
  kind: "entry",
  date: "2026-12-31",
  dueDate: undefined,
  label,
  entryKind: "charge_a_payer",
  lines: lines.map((line) => {
    // The first word is the account and the last the amount; what lies between is the third party,
    // which may have spaces. The amount has to be popped before the rest is joined.
    const [account = "", ...rest] = line.split(" ");
    const amount = toCents(rest.pop() ?? 0);
    const [debit, credit] = amount > 0 ? [amount, noCents] : [noCents, toCents(-amount / 100)];
    const thirdParty = rest.join(" ") || undefined;
    return { account, label: undefined, debit, credit, thirdParty, settles: undefined };
  }),
});

/**
 * The side follows from the account, and the net amount supposes 20 % VAT unless it is given: a
 * total of 300 has a net of 250.
 */
const bill = (party: string, total: number, account = "6061", net = total / 1.2) => ({
  side: /^7/.test(account) ? ("sale" as const) : ("purchase" as const),
  total: toCents(total),
  net: toCents(net.toFixed(2)),
  party,
  accounts: [account],
});

describe("a bill that comes", () => {
  const unnamed = entry("Électricité", "606 250", "408 -250");
  const named = entry("Charges", "606 250", "408 Énergie du Rhône -250");
  test.each([
    ["of just that amount", unnamed, bill("EDF", 250), true],
    ["of that amount before its VAT", unnamed, bill("EDF", 300), true],
    ["of about that amount, for the same charge", unnamed, bill("EDF", 262), true],
    ["of about that amount, for another charge", unnamed, bill("Orange", 262, "626", 262), false],
    ["of another amount", unnamed, bill("EDF", 90), false],
    [
      "of the supplier that was named, of another amount",
      named,
      bill("Énergie du Rhône", 340),
      true,
    ],
    [
      "of the supplier named by its text",
      entry("EDF décembre", "606 250", "408 -250"),
      bill("EDF", 340),
      true,
    ],
    ["of that supplier, and far from it", named, bill("Énergie du Rhône", 1200), false],
    ["of another supplier", named, bill("Papeterie", 250, "6063", 250), true],
    ["of another supplier, for another charge", named, bill("Orange", 250, "626"), false],
    ["to a customer", unnamed, bill("Mairie", 250, "706"), false],
    [
      "that was to be billed",
      entry("Chantier", "418 1200", "706 -1000", "44587 -200"),
      bill("Mairie", 1200, "706"),
      true,
    ],
  ])("%s may be the expected one: %s", (_, expected, given, fits) => {
    const [one] = expectedIn(expected);
    // An exact match has the distance 0, so only undefined means "another bill". Against 250, a
    // total of 262 is 4.8 % away, within the 15 % for a like charge; 340 has a net of 283.33, 13.3
    // % away, within the 50 % for a named supplier.
    expect(one && distance(one, given) !== undefined).toBe(fits);
  });
});

test.each([
  ["one bill", ["606 250", "44586 50", "408 -300"], [300], []],
  [
    "bills with a line each",
    ["606 250", "626 40", "44586 8", "408 -250", "408 -48"],
    [250, 48],
    ["626 40", "44586 8", "408 -48"],
  ],
  ["bills in one sum", ["606 250", "626 40", "408 -290"], [250, 40], ["626 40", "408 -40"]],
  ["bills whose VAT nobody can part", ["606 250", "626 40", "44586 58", "408 -348"], [348], []],
  ["the reversal of one", ["408 250", "606 -250"], [], undefined],
  ["a charge paid ahead", ["486 250", "606 -250"], [], undefined],
])("an entry expects %s", (_, lines, amounts, left) => {
  const facts = entry("Fin d’année", ...lines);
  const expected = expectedIn(facts);
  expect(expected.map(({ amount }) => toEuros(amount))).toEqual(amounts);
  const [first] = expected;
  const written = facts.lines.map(({ account, debit, credit }) => ({
    account,
    debit: toEuros(debit),
    credit: toEuros(credit),
  }));
  // `held` refers to lines by their place, so these must keep the order of the facts. For 408 at
  // -290, taking out the 250 of 606 leaves "626 40" and "408 -40".
  const rest = first && without(written, first);
  expect(rest?.map((one) => `${one.account} ${(one.debit ?? 0) - (one.credit ?? 0)}`)).toEqual(
    left,
  );
});
