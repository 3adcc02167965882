/*
 * Builds the data of invoices, receipts, payslips and property tax notices, from which their
 * papers are printed later. A PieceWriter belongs to one company and keeps a running count that
 * invoices and receipts share, so the order of calls decides their numbers. Amounts come in
 * ready-made from the caller; nothing here computes tax. The helpers for cents and bank spelling
 * also serve the story, which must round and name things the same way.
 */
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import type { Nature } from "../../platform/accounting/records/labels";
import type { CompanyProfile } from "./companies";
import type { Trade } from "./trades";

/** A piece as somebody reads it; its paper is made from the same data. */
export interface Piece {
  /** Name of its file, without ending. */
  readonly name: string;
  readonly nature: Nature;
  readonly day: Day;
  readonly data: Readonly<Record<string, unknown>>;
  readonly paper: "pdf" | "photo" | "csv";
  /** Nobody has read it yet. */
  readonly isUnread?: true;
  /** What the user answers to its questions, by their codes. */
  readonly answers?: Readonly<Record<string, object>>;
  /** What is recorded from it besides. */
  readonly record?: { readonly entity: string; readonly params: Readonly<Record<string, unknown>> };
}

export interface Sum {
  readonly net: number;
  readonly gross: number;
}

/** Writes the pieces of one company, each with a number of its own. */
export class PieceWriter {
  /**
   * Raised before use, so the first number is 1. A piece that the caller then drops has still used
   * up its number, which leaves gaps but no duplicates.
   */
  private count = 0;

  constructor(private readonly company: CompanyProfile) {}

  invoice(trade: Trade, day: Day, sum: Sum): Piece {
    this.count += 1;
    const { company } = this;
    // The direction of the trade swaps sender and receiver and chooses the prefix: FA for sales,
    // the party's initials for purchases, as in GDP-2025-0003 for Garage du Pont Neuf.
    const sells = trade.nature === "FACTURE_CLIENT";
    const us = { nom: company.name, registration_number: company.siren };
    const them = { nom: trade.party, country_code: trade.country ?? "FR" };
    const initials = sells ? "FA" : initialsOf(trade.party);
    const number = `${initials}-${day.slice(0, 4)}-${String(this.count).padStart(4, "0")}`;
    return {
      name: sells ? number : `${bankName(trade.party).slice(0, 40)} ${number}`,
      nature: trade.nature,
      day,
      paper: "pdf",
      data: {
        description: trade.what,
        numero_facture: number,
        date_facture: day,
        date_echeance: addDays(day, 30),
        accounting_category: trade.category,
        montants: amountsOf(trade, sum),
        sender: sells ? us : them,
        receiver: sells ? them : trade.toManager ? { nom: company.manager } : us,
        ...(trade.currency && { devise: trade.currency.code, booking_rate: trade.currency.rate }),
        ...trade.details,
      },
    };
  }

  /**
   * The shared count gives both names: at count 5 the file is IMG_2005 and the ticket number is
   * 40035.
   */
  receipt(trade: Trade, day: Day, sum: Sum): Piece {
    this.count += 1;
    return {
      name: `IMG_${2000 + this.count}`,
      nature: "FRAIS",
      day,
      paper: trade.photo ? "photo" : "pdf",
      data: {
        date_frais: day,
        emetteur: trade.party,
        description: trade.what,
        numero_ticket: String(40_000 + this.count * 7),
        accounting_category: trade.category,
        settlement_channel: "bank",
        montants: amountsOf(trade, sum),
        ...trade.details,
      },
    };
  }

  /**
   * Dated on the last day of the month, so a payslip of the month under way is still in the future
   * until that day.
   */
  payslip(employe: string, first: Day, pay: Pay): Piece {
    const day = endOfMonth(first);
    return {
      name: `Bulletin ${employe} ${first.slice(0, 7)}`,
      nature: "BULLETIN_PAIE",
      day,
      paper: "pdf",
      data: {
        periode: day,
        employe,
        employeur: this.company.name,
        salaire_brut: pay.gross,
        cotisations_salariales: pay.own,
        cotisations_patronales: pay.employer,
        prelevement_source: pay.tax,
        net_a_payer: pay.net,
      },
    };
  }

  propertyTax(day: Day, until: Day, montant_a_payer: number): Piece {
    return {
      name: `Avis CFE ${day.slice(0, 4)}`,
      nature: "AVIS_FISCAL",
      day,
      paper: "pdf",
      data: {
        type_impot: "CFE",
        organisme_emetteur: "DGFIP",
        date_emission: day,
        date_limite: until,
        montant_a_payer,
      },
    };
  }
}

/**
 * The net is gross less own and tax; the employer's share comes on top and is not taken from it.
 */
export interface Pay {
  readonly gross: number;
  readonly own: number;
  readonly employer: number;
  readonly tax: number;
  readonly net: number;
}

/**
 * Without a rate there is no detail_ht, and the paper shows the total alone.
 */
function amountsOf({ vat }: Trade, { net, gross: ttc }: Sum) {
  return vat
    ? { ttc, has_taxes: true, detail_ht: [{ montant_ht: net, taux_tva: vat }] }
    : { ttc, has_taxes: false };
}

/**
 * Halves go up, also below zero: 0.125 gives 0.13 but -0.125 gives -0.12. Round the positive
 * amount first and negate it afterwards, as due does.
 */
export const toCent = (euros: number) => Math.round(euros * 100) / 100;

/** As banks write names. */
export const bankName = (name: string) =>
  name
    .normalize("NFD")
    .replace(/[^\w .&-]/g, "")
    .toUpperCase()
    .slice(0, 60);

/**
 * Works on the bank spelling, where NFD has split accents from their letters and the filter has
 * dropped them, so É counts as E.
 */
const initialsOf = (name: string) =>
  bankName(name)
    .split(/\W+/)
    .map((word) => word.charAt(0))
    .join("")
    .slice(0, 3);
