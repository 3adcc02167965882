import { isOfCards, isOfTerminal, meansOf } from "../records/bank-texts";
import { addDays } from "../records/days";
import { dayIn } from "../records/till-reports";
import type { Movement } from "./known";

export type AskedMovement = Pick<Movement, "id"> & Partial<Movement>;

/** The last day whose cards it pays out: a shop's own terminal does so on the next one, card services later. */
function soldOn({ label = "", amount = 0, operation_date: day }: AskedMovement) {
  if (!day || amount <= 0 || !isOfCards(label) || meansOf(label) !== "card") return undefined;
  return isOfTerminal(label) ? (dayIn(label, day) ?? addDays(day, -1)) : addDays(day, -3);
}

const dateSql = (day: string | null | undefined) => (day ? `date '${day}'` : "NULL::date");

/** Movements as a table of a statement, which is then read once for all of them. */
export const askedMovements = (
  movements: readonly AskedMovement[],
) => `movement (id, amount, day, sold_on) AS (
    VALUES ${movements
      .map((one) => {
        const { id, amount = 0, operation_date: day } = one;
        return `('${id}', ${amount}::numeric, ${dateSql(day)}, ${dateSql(soldOn(one))})`;
      })
      .join()})`;
