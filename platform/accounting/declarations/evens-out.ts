export interface Changed {
  readonly box: string;
  /** Euros more than the return says. */
  readonly by: number;
}

/**
 * Boxes of what is sold and bought, of what is taken back of it, and of their VAT; none of what is to pay in the end. VAT
 * on equipment (19) has an account of its own, which would be left open.
 */
const gross: Readonly<Record<string, RegExp>> = {
  CA3: /^([AB][1-5]|0[89]|9B|1[01356]|2[013]|T[1-7C]|P[12])_/,
};

/** Of a refund and another payment in one month each has boxes of its own: where both are alike, nothing was wrong. */
export function evensOut(form: string, changed: readonly Changed[]): boolean {
  const grown = (boxes: RegExp) =>
    changed.reduce((sum, { box, by }) => (boxes.test(box) ? sum + by : sum), 0);
  const isAlike = (one: RegExp, other: RegExp) => Math.abs(grown(one) - grown(other)) <= 1;
  return (
    changed.every(({ box }) => gross[form]?.test(box)) &&
    isAlike(/^(A\d|B[1-4])_/, /^B5_/) &&
    isAlike(/^20_/, /^15_/) &&
    isAlike(/^16_/, /^23_/)
  );
}
