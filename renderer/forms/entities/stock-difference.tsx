/*
 * Shows, while a stock count is typed, how it differs from the stock that the books hold on the
 * day of the piece. Day and id select the held stock, the typed rows are parsed apart from it, and
 * compareStock joins the two again whenever either changes.
 */
import { For } from "solid-js";
import { readDay } from "../../../platform/accounting/records/days";
import { compareStock, differenceText } from "../../../platform/accounting/records/stock";
import { useDatabase } from "../../data/context";
import { type Fields, listOf, textOf } from "../../foundation/values";
import { parseTypedAmount } from "../../tables/amount";
import { heldStockSql } from "./stock-sql";

/** What the entry will make of a count: many would tell by how much the stock changed. */
export function StockDifference(props: { readonly values: Fields }) {
  const held = useDatabase().rows(() => {
    const day = readDay(textOf(props.values.date_piece).slice(0, 10));
    return day && heldStockSql({ day, without: textOf(props.values.id) });
  });
  const told = () => {
    // A blank or unreadable amount drops its row instead of counting as zero, so a half-typed
    // number isn't compared.
    const counted = listOf<Fields>(props.values.stock).flatMap(({ compte, montant }) => {
      const worth = parseTypedAmount(textOf(montant));
      return worth === undefined || textOf(montant).trim() === ""
        ? []
        : { compte: textOf(compte), montant: worth };
    });
    // While there are no rows, the count is compared with an empty list.
    return compareStock(counted, held.value() ?? []);
  };
  return (
    <div class="entity-stock" aria-live="polite">
      <p class="tolvo-canon-message">
        Indiquez la valeur de tout ce qui était là ce jour-là, au prix d’achat hors taxes, transport
        et douane compris. L’écriture ne prend que la différence avec les comptes.
      </p>
      <For each={told()}>
        {(one) => <p class="entity-stock-told">{differenceText(one, one.difference)}</p>}
      </For>
    </div>
  );
}
