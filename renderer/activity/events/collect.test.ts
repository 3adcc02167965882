/*
 * Pins down how calls become the events of the activity view: grouped by record, reduced to their
 * net state, without what was undone. Tests build calls with madeCalls, or by hand for older and
 * unusual records, pass them to collectEvents and compare the events, often only in part. The
 * fixtures at the top follow one piece, doc_1, through import, reading and approval, and several
 * tests combine them. Correlation ids follow the place of a call, act_0 first, and the sets of
 * undone ids rely on that.
 */
import { expect, test } from "vitest";
import { type MadeCall, madeCalls } from "../testing/made-calls";
import { collectEvents } from "./collect";
import type { ReadCall } from "./read-call";

/**
 * Only per_10 has a label, so titles that concern another period come without a suffix.
 */
const periodLabel = (id: string) => (id === "per_10" ? "TVA octobre 2026" : undefined);
/**
 * Nothing is undone here; tests that take work back call collectEvents themselves.
 */
const eventsOf = (...calls: readonly MadeCall[]) => collectEvents(madeCalls(...calls), periodLabel);

const piece = { id: "doc_1", label: "Forfait mobile", nature: "FACTURE_FOURNISSEUR" };
/**
 * The label differs from that of the piece, so the fact about the entry names it. A label equal to
 * the first part of the record's name would be left out.
 */
const entry = { id: "jeh_1", label: "Mobile du Littoral", total_debit: 1236, document_id: "doc_1" };
const target = "document://doc_1";
const revised = { state: "NEEDS_REVISION", payable: 1195 };
/**
 * The detail holds no more than a nature. The inserted row is what marks doc_1 as created, so an
 * event whose calls are all undone loses its link.
 */
const imported: MadeCall = {
  key: "document_action:IMPORT:doc_1",
  label: "Pièce importée",
  detail: "Facture fournisseur",
  target,
  reason: "Import des pièces déposées",
  rows: { document: [{ type: "insert", data: { id: "doc_1", stage: "pending" } }] },
};
/**
 * Two blockings are added here and the approval resolves only one, which leaves no_match as the
 * one effect to tell.
 */
const read: MadeCall = {
  key: "document_action:ANNOTATE:doc_1",
  label: "Pièce annotée",
  target,
  detail: "Forfait mobile · Mobile du Littoral · 1 236,00 €",
  reason: "Import des pièces déposées",
  rows: {
    document: [{ type: "update", before: { id: "doc_1" }, data: { ...piece, amount: 1236 } }],
    journal_entry_header: [{ type: "insert", data: { ...entry, decision: "PENDING" } }],
  },
  added: [
    ["doc_1", "accounting_validation_pending"],
    ["doc_1", "no_match"],
  ],
};
/**
 * The row has the same id as the one that the reading inserted. Both merge into one insert with
 * the latest data, hence a single "Écriture validée" and no "Écriture préparée".
 */
const approved: MadeCall = {
  key: "document_action:RESOLVE_BLOCKING:doc_1",
  label: "Pièce modifiée",
  target,
  detail: "Forfait mobile · Mobile du Littoral · 1 236,00 €",
  reason: "Accord du gérant",
  rows: {
    journal_entry_header: [{ type: "update", data: { ...entry, decision: "APPROVED" } }],
  },
  resolved: [["doc_1", "accounting_validation_pending"]],
};

// The three calls share the key documents:doc_1. Name and amount come from the last call that has
// a detail, the verbs from each in turn, with "Pièce" said once. The document rows merge into an
// insert, which has no former state to compare, so they give no fact.
test("all that was done to a piece is one event, which tells how it is now", () => {
  expect(eventsOf(imported, read, approved)).toEqual([
    {
      key: "documents:doc_1",
      typology: "documents",
      target,
      tone: "success",
      isUndone: false,
      day: "",
      title: "Forfait mobile",
      done: "Pièce importée, annotée, modifiée",
      detail: "Mobile du Littoral · 1 236,00 €",
      reasons: ["Import des pièces déposées", "Accord du gérant"],
      facts: [
        {
          text: "Écriture validée · Mobile du Littoral",
          target: "document://doc_1#comptabilisation",
        },
      ],
      effects: [expect.objectContaining({ kind: "added", code: "no_match" })],
      changes: ["act_0", "act_1", "act_2"].map((correlationId) => ({
        correlationId,
        periodId: "per_1",
      })),
    },
  ]);
});

// The manual entry is keyed by jeh_1 in another area, but its call inserts doc_1, and that piece
// becomes the grouping key. The approval, keyed by doc_1 itself, joins it. The typology stays that
// of the first call.
test("an entry that was written by hand stays one event when it is approved", () => {
  const written: MadeCall = {
    ...imported,
    domain: "comptabilite",
    target: `${target}#comptabilisation`,
    key: "od_manual_action:CREATE:jeh_1",
  };
  const [event, ...others] = eventsOf(written, approved);
  expect(others).toEqual([]);
  expect(event).toMatchObject({ typology: "accounting", changes: { length: 2 } });

  // Whether the record was created is asked of doc_1, not of jeh_1, which matches no document row.
  // That is how the undone event loses its link.
  const [gone] = collectEvents(madeCalls(written), periodLabel, new Set(["act_0"]));
  expect(gone).toMatchObject({ isUndone: true, target: undefined });
});

test("what was taken back isn't told of a piece that stands", () => {
  const calls = madeCalls(imported, { ...read, detail: "Faux nom" }, approved);
  // The undo names act_1, which one of the session's own calls bears, so it is left out instead of
  // being told as work. It borrows everything else from the import: if it were kept, act_0 would
  // be listed twice in the changes.
  const undo = { ...calls[0], input: { params: { correlation_id: "act_1" } } } as ReadCall;
  const [event, ...others] = collectEvents([...calls, undo], periodLabel, new Set(["act_1"]));
  expect(others).toEqual([]);
  expect(event).toMatchObject({ done: "Pièce importée, modifiée", isUndone: false });
  expect(event?.changes.map(({ correlationId }) => correlationId)).toEqual(["act_0", "act_2"]);

  // With no call left standing, all of them serve again to describe the piece, so the title is
  // still that of the last one.
  const ids = new Set(["act_0", "act_1", "act_2"]);
  const [gone] = collectEvents(calls, periodLabel, ids);
  expect(gone).toMatchObject({ title: "Forfait mobile", isUndone: true, target: undefined });
});

test("a return that was taken back and prepared anew is told once", () => {
  const prepared = (id: number): MadeCall => ({
    key: `fiscal_action:PREPARE:decl_${id}`,
    domain: "declarations",
    label: "Déclaration préparée",
    detail: "CA3",
    target: "declaration://per_10/CA3",
  });
  // Two ids with one target: these are separate events, and only the target shows that one
  // replaces the other.
  const calls = madeCalls(prepared(1), prepared(2));
  const keysWithout = (...undone: readonly string[]) =>
    collectEvents(calls, periodLabel, new Set(undone)).map(({ key }) => key);
  // The undone decl_1 is followed by an event with the same target, so it disappears.
  expect(keysWithout("act_0")).toEqual(["declarations:decl_2"]);
  // Here the later one is undone and nothing follows it, so both remain.
  expect(keysWithout("act_1")).toEqual(["declarations:decl_1", "declarations:decl_2"]);
});

// The statement doc_9 is the payment's own target, so it gives no fact although its row changed
// too. The resolved no_match belongs to doc_1, which has its own event from the reading, so the
// payment shows no effect.
test("a payment leads to its statement, and to the piece that it pays", () => {
  const statement = { id: "doc_9", label: "Banque du Port" };
  const [, payment] = eventsOf(read, {
    key: "reconciliation_action:MATCH:rg_1",
    domain: "rapprochement",
    label: "Rapprochement effectué",
    detail: "PRLV MOBILE · -1 236,00 €",
    target: "document://doc_9",
    rows: {
      document: [
        { type: "update", before: { stage: "qualified" }, data: { ...piece, stage: "reconciled" } },
        {
          type: "update",
          before: { stage: "pending" },
          data: { ...statement, stage: "extracted" },
        },
      ],
    },
    resolved: [["doc_1", "no_match"]],
  });
  // The hyphen before the amount becomes a true minus sign. The pattern leaves room for label,
  // nature and amount, which count as changed too because the former row holds only its stage.
  expect(payment).toMatchObject({
    title: "PRLV MOBILE",
    detail: "−1 236,00 €",
    target: "document://doc_9",
    effects: [],
    facts: [
      {
        target,
        text: expect.stringMatching(/^Forfait mobile · .*Statut\u00a0: qualifiée → rapprochée$/),
      },
    ],
  });
});

// Each case gives what it changes in a plain call, then the part of the event that matters.
// Amounts come from the declaration row that bears the record's id: with 900 for decl_2 and 700
// for decl_1, filing decl_2 tells 900. A payable of 0 falls back to the carried credit, so 1200
// counts as -1200 and reads "Crédit de TVA 1 200,00 €". The first case has no form_code, hence "à
// payer" without "TVA".
test.each<[string, Partial<MadeCall>, object]>([
  [
    "a return is named with its period and tells what is due",
    {
      key: "fiscal_action:PREPARE:decl_1",
      domain: "declarations",
      detail: "CA3",
      target: "declaration://per_10/CA3",
      rows: { fiscal_declaration: [{ type: "insert", data: { id: "decl_1", payable: 1195 } }] },
    },
    {
      title: "CA3 — TVA octobre 2026",
      detail: expect.stringMatching(/^1\s195,00\s€ à payer$/),
    },
  ],
  [
    "a whole return goes by its name, which no form bears",
    {
      key: "fiscal_action:PREPARE:decl_1",
      domain: "declarations",
      detail: "LIASSE_RSI",
      rows: {
        fiscal_declaration: [
          {
            type: "update",
            before: { state: "SUBMITTED" },
            data: { id: "decl_2", form_code: "DAS2", period_id: "per_1", ...revised },
          },
        ],
      },
    },
    {
      title: "Liasse fiscale simplifiée",
      facts: [expect.objectContaining({ text: expect.stringContaining("Honoraires (DAS2) · ") })],
    },
  ],
  [
    "a filed correction tells its own amount, not that of the return that it replaces",
    {
      key: "fiscal_action:SUBMIT:decl_2",
      domain: "declarations",
      detail: "CA3",
      rows: {
        fiscal_declaration: [
          { type: "update", data: { id: "decl_2", form_code: "CA3", payable: 900 } },
          { type: "update", data: { id: "decl_1", form_code: "CA3", payable: 700 } },
        ],
      },
    },
    { detail: expect.stringMatching(/^TVA à payer 900,00\s€$/) },
  ],
  [
    "a VAT credit that the next return takes over is told",
    {
      key: "fiscal_action:PREPARE:decl_1",
      domain: "declarations",
      detail: "CA3",
      rows: {
        fiscal_declaration: [
          {
            type: "insert",
            data: {
              id: "decl_1",
              form_code: "CA3",
              payable: 0,
              payload_json: { CA3: { "27_TAXE": { amount: 1200 } } },
            },
          },
        ],
      },
    },
    { detail: expect.stringMatching(/^Crédit de TVA 1\s200,00\s€$/) },
  ],
  [
    "a filed return that a piece makes wrong is told beside it",
    {
      detail: "Loyer",
      target,
      rows: {
        fiscal_declaration: [
          {
            type: "update",
            before: { state: "SUBMITTED" },
            data: { id: "decl_1", form_code: "CA3", period_id: "per_1", ...revised },
          },
        ],
      },
    },
    {
      detail: undefined,
      facts: [
        {
          text: "CA3 · Statut\u00a0: télétransmise → à réviser",
          target: "declaration://per_1/CA3",
        },
      ],
    },
  ],
  [
    "a change without a record is named by what was done",
    { key: "period_action:CLOSE:", domain: "workflow", label: "Période clôturée" },
    { title: "Période clôturée", detail: undefined },
  ],
  [
    "a piece that nobody has read goes by its file",
    {
      detail: "Facture fournisseur",
      target,
      rows: { source_file: [{ type: "insert", data: { id: "sf_1", filename: "scan 12.pdf" } }] },
    },
    { title: "scan 12.pdf", detail: undefined },
  ],
  [
    "a reason for machines is left out",
    { reason: "Corrige third_party_id du document" },
    { reasons: [] },
  ],
])("%s", (_, call, told) => {
  // The defaults come first so that a case can replace them. An id of digits alone is prefixed,
  // here "x:1", which equals no row's id: in cases that keep this key, a changed declaration
  // counts as another record and is told as a fact.
  const [event] = eventsOf({ key: "x:Y:1", label: "Fait", ...call });
  expect(event).toMatchObject(told);
});

// A report written twice is told once, a question call gives one event per question, and a query
// whose answer names no file gives none.
test("files that were written open, and questions are told with their answers", () => {
  const write = (tool: string, answer: object) => ({
    tool: `tools_${tool}`,
    input: {},
    at: 0,
    mutations: [],
    status: "completed" as const,
    output: JSON.stringify(answer),
    presentation: { label: "Rapport généré" },
  });
  const report = write("report_generate", { relative_path: "reports/Situation.mdx" });
  const asked = ["Usage professionnel ?", "Client connu ?"];
  // The answers come back as one text, each under its question with a blank line between, so each
  // has to be matched to the question that was asked.
  const question = {
    ...report,
    tool: "question",
    presentation: undefined,
    input: { questions: asked.map((question) => ({ question })) },
    output: `${asked[0]}\nOui\n\n${asked[1]}\nNon`,
  };
  const events = collectEvents([report, question, report, write("query", {})], periodLabel);
  // Reports have a link and questions have an answer, so one column can hold either.
  expect(events.map(({ title, target, detail }) => [title, target ?? detail])).toEqual([
    ["Situation", "file://reports/Situation.mdx"],
    ["Usage professionnel ?", "Oui"],
    ["Client connu ?", "Non"],
  ]);
});

test("rows that were too many to list are counted", () => {
  const [call] = madeCalls({ key: "document_action:ANNOTATE:doc_9", label: "Pièce annotée" });
  // Inserts are counted only for a table without a list of changes, as here. A table that lists
  // its changes adds 0 to the sum, since its rows are told one by one.
  const mutations = [{ table: "bank_transaction", inserts: 23, updates: 0, deletes: 0 }];
  const [event] = collectEvents(call ? [{ ...call, mutations }] : [], periodLabel);
  expect(event?.facts).toEqual([{ text: "23 mouvements bancaires ajoutés" }]);
});

/**
 * The presentation sits inside the answer as JSON text, not beside the call, and bears no
 * correlation id. Without that id there is no change that could be taken back.
 */
const answered = (more: Partial<ReadCall>, presentation: object = {}): ReadCall => ({
  tool: "",
  input: {},
  at: 0,
  status: "completed",
  presentation: undefined,
  mutations: [],
  output: JSON.stringify({ presentation }),
  ...more,
});
const group = (domain: string, ...items: readonly object[]) => ({
  _tolvo_activity: [{ domain, label: domain, items }],
});
const bill = { label: "FACTURE_FOURNISSEUR", status: "ok", target };

// In the second case the counters make no event, and the recheck is told as a fact of the entry.
// In the third, the null among the changes is skipped, the deleted piece has no link, and the 23
// unlisted rows become an event of their own.
test.each<[string, ReadCall, readonly object[]]>([
  [
    "within the answer alone",
    answered(
      { input: { params: { justification: "Accord du client" } } },
      group("ingestion", { ...bill, detail: "Facture fournisseur · 2024-01-15 · 45,00 €" }),
    ),
    [
      {
        title: "Facture fournisseur",
        detail: "15/01/2024 · 45,00 €",
        changes: [],
        target,
        done: "Pièce importée",
        tone: "success",
        reasons: ["Accord du client"],
      },
    ],
  ],
  [
    "by ids and counters, beside what was checked after it",
    answered(
      {},
      group(
        "comptabilite",
        { label: "Écriture", detail: "Loyer mars · débit 800", status: "needs_input" },
        { label: "jel_12", detail: "2 créés, 1 modifié" },
        { label: "Recalcul automatique", detail: "targeted · 2 Itérations · per_2024" },
      ),
    ),
    [
      {
        title: "Loyer mars",
        detail: undefined,
        tone: "warning",
        facts: [{ text: "Effet\u00a0: Vérification relancée · 2 itérations" }],
      },
    ],
  ],
  [
    "by its rows alone",
    answered({
      mutations: [
        {
          table: "document",
          inserts: 0,
          updates: 0,
          deletes: 1,
          changes: [
            { type: "delete", data: { id: "doc_6", label: "Loyer", amount: 800 } },
            null as never,
          ],
        },
        { table: "bank_transaction", inserts: 23, updates: 0, deletes: 0 },
      ],
    }),
    [
      { title: "Loyer", done: "Pièce supprimée", tone: "warning", target: undefined },
      { title: "23 transactions bancaires ajoutées", tone: "success" },
    ],
  ],
])("an older record that was told %s", (_, call, told) => {
  const events = collectEvents([call], periodLabel);
  expect(events).toHaveLength(told.length);
  expect(events).toMatchObject(told);
});

// Plain objects inherit both "constructor" and "toString", so a bare lookup in a table would find
// a function instead of nothing. The area must still fall back to "business".
test("work in an area that nobody knows is told all the same", () => {
  const domain = "constructor" as never;
  const [event] = eventsOf({ key: "toString:RUN:x", domain, label: "Fait" });
  expect(event?.typology).toBe("business");
});
