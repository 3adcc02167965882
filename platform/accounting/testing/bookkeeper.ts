import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Answer } from "../core/tool";
import type { Blocking } from "../records/blockings";
import type { ReturnRemarks } from "../records/declarations";
import { monthlyRegime, openTestBooks } from "./books";

type Actor = "USER" | "LLM";

interface StoredEntry {
  readonly id: string;
  readonly decision: string;
  readonly ecriture_num: string | null;
  /** "401 -120" is a credit of 120 euros. */
  readonly lines: readonly string[];
}

/** Someone who brings pieces and movements into the books of a small company, and approves them. */
export async function openBookkeeping() {
  const books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier Lumen" });
  const { exercises } = await books.done("init_fiscal_config", monthlyRegime);
  // The year before this one is wholly past, whenever the tests run.
  const year = (exercises as { start_date: string }[])[0]?.start_date.slice(0, 4) ?? "";
  const context = { reason: "Essai" };

  const call = (tool: string, action: string, params: object, actor: Actor = "USER") =>
    books.call(tool, { action, params, context }, { actor });
  /** Fails unless the answer is OK. */
  const done = (tool: string, action: string, params: object, actor: Actor = "USER") =>
    books.done(tool, { action, params, context }, { actor });

  let pieces = 0;
  async function bring(nature: string, extract_json: object, name = ""): Promise<string> {
    pieces += 1;
    const path = join(books.folder, "..", `${name}${pieces}.pdf`);
    await writeFile(path, `${pieces}`);
    const { id } = await done("document_action", "IMPORT", { path }, "LLM");
    const annotation = { document_id: id, nature, extract_json };
    await done("document_action", "ANNOTATE", annotation, "LLM");
    return String(id);
  }

  const approve = (document_id: string) =>
    done("document_action", "RESOLVE_BLOCKING", {
      document_id,
      code: "accounting_validation_pending",
    });

  return {
    books,
    year,
    call,
    done,
    bring,
    /** Rent of 100 euros and 20 of VAT, unless told otherwise. */
    invoice: (more: object = {}) =>
      bring("FACTURE_FOURNISSEUR", {
        numero_facture: `F-${pieces}`,
        date_facture: `${year}-03-12`,
        accounting_category: "loyer",
        rent_details: { local_type: "commercial" },
        montants: {
          ttc: 120,
          has_taxes: true,
          detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }],
        },
        sender: { nom: "SCI des Quais" },
        receiver: { nom: "Atelier Lumen" },
        ...more,
      }),
    /** A statement with one movement; its month tells it from the others. */
    async movement(
      month: string,
      amount: number,
      iban = "FR7630006000011234567890189",
      on = `${year}-${month}-20`,
      libelle = `Mouvement ${month}`,
    ) {
      const statement = await bring("RELEVE_BANCAIRE", {
        iban,
        operations: [
          {
            type: "MOUVEMENT",
            date_operation: on,
            libelle,
            sens: amount < 0 ? "DEBIT" : "CREDIT",
            montant: Math.abs(amount),
          },
        ],
      });
      const [found] = await books.rows<{ id: string }>(
        "SELECT id FROM bank_transaction WHERE document_id = $1",
        [statement],
      );
      return { statement, txn_id: found?.id ?? "" };
    },
    async correct(id: string, extract_json: object): Promise<Answer> {
      const [file] = await books.rows<{ id: string }>(
        "SELECT source_file_id AS id FROM document WHERE id = $1",
        [id],
      );
      const params = { id: file?.id, patch: { extract_json } };
      return books.done("entity_action", { entity: "source_file", action: "PATCH", params });
    },
    skipPayment: (document_id: string) =>
      done("document_action", "SKIP_BLOCKING", { document_id, code: "no_match" }),
    approve,
    async approveAll() {
      // With a statement go the corrections of its movements: what waits is asked each time.
      const next = async () =>
        (
          await books.rows<{ id: string }>(
            `SELECT id FROM document
             WHERE blocking_reasons @> '[{"code": "accounting_validation_pending"}]'
             ORDER BY doc_date LIMIT 1`,
          )
        )[0]?.id;
      for (let id = await next(); id; id = await next()) await approve(id);
    },
    /** Entries of a piece, for a statement those of its movements. */
    entriesOf: (id: string) =>
      books.rows<StoredEntry>(
        `SELECT id, decision, ecriture_num,
           (SELECT array_agg(account_code || ' ' || trim_scale(debit - credit) ORDER BY line_no)
            FROM journal_entry_line WHERE header_id = header.id) AS lines
         FROM journal_entry_header header WHERE source_doc_id = $1
         ORDER BY created_at, journal_code, total_debit, id`,
        [id],
      ),
    /** What the approved entries hold on accounts that match: what the company owes is below zero. */
    async balances(accounts = ""): Promise<Readonly<Record<string, number>>> {
      const held = await books.rows<{ account: string; amount: number }>(
        `SELECT account_code AS account, sum(debit - credit) AS amount
         FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE decision = 'APPROVED' AND account_code ~ $1
         GROUP BY account_code HAVING sum(debit - credit) <> 0`,
        [accounts],
      );
      return Object.fromEntries(held.map(({ account, amount }) => [account, amount]));
    },
    /** What is asked about a piece, the first question first. */
    async questionsOf(id: string): Promise<readonly Blocking[]> {
      const sql = "SELECT blocking_reasons AS questions FROM document WHERE id = $1";
      return (await books.rows<{ questions: Blocking[] | null }>(sql, [id]))[0]?.questions ?? [];
    },
    /** What a return says now, of a form the one that was prepared first. */
    async remarksOf(form_code: string): Promise<ReturnRemarks> {
      const [found] = await books.rows<{ id: string }>(
        "SELECT id FROM fiscal_declaration WHERE form_code = $1 ORDER BY created_at LIMIT 1",
        [form_code],
      );
      const params = { declaration_id: found?.id };
      return (await done("fiscal_action", "LIST_REMARKS", params)) as unknown as ReturnRemarks;
    },
    async stageOf(id: string): Promise<string | undefined> {
      const sql = "SELECT stage FROM document WHERE id = $1";
      return (await books.rows<{ stage: string }>(sql, [id]))[0]?.stage;
    },
  };
}

export type Bookkeeping = Awaited<ReturnType<typeof openBookkeeping>>;
