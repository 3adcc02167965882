/*
 * Turns a piece into what the books need of it: its own journal entry, the account on which it
 * waits for payment, and the VAT that this payment will release. The kind of its facts picks the
 * rules, and a shared closure wraps their lines in a dated, labelled entry. Nothing is stored
 * here; the chart, company, names and assets all come in through the books passed along.
 */
import { natureLabel } from "../labels";
import { type Cents, toCents } from "../money";
import { type CompanyFacts, isCompany, isManager } from "../pieces/company-facts";
import type { EntryFacts, InvoiceFacts, Piece } from "../pieces/facts";
import { accounts, isKeptByThirdParty, type Journal } from "./accounts";
import type { Chart } from "./chart";
import { credit, debit, type Entry, type Line } from "./entry";
import { bookInvoice, type InvoiceTerms } from "./invoice";
import { bookPayslip } from "./payslip";
import { bookTaxNotice } from "./tax-notice";

/** What the rules know beside the pieces. */
export interface Books {
  readonly chart: Chart;
  readonly company: CompanyFacts | undefined;
  nameOf(thirdPartyId: string | null): string | undefined;
  idOf(thirdPartyName: string | undefined): string | null;
  assetsOf(pieceId: string): InvoiceTerms["assets"];
}

/** A piece as the books see it. */
export interface BookedPiece {
  readonly label: string;
  /** Its own entry; none for what is no accounting document. */
  readonly entry: Entry | undefined;
  /** Account on which it waits for its payment. */
  readonly account: string;
  /**
   * Null when the account isn't kept by third party, even if the piece names one.
   */
  readonly thirdPartyId: string | null;
  /** VAT that falls due with its payment. */
  readonly waiting: readonly Line[];
}

export function bookPiece(piece: Piece, books: Books): BookedPiece {
  const { facts, thirdPartyId } = piece;
  const number = facts.kind === "invoice" ? facts.number : undefined;
  const subject = books.nameOf(thirdPartyId) ?? facts.label ?? natureLabel(piece.nature);
  const label = [subject, number].filter(Boolean).join(" ");
  // A piece without a date gets no entry, but still reports its account and its waiting VAT.
  const booked = (
    journal: Journal,
    lines: readonly Line[],
    account: string,
    waiting: readonly Line[] = [],
  ) => ({
    label,
    account,
    thirdPartyId: isKeptByThirdParty(account) ? thirdPartyId : null,
    waiting,
    entry: facts.date
      ? {
          journal,
          date: facts.date,
          label,
          reference: number ?? null,
          voucherDate: facts.date,
          lines,
        }
      : undefined,
  });
  switch (facts.kind) {
    case "invoice": {
      const { lines, account, waiting } = bookInvoice(facts, invoiceTerms(piece, facts, books));
      return booked(facts.side === "sale" ? "VE" : "AC", lines, account, waiting);
    }
    case "payslip":
      return booked("PA", bookPayslip(facts, thirdPartyId), accounts.staff);
    case "tax_notice":
      return booked("OD", bookTaxNotice(facts), accounts.otherTaxes);
    case "entry": {
      const lines = writtenLines(facts, books);
      const journal = piece.nature === "OPENING_BALANCES" ? "AN" : "OD";
      // The first credited line tells what is owed and to whom. Its own third party then replaces
      // the piece's, and with no credit at all the partner's account stands in.
      const owed = lines.find(({ amount }) => amount < 0);
      return {
        ...booked(journal, lines, owed?.account ?? accounts.partner),
        thirdPartyId: owed?.thirdPartyId ?? null,
      };
    }
    default:
      return {
        label,
        entry: undefined,
        account: accounts.waiting,
        thirdPartyId: null,
        waiting: [],
      };
  }
}

function invoiceTerms(
  { id, qualification, thirdPartyId }: Piece,
  { receiver, total }: InvoiceFacts,
  { chart, company, assetsOf }: Books,
): InvoiceTerms {
  // A bill in the manager's own name is private but for the part that the rules let through.
  const shared =
    company !== undefined &&
    receiver !== undefined &&
    isManager(receiver, company) &&
    !isCompany(receiver, company);
  const deductible = qualification?.deductible_amount ?? undefined;
  // Without a qualification everything is recoverable; with one, its VAT share counts, or 0 if VAT
  // isn't deductible. A shared bill of 120 with 60 deductible is 50% professional. An unknown or
  // zero total gives 100, which also avoids dividing by zero.
  return {
    chart,
    thirdPartyId,
    chargesVat: company?.chargesVat ?? true,
    recoverable: !qualification ? 100 : qualification.tva_deductible ? qualification.vat_share : 0,
    professional:
      shared && total && deductible !== undefined ? percentage(toCents(deductible), total) : 100,
    assets: assetsOf(id),
  };
}

function percentage(part: Cents, whole: Cents): number {
  return (100 * part) / whole;
}

/**
 * Each written row is tried as a debit and as a credit, and zero amounts are dropped: a row with
 * one side gives one line, a row with both gives two. The third party is looked up only for
 * accounts kept that way.
 */
function writtenLines({ lines }: EntryFacts, { chart, idOf }: Books): Line[] {
  return lines.flatMap(({ account, label, thirdParty, ...amounts }) => {
    const code = chart.check(account);
    const details = { label, ...(isKeptByThirdParty(code) && { thirdPartyId: idOf(thirdParty) }) };
    return [debit(code, amounts.debit, details), credit(code, amounts.credit, details)].filter(
      ({ amount }) => amount !== 0,
    );
  });
}
