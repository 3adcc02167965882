import { goods } from "../core/accounts";
import type { Reader } from "../core/database";
import { loadChart } from "../entries/load-chart";
import type { Data } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { isInUnion } from "../records/third-parties";

/** What an invoice says of its VAT after the user told: across the border, whether the usual holds. */
export async function vatTreatment(
  tx: Reader,
  id: string,
  answer: "usual" | "exempt",
): Promise<Data> {
  const [piece] = await loadPieces(tx, [id]);
  const { fiscal_categories: others } = piece?.data ?? {};
  const operation = (value: string) => ({
    fiscal_categories: [
      ...(Array.isArray(others) ? others : []),
      { category_type: "type_operation_tva", value },
    ],
  });
  if (answer === "exempt" || piece?.facts.kind !== "invoice") {
    return operation("autres_non_imposables");
  }
  const { side, lines, receiver } = piece.facts;
  // The supplier's country and the category of each line tell the rest.
  if (side === "purchase") return { reverse_charge: true };
  const chart = await loadChart(tx);
  const sellsGoods = lines.every(({ category }) => goods.test(chart.accountOf(category, "in")));
  if (!sellsGoods) return operation("prestation_etranger");
  return operation(isInUnion(receiver) ? "livraison_intracom" : "export_hors_ue");
}
