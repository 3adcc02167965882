/*
 * Carries out actions on one set of books and checks what their answers tell: which period comes
 * first, which questions arise, which amount stands for a payment and how an externally kept year
 * is worded. The tests share `desk`, opened once before them and closed after the last, so what an
 * earlier test wrote is still there in a later one. They therefore work with ids that they fetched
 * themselves.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Answer } from "../core/tool";
import type { ChangeAnswer } from "../records/changes";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test("what follows from a change is told first for the period that the session works on", async () => {
  const path = join(desk.books.folder, "..", "march.pdf");
  await writeFile(path, "march");
  const { id: document_id } = await desk.done("document_action", "IMPORT", { path });
  const periods = await desk.books.rows<{ id: string; type: string }>(
    "SELECT id, type FROM period WHERE $1 BETWEEN start_date AND end_date ORDER BY type",
    [`${desk.year}-03-12`],
  );
  const idOf = (type: string) => periods.find((period) => period.type === type)?.id;
  // The session name also goes in as `emetteur`, so annotating the same piece again from another
  // session still changes its data.
  const annotate = async (session: string): Promise<Answer & ChangeAnswer> => {
    const params = {
      document_id,
      nature: "FRAIS",
      extract_json: { date_frais: `${desk.year}-03-12`, emetteur: session },
    };
    const answer = await desk.books.done(
      "document_action",
      { action: "ANNOTATE", params },
      { session },
    );
    return answer as Answer & ChangeAnswer;
  };
  const march = { mode: "period", period_id: idOf("TVA") };
  await desk.books.done("set_work_context", march, { session: "march" });
  // For this session the TVA period ranks 0 and the year 4, hence the order of the list.
  const { effects, presentation } = await annotate("march");
  expect(effects).toMatchObject({ scope: "period", period_id: idOf("TVA") });
  expect(presentation._workflow_effects.map(({ period_id }) => period_id)).toEqual([
    idOf("TVA"),
    idOf("EXERCICE"),
  ]);

  // No work context was set for `company`: the year ranks 4 and the TVA period 5, so the year
  // leads. The undo then runs in session `march`, whose own context puts TVA first again.
  const { effects: elsewhere, presentation: action } = await annotate("company");
  expect(elsewhere).toMatchObject({ period_id: idOf("EXERCICE") });
  const undone = await desk.books.done(
    "undo_action",
    { action: "UNDO", params: { correlation_id: action._correlation_id } },
    { session: "march" },
  );
  expect(undone.period_id).toBe(idOf("TVA"));
});

test("what is asked about a piece without a known day is told, too", async () => {
  const path = join(desk.books.folder, "..", "undated.pdf");
  await writeFile(path, "undated");
  const { id: document_id } = await desk.done("document_action", "IMPORT", { path });
  // Without `date_frais` the piece matches no period, and its question is carried by a single
  // entry with a null `period_id`.
  const { presentation } = (await desk.done("document_action", "ANNOTATE", {
    document_id,
    nature: "FRAIS",
    extract_json: { emetteur: "Taxi" },
  })) as Answer & ChangeAnswer;
  const { _workflow_effects: effects } = presentation;
  expect(effects).toMatchObject([
    { period_id: null, added_blockings: [{ entity_id: document_id }] },
  ]);
});

test("an approved payment is told by what was paid, without the VAT that it makes due", async () => {
  const { statement, txn_id } = await desk.movement("07", -120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  const doc_id = await desk.invoice();
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  const [payment] = await desk.entriesOf(statement);
  const { presentation } = (await desk.done("accounting_action", "APPROVE_ENTRY", {
    header_id: payment?.id,
  })) as Answer & ChangeAnswer;
  const entries = presentation._db_mutations.find(({ table }) => table === "journal_entry_header");
  // The debit of 140 is the 120 paid plus 20 of VAT, while `amount` keeps to the 120. The audit
  // row gives it as text, since `->>` returns text.
  expect(entries?.changes).toMatchObject([{ data: { amount: 120, total_debit: 140 } }]);
  const [told] = await desk.books.rows(
    "SELECT subjects->0->>'amount' AS amount FROM audit_action WHERE correlation_id = $1",
    [presentation._correlation_id],
  );
  expect(told).toEqual({ amount: "120.00" });
});

test("nobody filed anything when a year is kept elsewhere", async () => {
  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${desk.year}-01-01`],
  );
  const params = { period_id: exercise?.id, value: true };
  const { effects } = await desk.done("period_action", "SET_MANAGED_EXTERNALLY", params);
  const { messages } = (effects as ChangeAnswer["effects"]) ?? {};
  // The space before the colon is a non-breaking one; a plain space would not match.
  expect(messages).toContain("N’est plus suivi ici\u00a0: Dépôt des comptes annuels");
  expect(messages?.join()).not.toContain("résolu");
});
