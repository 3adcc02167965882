import type { Data } from "../pieces/facts";
import type { Blocking } from "../records/blockings";
import type { Nature } from "../records/labels";
import { openBookkeeping } from "./bookkeeper";
import { printed } from "./monthly-papers";

/** Days of the year are written "03-12". */
export type Paper = readonly [nature: Nature, data: Data];

/** Money that the bank tells, and what it was for: papers or a category. Without them nobody knows. */
export interface Moved {
  readonly on: string;
  readonly amount: number;
  readonly papers?: readonly Paper[];
  /** What a card service kept of it. */
  readonly fee?: number;
  readonly category?: string;
}

/** The bank tells something each month, and nothing more of these papers. */
const quiet = Array.from({ length: 12 }, (_, month): Moved => {
  return { on: `${String(month + 1).padStart(2, "0")}-28`, amount: -1 };
});

/** Payments are told by themselves, and all is approved at once. */
const answeredLater = new Set(["accounting_validation_pending", "no_match", "ambiguous_match"]);

/** The books of a whole year, approved. Whoever is asked takes no two papers for one. */
export async function openToldYear(moved: readonly Moved[], unpaid: readonly Paper[]) {
  const desk = await openBookkeeping();
  const { books, done, year } = desk;
  const papers = new Map<string, Paper>();

  async function bring(paper: Paper): Promise<string> {
    const [nature, data] = paper;
    const id = await desk.bring(nature, printed(data, year));
    papers.set(id, paper);
    // After one "no" the next likely one is asked about, under the same code.
    const asked = new Set<string>();
    const next = async () =>
      (await desk.questionsOf(id)).find(
        ({ code, description }) => !answeredLater.has(code) && !asked.has(description),
      );
    for (let question = await next(); question; question = await next()) {
      asked.add(question.description);
      await keep(id, question);
    }
    return id;
  }

  function keep(document_id: string, { code, resolution_schema }: Blocking) {
    const isDoubt = resolution_schema?.choices?.some(({ value }) => value === "keep");
    return isDoubt
      ? done("document_action", "RESOLVE_BLOCKING", {
          document_id,
          code,
          resolution: { action: "keep" },
        })
      : done("document_action", "SKIP_BLOCKING", { document_id, code });
  }

  async function explain(txn_id: string, { papers: paid = [], fee, category, amount }: Moved) {
    const justification = "Relevé";
    if (category) {
      return done("reconciliation_action", "MATCH_DIRECT", { txn_id, category, justification });
    }
    if (paid.length === 0) {
      return done("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason: justification });
    }
    const items: object[] = fee ? [{ role: "FEE", amount_eur: fee }] : [];
    const amount_eur = (Math.abs(amount) + (fee ?? 0)) / paid.length;
    for (const paper of paid) {
      items.unshift({ role: "PAYMENT", document_id: await bring(paper), amount_eur });
    }
    return done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
  }

  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [...moved, ...quiet].map(({ on, amount }) => ({
      type: "MOUVEMENT",
      date_operation: `${year}-${on}`,
      libelle: "VIREMENT",
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });
  const found = await books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
    [statement],
  );
  for (const [place, one] of moved.entries()) await explain(found[place]?.id ?? "", one);
  for (const paper of unpaid) await bring(paper);
  const [exercise] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${year}-12-31`],
  );
  await done("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id: exercise?.id });
  return { ...desk, papers, statement };
}
