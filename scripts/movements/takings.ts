import { addDays, addMonths, type Day } from "../../platform/accounting/records/days";
import { cent, due, type Strand, taxed } from "./papers";
import type { Deal } from "./told";

type Service = readonly [name: string, motive: string | undefined, rate: number];
const services: readonly [Service, ...Service[]] = [
  ["SumUp Payments Limited", "Payout", 0.0175],
  ["Worldline SA/NV", "Commerçant 0088", 0.009],
  ["iZettle Merchant Services AB", undefined, 0.0175],
];

/**
 * A till that is closed each week, with cards that one service pays out some days later, and cash that is brought to the
 * bank. All that makes payouts hard is measured by `npm run payouts`.
 */
const till: Strand = ({ number, company, months, chance, write }) => {
  if (company.trade !== "shop") return [];
  const [name, motive, rate] = chance.oneOf(services);
  const delay = chance.between(2, 5);
  const most = chance.between(600, 4000);
  const end = addMonths(months.at(-1) ?? months[0], 1);
  const weeks: Day[] = [];
  for (let day = addDays(months[0], 6); day < end; day = addDays(day, 7)) weeks.push(day);
  /** Some lose a closing in their second month here, and call its money other income. */
  const isLost = (index: number) => number % 3 === 0 && index === 14;
  return weeks.map((sunday, index): Deal => {
    const cards = cent((most * chance.between(500, 1000)) / 1000);
    const cash = chance.between(5, 40) * 10;
    const closing = write.sale({
      party: "Clients de passage",
      day: sunday,
      amounts: taxed(cent(cards + cash)),
      category: "vente_marchandises",
      more: {
        description: "Clôture de caisse",
        settlement_channel: "company_cash_530",
        paid_in_cash: cash,
        paid_by_card: cards,
      },
    });
    const day = addDays(sunday, delay);
    const fee = cent(cards * rate);
    const label = company.bank.received({ day, name, chance, ...(motive && { motive }) });
    const payout = {
      kind: "Takings",
      day,
      label,
      amount: cent(cards - fee),
      purpose: { pays: [{ paper: closing, amount: cards }], fee },
    } as const;
    const lost = due("Takings", day, label, payout.amount, "produit_exceptionnel");
    const toldSo = { ...lost, purpose: { is: "produit_exceptionnel", isSecret: true } } as const;
    const brought = chance.oneOf(["VERSEMENT ESPECES", "DEPOT ESPECES GAB"]);
    return {
      papers: isLost(index) ? [] : [closing],
      movements: [
        isLost(index) ? toldSo : payout,
        ...(chance.happens(40) ? [due("Cash", day, brought, cash, "depot_especes")] : []),
      ],
    };
  });
};

/** Into the till, if there is one. */
const cashTaken: Strand = ({ company: { trade }, months, chance }) =>
  months.flatMap((month): readonly Deal[] => {
    if (chance.happens(trade === "shop" ? 60 : 90)) return [];
    const day = addDays(month, chance.between(0, 27));
    const label = `RETRAIT DAB ${day.slice(8)}/${day.slice(5, 7)}`;
    const amount = -chance.between(2, 15) * 10;
    const is = trade === "shop" ? "retrait_especes" : "depense_personnelle_associe";
    return [{ movements: [due("Cash", day, label, amount, is)] }];
  });

export const takings = [till, cashTaken];
