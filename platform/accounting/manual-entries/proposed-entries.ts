import { accounts, ownerAccount } from "../core/accounts";
import type { CarriedAccrual } from "../entries/carried-accruals";
import type { PeriodRecord } from "../periods/load";
import { ownersOf } from "../records/company";
import { type Day, formatDay } from "../records/days";
import {
  add,
  type Cents,
  negate,
  noCents,
  share,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import type { HeldStock } from "../records/stock";
import type { ProposedEntry } from "../records/workflow-actions";

/** Debits count up, credits down. */
export interface Part {
  readonly account: string;
  readonly amount: Cents;
  readonly third_party_id?: string;
}

/** Euros by account: debits less credits. */
type Balances = readonly {
  readonly account: string;
  readonly amount: number;
  /** What the exercise began with: as much, unless told. */
  readonly opened?: number;
}[];

type Named = Pick<PeriodRecord, "label">;

const sumOf = (parts: readonly Part[]) => add(...parts.map(({ amount }) => amount));

const linesOf = (parts: readonly Part[]): NonNullable<ProposedEntry["lignes"]> =>
  parts
    .filter(({ amount }) => amount !== 0)
    .map(({ account, amount, third_party_id }) => ({
      compte: account,
      ...(third_party_id && { third_party_id }),
      debit: amount > 0 ? toEuros(amount) : null,
      credit: amount < 0 ? toEuros(negate(amount)) : null,
    }));

const held = (balances: Balances, accounts: RegExp): Part[] =>
  balances.flatMap(({ account, amount }) =>
    accounts.test(account) ? { account, amount: toCents(amount) } : [],
  );

const emptied = (parts: readonly Part[]): Part[] =>
  parts.map(({ account, amount }) => ({ account, amount: negate(amount) }));

/** What a result leaves: a profit covers earlier losses first, and a loss uses up earlier profits. */
function carriedForward(amount: Cents, balances: Balances): Part[] {
  const [own, other] = amount < 0 ? ["110", "119"] : ["119", "110"];
  const earlier = held(balances, new RegExp(`^${other}`));
  const isOpposite = Math.sign(sumOf(earlier)) === -Math.sign(amount);
  const size = isOpposite ? Math.min(Math.abs(amount), Math.abs(sumOf(earlier))) : 0;
  const covered = (size * Math.sign(amount)) as Cents;
  return [
    { account: other, amount: covered },
    { account: own, amount: subtract(amount, covered) },
  ];
}

/**
 * Of a profit a twentieth, less earlier losses, until the reserve is a tenth of the capital: of the whole one, in
 * however many parts its owners decide on it.
 */
export function legalReserve(balances: Balances, legalForm: string | null | undefined): Cents {
  const credit = (all: Balances, accounts: RegExp) => negate(sumOf(held(all, accounts)));
  const left = credit(balances, /^12/);
  const isBound = /^(SARL|EURL|SASU?|SA)$/.test(legalForm ?? "");
  if (!isBound || left <= 0) return noCents;
  const opening = balances.map(({ account, amount, opened = amount }) => ({
    account,
    amount: opened,
  }));
  // Somebody may have entered the result by hand.
  const before = credit(opening, /^12/) > 0 ? opening : balances;
  const profit = add(credit(before, /^12/), credit(before, /^119/));
  const capital = credit(balances, /^101/);
  const missing = subtract(share(capital, 10), credit(before, /^1061/));
  // Books that were taken over in part may lack the capital.
  const due = capital <= 0 ? share(profit, 5) : Math.min(share(profit, 5), missing);
  const given = subtract(credit(balances, /^1061/), credit(before, /^1061/));
  return Math.max(Math.min(due - given, left), 0) as Cents;
}

/** The result of the former year, carried forward but for what the law puts in reserve. */
export function allocationEntry(
  balances: Balances,
  { reserve, form }: { readonly reserve: Cents; readonly form: string | null | undefined },
  former: Named,
  day: string,
): ProposedEntry {
  const result = held(balances, /^12/);
  const year = former.label.toLowerCase();
  return {
    type_od: "affectation_resultat",
    date_piece: day,
    libelle: `Affectation du résultat, ${year}`,
    justification: `Décision ${ownersOf(form)} sur le résultat de l’${year}`,
    lignes: linesOf([
      ...emptied(result),
      { account: "1061", amount: negate(reserve) },
      ...carriedForward(add(sumOf(result), reserve), balances),
    ]),
  };
}

/** Dividends that were paid, and that no decision took from the profits of former years, as far as these bear them. */
export function undecidedDividends(balances: Balances): Cents {
  const [paid, carried] = [/^457/, /^11/].map((accounts) => sumOf(held(balances, accounts)));
  return Math.max(Math.min(paid ?? 0, -(carried ?? 0)), 0) as Cents;
}

export const dividendEntry = (
  day: Day,
  amount: Cents,
  form: string | null | undefined,
): ProposedEntry => ({
  type_od: "dividendes",
  date_piece: day,
  libelle: "Distribution de dividendes",
  justification: `Décision ${ownersOf(form)}`,
  lignes: linesOf([
    { account: accounts.carriedProfit, amount },
    { account: accounts.dividends, amount: negate(amount) },
  ]),
});

/** Euros of the capital, in all years. */
export interface HeldCapital {
  /** By the statutes; null where nobody told it. */
  readonly told: number | null;
  readonly subscribed: number;
  /** Of that neither called nor paid. */
  readonly uncalled: number;
  /** Called, and not paid. */
  readonly called: number;
}

/** What the statutes name beyond the books. */
export const missingCapital = ({ told, subscribed }: HeldCapital): Cents =>
  Math.max(subtract(toCents(told ?? 0), toCents(subscribed)), 0) as Cents;

const surpluses = {
  premium: { account: "104", told: "avec une prime d’émission" },
  loan: { account: accounts.partner, told: "le reste prêté par les associés" },
} as const;

/**
 * What partners have paid in waits on their account (4561) until it is capital (101). That is the capital of the
 * statutes from the first day: what they still owe of it stands apart, and later payments settle that. What they paid
 * beyond it is a premium for new shares (104), or they lent it (455).
 */
export function capitalEntry(
  balances: Balances,
  capital: HeldCapital,
  day: string,
  beyondIt: "premium" | "loan" = "premium",
): ProposedEntry {
  const paid = held(balances, /^4561/);
  const missing = missingCapital(capital);
  const beyond = subtract(negate(sumOf(paid)), missing);
  const settled = (owed: number, most: Cents) =>
    Math.max(Math.min(toCents(owed), most), 0) as Cents;
  const ofCalled = settled(capital.called, beyond);
  const ofUncalled = settled(capital.uncalled, subtract(beyond, ofCalled));
  const isOwed = beyond < 0;
  const more = isOwed ? noCents : subtract(beyond, add(ofCalled, ofUncalled));
  // While the settings name no new capital, nobody knows what it is.
  const surplus = add(missing, ofCalled, ofUncalled) > 0 ? more : noCents;
  const { account, told } = surpluses[beyondIt];
  return {
    type_od: "apport_capital",
    date_piece: day,
    libelle: isOwed
      ? "Souscription du capital"
      : `Libération du capital${surplus > 0 ? `, ${told}` : ""}`,
    justification: isOwed
      ? "Capital des statuts, dont une part reste à verser"
      : "Apports versés par les associés, selon les statuts",
    lignes: linesOf([
      ...emptied(paid),
      { account: "4562", amount: negate(ofCalled) },
      { account: "109", amount: negate(isOwed ? beyond : ofUncalled) },
      { account: "101", amount: negate(add(missing, subtract(more, surplus))) },
      { account, amount: negate(surplus) },
    ]),
  };
}

const untold = (...accounts: readonly string[]): NonNullable<ProposedEntry["lignes"]> =>
  accounts.map((compte) => ({ compte, debit: null, credit: null }));

const nextYearsPart = {
  justification: "Part des factures qui concerne l’exercice suivant",
  needs_reversal: true,
} as const;

const setAside = (account: string, parts: readonly Part[]) =>
  linesOf([{ account, amount: sumOf(parts) }, ...emptied(parts)]);

/** What was paid for the next year. Where no bill tells, people alone know how much, and which charge it was. */
export const prepaidEntry = (day: Day, parts: readonly Part[] = []): ProposedEntry => ({
  type_od: "charge_constatee_avance",
  date_piece: day,
  libelle: "Charges payées d’avance",
  ...nextYearsPart,
  lignes: parts.length > 0 ? setAside("486", parts) : untold("486", ""),
});

/** What customers were billed for the next year, and by the account of what was sold. */
export const billedAheadEntry = (day: Day, sold: readonly Part[] | string): ProposedEntry => ({
  type_od: "produit_constate_avance",
  date_piece: day,
  libelle: "Ventes facturées d’avance",
  ...nextYearsPart,
  lignes: typeof sold === "string" ? untold(sold, "487") : setAside("487", sold),
});

/** Where most of what a company sells stands: whoever looks for "honoraires" finds those that he pays. */
const mostSold = (balances: Balances): string =>
  held(balances, /^70[1-8]/).toSorted((one, other) => one.amount - other.amount)[0]?.account ?? "";

/** Holidays that were earned and not yet taken. */
export const owesHolidays = (balances: Balances): boolean => sumOf(held(balances, /^641/)) > 0;

/** What a later bill tells of the year, on the side of its account that waits for it. */
const awaited = (account: string, parts: readonly Part[]) =>
  parts.length > 0 && linesOf([...parts, { account, amount: negate(sumOf(parts)) }]);

const partsOn = (accounts: RegExp, parts: readonly Part[]) =>
  parts.filter(({ account }) => accounts.test(account));

/** What no paper of the year tells, and its result lacks: each kind to be filled in, but for what later bills tell. */
export const entriesToComplete = (
  day: Day,
  balances: Balances,
  billedLate: readonly Part[],
): readonly ProposedEntry[] => [
  prepaidEntry(day),
  {
    type_od: "charge_a_payer",
    date_piece: day,
    libelle: "Facture à recevoir",
    justification: "Achat de l’exercice, facturé après sa fin",
    needs_reversal: true,
    lignes: awaited("408", partsOn(/^6/, billedLate)) || untold("", "408"),
  },
  {
    type_od: "produit_a_recevoir",
    date_piece: day,
    libelle: "Facture à établir",
    justification: "Vente de l’exercice, facturée après sa fin",
    needs_reversal: true,
    lignes: awaited("418", partsOn(/^7/, billedLate)) || untold("418", mostSold(balances)),
  },
  billedAheadEntry(day, mostSold(balances)),
  ...(owesHolidays(balances)
    ? [
        {
          type_od: "charge_a_payer",
          date_piece: day,
          libelle: "Congés dus aux salariés",
          justification: "Congés acquis et pas encore pris à la fin de l’exercice",
          needs_reversal: true,
          lignes: untold(accounts.wages, "4282", accounts.socialCharges, "4382"),
        } as const,
      ]
    : []),
];

/** What a loan has cost since its last instalment; null where its table doesn't tell. */
export const interestEntry = (day: Day, interest: Cents | null): ProposedEntry => {
  const amount = interest && toEuros(interest);
  return {
    type_od: "charge_a_payer",
    date_piece: day,
    libelle: "Intérêts courus des emprunts",
    justification: "Intérêts depuis la dernière échéance, payés avec la suivante",
    needs_reversal: true,
    lignes: [
      { compte: accounts.interest, debit: amount, credit: null },
      { compte: accounts.accruedInterest, debit: null, credit: amount },
    ],
  };
};

/** Takes back the provision for customers who have paid since. */
export const paidAfterAllEntry = (day: Day, parts: readonly Part[]): ProposedEntry => ({
  type_od: "autre",
  date_piece: day,
  libelle: "Reprise de la dépréciation de créances réglées",
  justification: "Les clients concernés ont payé",
  lignes: linesOf([...parts, { account: accounts.provisionBack, amount: negate(sumOf(parts)) }]),
});

/** What a bank account held before the first entries is its owner's. */
export const firstMoneyEntry = (
  day: Day,
  banks: readonly Part[],
  soleTrader: boolean,
): ProposedEntry => ({
  type_od: "autre",
  date_piece: day,
  libelle: "Solde de la banque avant le premier relevé",
  justification: "Argent qui se trouvait déjà sur le compte, d’après le relevé",
  lignes: linesOf([
    ...banks,
    { account: ownerAccount({ soleTrader }), amount: negate(sumOf(banks)) },
  ]),
});

/** Equipment that the owner had before: the company owes him its worth. */
export const broughtEntry = (
  day: Day,
  parts: readonly Part[],
  soleTrader: boolean,
): ProposedEntry => ({
  type_od: "autre",
  date_piece: day,
  libelle: "Équipement apporté",
  justification: "Équipement que vous aviez déjà, apporté pour sa valeur de ce jour",
  lignes: linesOf([
    ...parts,
    { account: ownerAccount({ soleTrader }), amount: negate(sumOf(parts)) },
  ]),
});

/** VAT of goods that were bought in a franchise: people alone know how much of them is left. */
export const deductedStockEntry = (day: Day, account: string): ProposedEntry => ({
  type_od: "autre",
  date_piece: day,
  libelle: "TVA des stocks à la sortie de la franchise",
  justification: "TVA des marchandises en stock le premier jour avec TVA, d’après leurs factures",
  lignes: [accounts.vatOnPurchases, account].map((compte) => ({
    compte,
    debit: null,
    credit: null,
  })),
});

/** The same of equipment. It keeps its price, and what it loses each year: the tax office takes this VAT as income. */
export const deductedEquipmentEntry = (day: Day, vat: Cents, reason: string): ProposedEntry => {
  const amount = vat > 0 ? toEuros(vat) : null;
  return {
    type_od: "autre",
    date_piece: day,
    libelle: "TVA du matériel à la sortie de la franchise",
    justification: reason,
    lignes: [
      { compte: accounts.vatOnAssets, debit: amount, credit: null },
      { compte: accounts.otherIncome, debit: null, credit: amount },
    ],
  };
};

export const stockReason =
  "Inventaire de ce qui était en stock ou encore en route, au prix d’achat hors taxes, transport et douane compris";

/** The kinds that the books know; goods for resale where they know none. */
export const toBeCounted = (held: readonly HeldStock[]): ProposedEntry["stock"] =>
  (held.length > 0 ? held : [{ kind: "37" }]).map(({ kind }) => ({ compte: kind, montant: null }));

/** What was in stock on the last day of an exercise, or when it began. */
export const stockEntry = (
  type_od: "variation_stock" | "stock_depart",
  day: Day,
  stock: ProposedEntry["stock"],
): ProposedEntry => ({
  type_od,
  date_piece: day,
  libelle: `Stock au ${formatDay(day)}`,
  justification: stockReason,
  ...(stock && { stock }),
});

/** What the VAT accounts hold becomes one debt to the state, or one credit. */
export function vatEntry(balances: Balances, accounts: RegExp, year: PeriodRecord): ProposedEntry {
  const vat = held(balances, accounts);
  const left = sumOf(vat);
  const label = year.label.toLowerCase();
  return {
    type_od: "tva_liquidation",
    date_piece: year.end_date,
    libelle: `Liquidation de TVA, ${label}`,
    justification: `Solde des comptes de TVA après les déclarations de l’${label}`,
    lignes: linesOf([...emptied(vat), { account: left < 0 ? "44551" : "44567", amount: left }]),
  };
}

/** What the year before set aside on these accounts can have been one thing alone. */
const chargeOf = Object.entries({
  [accounts.accruedInterest]: accounts.interest,
  4282: accounts.wages,
  4382: accounts.socialCharges,
});

/**
 * Takes accruals of the year before back, on the day that brought them. Where nothing tells what they were taken
 * from, its account is left open, but for the VAT in them.
 */
export function reversalEntry(carried: readonly CarriedAccrual[]): ProposedEntry {
  const taken = new Map<string, Cents>();
  return {
    type_od: "autre",
    date_piece: carried.map(({ since }) => since).toSorted()[0] ?? "",
    libelle: "Reprise des régularisations de l’exercice précédent",
    justification: "Elles appartiennent à cet exercice, ou ses factures les remplacent.",
    lignes: carried.flatMap(({ account, held, from, vat }) => {
      const own = held.map(({ third_party_id, amount }) => ({
        account,
        amount: negate(toCents(amount)),
        ...(third_party_id && { third_party_id }),
      }));
      const missing = negate(sumOf(own));
      const known = (from ?? []).map((part) => ({ ...part, amount: negate(toCents(part.amount)) }));
      if (known.length > 0 && sumOf(known) === missing) return linesOf([...own, ...known]);
      const left = vat && add(toCents(vat.amount), taken.get(vat.account) ?? noCents);
      const back = negate(vatWithin(left ?? noCents, missing));
      if (vat) taken.set(vat.account, add(taken.get(vat.account) ?? noCents, back));
      return linesOf([
        ...own,
        { account: vat?.account ?? "", amount: back },
        {
          account: chargeOf.find(([accrued]) => account.startsWith(accrued))?.[1] ?? "",
          amount: subtract(missing, back),
        },
      ]);
    }),
  };
}

/** Some programs keep VAT there that waits for payments, too: bills of 120 hold 20 at most, but for the cents of each. */
function vatWithin(vat: Cents, billed: Cents): Cents {
  const most = Math.round(Math.abs(billed) / 6);
  return Math.abs(vat) - most < 10 ? vat : ((most * Math.sign(vat)) as Cents);
}
