import type { Reader } from "../core/database";
import { namedBy } from "../records/bank-texts";
import type { Day } from "../records/days";
import { allOf } from "../records/third-parties";
import type { Matter } from "./facts";

interface Told {
  readonly id: string;
  readonly document_id: string;
  readonly day: Day;
  readonly label: string;
  /** Above zero for what came in. */
  readonly amount: number;
}

interface Debt {
  readonly name: string;
  readonly is_client: boolean;
  readonly open: number;
}

/**
 * What was told as a sale or a purchase of before while the former books weren't here: once they are, they name who owes
 * just that, he would be reminded, and its VAT would wait for ever.
 */
export async function formerPayments(tx: Reader): Promise<readonly Matter[]> {
  const told = await tx.all<Told>(
    `SELECT txn.id, document_id, value_date AS day, label, sign(txn.amount) * item.amount AS amount
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id
     WHERE item.metadata->>'direct_category' = 'avant_reprise' ORDER BY value_date, txn.id`,
  );
  // Former debts are slow to read, and mostly none was paid so.
  if (told.length === 0) return [];
  const debts = await tx.all<Debt>(
    `SELECT third_party_name AS name, direction = 'CLIENT' AS is_client, sum(open_balance) AS open
     FROM v_former_invoices WHERE third_party_id IS NOT NULL AND open_balance > 0
     GROUP BY third_party_name, direction`,
  );
  return told
    .filter((one) => debts.some((debt) => mayPay(one, debt)))
    .map(({ day, label, ...movement }) => ({
      ...movement,
      kind: "movement",
      first_day: day,
      last_day: day,
      concerns_vat: true,
      code: "former_payment",
      title: "Réglé avant l’arrivée des anciens comptes",
      name: label,
      question: "",
      blocking: false,
    }));
}

function mayPay({ label, amount }: Told, { name, is_client, open }: Debt): boolean {
  const size = Math.abs(amount);
  // Balances in one sum don't tell who owes it: anybody may.
  const isAnybody = name === allOf(is_client ? "411" : "401");
  const isNamed = isAnybody || namedBy(label, { thirdParty: name }) !== undefined;
  return is_client === amount > 0 && (open === size || (open > size && isNamed));
}
