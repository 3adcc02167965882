/** In SQL: a delivery that counts with the bill to come, and by itself not at all. */
export const isUnbilled = (piece: string) =>
  `coalesce(${piece}.blocking_reasons @> '[{"code": "delivery_unbilled"}]', false)`;
