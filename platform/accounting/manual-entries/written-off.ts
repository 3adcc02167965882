import { accounts, billedAccounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import { isReversed } from "../core/reversed";
import { add, type Cents, formatAmount, negate, subtract, toCents } from "../records/money";
import { plainName } from "../records/names";
import { endedStages } from "../records/stages";

interface GivenLine {
  readonly compte: string;
  readonly debit?: number | null | undefined;
  readonly credit?: number | null | undefined;
  readonly tiers_name?: string | null | undefined;
  readonly document_id?: string | null | undefined;
}

interface Invoice {
  readonly id: string;
  readonly name: string;
  readonly party: string | null;
  /** On which its third party owes it. */
  readonly account: string;
  /** 1 where money comes in for it. */
  readonly sign: number;
  readonly left: number;
  /** Its VAT is due with its payment. */
  readonly waits: boolean;
}

/**
 * The invoices that an entry ends without a payment: a debt that is given up, or a discount. Refuses what isn't
 * theirs; "known" is the piece of the entry when it is written anew.
 */
export async function findWrittenOff(
  tx: Reader,
  lines: readonly GivenLine[],
  known: string | undefined,
): Promise<readonly Invoice[]> {
  const named = lines.flatMap(({ document_id }) => document_id ?? []);
  if (named.length === 0) return [];
  const invoices = await tx.all<Invoice>(
    `SELECT document.id, coalesce(document.metadata->>'invoice_number', document.label, '') AS name,
       party.name AS party, payment_sign(document) AS sign,
       coalesce(own.account, CASE WHEN nature LIKE '%_CLIENT' THEN $3 ELSE $4 END) AS account,
       left_to_pay - payment_sign(document) * coalesce((
         SELECT sum(debit - credit) FROM journal_entry_line line
         JOIN journal_entry_header header ON header.id = header_id AND NOT ${isReversed("header.id")}
         WHERE source_doc_id = $2 AND settled_doc_id = document.id), 0) AS left,
       coalesce(waits, false) AS waits
     FROM document JOIN v_open_doc_balance balance ON balance.id = document.id
     LEFT JOIN third_party party ON party.id = document.third_party_id
     CROSS JOIN LATERAL (
       SELECT min(account_code) FILTER (WHERE account_code ~ '${billedAccounts}') AS account,
         bool_or(account_code = '${accounts.vatWaiting}') AS waits
       FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE source_doc_id = document.id AND NOT ${isReversed("header.id")}) AS own
     WHERE document.id = ANY ($1) AND stage NOT IN ${endedStages}
       AND nature ~ '^(FACTURE|ACOMPTE|AVOIR)_'`,
    [named, known ?? null, accounts.client, accounts.supplier],
  );
  for (const [index, line] of lines.entries()) {
    if (!line.document_id) continue;
    const wrong = (field: string, text: string) =>
      new Refusal(`Ligne ${index + 1}\u00a0: ${text}`, {
        validation_errors: [{ loc: ["lignes", index, field], msg: "À corriger" }],
      });
    const invoice = invoices.find(({ id }) => id === line.document_id);
    if (!invoice) throw wrong("document_id", "cette facture n’existe pas, ou ne compte plus.");
    const { name, party, account } = invoice;
    if (line.compte !== account) {
      throw wrong("compte", `la facture ${name} se solde sur le compte ${account}.`);
    }
    if (line.tiers_name && plainName(line.tiers_name) !== plainName(party ?? "")) {
      throw wrong("tiers_name", `la facture ${name} est celle de ${party ?? "personne"}.`);
    }
    const left = toCents(invoice.left);
    if (endedOf(lines, invoice) > left) {
      throw wrong(
        line.debit ? "debit" : "credit",
        `de la facture ${name}, il ne reste que ${formatAmount(left)} à régler.`,
      );
    }
  }
  return invoices;
}

function endedOf(lines: readonly GivenLine[], { id, sign }: Invoice): Cents {
  const own = lines.filter(({ document_id }) => document_id === id);
  const debited = add(
    ...own.map(({ debit, credit }) => subtract(toCents(debit ?? 0), toCents(credit ?? 0))),
  );
  return sign > 0 ? negate(debited) : debited;
}

/** VAT that no return has counted yet can't be taken off one. */
export function waitingVatRemark(
  lines: readonly GivenLine[],
  invoices: readonly Invoice[],
): string | undefined {
  const waiting = invoices.find(({ waits }) => waits);
  const declared = lines.find(({ compte }) => /^445[67]/.test(compte));
  return (
    waiting &&
    declared &&
    `La TVA de la facture ${waiting.name} n’est due qu’à son règlement\u00a0: reprenez-la sur le compte ${accounts.vatWaiting}, et non ${declared.compte}.`
  );
}
