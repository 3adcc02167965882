import type { Data } from "../../platform/accounting/pieces/facts";
import { addDays, type Day, todayIso } from "../../platform/accounting/records/days";
import { taxed, untaxed } from "../../platform/accounting/testing/monthly-papers";
import {
  type Explain,
  type Movement,
  made,
  openMovements,
  statement,
  type Telling,
} from "../../platform/accounting/testing/tellings";
import * as usual from "../../platform/accounting/testing/usual-papers";

/** Short names bear the year of the books, which is the last one: "Loyer 03/YYYY". */
const inYear = (text = "") => text.replace("YYYY", String(Number(todayIso().slice(0, 4)) - 1));

/** Something that reaches the books, with the movement of the bank by which it was paid. */
export interface Told extends Telling {
  readonly moved?: Movement;
}

type Means = "card" | "debit" | "transfer" | "owner" | "till" | "later";

export interface More {
  readonly number?: string;
  /** In percent; 0 where the paper tells none. */
  readonly vat?: number;
  readonly by?: Means;
  /** When the bank moved it. */
  readonly on?: string;
  /** Other data of the paper. */
  readonly data?: Data;
}

const channels = {
  card: "bank",
  debit: "bank",
  transfer: "bank",
  owner: "manager_personal_455",
  till: "company_cash_530",
  later: "billed_later",
} as const satisfies Record<Means, string>;

const words: Partial<Record<Means, string>> = {
  card: "CB",
  debit: "PRLV SEPA",
  transfer: "VIR SEPA",
};

const later = (day: string, days: number): string => addDays(`2025-${day}` as Day, days).slice(5);

const capitals = (name: string) => name.normalize("NFD").replace(/\p{M}/gu, "").toUpperCase();

/** As banks write it: a card the next day, the others within the week. */
function movedBy(by: Means, name: string, day: string, amount: number, on?: string) {
  const how = words[by];
  if (!how) return {};
  const moved: Movement = [
    on ?? later(day, by === "card" ? 1 : 5),
    `${how} ${capitals(name)}`,
    amount,
  ];
  return { moved };
}

const amounts = (total: number, vat = 20) =>
  vat > 0 ? taxed(total / (1 + vat / 100), vat) : { ...untaxed(total), montant_non_taxable: total };

type Paper = readonly [party: string, day: string, total: number, category: string, more?: More];

/** An invoice; its total is with VAT. */
export function bill(...[party, day, total, category, more = {}]: Paper): Told {
  const { number = `F${day.replace("-", "")}-${total}`, by = "transfer" } = more;
  return {
    ...usual.bill({
      sender: { nom: party },
      date_facture: day,
      numero_facture: inYear(number),
      accounting_category: category,
      montants: amounts(total, more.vat),
      ...(by !== "transfer" && by !== "debit" && { settlement_channel: channels[by] }),
      ...more.data,
    }),
    ...movedBy(by, party, day, -total, more.on),
  };
}

/** A receipt or a card's slip. */
export function ticket(...[party, day, total, category, more = {}]: Paper): Told {
  const { number, by = "card" } = more;
  return {
    ...usual.receipt({
      emetteur: party,
      date_frais: day,
      accounting_category: category,
      montants: amounts(total, more.vat),
      settlement_channel: channels[by],
      ...(number && { numero_ticket: inYear(number) }),
      ...more.data,
    }),
    ...movedBy(by, party, day, -total, more.on),
  };
}

export function credit(...[party, day, total, category, more = {}]: Paper): Told {
  const { number = `AV${day.replace("-", "")}`, by = "transfer" } = more;
  return {
    ...usual.credit({
      sender: { nom: party },
      date_facture: day,
      numero_facture: inYear(number),
      accounting_category: category,
      montants: amounts(total, more.vat),
      ...more.data,
    }),
    ...movedBy(by, party, day, total, more.on),
  };
}

type Sold = readonly [customer: string, day: string, total: number, more?: More];

const sold = ([customer, day, total, more = {}]: Sold): Data => ({
  receiver: { nom: customer },
  date_facture: day,
  numero_facture: inYear(more.number) || `V${day.replace("-", "")}-${total}`,
  montants: amounts(total, more.vat),
  ...more.data,
});

export function sale(...told: Sold): Told {
  const [customer, day, total, { by = "transfer", on } = {}] = told;
  return { ...usual.sale(sold(told)), ...movedBy(by, customer, day, total, on) };
}

export function soldBack(...told: Sold): Told {
  const [customer, day, total, { by = "transfer", on } = {}] = told;
  return { ...usual.soldBack(sold(told)), ...movedBy(by, customer, day, -total, on) };
}

type Closing = readonly [
  number: string,
  day: string,
  total: number,
  more?: More & { payer?: string },
];

/** What a till, a card reader or a platform counts, paid out in one sum. */
export function closing(...[number, day, total, more = {}]: Closing): Told {
  const { by = "card", payer = "REMISE CB", on = later(day, 1) } = more;
  return {
    ...usual.takings(inYear(number), day, total / 1.2, {
      settlement_channel: channels[by],
      ...more.data,
    }),
    ...(by === "card" && { moved: [on, payer, total] }),
  };
}

export function notice(tax: string, day: string, total: number, more: More = {}): Told {
  const { by = "debit", number, on } = more;
  return {
    ...usual.notice(tax, total, {
      date_emission: day,
      ...(number && { reference_avis: number }),
      ...more.data,
    }),
    ...movedBy(by, `DGFIP ${tax}`, day, -total, on),
  };
}

export function payslip(employee: string, day: string, gross: number, more: More = {}): Told {
  const net = gross * 0.75;
  const wages = {
    salaire_brut: gross,
    cotisations_salariales: gross * 0.22,
    cotisations_patronales: gross * 0.4,
    prelevement_source: gross * 0.03,
    net_a_payer: net,
  };
  return {
    ...usual.payslip(day, employee, { ...wages, ...more.data }),
    ...movedBy("transfer", `SALAIRE ${employee}`, day, -net, more.on),
  };
}

/** A payment that its owner explained without a paper. */
export const explained = (moved: Movement, explain: Explain): Told =>
  made(async (desk) => {
    const id = await statement(moved).tell(desk);
    for (const open of await openMovements(desk, id)) await explain(desk, open);
    return id;
  });

/** The same paper, paid only once or in another way. */
export const unpaid = ({ moved: _, ...told }: Told): Told => told;
