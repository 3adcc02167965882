import { answerSql } from "../pieces/answers";
import { onlyPaid } from "./taken-off";

/** In SQL: payments (`txn`) that were left until their piece comes, and the invoice (`piece`) that takes them off by now. */
export const billedDeposits = `
  reconciliation_group recon JOIN bank_transaction txn ON txn.id = txn_id AND recon.metadata->>'mode' = 'WAITING_471'
  JOIN document piece ON ${answerSql("piece", "deposit_invoiced")} = '${onlyPaid}' AND is_ready(piece)
    AND piece.metadata #> '{answers,deposit_invoiced,about}' ? txn.id`;
