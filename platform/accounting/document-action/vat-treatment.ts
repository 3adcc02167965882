/*
 * Chooses the operation that an invoice bears for its VAT after the user's answer. Exempt answers
 * and pieces that are no invoice end as untaxed, and purchases as owed by the buyer. Sales depend
 * on what is sold and where the receiver is.
 */
import { goods } from "../core/accounts";
import type { Reader } from "../core/database";
import { loadChart } from "../entries/load-chart";
import type { Data } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { owedByBuyer, untaxed, withOperation } from "../qualification/known-treatment";
import { isInUnion } from "../records/third-parties";

/** What an invoice says of its VAT after the user told: across the border, whether the usual holds. */
export async function vatTreatment(
  tx: Reader,
  id: string,
  answer: "usual" | "exempt",
): Promise<Data> {
  const [piece] = await loadPieces(tx, [id]);
  const operation = (value: string) => withOperation(piece?.data, value);
  if (answer === "exempt" || piece?.facts.kind !== "invoice") return operation(untaxed);
  const { side, lines, receiver } = piece.facts;
  if (side === "purchase") return owedByBuyer;
  const chart = await loadChart(tx);
  // One line outside the goods accounts makes the whole sale a service. An invoice without lines
  // passes every() and counts as goods.
  const sellsGoods = lines.every(({ category }) => goods.test(chart.accountOf(category, "in")));
  if (!sellsGoods) return operation("prestation_etranger");
  return operation(isInUnion(receiver) ? "livraison_intracom" : "export_hors_ue");
}
