/*
 * Makes up a till whose sales are paid partly by card and partly by three insurers. Each sale is
 * split at once: the card part goes to the terminal's deposits, the insurers' parts are gathered
 * by insurer and fortnight into transfers. Sales may begin before the books do, so a transfer can
 * pay debts of before, sales since, or both. The transfers are handled in order of day, all
 * drawing on one list of parts still waiting.
 */
import { addDays, daysBetween } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { allOf } from "../../platform/accounting/records/third-parties";
import { dayMonth } from "./banks";
import { byTerminal, takeOldest } from "./other-trades";
import { cent, priceBetween, type Strand, taxed } from "./papers";
import { papersOf, type Sale, sumOf } from "./payouts";
import { sold } from "./sales";
import type { Company, Movement, Part, Purpose } from "./told";

const insurers = ["CPAM Loire-Atlantique", "Mutuelle Ligeria", "Previa Santé"] as const;

/** What he owed when the books began, as the balances tell it, and sales since. */
function purposeOf(former: number, pays: readonly Part[], name: string, company: Company): Purpose {
  // Of a transfer of 500 with 200 from before the books, the 200 become a category or a debt and
  // the 300 go to sales. Without sales since, the purpose has no pays at all, and the judging
  // takes another path for it.
  if (former === 0) return { pays };
  if (company.balances === "not brought along") {
    const is = "avant_reprise";
    return pays.length > 0 ? { pays, before: { is, amount: former } } : { is };
  }
  // Balances in sums name no single debtor, so the debt lies with the account for all customers.
  // Otherwise it is the insurer's own.
  const party = company.balances === "in sums" ? (allOf("411") ?? "") : name;
  const owed = { party, amount: former };
  return pays.length > 0 ? { pays, owed } : { settles: owed };
}

/** Hearing aids, on two days a week. Insurers pay most of each sale, those of a fortnight at once, whatever month it is. */
const insuredAtATill: Strand = (scene) => {
  const { number, company, months, chance, write } = scene;
  if (company.trade === "shop" || number % 6 !== 4) return [];
  const [begun] = company.months;
  // A company without former balances starts with its books, so nothing can be owed from before.
  const [first] = company.balances === "none yet" ? company.months : months;
  const weeks = Math.floor(daysBetween(first, company.months.at(-1) ?? begun) / 7) + 4;
  // Two days a week, counted from the first: 1, 4, 8, 11 and so on.
  const days = Array.from({ length: 2 * weeks }, (_, index) =>
    addDays(first, 7 * Math.floor(index / 2) + (index % 2 ? 4 : 1)),
  );
  const sales = days.map((day) => {
    const cards = priceBetween(chance, 40, 900);
    const parts = insurers.map((insurer) => ({ insurer, amount: priceBetween(chance, 60, 700) }));
    const paper = write.sale({
      party: "Clients de passage",
      day,
      amounts: taxed(cent(cards + sumOf(parts)), "5.50"),
      category: sold[company.trade],
      more: {
        description: "Clôture de caisse, avec tiers payant",
        settlement_channel: "bank",
        paid_by_card: cards,
      },
    });
    // The amount is the card part alone, for the terminal. The insurers' shares travel in parts,
    // or they would be paid twice.
    return { day, paper, amount: cards, parts };
  });
  const insured = sales.flatMap(({ day, paper, parts }) =>
    parts.map((part) => ({ ...part, day, paper })),
  );
  // Parts from before the books have no sale there to be paid, so they stay out and count as
  // former below.
  const waiting: Sale[] = insured.filter(({ day }) => day >= begun);
  const lots = insurers.flatMap((insurer, place) => {
    const own = insured.filter((one) => one.insurer === insurer);
    // Each insurer's fortnights are shifted by four days against the one before: the first closes
    // a lot after day 13, the second after day 9, the third after day 5.
    const lotOf = ({ day }: Sale) => Math.floor((daysBetween(first, day) + 4 * place) / 14);
    return [...groupBy(own, lotOf).values()].map((lot) => {
      // Parts stand in order of day, so the last of a lot is its latest, and the transfer follows
      // it by three days at least.
      const day = addDays(lot.at(-1)?.day ?? first, chance.between(3, 6));
      return { name: insurer, day, lot };
    });
  });
  const transfers = lots
    .toSorted((one, other) => one.day.localeCompare(other.day))
    .map(({ name, day, lot }): Movement => {
      const amount = sumOf(lot);
      const former = sumOf(lot.filter((one) => one.day < begun));
      // Asks the waiting parts only for what remains after the former debts. The list is common to
      // all insurers, so a transfer needn't be held against its own lot.
      const purpose = purposeOf(former, takeOldest(waiting, cent(amount - former)), name, company);
      const motive = `${chance.between(1000, 9999)}`;
      const label = company.bank.received({ day, name, motive, chance });
      // A transfer wholly from before the books pays no sale and is counted among the debts.
      const kind = "pays" in purpose ? "Insurers at a till" : "Debts of before";
      return { kind, day, label, amount, purpose };
    });
  const titled = (day: string) => `REMISE CB DU ${dayMonth(day, "/")}`;
  const cards = byTerminal("Beside insurers", titled, sales);
  return [{ papers: papersOf(sales), movements: [...cards, ...transfers] }];
};

export const paidByInsurers = { insuredAtATill };
