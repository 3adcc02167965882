/*
 * Checks how calls become episodes, links and fiscal scopes. Small builders make calls that differ
 * in a few fields, collectEvents turns them into events, and the expectations compare what people
 * would read: titles, summaries, tones and order.
 */
import { expect, test } from "vitest";
import { collectEvents } from "../events/collect";
import { type MadeCall, madeCalls } from "../testing/made-calls";
import { buildEpisodes } from "./episodes";
import { quickLinks } from "./links";
import { fiscalScopeOf } from "./scope";

const piece = (id: number, more: Partial<MadeCall> = {}): MadeCall => ({
  key: `document_action:IMPORT:doc_${id}`,
  label: "Pièce importée",
  detail: `Achat ${id}`,
  target: `document://doc_${id}`,
  ...more,
});
/**
 * Each payment has a key of its own, but all share doc_9 unless told otherwise, so that they have
 * one common target.
 */
const payment = (id: number, more: Partial<MadeCall> = {}): MadeCall => ({
  key: `reconciliation_action:MATCH:rg_${id}`,
  label: "Rapprochement effectué",
  domain: "rapprochement",
  detail: `PRLV ${id} · -12,00 €`,
  target: "document://doc_9",
  ...more,
});
const ca3: MadeCall = {
  key: "fiscal_action:PREPARE:decl_1",
  domain: "declarations",
  label: "Déclaration préparée",
  detail: "CA3",
  target: "declaration://per_10/CA3",
};

/**
 * Whatever period is named gets the same label; a call without one stays without, and so gets no
 * month from it.
 */
const episodesOf = (...calls: readonly MadeCall[]) =>
  buildEpisodes(collectEvents(madeCalls(...calls), (id) => id && "TVA octobre 2026"));

test("a day's work is a few lines: the return first, then what is left to check", () => {
  const open = { added: [["doc_2", "no_match"]] } as const;
  const batch = { reason: "Pièces du jour" };
  const pieces = [piece(1, batch), piece(2, { ...batch, ...open }), piece(3, batch)];
  const day = episodesOf(...pieces, payment(1), payment(2), ca3);
  // The return leads because it has a scope. Of the others, which share a day, the pieces come
  // first: a tone weighs in hundreds, a rank 90 at most. Achat 2 stands before Achat 1 because its
  // open question lifts it, and Achat 3 is left out as a summary takes two names.
  expect(day.map(({ title, summary, tone }) => [title, summary, tone])).toEqual([
    ["Déclaration préparée", "CA3 — TVA octobre 2026 · mise à jour effectuée", "success"],
    ["Pièces traitées", "Achat 2 · Achat 1 · 1 point à vérifier", "warning"],
    ["Rapprochements bancaires effectués", "PRLV 1 · PRLV 2 · mise à jour effectuée", "success"],
  ]);
  // Three pieces with three targets leave their episode without one, while both payments open
  // doc_9.
  expect(day.map(({ scope, target }) => [scope?.label, target])).toEqual([
    ["CA3 octobre 2026", "declaration://per_10/CA3"],
    [undefined, undefined],
    [undefined, "document://doc_9"],
  ]);
});

// Each row has a name, its calls and the titles with their numbers of events. "TVA de mars 2026"
// in a reason speaks of no return, so it doesn't part the two pieces. "CA3 d’octobre 2026" does,
// and puts its piece into the month of the return.
test.each<[string, MadeCall[], (readonly [title: string, events: number])[]]>([
  [
    "pieces with a reason each",
    [
      piece(1, { reason: "Facture de mars" }),
      piece(2, { reason: "Facture d’avril, TVA de mars 2026" }),
    ],
    [["Pièces traitées", 2]],
  ],
  [
    "what was done for a return",
    [piece(1, { reason: "Corrigée pour la CA3 d’octobre 2026" }), piece(2), ca3],
    [
      ["Déclaration fiscale mise à jour", 2],
      ["Achat 2", 1],
    ],
  ],
  [
    "days apart, the last one first",
    [piece(1, { at: Date.UTC(2026, 9, 1, 12) }), piece(2, { at: Date.UTC(2026, 9, 2, 12) })],
    [
      ["Achat 2", 1],
      ["Achat 1", 1],
    ],
  ],
  [
    "wages of the manager and of others",
    [
      payment(1, { reason: "Rémunération de la gérante, décembre" }),
      payment(2, { reason: "Rémunération de Léo Roux, décembre" }),
    ],
    [
      ["Rapprochements bancaires effectués", 1],
      ["Rémunération dirigeant classée hors TVA", 1],
    ],
  ],
  [
    "expenses without receipt",
    [piece(1), payment(2, { reason: "Justificatif perdu, accord du client" })],
    [
      ["Dépenses sans pièce traitées", 1],
      ["Achat 1", 1],
    ],
  ],
])("%s", (_, calls, episodes) => {
  expect(episodesOf(...calls).map(({ title, events }) => [title, events.length])).toEqual(episodes);
});

test("a fault comes before all that went well", () => {
  // The payment is given first, so the order can't come from the calls.
  const [first] = episodesOf(payment(1), piece(1, { status: "blocked" }));
  expect(first).toMatchObject({ tone: "critical", summary: "Pièce importée · point bloquant" });
});

test("payments of one statement lead to it once, beside the pieces", () => {
  const events = collectEvents(madeCalls(piece(1), payment(1), payment(2), ca3), () => undefined);
  const links = quickLinks(events).map(({ label, examples }) => [
    label,
    examples.map(({ text, entityId }) => `${text} → ${entityId}`),
  ]);
  // Both payments lead to doc_9, so the first one gives the text, its hyphen now a minus sign. The
  // return opens no document and has no link.
  expect(links).toEqual([
    ["Pièces", ["Achat 1 → doc_1"]],
    ["Autres accès liés", ["PRLV 1 · −12,00 € → doc_9"]],
  ]);
});

// Months are tried from January on, so janvier 2025 wins over décembre 2024 though it stands
// later. The rent names no tax, and the last text no month with a year.
test.each([
  ["CA3 — TVA octobre 2026", "CA3 octobre 2026"],
  ["Liquidation de TVA d’août 2026", "TVA août 2026"],
  ["TVA de décembre 2024 et de janvier 2025", "TVA janvier 2025"],
  ["Loyer d’octobre 2026", undefined],
  ["TVA de l’atelier", undefined],
])("%s is for %s", (text, label) => {
  expect(fiscalScopeOf(text)?.label).toBe(label);
});
