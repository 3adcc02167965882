/*
 * Makes up transfers between a company's current account and its savings, telling each from both
 * sides. What the company is used to, such as its labels, its delay and its usual sum, is drawn
 * once; then each month sets money aside, sometimes takes some back, and in December earns
 * interest.
 */
import { addDays } from "../../platform/accounting/records/days";
import { due, priceBetween, type Strand } from "./papers";
import type { Deal, Movement } from "./told";

/** Money set aside for taxes, and taken back for them: each month the same sum, or any. Another bank takes days. */
const savings: Strand = ({ company, chance }) => {
  if (chance.happens(45)) return [];
  const { bank, name } = company;
  // The usual limit in days between the two sides; with 0 both fall on one day, unless a holiday
  // holds one up.
  const most = chance.oneOf([0, 1, 3]);
  const usual = chance.between(2, 40) * 100;
  const isUsual = chance.happens(50);
  // Where no fixed label is drawn, the bank's own wording is used instead.
  const out = chance.oneOf(["VIR VERS LIVRET", "VIR CPTE A CPTE EMIS /MOTIF EPARGNE", undefined]);
  const back = chance.oneOf(["VIR DU LIVRET", "VIR CPTE A CPTE RECU", undefined]);
  return company.months.map((month): Deal => {
    // The sign is that of the current account: `pair(4, -1500)` in March takes 1500 from it on the
    // 5th and adds 1500 to the savings then or later.
    const pair = (place: number, amount: number): readonly Movement[] => {
      const day = addDays(month, place);
      // Holidays hold one up now and then.
      const later = addDays(
        day,
        chance.happens(12) ? chance.between(4, 8) : chance.between(0, most),
      );
      const [left, got] = [
        { day, name, motive: "Epargne", chance },
        { day: later, name, chance },
      ];
      const isOut = amount < 0;
      const sides = isOut
        ? { here: out ?? bank.sent(left), there: "VIR RECU COMPTE COURANT" }
        : { here: back ?? bank.received(got), there: "VIR EMIS COMPTE COURANT" };
      // Both sides bear the same key, made of the day the money left and the current account's
      // amount. Out is negative and back is positive, so two pairs of one month cannot share a
      // key.
      const both = {
        kind: "Between own accounts",
        purpose: { isTransfer: true },
        pair: `${day} ${amount}`,
      } as const;
      // The side that money leaves has the earlier day, the side it reaches the later one.
      return [
        { ...both, day: isOut ? day : later, label: sides.here, amount },
        {
          ...both,
          day: isOut ? later : day,
          label: sides.there,
          amount: -amount,
          account: "savings",
        },
      ];
    };
    const sum = isUsual ? usual : chance.between(2, 60) * 100;
    // Built every month but used only in December, and put on the savings account there.
    const interest = due(
      "Between own accounts",
      addDays(month, 27),
      "INTERETS LIVRET",
      priceBetween(chance, 1, 40),
      "interets",
    );
    return {
      movements: [
        ...pair(chance.between(0, 26), -sum),
        ...(chance.happens(35) ? pair(chance.between(0, 26), chance.between(2, 30) * 100) : []),
        ...(month.endsWith("-12-01") ? [{ ...interest, account: "savings" } as const] : []),
      ],
    };
  });
};

export const ownAccounts = { savings };
