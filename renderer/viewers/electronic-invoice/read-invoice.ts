/*
 * Turns the XML of an invoice in one of two standards into strings ready to be drawn. The name of
 * the root element picks a table of paths, and the same reading code then follows these paths, so
 * that a difference between the standards is mostly one of data. Dates, amounts and figures are
 * put into French form on the way. What the file doesn't say becomes an empty string or, among the
 * totals, is left out.
 */
import { formatDay } from "../../../platform/accounting/records/days";
import { formatAmount, toCents } from "../../../platform/accounting/records/money";

/** An electronic invoice, written as people read it. */
export interface ElectronicInvoice {
  readonly title: string;
  readonly date: string;
  readonly due: string;
  readonly seller: string;
  readonly buyer: string;
  readonly lines: readonly {
    readonly name: string;
    readonly quantity: string;
    readonly price: string;
    /**
     * Without the percent sign, which is added when it is drawn; empty if the line names no rate.
     */
    readonly rate: string;
    readonly net: string;
  }[];
  readonly totals: readonly (readonly [label: string, amount: string])[];
}

/** Where each of the two standards has what an invoice says; one name after the other leads down. */
interface Places {
  readonly number: string;
  readonly type: string;
  readonly date: string;
  readonly due: string;
  readonly currency: string;
  readonly seller: string;
  readonly buyer: string;
  /**
   * Leads from the root to all the invoice lines. The paths from name to lineNet start at one such
   * line, the others at the root.
   */
  readonly line: string;
  readonly name: string;
  readonly quantity: string;
  readonly price: string;
  readonly rate: string;
  readonly lineNet: string;
  readonly net: string;
  readonly vat: string;
  readonly gross: string;
  readonly left: string;
}

const trade = "SupplyChainTradeTransaction";
const settlement = `${trade} ApplicableHeaderTradeSettlement`;
const sums = `${settlement} SpecifiedTradeSettlementHeaderMonetarySummation`;
const crossIndustry: Places = {
  number: "ExchangedDocument ID",
  type: "ExchangedDocument TypeCode",
  date: "ExchangedDocument IssueDateTime DateTimeString",
  due: `${settlement} SpecifiedTradePaymentTerms DueDateDateTime DateTimeString`,
  currency: `${settlement} InvoiceCurrencyCode`,
  seller: `${trade} ApplicableHeaderTradeAgreement SellerTradeParty Name`,
  buyer: `${trade} ApplicableHeaderTradeAgreement BuyerTradeParty Name`,
  line: `${trade} IncludedSupplyChainTradeLineItem`,
  name: "SpecifiedTradeProduct Name",
  quantity: "SpecifiedLineTradeDelivery BilledQuantity",
  price: "SpecifiedLineTradeAgreement NetPriceProductTradePrice ChargeAmount",
  rate: "SpecifiedLineTradeSettlement ApplicableTradeTax RateApplicablePercent",
  lineNet:
    "SpecifiedLineTradeSettlement SpecifiedTradeSettlementLineMonetarySummation LineTotalAmount",
  net: `${sums} TaxBasisTotalAmount`,
  vat: `${sums} TaxTotalAmount`,
  gross: `${sums} GrandTotalAmount`,
  left: `${sums} DuePayableAmount`,
};

/**
 * Credit notes have the same structure with other names for type, line and quantity. Called while
 * the module loads, so it must stand above the table of standards.
 */
const universal = (kind: "Invoice" | "CreditNote"): Places => ({
  number: "ID",
  type: `${kind}TypeCode`,
  date: "IssueDate",
  due: "DueDate",
  currency: "DocumentCurrencyCode",
  seller: "AccountingSupplierParty Party PartyLegalEntity RegistrationName",
  buyer: "AccountingCustomerParty Party PartyLegalEntity RegistrationName",
  line: `${kind}Line`,
  name: "Item Name",
  quantity: kind === "Invoice" ? "InvoicedQuantity" : "CreditedQuantity",
  price: "Price PriceAmount",
  rate: "Item ClassifiedTaxCategory Percent",
  lineNet: "LineExtensionAmount",
  net: "LegalMonetaryTotal TaxExclusiveAmount",
  vat: "TaxTotal TaxAmount",
  gross: "LegalMonetaryTotal TaxInclusiveAmount",
  left: "LegalMonetaryTotal PayableAmount",
});

/**
 * Keys are the root's local name, without its prefix.
 */
const standards: Readonly<Record<string, Places>> = {
  CrossIndustryInvoice: crossIndustry,
  Invoice: universal("Invoice"),
  CreditNote: universal("CreditNote"),
};

/** Nothing for other files: a bank's XML is shown as it is. */
export function readElectronicInvoice(text: string): ElectronicInvoice | undefined {
  const root = new DOMParser().parseFromString(text, "application/xml").documentElement;
  // A plain lookup would also find inherited keys: a root called "constructor" would give a
  // function instead of paths.
  const places = Object.hasOwn(standards, root.localName) ? standards[root.localName] : undefined;
  // A number and a total with tax are the least that an invoice needs; this also turns away broken
  // XML that lacks them.
  if (!places || !textAt(root, places.number) || !textAt(root, places.gross)) return undefined;
  const currency = textAt(root, places.currency) || "EUR";
  // An empty amount stays empty instead of becoming a zero. For other currencies the code takes
  // the place of the sign, so "USD" stands where "€" was.
  const money = (amount: string) =>
    amount && formatAmount(toCents(amount)).replace("€", currency === "EUR" ? "€" : currency);
  // Type 381 makes an "Avoir" even under an Invoice root.
  const isCredit = textAt(root, places.type) === "381" || root.localName === "CreditNote";
  return {
    title: `${isCredit ? "Avoir" : "Facture"} ${textAt(root, places.number)}`,
    date: day(textAt(root, places.date)),
    due: day(textAt(root, places.due)),
    seller: textAt(root, places.seller),
    buyer: textAt(root, places.buyer),
    lines: elementsAt(root, places.line).map((line) => ({
      name: textAt(line, places.name),
      quantity: textAt(line, places.quantity).replace(/\.0+$/, "").replace(".", ","),
      price: money(textAt(line, places.price)),
      rate: textAt(line, places.rate).replace(/\.0+$/, "").replace(".", ","),
      net: money(textAt(line, places.lineNet)),
    })),
    totals: (
      [
        ["Total HT", places.net],
        ["TVA", places.vat],
        ["Total TTC", places.gross],
        ["Reste à payer", places.left],
      ] as const
    ).flatMap(([label, place]) => {
      // An absent amount gives an empty list, which flatMap drops along with its label.
      const amount = money(textAt(root, place));
      return amount ? [[label, amount] as const] : [];
    }),
  };
}

/** "20261103" in one of the standards, "2026-11-03" in the other. */
const day = (text: string) => {
  // The dashes are optional and the end is open, so a time zone or hour after the day is ignored.
  // "20261103" gives 2026, 11 and 03; a text that doesn't match is returned as it stands.
  const [, year, month, date] = /^(\d{4})-?(\d\d)-?(\d\d)/.exec(text) ?? [];
  return year ? formatDay(`${year}-${month}-${date}`) : text;
};

/**
 * Goes down one level for each name, through direct children only: "ID" finds the invoice's own
 * number and not one nested in a party. Several matches at a level are all followed, in document
 * order, and a missing step gives an empty list.
 */
function elementsAt(from: Element, place: string): readonly Element[] {
  return place
    .split(" ")
    .reduce<readonly Element[]>(
      (found, name) =>
        found.flatMap(({ children }) =>
          [...children].filter(({ localName }) => localName === name),
        ),
      [from],
    );
}

/**
 * Takes the first match where several exist, and an empty string where there is none, so callers
 * can test the result directly.
 */
const textAt = (from: Element, place: string) =>
  elementsAt(from, place)[0]?.textContent?.trim() ?? "";
