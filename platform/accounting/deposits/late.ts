import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import { answerSql } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Answer, Piece } from "../pieces/facts";
import { formatAmount, subtract, toCents } from "../records/money";
import { isTakenOff } from "./open";
import { onlyPaid } from "./taken-off";

/** Most invoices to choose from: a deposit mostly comes just before its own. */
const mostInvoices = 4;

/** Whether the total of the invoice is what was left to pay, or all that was sold. */
type Deduction = "deduct" | "deducted";

/** The approved invoice that a late deposit comes off, as its answer names it. */
export function invoiceOf(told: Pick<Answer, "answer"> | undefined) {
  const [, how, invoice] = /^(deduct|deducted) (.+)$/.exec(told?.answer ?? "") ?? [];
  return invoice ? { invoice, how: how as Deduction } : undefined;
}

/** An invoice that was approved asks nothing more: a deposit that comes after it does. */
export async function lateDepositQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const { id, read, thirdPartyId } = piece;
  if (read.kind !== "invoice" || read.variant !== "advance" || !read.total || !read.date) return [];
  const amount = read.total;
  const invoices = await tx.all<{ id: string; name: string; amount: number }>(
    `SELECT id, concat_ws(' ', 'la facture', metadata->>'invoice_number') AS name, amount
     FROM document WHERE third_party_id = $1 AND nature = $2 AND counts(document) AND doc_date >= $3
       -- A payment in cash may still wait.
       AND EXISTS (SELECT FROM journal_entry_header header WHERE source_doc_id = document.id
         AND decision = 'APPROVED' AND NOT ${isReversed("header.id")})
       AND NOT coalesce(metadata #> '{answers,advance_to_deduct,about}' ? $4, false)
       AND ${answerSql("document", "deposit_invoiced")} IS DISTINCT FROM '${onlyPaid}'
     ORDER BY doc_date, id LIMIT ${mostInvoices}`,
    [thirdPartyId, read.side === "sale" ? "FACTURE_CLIENT" : "FACTURE_FOURNISSEUR", read.date, id],
  );
  if (invoices.length === 0 || (await isTakenOff(tx, piece))) return [];
  const [first] = invoices;
  const which = invoices.length === 1 ? `de ${first?.name}` : "d’une facture";
  return [
    raise(
      "advance_to_deduct",
      `Cet acompte est-il déduit ${which}, déjà validée\u00a0? Elle sera contrepassée, puis comptabilisée à nouveau, acompte déduit.`,
      {
        about: invoices.map((invoice) => invoice.id),
        ...choices(
          ...invoices.flatMap((invoice) => {
            const billed = toCents(invoice.amount);
            const left = formatAmount(subtract(billed, amount));
            return [
              {
                value: `deduct ${invoice.id}`,
                label: `Oui, il reste ${left} à payer de ${invoice.name}`,
              },
              {
                value: `deducted ${invoice.id}`,
                label: `Oui, et le total de ${formatAmount(billed)} de ${invoice.name} en tient compte`,
              },
            ];
          }),
          { value: "keep", label: "Non" },
        ),
      },
    ),
  ];
}
