import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import type { Facts, Piece } from "../pieces/facts";
import type { Day } from "../records/days";
import { toCents, toEuros } from "../records/money";
import { endedStages } from "../records/stages";
import { findCandidates } from "./candidates";
import { findMovement, replaceItems } from "./groups";
import { type FreeMovement, matchMovements } from "./matching";
import { amountDue } from "./settlement";

/** Money that counts already as what a piece says that comes later. */
export interface ToldPayment extends FreeMovement {
  readonly label: string;
  /** The category that it was told by. */
  readonly toldAs: string;
  readonly statement: string;
}

const levies = [
  ...["gerant_securite_sociale", "impot_benefice", "pas_salaries", "prelevement_obligatoire"],
  ...["tva_paiement", "urssaf"],
];

/** Categories that stand in for such a piece. */
function standIns(facts: Facts): readonly string[] {
  switch (facts.kind) {
    case "tax_notice":
      return levies;
    case "payslip":
      return ["remuneration_gerant"];
    case "invoice":
      return facts.category && ["bank", "unknown"].includes(facts.settlementChannel)
        ? [facts.category]
        : [];
    default:
      return [];
  }
}

/**
 * Who tells a payment by its category alone has booked what it paid. Its piece would count it once more,
 * unless a payment that nobody has told yet is there for it.
 */
export async function findToldPayment(
  tx: Reader,
  { id, facts }: Pick<Piece, "id" | "facts">,
): Promise<ToldPayment | undefined> {
  const categories = standIns(facts);
  const open = amountDue(facts);
  if (categories.length === 0 || open === 0) return undefined;
  const told = await tx.all<{
    readonly id: string;
    readonly label: string;
    readonly date: Day;
    readonly amount: number;
    readonly toldAs: string;
    readonly statement: string;
  }>(
    `SELECT txn.id, txn.label, coalesce(value_date, operation_date) AS date, txn.amount,
       category.label AS "toldAs", statement.id AS statement
     FROM bank_transaction txn JOIN document statement ON statement.id = document_id
     JOIN reconciliation_group recon ON txn_id = txn.id
     JOIN reconciliation_item item ON group_id = recon.id AND item.amount = abs(txn.amount)
     JOIN ref_fiscal_category category ON category_type = 'accounting_category'
       AND code = coalesce(item.metadata->>'direct_category', recon.metadata->>'direct_category')
     WHERE txn.amount = $1 AND code = ANY ($2) AND doc_id IS NULL
       AND statement.stage NOT IN ${endedStages}
       AND coalesce(value_date, operation_date) IS NOT NULL
       AND NOT EXISTS (SELECT 1 FROM reconciliation_item WHERE doc_id = $3)
     ORDER BY date, txn.id`,
    [toEuros(open), categories, id],
  );
  if (told.length === 0) return undefined;
  const debt = { open, date: "date" in facts ? facts.date : undefined };
  const movements = told.map((one) => ({ ...one, text: one.label, amount: toCents(one.amount) }));
  const [nearest] = matchMovements(debt, movements);
  const isFree = nearest && (await findCandidates(tx, debt, { exact: true })).length > 0;
  return isFree ? undefined : nearest?.movement;
}

/** The payment goes to the piece. What was approved of it gets a correction, as with any piece that comes later. */
export async function takeToldPayment(call: ChangeCall, piece: Piece): Promise<void> {
  const { tx } = call;
  const told = await findToldPayment(tx, piece);
  const { group_id = null, amount = 0 } = told ? await findMovement(tx, told.id) : {};
  if (!group_id) {
    throw new Refusal("Ce mouvement a changé entre-temps. Vérifiez avant de recommencer.");
  }
  const payment = { role: "PAYMENT", amount: Math.abs(amount), doc_id: piece.id } as const;
  await replaceItems(call, group_id, [payment], {});
}
