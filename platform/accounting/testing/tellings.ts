/*
 * Builds objects that bring a fact to the test books, withdraw it and bring it again, so that
 * different routes can be played by the same steps. A Telling keeps no id itself: what `tell` or
 * `tellAgain` gives must be handed to the next `takeBack`, while the state lies behind the desk.
 * Papers and manual entries share one way back through `made`, whereas a bank movement loses its
 * explanation and leaves the statement in place. `together` plays several tellings as one by
 * packing their ids into one string.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { isReversible } from "../entries/reverse";
import type { Data } from "../pieces/facts";
import type { Nature } from "../records/labels";
import type { Bookkeeping } from "./bookkeeper";
import { printed, untaxed } from "./monthly-papers";

/** One of the ways in which something reaches the books. */
export interface Telling {
  /** Gives the piece that it is on. */
  tell(desk: Bookkeeping): Promise<string>;
  takeBack(desk: Bookkeeping, id: string): Promise<unknown>;
  /** Once it was taken back. */
  tellAgain(desk: Bookkeeping, id: string): Promise<string>;
  /** Comes, but is read only later or was misread; gives what puts that right. */
  late?(desk: Bookkeeping, how: "unread" | "misread"): Promise<() => Promise<unknown>>;
}

/** Approved pieces are reversed, others go. */
async function takePieceBack(desk: Bookkeeping, id: string): Promise<unknown> {
  // Nothing had to be told, or an answer took it back already.
  const stage = await desk.stageOf(id);
  if (!stage || stage === "reversed") return;
  // True sorts before false here, so the first row tells whether an approved entry can be
  // reversed. The join also finds entries booked through the movements of a statement.
  const [approved] = await desk.books.rows<{ counts: boolean }>(
    `SELECT ${isReversible} AS counts FROM journal_entry_header header LEFT JOIN bank_transaction txn ON txn.id = source_txn_id
     WHERE (source_doc_id = $1 OR txn.document_id = $1) AND decision = 'APPROVED' ORDER BY 1 DESC`,
    [id],
  );
  // Approved entries exist but none is reversible, so the piece stays as it is.
  if (approved && !approved.counts) return;
  return approved
    ? desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: id })
    : desk.books.done("entity_action", { entity: "document", action: "DELETE", params: { id } });
}

/** What makes a piece of its own each time. */
export const made = (tell: Telling["tell"]): Telling => ({
  tell,
  takeBack: takePieceBack,
  tellAgain: tell,
});

/** Days of the year are written "03-12". */
export function paper(nature: Nature, data: Data): Telling {
  return {
    ...made((desk) => desk.bring(nature, printed(data, desk.year))),
    async late(desk, how) {
      const right = printed(data, desk.year);
      if (how === "misread") {
        // The wrong amount is spread last so that it wins; the function given back corrects this
        // same document.
        const id = await desk.bring(nature, { ...right, ...misread(right) });
        return () => desk.correct(id, right);
      }
      const path = join(desk.books.folder, "..", "late.pdf");
      await writeFile(path, "Read tomorrow");
      const { id } = await desk.done("document_action", "IMPORT", { path }, "LLM");
      // The import went without these facts; they are sent only when the returned function runs.
      const reading = { document_id: id, nature, extract_json: right };
      return () => desk.done("document_action", "ANNOTATE", reading, "LLM");
    },
  };
}

/**
 * Gives only the key that holds the amount, for the caller to spread over the right data. A
 * payslip with `net_a_payer` 1500 yields `{ net_a_payer: 7 }`; a statement keeps its days and
 * labels and gets 7 on each operation.
 */
function misread(data: Data): Data {
  if (data.montants) return { montants: untaxed(7) };
  const operations = data.operations as readonly Data[] | undefined;
  if (operations) return { operations: operations.map((one) => ({ ...one, montant: 7 })) };
  return { [data.net_a_payer ? "net_a_payer" : "montant_a_payer"]: 7 };
}

/** Several that tell together what another one tells alone. */
export function together(...parts: readonly Telling[]): Telling {
  // Runs the parts one after another on the same books and pairs each with the id at its place: "a
  // b" hands "a" to the first and "b" to the second. A part must therefore give one id without
  // spaces; a nested `together` would shift the ids. A missing id becomes an empty string.
  const each = async (act: (part: Telling, id: string) => Promise<unknown>, ids = "") => {
    const done: unknown[] = [];
    for (const [place, part] of parts.entries()) {
      done.push(await act(part, ids.split(" ")[place] ?? ""));
    }
    return done.join(" ");
  };
  return {
    tell: (desk) => each((part) => part.tell(desk)),
    takeBack: (desk, ids) => each((part, id) => part.takeBack(desk, id), ids),
    tellAgain: (desk, ids) => each((part, id) => part.tellAgain(desk, id), ids),
  };
}

export type Movement = readonly [day: string, label: string, amount: number];

/**
 * The sign becomes the direction: -40 is written as DEBIT 40, and zero counts as CREDIT.
 */
export const statement = (...movements: readonly Movement[]): Telling =>
  paper("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: movements.map(([date_operation, libelle, amount]) => ({
      type: "MOUVEMENT",
      date_operation,
      libelle,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });

/** Movements of a statement that nobody has explained. */
export async function openMovements({ books }: Bookkeeping, statement: string) {
  const open = await books.rows<{ id: string }>(
    `SELECT id FROM bank_transaction txn WHERE document_id = $1
       AND NOT EXISTS (SELECT 1 FROM reconciliation_group WHERE txn_id = txn.id)
     ORDER BY extract_index`,
    [statement],
  );
  return open.map(({ id }) => id);
}

/** Says what a movement was for. */
export type Explain = (desk: Bookkeeping, txn_id: string) => Promise<unknown>;

export const asCategory =
  (category: string): Explain =>
  (desk, txn_id) => {
    const told = { txn_id, category, justification: "Relevé" };
    return desk.done("reconciliation_action", "MATCH_DIRECT", told);
  };

/** Money that moved on 20 March. */
export function movement(amount: number, explain: Explain): Telling {
  // Movements that still have a group are passed over. The same id comes back because no new
  // statement is brought.
  const tellAgain = async (desk: Bookkeeping, id: string) => {
    for (const open of await openMovements(desk, id)) await explain(desk, open);
    return id;
  };
  return {
    tell: async (desk) => tellAgain(desk, (await desk.movement("03", amount)).statement),
    async takeBack(desk, id) {
      const [told] = await desk.books.rows<{ group_id: string; header_id: string | null }>(
        `SELECT recon.id AS group_id, (SELECT id FROM journal_entry_header header
           WHERE source_txn_id = txn.id AND ${isReversible} LIMIT 1) AS header_id
         FROM bank_transaction txn JOIN reconciliation_group recon ON txn_id = txn.id
         WHERE document_id = $1`,
        [id],
      );
      if (!told) return;
      const { group_id, header_id } = told;
      // Without a reversible entry there is only the group to cancel.
      return header_id
        ? desk.done("accounting_action", "REVERSE_ENTRY", { header_id })
        : desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
    },
    tellAgain,
  };
}

/** An entry written by hand on the last day of the year: "607 500" debits 500 euros. */
export const entry = (type_od: string, ...lines: readonly string[]): Telling =>
  made(async (desk) => {
    // The sign picks the side: "401 -500" becomes `{ compte: "401", credit: 500 }`. Nothing here
    // checks that the lines balance.
    const lignes = lines.map((line) => {
      const [compte, amount] = line.split(" ");
      return { compte, [Number(amount) > 0 ? "debit" : "credit"]: Math.abs(Number(amount)) };
    });
    const date_piece = `${desk.year}-12-31`;
    const given = { type_od, date_piece, libelle: "Fin d’année", justification: "Bilan", lignes };
    return String((await desk.done("od_manual_action", "CREATE", given)).id);
  });
