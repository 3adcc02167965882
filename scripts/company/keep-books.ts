/*
 * Turns the months of a story into books by calling the accounting tools in the order that real
 * work would take. `open` comes first, then `keep` for month after month, and the work at the end
 * of years, the returns and the closing follow. Ids of imported pieces are remembered between
 * months, because a payment may settle a piece brought in earlier. Most calls go through `call`,
 * which throws on a refusal; where a refusal is an ordinary outcome, `callTool` is used directly
 * and the answer is looked at or ignored.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Answer } from "../../platform/accounting/core/tool";
import type { CompanyProfile } from "./companies";
import { writePaper } from "./papers";
import type { Piece } from "./pieces";
import type { Month, Movement } from "./story";

/** A call of an accounting tool, by the user or by the agent. */
export type CallTool = (
  tool: string,
  args: Readonly<Record<string, unknown>>,
  options?: { readonly actor?: "USER" | "LLM" },
) => Promise<Answer>;

/**
 * The names are those of the columns and of the tool's parameters, so a row can be handed on as it
 * is.
 */
interface DueForm {
  readonly period_id: string;
  readonly form_code: string;
  readonly due_date: string;
}

const context = { reason: "Tenue courante des livres" };

/** Keeps the books as a user and the agent would: everything goes through the accounting tools. */
export class BookKeeper {
  /**
   * Keys are the piece objects themselves: a movement finds its document only if `pays` is the
   * very object that was brought in, not an equal copy.
   */
  private readonly ids = new Map<Piece, string>();

  constructor(private readonly callTool: CallTool) {}

  async open(company: CompanyProfile, created: string): Promise<void> {
    const { siren, name } = company;
    await this.call("init_company", {
      siren,
      name,
      adresse: company.address,
      forme_juridique: company.legalForm,
      dirigeant: company.manager,
      activite_principale: company.activity,
      date_creation: created,
    });
    // Monthly VAT is what `declareVat` relies on, as it looks for a return whose period starts
    // with the month.
    await this.call("init_fiscal_config", {
      siren,
      regime_imposition: "IS",
      regime_fiscal: "RSI",
      categorie_activite: "BIC",
      assujetti_tva: true,
      regime_tva: "MENSUEL",
      closing_month: 12,
      closing_day: 31,
    });
    const params = { label: "Compte courant", bank_name: company.bank, iban: company.iban };
    await this.call("entity_action", { entity: "bank_account", action: "CREATE", params });
  }

  /** `care` tells how far the month's work has got. */
  async keep(month: Month, care: "read" | "approved"): Promise<void> {
    // One after the other, and all before the movements, which may pay a piece of the same month.
    // The statement is the last piece.
    for (const piece of month.pieces) this.ids.set(piece, await this.bring(piece));
    const statement = this.ids.get(month.pieces.at(-1) as Piece);
    await this.explain(month.movements, statement);
    // Has no limit of days, so it also takes in whatever earlier months left waiting. With "read"
    // the entries stay for the user.
    if (care === "approved") await this.approve();
  }

  /** The entries that end a year: its returns rest on them. */
  async endYears(until: string): Promise<void> {
    const { rows } = await this.call("query", {
      sql: `SELECT id FROM period WHERE type = 'EXERCICE' AND end_date < '${until}' ORDER BY end_date`,
    });
    // Oldest year first. Depreciation is approved before the tax is booked, because it lowers the
    // profit that is taxed.
    for (const { id: period_id } of rows as readonly { id: string }[]) {
      await this.act("accounting_action", "POST_DEPRECIATION", { period_id });
      await this.approve(until);
      const tax = { action: "BOOK_CORPORATE_TAX", params: { period_id }, context };
      // A year of losses owes none.
      await this.callTool("od_manual_action", tax);
      await this.approve(until);
    }
  }

  /** Files what was due; what the books are not ready for stays open. */
  async declare(until: string): Promise<void> {
    const { rows } = await this.call("query", {
      sql: `SELECT period_id, form_code, due_date::text FROM v_declaration_dashboard
            WHERE due_date < '${until}' ORDER BY due_date, form_code`,
    });
    for (const form of rows as readonly DueForm[]) await this.file(form);
  }

  /** Files the VAT return of a month, if it was due; what it asks to pay. */
  async declareVat(first: string, today: string): Promise<number> {
    const { rows } = await this.call("query", {
      sql: `SELECT period_id, form_code, due_date::text FROM v_declaration_dashboard
            WHERE form_code = 'CA3' AND due_date < '${today}'
              AND period_id IN (SELECT id FROM period WHERE start_date = '${first}')`,
    });
    const [form] = rows as readonly DueForm[];
    // Nothing due and a refused preparation both end as 0, so the caller has no VAT to pay in the
    // next month.
    const id = form && (await this.file(form));
    if (!id) return 0;
    const sql = `SELECT payable FROM fiscal_declaration WHERE id = '${id}'`;
    const [filed] = (await this.call("query", { sql })).rows as readonly { payable: number }[];
    return Number(filed?.payable ?? 0);
  }

  private async file({ due_date, ...params }: DueForm): Promise<string | undefined> {
    // Goes past `call`: books that are not ready give `undefined` here. Once prepared, a refusal
    // to submit does throw.
    const answer = await this.callTool("fiscal_action", { action: "PREPARE", params, context });
    if (answer.status !== "OK") return undefined;
    const declaration_id = String(answer.declaration_id);
    // Dated on the day it was due, not the day of the run.
    await this.act("fiscal_action", "SUBMIT", { declaration_id, submitted_at: due_date }, "USER");
    return declaration_id;
  }

  /** Closes what lies behind. */
  async close(until: string): Promise<void> {
    // False sorts before true, so the VAT periods are closed first and the exercises that contain
    // them last.
    const { rows } = await this.call("query", {
      sql: `SELECT id, type FROM period WHERE end_date < '${until}' AND type IN ('TVA', 'EXERCICE')
            ORDER BY type = 'EXERCICE', start_date`,
    });
    for (const { id: period_id } of rows as readonly { id: string }[]) {
      await this.act("period_action", "CLOSE", { period_id }, "USER");
    }
  }

  /**
   * Brings in one piece as its paper, then adds what was read from it, the answers to questions
   * about it and the record that follows from it. The import wants a path, hence the temporary
   * folder, which goes again even after a failure. Returns the document's id.
   */
  async bring(piece: Piece): Promise<string> {
    const folder = await mkdtemp(join(tmpdir(), "tolvo-paper-"));
    try {
      const { name, content } = await writePaper(piece);
      const path = join(folder, name);
      await writeFile(path, content);
      const { nature, day: doc_date, data: extract_json } = piece;
      const { id } = await this.act("document_action", "IMPORT", { path, nature, doc_date });
      // An unread piece stops after the import and is left without annotation.
      if (piece.isUnread) return String(id);
      const annotation = { document_id: id, nature, extract_json };
      await this.act("document_action", "ANNOTATE", annotation);
      for (const [code, resolution] of Object.entries(piece.answers ?? {})) {
        const answer = { document_id: id, code, resolution };
        await this.act("document_action", "RESOLVE_BLOCKING", answer, "USER");
      }
      if (piece.record) {
        const { entity, params } = piece.record;
        const sql = `SELECT third_party_id FROM document WHERE id = '${id}'`;
        const [party] = (await this.call("query", { sql })).rows as readonly object[];
        // Later parts win: a commitment starts with the third party found for the document,
        // `params` may replace it, and the source is always this document.
        const record = { ...(entity === "commitment" && party), ...params, source_doc_id: id };
        await this.call("entity_action", { entity, action: "CREATE", params: record, context });
      }
      return String(id);
    } finally {
      await rm(folder, { recursive: true });
    }
  }

  /**
   * Matches movements to bank transactions by position, so both must be in the order of the
   * statement. A movement that pays a known piece is reconciled with it, another one with a
   * category is booked directly, and one with neither stays open.
   */
  private async explain(movements: readonly Movement[], statement: string | undefined) {
    const { rows } = await this.call("query", {
      sql: `SELECT id FROM bank_transaction WHERE document_id = '${statement}' ORDER BY extract_index`,
    });
    for (const [index, { pays, category, amount }] of movements.entries()) {
      const txn_id = (rows as readonly { id: string }[])[index]?.id;
      const doc_id = pays && this.ids.get(pays);
      if (doc_id) {
        // Movements carry a sign, the reconciliation does not: -120 is passed as 120.
        const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
        await this.act("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
      } else if (category) {
        const params = { txn_id, category, justification: "Relevé bancaire" };
        await this.act("reconciliation_action", "MATCH_DIRECT", params);
      }
    }
  }

  /** Every piece before that day whose entries wait. */
  async approve(until = "infinity"): Promise<void> {
    // The query finds this code among any other reasons of a document. "infinity" is a date in
    // PostgreSQL later than all others, so by default no day is left out.
    const code = "accounting_validation_pending";
    const { rows } = await this.call("query", {
      sql: `SELECT id FROM document WHERE doc_date < '${until}' AND blocking_reasons @> '[{"code": "${code}"}]'
            ORDER BY doc_date, id`,
    });
    for (const { id: document_id } of rows as readonly { id: string }[]) {
      const args = { action: "RESOLVE_BLOCKING", params: { document_id, code }, context };
      // The list was read before the first answer, so a document in it may no longer be waiting.
      const answer = await this.callTool("document_action", args);
      // An earlier one may have answered it too.
      if (answer.status !== "OK" && answer.code !== "not_found") throw refused(args, answer);
    }
    // Opening balances have no piece behind them.
    const opening = await this.call("query", {
      sql: `SELECT id FROM journal_entry_header
            WHERE journal_code = 'AN' AND decision = 'PENDING' AND entry_date < '${until}'`,
    });
    for (const { id: header_id } of opening.rows as readonly { id: string }[]) {
      await this.act("accounting_action", "APPROVE_ENTRY", { header_id }, "USER");
    }
  }

  /**
   * Counts as the agent's work unless told otherwise, while `call` defaults to the user.
   * Submitting, closing and approving opening entries therefore name the user.
   */
  act(tool: string, action: string, params: object, actor: "USER" | "LLM" = "LLM") {
    return this.call(tool, { action, params, context }, actor);
  }

  /**
   * Stops the whole run on a refusal, since later steps build on earlier ones.
   */
  private async call(
    tool: string,
    args: Readonly<Record<string, unknown>>,
    actor: "USER" | "LLM" = "USER",
  ): Promise<Answer> {
    const answer = await this.callTool(tool, args, { actor });
    if (answer.status === "OK") return answer;
    throw refused({ tool, ...args }, answer);
  }
}

/**
 * Puts both the request and the answer into the message, to show which of many calls failed.
 */
const refused = (asked: object, answer: Answer) =>
  new Error(`${JSON.stringify(asked)}: ${JSON.stringify(answer)}`);
