import type { Reader } from "../core/database";
import { billedDeposits } from "../deposits/awaited";
import { groupBy } from "../records/group";
import type { Nature } from "../records/labels";
import { whoseAmong } from "../records/whose-payment";

/** A payment that waits for its piece, beside an unpaid one of just its amount. */
interface Fitting {
  readonly id: string;
  readonly label: string;
  /** None where the bank names nobody, as of a cheque. */
  readonly payee: string | null;
  readonly piece: string;
  readonly nature: Nature;
  readonly number: string | null;
  readonly party: string | null;
  /** Its owner passed over the question who paid it. */
  readonly is_left: boolean;
}

/** Payments that wait for their piece, which came late: an unpaid one is theirs, or takes them off. */
export async function paidWithoutPiece(tx: Reader): Promise<ReadonlySet<string>> {
  const fitting = await tx.all<Fitting>(
    `SELECT txn.id, concat_ws(' ', txn.label, reference) AS label, payer_words(txn.label) AS payee,
       piece.id AS piece, nature, piece.metadata->>'invoice_number' AS number, party.name AS party,
       coalesce(piece.metadata->'skipped_blockings' @> '[{"code": "no_match"}]', false) AS is_left
     FROM reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document piece ON piece.amount = -txn.amount
       AND nature IN ('FACTURE_FOURNISSEUR', 'ACOMPTE_FOURNISSEUR', 'FRAIS') AND is_ready(piece)
       AND doc_date BETWEEN value_date - 120 AND value_date + 15
     LEFT JOIN third_party party ON party.id = third_party_id
     WHERE recon.metadata->>'mode' = 'WAITING_471'`,
  );
  const billed = await tx.all<{ id: string; piece: string }>(
    `SELECT txn.id, piece.id AS piece FROM ${billedDeposits}`,
  );
  // Balances and names are slow to read, and mostly there is none.
  if (fitting.length + billed.length === 0) return new Set();
  const open = await tx.all<{ id: string; is_unpaid: boolean }>(
    `SELECT balance.id, left_to_pay >= document.amount AS is_unpaid
     FROM v_open_doc_balance balance JOIN document ON document.id = balance.id
     WHERE balance.id = ANY ($1) AND left_to_pay > 0`,
    [[...fitting, ...billed].map(({ piece }) => piece)],
  );
  const left = new Map(open.map(({ id, is_unpaid }) => [id, is_unpaid]));
  const parties = await tx.all<{ name: string }>("SELECT DISTINCT name FROM third_party");
  const own = ownPayments(
    fitting.filter(({ piece }) => left.get(piece)),
    parties.map(({ name }) => name),
  );
  return new Set([...own, ...billed.filter(({ piece }) => left.has(piece))].map(({ id }) => id));
}

/** A bill that was paid by name is no cheque's, nor is one of which its owner has seen the cheque. */
function ownPayments(fitting: readonly Fitting[], parties: readonly string[]): readonly Fitting[] {
  const whose = ({ label: text, payee, number, party, nature }: Fitting) =>
    whoseAmong(
      { text, payee },
      parties,
    )({
      thirdParty: party,
      number,
      isDeposit: nature === "ACOMPTE_FOURNISSEUR",
    });
  const told = groupBy(fitting, whose);
  const named = told.get("his") ?? [];
  const taken = new Set(named.map(({ piece }) => piece));
  const anybodys = told.get("anybody") ?? [];
  return [...named, ...anybodys.filter(({ piece, is_left }) => !is_left && !taken.has(piece))];
}
