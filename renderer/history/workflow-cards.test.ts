/*
 * Checks how workflowCards gathers history entries into cards: which neighbours join, what title a
 * series gets, and which details and reason are kept. The helpers fill in a plain entry, so a test
 * states just what matters to it.
 */
import { expect, test } from "vitest";
import type { WorkflowHistoryEntry } from "../data/queries/histories";
import { workflowCards } from "./workflow-cards";

/**
 * Gives each entry a correlation id of its own: c1, c2 and so on.
 */
let count = 0;
/**
 * The last argument is spread last, so it can replace any default, the actor and the time
 * included.
 */
const entry = (
  businessAction: string,
  summary: string,
  more: Partial<WorkflowHistoryEntry> = {},
): WorkflowHistoryEntry => ({
  correlationId: `c${++count}`,
  actor: "LLM",
  actionAt: 1_000_000,
  mutationCount: 1,
  entities: [],
  operations: [],
  subjects: [],
  undone: false,
  businessAction,
  summary,
  ...more,
});
const subject = (entityType: string, entityId: string, amount: string) => ({
  entityType,
  entityId,
  amount,
  label: entityId,
});
const at = (seconds: number) => ({ actionAt: seconds * 1000 });

test("neighbours of one kind are one card, as long as none is over 30 seconds from the next", () => {
  const bank = (seconds: number, more = {}) =>
    entry("bank_action", "Décision bancaire", { ...at(seconds), ...more });
  // The first three join, with gaps of 25 and 30 seconds, though 55 lie between the ends. A gap of
  // 31 starts a new card; then a differing undone flag or actor splits, and entries with an
  // unreadable time stay single even side by side.
  const entries = [
    ...[bank(1000), bank(975), bank(945)],
    ...[bank(914), bank(913, { undone: true }), bank(912, { actor: "USER" })],
    ...[bank(Number.NaN), bank(Number.NaN)],
  ];
  expect(workflowCards(entries).map((card) => card.count)).toEqual([3, 1, 1, 1, 1, 1]);
});

// In the second case t2 comes twice but counts once, hence 2 movements and 2 × 30.90 = 61.80, told
// without the sign. In the third, a summary without a number stands for one reconciliation, so 3 +
// 1 make 4.
test.each([
  [[entry("document_action", "Pièce importée · facture.pdf")], "Pièce importée"],
  [
    ["t1", "t2", "t2"].map((id) =>
      entry("bank_action", "Décision · Motif : frais, sans  TVA", {
        subjects: [subject("bank_transaction", id, "-30.90")],
      }),
    ),
    "Décisions bancaires · 2 mouvements marqués sans TVA · 61,80\u00a0€",
  ],
  [
    [
      entry("reconciliation_action", "Rapprochement effectué · 3 rapprochements"),
      entry("reconciliation_action", "Rapprochement effectué", {
        subjects: [subject("reconciliation_group", "g", "12")],
      }),
    ],
    "Rapprochements effectués · 4 rapprochements · 12,00\u00a0€",
  ],
  [
    [1, 2].map(() => entry("document_action", "Pièce modifiée · Brouillon → Extrait")),
    "Pièces confirmées",
  ],
  [
    ["octobre", "novembre"].map((month) =>
      entry("fiscal_action", `Déclaration déposée · TVA ${month} 2026`),
    ),
    "Déclarations déposées",
  ],
  [[1, 2].map(() => entry("entity_action", "Compte bancaire créé")), "Comptes bancaires créés"],
  [
    [1, 2].map(() => entry("qualification_action", "Règle de déductibilité modifiée")),
    "Règle de déductibilité modifiée",
  ],
])("what was done has its own name, a series a common one: %#", (entries, title) => {
  expect(workflowCards(entries).map((card) => card.title)).toEqual([title]);
});

test("a thing that was done and taken back is told as both", () => {
  // All five share one time and one actor, so within a kind of action it is the title that keeps
  // them apart; only the two equal neighbours join.
  const entries = [
    entry("accounting_action", "Écriture contrepassée"),
    entry("accounting_action", "Écriture contrepassée"),
    entry("accounting_action", "Écriture validée"),
    entry("reconciliation_action", "Rapprochement supprimé · 63,40 €"),
    entry("reconciliation_action", "Rapprochement effectué · 63,40 €"),
  ];
  expect(workflowCards(entries).map((card) => card.title)).toEqual([
    "Écritures contrepassées",
    "Écriture validée",
    "Rapprochement supprimé",
    "Rapprochement effectué",
  ]);
});

test("three details tell most of an action, settled points last and in people's words", () => {
  // Four details compete for three places. Rewording comes before sorting, so the reworded point
  // no longer counts as settled, while "Tiers manquant" goes last and is cut. The first "Motif"
  // alone divides the summary; the second stays in the reason.
  const summary =
    "Pièce modifiée · Blocage résolu: Tiers manquant · Blocage résolu: Aucune correspondance · Blocage: payment method undetermined · 12 € · Motif : relu · Motif : encore";
  expect(workflowCards([entry("document_action", summary)])[0]).toMatchObject({
    note: "Correspondance trouvée · moyen de paiement à déterminer · 12 €",
    reason: "relu · Motif : encore",
  });
});

test.each([
  ["Règle de déductibilité modifiée", "Règle de déductibilité modifiée"],
  ["Qualification validée", "Qualifications validées"],
])("several of %s are told as %s", (title, together) => {
  // A function, so that each call makes an entry with its own id. What follows the dot is a detail
  // and stays out of the title.
  const one = () => entry("qualification_action", `${title} · Énergie (bureau)`);
  expect(workflowCards([one(), one()])).toMatchObject([{ title: together }]);
});
