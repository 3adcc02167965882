import type { BankTransactionRecord } from "../records/bank";
import { type Day, daysBetween } from "../records/days";
import type { Nature } from "../records/labels";
import type { DirectCategory } from "../records/reconciliation";
import { isOfTill } from "../records/settling";
import { type Payer, type ToldMeans, unknownPayer } from "../records/takings";
import { joined } from "../records/texts";
import type { BilledRent } from "./billed-rents";

export type Movement = Pick<BankTransactionRecord, "id" | "amount" | "label" | "operation_date">;

export interface PayablePiece {
  /** Of opening balances, which hold the debts of many, with the id of the third party and, of several, its account. */
  readonly id: string;
  readonly nature: Nature;
  readonly date: string | null;
  /** When it has to be paid, if it says so. */
  readonly due?: string | null;
  readonly party: string | null;
  readonly number: string | null;
  readonly file: string | null;
  readonly category: string | null;
  /** Of its party. */
  readonly country?: string | null;
  /**
   * What a closing tells of whose sales it counts, a credit note of who paid it back, a receipt of whose expense it
   * was, and the statement of a card service of the invoice that was paid by card.
   */
  readonly says?: string | null;
  /** And of how its customers paid. */
  readonly means?: ToldMeans | null;
  /** Of a till's closing or a service's statement: which one it is of. */
  readonly source?: string | null;
  /** Platforms whose sales its till has, and those whose it doesn't, as its owner said. */
  readonly platforms?: {
    readonly counted: string | null;
    readonly apart: string | null;
  } | null;
  /** It adds up what was paid, whenever that was sold. */
  readonly is_of_payments?: boolean | null;
  /** Of a till that prints orders of platforms too: what they came to, and whose they are by the platforms' statements. */
  readonly orders?: {
    readonly says: string;
    readonly sold: number;
    /** Of several platforms, whose parts the till doesn't tell. */
    readonly is_shared?: boolean;
    /** Customers may have paid when they booked, and come weeks later. */
    readonly is_ahead?: boolean;
  } | null;
  /** For this payer: his money may come before these sales. */
  readonly isAhead?: boolean;
  /** A till's closing that counts the day of this card payout, even if all its cards are paid. */
  readonly isOfDay?: boolean;
  /** What statements come to that tell some of a closing's sales once more. */
  readonly restated?: readonly number[] | null;
  /** Ids of the movements that paid its deposit, which has no bill of its own. */
  readonly deposits?: readonly string[] | null;
  /** By these ids, what card services kept of it. */
  readonly kept?: Readonly<Record<string, number>> | null;
  /** With its VAT, what an invoice takes off as a deposit that has neither a bill nor a payment yet. */
  readonly untold_deposit?: number | null;
  readonly open: number;
  /** What was paid of it, and may come back. */
  readonly paid: number;
  /** What is open has to come back. */
  readonly is_overpaid: boolean;
  readonly is_foreign: boolean;
  /** An entry ended it, as a lost debt or a discount: money that comes now belongs to what it gave up. */
  readonly is_given_up?: boolean;
  /** What an insurer was said to have paid to its garage, of what is paid. */
  readonly insured?: number | null;
  /** 1 when money comes in for it, -1 when it goes out. */
  readonly sign: number;
  /** Ids of the items that settle it. */
  readonly items: readonly string[];
}

/** One that may be paid already, as what is open tells. */
export interface PaidPiece extends PayablePiece {
  /** By their ids, movements that pay it already (true) and those of the same sum as one that does. */
  readonly movements: Readonly<Record<string, boolean>>;
  /** Of a till's closing, the card payouts of its days. */
  readonly payouts?: readonly string[] | null;
}

export interface OpenMovement {
  readonly id: string;
  readonly date: string | null;
  readonly label: string;
  /** Negative for what leaves the account. */
  readonly amount: number;
  /** The account and, where a statement has several parts, its part. */
  readonly place: string;
  readonly bank: string | null;
  /** On the suspense account, until its piece comes. */
  readonly waits: boolean;
}

/** A deposit for a lease, a hire or a loan, whichever way it went. */
export type SuretyMove = Pick<OpenMovement, "label" | "amount" | "date">;

export interface UsualCategory {
  readonly category: string;
  readonly date: string;
  /** That one is given back by this one. */
  readonly is_undone: boolean;
  /** None of about this sum was told yet. */
  readonly is_of_other_sum?: boolean;
  /** To the cent. */
  readonly is_of_same_sum?: boolean;
  /** That one bore the same number, as of a contract. */
  readonly is_of_same_file?: boolean;
}

export interface TaxDebt {
  readonly category: "tva_paiement" | "impot_benefice";
  readonly sum: number;
  /** What is owed of this tax altogether, and not what one return says. */
  readonly is_all: boolean;
}

/** The closing that counts the sales of a day on which a customer got money back, less that. */
export interface NetClosing {
  readonly id: string;
  readonly name: string;
  /** Who paid such sales into the very account that the money left, as the bank words it. */
  readonly customers: readonly string[];
}

/** A customer's invoice that was put aside, for a till or a card service counts its sale; credit notes are below zero. */
export interface CountedInvoice {
  readonly id: string;
  readonly nature: Nature;
  readonly date: Day | null;
  readonly due: Day | null;
  readonly party: string;
  readonly number: string | null;
  readonly amount: number;
  /** What no payment is known for. */
  readonly unpaid: number;
  /** Its customer paid where he bought; nothing where it doesn't say. */
  readonly is_paid_there: boolean | null;
  /** What counts it, and whose that is. */
  readonly paper: string;
  readonly source: string | null;
}

export interface Manager {
  readonly name: string;
  /** Gets payslips, as staff do. */
  readonly is_employed: boolean;
}

/** All that proposals for a movement go by. */
export interface Known {
  readonly pieces: readonly PayablePiece[];
  readonly movements: readonly OpenMovement[];
  readonly categories: readonly DirectCategory[];
  /** What movements of the same text were explained by. */
  readonly usual: readonly UsualCategory[];
  readonly managers: readonly Manager[];
  /** Of the statutes, and not paid in yet. */
  readonly unpaidCapital: number;
  readonly payer: Payer;
  /** As the bank words him; none where it names nobody, as of a cheque. */
  readonly payee: string | null;
  /** Whom else this money may come from, or go to. */
  readonly parties: readonly string[];
  /** Whose bills speak of vouchers. */
  readonly issuers: readonly string[];
  /** Who takes premiums, by his bills or by what the bank writes of them. */
  readonly insurers: readonly string[];
  readonly taxes: readonly TaxDebt[];
  readonly rents: readonly BilledRent[];
  /** Money that a bank keeps for a while, by its amounts. */
  readonly deposits: readonly number[];
  /** The same of landlords, and of who hires something out. */
  readonly sureties: readonly number[];
  /** Deposits that were told as such, or that the bank calls so. */
  readonly suretyMoves: readonly SuretyMove[];
  readonly netClosing: NetClosing | undefined;
  readonly counted: readonly CountedInvoice[];
  /** The own name. */
  readonly company: string;
  /** The day from which its books are kept here, if it sold and bought before. */
  readonly begun: Day | null;
  /** The last one of the micro regime, while contributions for it are paid. */
  readonly microYear: string | null;
  /** Cash was taken or spent through it. */
  readonly hasTill: boolean;
  /** Wages or their contributions are in its books. */
  readonly hasStaff: boolean;
}

export const nothingKnown: Known = {
  pieces: [],
  movements: [],
  categories: [],
  usual: [],
  managers: [],
  unpaidCapital: 0,
  payer: unknownPayer,
  payee: null,
  parties: [],
  issuers: [],
  insurers: [],
  taxes: [],
  rents: [],
  deposits: [],
  sureties: [],
  suretyMoves: [],
  netClosing: undefined,
  counted: [],
  company: "",
  begun: null,
  microYear: null,
  hasTill: false,
  hasStaff: true,
};

export const pieceName = ({
  party,
  number,
  file,
  id,
}: Pick<PayablePiece, "party" | "number" | "file" | "id">) => joined(party, number ?? file) || id;

/** To a customer, unlike what a till or a platform adds up. */
export const isBilled = ({ nature, party }: Pick<PayablePiece, "nature" | "party">) =>
  nature === "FACTURE_CLIENT" && !isOfTill(party);

/** What was told as paid by an insurer is open again: it may be what the company pays now. */
export const isInsured = ({ open, insured }: Pick<PayablePiece, "open" | "insured">) =>
  open > 0 && Boolean(insured);

/** Debts of the former books, which have no piece, bear the id of who owes them. */
export const isFormerDebt = ({ id }: Pick<PayablePiece, "id">) => id.includes(" ");

/** Of former debts, what all customers or all suppliers owed in one sum: "Fournisseurs repris à l’ouverture". */
export const isOfAll = (piece: Pick<PayablePiece, "id" | "party">) =>
  isFormerDebt(piece) && (isOfTill(piece.party) || /^fournisseurs?\b/i.test(piece.party ?? ""));

/** In days; what has no date is far away. */
export const distance = (one: string | null | undefined, other: string | null | undefined) =>
  one && other ? Math.abs(daysBetween(one, other)) : 10_000;

export const fitsSide = ({ side }: DirectCategory, { amount }: Pick<Movement, "amount">) =>
  !side || side === (amount > 0 ? "IN" : "OUT");
