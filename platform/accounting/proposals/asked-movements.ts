import type { Movement } from "./known";

export type AskedMovement = Pick<Movement, "id"> &
  Partial<Pick<Movement, "amount" | "operation_date">>;

/** Movements as a table of a statement, which is then read once for all of them. */
export const askedMovements = (
  movements: readonly AskedMovement[],
) => `movement (id, amount, day) AS (
    VALUES ${movements
      .map(
        ({ id, amount = 0, operation_date: day }) =>
          `('${id}', ${amount}::numeric, ${day ? `date '${day}'` : "NULL::date"})`,
      )
      .join()})`;
