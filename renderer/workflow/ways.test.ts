/*
 * Checks which way out an action offers and what is sent when it is taken. Actions are built by
 * hand and handed to wayOf, otherWayOf or wayOfAll with a test database, whose recorded requests
 * show the tool call. Ways that only open something in the window are checked through the event
 * they announce.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { openDatabase } from "../data/testing/open-database";
import { ofPeriod } from "../data/testing/workflow-action";
import { listen } from "../foundation/window-events";
import { otherWayOf, wayOf, wayOfAll } from "./ways";

/**
 * Enough for actions that don't wait for approval; wayOf merely needs something to pass on.
 */
const withoutApproval = { approve: vi.fn(), isApproving: () => false };
const entry = { type_od: "autre", date_piece: "2026-12-31", libelle: "Frais", justification: "" };
const choices = { entry_choices: [entry, { ...entry, libelle: "Facture à recevoir" }] };

// Each row sets the main way against the entries offered beside it. A single entry is itself the
// main way, so there is nothing to choose from beside it, and an empty list of choices writes
// nothing.
test.each([
  ["closing_operations.compute_tax", "Calculer et comptabiliser", choices],
  ["closing_operations.compute_affectation", "Saisir l'écriture", { entry }],
  ["declaration.prepare", "Ouvrir la déclaration", choices],
  ["mobility.review_allowances", "Déclarer les kilomètres", { entry_choices: [] }],
] as const)("%s is settled by %j, beside entries to choose from", (family, way, more) => {
  // The form is what makes wayOf open the declaration, ahead of the checks that go by family.
  const qualifiers = family.startsWith("declaration")
    ? [{ key: "form", value: "LIASSE_RSI" } as const]
    : [];
  const key = { scope_type: "period", scope_id: "P1", qualifiers } as const;
  const action = ofPeriod("P1", { family, subject_key: family, ...more, key });
  const { database } = openDatabase({});
  expect(wayOf(action, database, withoutApproval)?.label).toBe(way);
  const written = vi.fn();
  // What listen returns is run when the test ends, so the listener of one row doesn't hear the
  // events of the next.
  onTestFinished(listen("tolvo-write-entry", written));
  for (const choice of otherWayOf(action, database)?.choices ?? []) choice.go();
  expect(written.mock.calls.flat()).toEqual("entry" in more ? [] : more.entry_choices);
});

test("who kept it elsewhere says until which month", () => {
  const subject_key = "period.close_previous:P1";
  const family = "period.close_previous";
  const action = ofPeriod("P1", { family, subject_key, months: ["2026-10", "2026-09"] });
  const { database } = openDatabase({});
  const labels = wayOf(action, database, withoutApproval)?.choices?.map(({ label }) => label);
  // The months keep the order they were given in, here the latest first.
  expect(labels).toEqual(["Jusqu’à octobre 2026", "Jusqu’à septembre 2026"]);
  expect(otherWayOf(action, database)?.choices).toBeUndefined();
});

test("what lowers the tax is taken off or not, each by itself", async () => {
  const family = "closing_operations.compute_tax";
  const deductions = [
    { name: "former_losses", label: "de pertes antérieures", amount: 3900 },
    { name: "exempt_dividends", label: "de dividendes exonérés", amount: 950 },
  ] as const;
  const action = ofPeriod("P1", { family, subject_key: family, deductions });
  const { database, requests } = openDatabase({});
  const { choices = [] } = wayOf(action, database, withoutApproval) ?? {};
  // Amounts in French carry no-break spaces; they are made plain so the expected texts can be
  // typed. Two deductions give four choices, from both to none.
  expect(choices.map(({ label }) => label.replace(/\s/g, " "))).toEqual([
    "En déduisant 3 900,00 € de pertes antérieures et 950,00 € de dividendes exonérés",
    "En déduisant 3 900,00 € de pertes antérieures",
    "En déduisant 950,00 € de dividendes exonérés",
    "Sans rien déduire",
  ]);
  await choices[2]?.go();
  // The third choice takes off the dividends alone. The losses are still sent, as 0, and not left
  // out.
  expect(requests.map(({ args }) => args)).toContainEqual(
    expect.objectContaining({
      action: "BOOK_CORPORATE_TAX",
      params: { period_id: "P1", former_losses: 0, exempt_dividends: 950 },
    }),
  );
});

test("what several pieces ask alike is answered for all of them, also across periods", async () => {
  const choices = [
    { value: "included_20", label: "Son prix comprend la TVA à 20\u00a0%" },
    { value: "exempt", label: "Elle est exonérée de TVA" },
  ];
  // The code stands twice, in the answers and in the cause, because only pieces of causes with the
  // same code are gathered.
  const asked = (period: string, ...entity_ids: string[]) =>
    ofPeriod(period, {
      answers: { code: "booked_in_franchise", choices },
      caused_by: [{ code: "booked_in_franchise", entity_ids }],
    });
  const { database, requests } = openDatabase({});
  const way = wayOfAll([asked("P1", "d1", "d2"), asked("P2", "d3")], database, withoutApproval);
  const exempt = way?.choices?.at(-1);
  // The question counts pieces and not actions: d1 and d2 from P1 with d3 from P2 make three.
  expect(exempt).toMatchObject({
    label: "Elle est exonérée de TVA",
    question: { text: expect.stringContaining("3 écritures") },
  });
  await exempt?.go();
  // One request carries all three pieces and names no period, which is how it can reach across
  // both.
  expect(requests.map(({ args }) => args)).toContainEqual(
    expect.objectContaining({
      action: "RESOLVE_ALIKE",
      params: {
        document_ids: ["d1", "d2", "d3"],
        code: "booked_in_franchise",
        resolution: { action: "exempt" },
      },
    }),
  );
  // One piece needs no question before.
  expect(
    wayOf(asked("P1", "d1"), database, withoutApproval)?.choices?.[0]?.question,
  ).toBeUndefined();
});
