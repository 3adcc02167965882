import { addDays } from "../../platform/accounting/records/days";
import { due, type Strand } from "./papers";

/** He can't deliver, and gives back what was paid on his quote: no paper ever tells of it. */
const returnedDeposit: Strand = ({ company, chance }) => {
  if (chance.happens(50)) return [];
  const { bank, months } = company;
  const name = chance.oneOf(["Menuiserie Hébert", "Paysages Le Goff", "Cuisines Armor"]);
  const amount = chance.between(3, 60) * 50;
  const day = addDays(months[0], chance.between(3, 60));
  const later = addDays(day, chance.between(10, 70));
  const motive = chance.happens(50) ? "Remb acompte" : undefined;
  const both = {
    kind: "Deposits given back",
    purpose: { isTransfer: true },
    pair: `${name} ${day}`,
  } as const;
  const paid = bank.sent({ day, name, motive: "Acompte devis", chance });
  const back = bank.received({ day: later, name, chance, ...(motive && { motive }) });
  return [
    {
      movements: [
        { ...both, day, label: paid, amount: -amount },
        { ...both, day: later, label: back, amount },
      ],
    },
  ];
};

/** Damage that he pays for, or a premium that he gives back: he writes his name alone. */
const insurersName: Strand = ({ company, chance }) => {
  if (chance.happens(50)) return [];
  const day = addDays(company.months[0], chance.between(20, 140));
  const name = chance.oneOf(["Axiale Assurances", "Générali IARD", "Mutuelle des Arts"]);
  const is = chance.happens(70) ? "indemnite_assurance" : "assurance";
  const label = company.bank.received({ day, name, chance });
  const movement = due("Insurers’ money", day, label, chance.between(4, 400) * 10, is);
  return [{ movements: [{ ...movement, purpose: { is, isSecret: true } }] }];
};

export const withoutAWord = { returnedDeposit, insurersName };
