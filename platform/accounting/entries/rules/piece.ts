import {
  accounts,
  isKeptByThirdParty,
  type Journal,
  ourAccount,
  ownerAccount,
  resultAccount,
} from "../../core/accounts";
import { advanceCategory } from "../../pieces/amount-lines";
import { awaitedFor } from "../../pieces/awaited-bill";
import { type CompanyFacts, chargedVatOn, isManager, isOwnSide } from "../../pieces/company-facts";
import type { EntryFacts, InvoiceFacts, Piece } from "../../pieces/facts";
import { countedOf, recoverableVat } from "../../pieces/qualification";
import type { Day } from "../../records/days";
import { natureLabel } from "../../records/labels";
import type { Chart } from "./chart";
import type { Employer } from "./employer";
import { balanceOf, credit, debit, type Entry, type Line } from "./entry";
import { bookInvoice, type InvoiceTerms } from "./invoice";
import { bookPayslip } from "./payslip";
import { bookTaxNotice } from "./tax-notice";

/** What the rules know beside the pieces. */
export interface Books {
  /** As they are for what happened on a day, by the company's settings of then. */
  on(day: Day | undefined): Books;
  readonly chart: Chart;
  readonly company: CompanyFacts | undefined;
  readonly employer: Employer;
  /** On which exercises begin. */
  readonly firstDays: ReadonlySet<Day>;
  /** On which something of a day is booked: what founders paid before the company's first day, on that one. */
  dayOf(day: Day): Day;
  nameOf(thirdPartyId: string | null): string | undefined;
  idOf(thirdPartyName: string | undefined): string | null;
  /** Whose an invoice is that an entry names; undefined once it is gone. */
  partyOf(pieceId: string | undefined): string | null | undefined;
  assetsOf(pieceId: string): InvoiceTerms["assets"];
  /** What the deposits that a bill takes off had deducted of their VAT, in percent: it may be passed on to a client. */
  deductedBefore(piece: Piece): number | undefined;
  /** This piece was wholly paid in a month before its own. */
  readonly isPaidAhead?: boolean;
}

/** A piece as the books see it. */
export interface BookedPiece {
  readonly label: string;
  /** Its number; the legal export has a reference on every entry. */
  readonly reference: string;
  /** Its own entry; none for what is no accounting document. */
  readonly entry: Entry | undefined;
  /** Account on which it waits for its payment. */
  readonly account: string;
  readonly thirdPartyId: string | null;
  /** VAT that falls due with its payment. */
  readonly waiting: readonly Line[];
}

export function bookPiece(piece: Piece, books: Books): BookedPiece {
  const { facts, nature, thirdPartyId } = piece;
  const number = facts.kind === "invoice" ? facts.number : undefined;
  const subject = books.nameOf(thirdPartyId) ?? facts.label ?? natureLabel(nature);
  const label = [subject, number].filter(Boolean).join(" ");
  const reference = number ?? natureLabel(nature);
  const booking = bookFacts(piece, books);
  return {
    label,
    reference,
    account: booking?.account ?? accounts.waiting,
    thirdPartyId: booking?.thirdPartyId ?? null,
    waiting: booking?.waiting ?? [],
    entry:
      booking && facts.date && booking.lines.some(({ amount }) => amount !== 0)
        ? {
            journal: booking.journal,
            date: books.dayOf(facts.date),
            label,
            reference,
            voucherDate: facts.date,
            lines: booking.lines,
          }
        : undefined,
  };
}

interface Booking extends Pick<BookedPiece, "account" | "thirdPartyId" | "waiting"> {
  readonly journal: Journal;
  readonly lines: readonly Line[];
}

function bookFacts(piece: Piece, books: Books): Booking | undefined {
  const { facts, thirdPartyId } = piece;
  switch (facts.kind) {
    case "invoice": {
      const journal = facts.side === "sale" ? "VE" : "AC";
      return {
        journal,
        thirdPartyId,
        ...bookInvoice(facts, invoiceTerms(piece, facts, books)),
      };
    }
    case "payslip": {
      const lines = bookPayslip(facts, thirdPartyId);
      return { journal: "PA", lines, account: accounts.staff, thirdPartyId, waiting: [] };
    }
    case "tax_notice": {
      const lines = bookTaxNotice(facts, books.employer);
      const account = accounts.otherTaxes;
      return { journal: "OD", lines, account, thirdPartyId: null, waiting: [] };
    }
    case "entry": {
      const opening = piece.nature === "OPENING_BALANCES";
      // Other programs give their accounts more digits.
      const accountOf = (code: string) =>
        opening ? ourAccount(books.chart.nearest(code)) : books.chart.check(code);
      const written = writtenLines(facts, accountOf, books);
      const lines =
        opening && books.firstDays.has(facts.date ?? "") ? withoutResult(written) : written;
      // A mileage claim is paid back to whom it credits.
      const owed = lines.find(({ account, amount }) => account.startsWith("4") && amount < 0);
      return {
        journal: opening ? "AN" : "OD",
        lines,
        account: owed?.account ?? ownerAccount(books.company),
        thirdPartyId: owed?.thirdPartyId ?? null,
        waiting: [],
      };
    }
    default:
      return undefined;
  }
}

function invoiceTerms(
  piece: Piece,
  facts: InvoiceFacts,
  { chart, company, assetsOf, deductedBefore, isPaidAhead }: Books,
): InvoiceTerms {
  const { id, qualification, thirdPartyId, answers } = piece;
  const chargesVat = chargedVatOn(company, facts.date);
  const isTooLate = answers.counted_later?.answer === "without_vat";
  return {
    chart,
    thirdPartyId,
    chargesVat,
    standardVat: company?.standardVat ?? 20,
    ownerAccount: ownerAccount(company),
    recoverable: (category) =>
      (category === advanceCategory && chargesVat ? deductedBefore(piece) : undefined) ??
      (isTooLate ? 0 : recoverableVat(facts, qualification, category, chargesVat)),
    professional: (category) =>
      professionalPart(facts, countedOf(qualification, category), company, category),
    assets: assetsOf(id),
    awaitedBill: awaitedFor(answers),
    isPaidAhead,
  };
}

/** In percent. The rest is private, and whoever owns the company bears it. */
function professionalPart(
  { receiver }: InvoiceFacts,
  { deduction_mode, rate }: ReturnType<typeof countedOf>,
  company: CompanyFacts | undefined,
  category: string | undefined,
): number {
  if (!company) return 100;
  if (receiver && isManager(receiver, company) && !isOwnSide(receiver, company)) return rate;
  // Fines are the company's own cost, though the tax office counts none of it. So is the meal of
  // its manager; a sole trader eats at his own expense.
  if (category === "amende" || (deduction_mode === "bracket" && !company.soleTrader)) return 100;
  return rate;
}

/**
 * Balances taken over at the start of a year: of the former one's charges and income only the
 * result goes on. Taken over in the middle of a year they still count.
 */
function withoutResult(lines: readonly Line[]): Line[] {
  const ofResult = lines.filter(({ account }) => /^[67]/.test(account));
  const result = balanceOf(ofResult);
  const others = lines.filter((line) => !ofResult.includes(line));
  return result === 0 ? others : [...others, debit(resultAccount(result), result)];
}

function writtenLines(
  { lines }: EntryFacts,
  accountOf: (code: string) => string,
  { idOf, partyOf }: Books,
): Line[] {
  return lines.flatMap(({ account, label, thirdParty, settles, ...amounts }) => {
    const code = accountOf(account);
    const owner = partyOf(settles);
    const details = {
      label,
      ...(isKeptByThirdParty(code) && { thirdPartyId: owner ?? idOf(thirdParty) }),
      ...(owner !== undefined && { settles }),
    };
    return [debit(code, amounts.debit, details), credit(code, amounts.credit, details)].filter(
      ({ amount }) => amount !== 0,
    );
  });
}
