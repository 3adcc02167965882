import type { Blocking } from "../records/blockings";
import type { Bookkeeping } from "./bookkeeper";
import { type Movement, statement, type Telling } from "./tellings";

export interface PlayedMonth {
  /** In the order in which they come; the bank's statement ends the month. */
  readonly papers: readonly Telling[];
  readonly moved: readonly Movement[];
}

interface Owner {
  /** What he answers to a question; without an answer he takes the first choice. */
  readonly answer?: (question: Blocking) => string | undefined;
  /** He approves each paper at once, and not when the month is over. */
  readonly isQuick?: boolean;
}

interface OpenMovement {
  readonly txn_id: string;
  readonly date: string;
  readonly label: string;
  readonly amount_eur: number;
  readonly likely: readonly {
    readonly for: string;
    readonly doubtful?: true;
    readonly first_time?: true;
    readonly items?: readonly { readonly document_id?: string }[];
  }[];
}

/** Keeps a company's books month by month, by the first proposal for each movement. */
export async function playMonths(
  desk: Bookkeeping,
  months: readonly PlayedMonth[],
  { answer, isQuick = false }: Owner = {},
) {
  const { books, done } = desk;
  /** What he was asked. */
  const asked: string[] = [];
  /** What his movements were taken for, with a question mark where that wasn't sure. */
  const paid: string[] = [];

  async function answerAll(): Promise<void> {
    const seen = new Set<string>();
    for (;;) {
      const open = await books.rows<{ id: string; question: Blocking }>(
        `SELECT id, question FROM document, jsonb_array_elements(blocking_reasons) AS question
         WHERE question #>> '{resolution_schema,layout}' = 'choice' ORDER BY created_at, id`,
      );
      const next = open.find(({ id, question }) => !seen.has(`${id} ${question.description}`));
      if (!next) return;
      const { id: document_id, question } = next;
      const { code, description, resolution_schema: schema } = question;
      seen.add(`${document_id} ${description}`);
      // One answer alone is no question.
      if ((schema?.choices?.length ?? 0) > 1) asked.push(description);
      const value = answer?.(question) ?? schema?.choices?.[0]?.value;
      const resolution = { [schema?.choice_key ?? "action"]: value };
      await done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
    }
  }

  /** One after the other, as in the window: what one pays isn't open for the next. */
  async function explain(): Promise<void> {
    const looked = new Set<string>();
    for (;;) {
      const { movements } = await done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
      const open = (movements as OpenMovement[]).filter(({ txn_id }) => !looked.has(txn_id));
      if (open.length === 0) return;
      const taken = new Set<string>();
      for (const { txn_id, date, label, amount_eur, likely } of open) {
        const [first] = likely;
        const pieces = first?.items?.flatMap((item) => item.document_id ?? []) ?? [];
        if (taken.size > 0 && (pieces.length === 0 || pieces.some((id) => taken.has(id)))) break;
        for (const id of pieces) taken.add(id);
        looked.add(txn_id);
        const isSure = first && !first.doubtful && !first.first_time;
        paid.push(`${date} ${label} ${amount_eur}${isSure ? "" : "?"} ${first?.for ?? ""}`);
        const group = { txn_id, items: first?.items, justification: "Relevé" };
        if (first?.items) await done("reconciliation_action", "CREATE_GROUP", group);
      }
    }
  }

  for (const { papers, moved } of months) {
    for (const paper of papers) {
      await paper.tell(desk);
      await answerAll();
      if (isQuick) await desk.approveAll();
    }
    await statement(...moved).tell(desk);
    await explain();
    // What is approved may ask anew.
    for (let round = 0; round < 2; round += 1) {
      await answerAll();
      await desk.approveAll();
    }
  }
  const vat = await books.rows<{ due: number }>(
    `SELECT sum(credit - debit) AS due
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE account_code LIKE '44571%' AND decision = 'APPROVED'
     GROUP BY date_trunc('month', entry_date) ORDER BY min(entry_date)`,
  );
  const open = await books.rows<{ name: string; sum: number }>(
    `SELECT metadata->>'invoice_number' AS name, left_to_pay AS sum
     FROM v_open_doc_balance JOIN document USING (id)
     WHERE left_to_pay <> 0 AND counts(document) ORDER BY doc_date, id`,
  );
  return {
    /** On what was sold, month by month. */
    vat: vat.map(({ due }) => due),
    /** Left to pay, below zero what was paid too much. */
    open: Object.fromEntries(open.map(({ name, sum }) => [name, sum])),
    asked,
    paid,
  };
}
