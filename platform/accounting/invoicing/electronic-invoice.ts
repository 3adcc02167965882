/*
 * Turns a sales invoice into the XML text of a cross-industry invoice. Small helpers build
 * elements as strings, and an element without content vanishes together with any parent it leaves
 * empty, so optional fields need no conditions of their own. The main function first settles how
 * the untaxed part is classified, then writes the document header, the lines, the two parties, the
 * delivery and the settlement. Totals come from the same lines that are printed, so the sums
 * follow from them.
 */
import type { Seller } from "../pieces/seller";
import type { Day } from "../records/days";
import { lineNet, totalsOf } from "../records/invoice-lines";
import { type Cents, noCents, toEuros } from "../records/money";
import { sirenIn } from "../records/names";
import { type Buyer, type SalesInvoice, vatNumberOf } from "./invoice";

/**
 * A string is text or a finished element; a list holds finished elements, with undefined where one
 * was left out.
 */
type Content = string | readonly (Content | undefined)[];

/** An element with its text or its children; none when there is nothing to say. */
function tag(
  name: string,
  content: Content | null | undefined,
  attributes = "",
): string | undefined {
  // Only a bare string is escaped; the members of a list are taken as finished XML. Free text
  // therefore has to be passed as a string, never inside a list. An amount of "0.00" is not empty
  // and stays, while null, an empty string or a list of nothing drops the element.
  const inner = typeof content === "string" ? escaped(content) : joined(content ?? []);
  if (!inner) return undefined;
  return `<${name}${attributes && ` ${attributes}`}>${inner}</${name}>`;
}

function joined(content: readonly (Content | undefined)[]): string {
  return content.map((one) => (typeof one === "string" ? one : one ? joined(one) : "")).join("");
}

/**
 * First removes the characters that XML 1.0 does not allow even when escaped. The ampersand has to
 * be replaced before the angle brackets, or the entities made for these would be escaped a second
 * time. Quotes stay as they are: attributes are literals in this code and never take text from an
 * invoice.
 */
function escaped(text: string): string {
  return text
    .replace(/[^\t\n\r\u0020-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu, "")
    .replace(/&/g, "&amp;")
    .replace(/</g, "&lt;")
    .replace(/>/g, "&gt;");
}

const euros = (amount: Cents) => toEuros(amount).toFixed(2);

/**
 * The format takes the day without dashes: 2026-03-01 becomes 20260301.
 */
const date = (name: string, day: Day) =>
  tag(name, [tag("udt:DateTimeString", day.replaceAll("-", ""), 'format="102"')]);

const address = ({ postal_code, street, city }: Seller | Buyer, country: string) =>
  tag("ram:PostalTradeAddress", [
    tag("ram:PostcodeCode", postal_code),
    tag("ram:LineOne", street),
    tag("ram:CityName", city),
    tag("ram:CountryID", country),
  ]);

/** French companies are named by their SIREN, others as their register does. */
const registration = (number: string | null) => {
  // A SIRET is cut down to the SIREN it holds, under its scheme. Any other number goes out without
  // a scheme, and with null the whole organization disappears.
  const siren = sirenIn(number);
  return tag("ram:SpecifiedLegalOrganization", [
    siren ? tag("ram:ID", siren, 'schemeID="0002"') : tag("ram:ID", number),
  ]);
};

/** The invoice for programs: the cross-industry invoice of the United Nations, basic profile. */
export function electronicInvoice(invoice: SalesInvoice): string {
  const { number, issue_date, due_date, seller, buyer, lines, notes, exemption } = invoice;
  const { net, vat, gross, rates } = totalsOf(lines);
  // Outside the scope of the tax nothing else may speak of it, neither a rate nor a VAT number.
  const isOutside = exemption.category === "O" && rates.every(({ rate }) => rate === 0);
  // Category O cannot stand beside taxed lines. With one line at 0% and one at 20%, isOutside is
  // false, so the first is marked E and the second S.
  const untaxed = exemption.category === "O" && !isOutside ? "E" : exemption.category;
  // Used for the lines and for the summary by rate, so that both give the same category for a
  // rate.
  const tax = (rate: number) => [
    tag("ram:CategoryCode", rate > 0 ? "S" : untaxed),
    isOutside ? undefined : tag("ram:RateApplicablePercent", String(rate)),
  ];
  const vatRegistration = (number: string | null) =>
    isOutside
      ? undefined
      : tag("ram:SpecifiedTaxRegistration", [tag("ram:ID", number, 'schemeID="VA"')]);
  const withinUnion = untaxed === "K" && rates.some(({ rate }) => rate === 0);
  // The schema prescribes the order of the elements, so this order has to be kept. A discount of
  // 50 is written as a price of 50 with a quantity of -1, and its line total stays -50.00. On a
  // paid invoice of 120, the prepaid amount is 120.00 and the amount due 0.00; otherwise no
  // prepaid amount is written and the whole 120.00 is due.
  const body = [
    tag("rsm:ExchangedDocumentContext", [
      tag("ram:GuidelineSpecifiedDocumentContextParameter", [
        tag("ram:ID", "urn:cen.eu:en16931:2017#compliant#urn:factur-x.eu:1p0:basic"),
      ]),
    ]),
    tag("rsm:ExchangedDocument", [
      tag("ram:ID", number),
      tag("ram:TypeCode", invoice.is_deposit ? "386" : "380"),
      date("ram:IssueDateTime", issue_date),
      tag("ram:IncludedNote", [tag("ram:Content", notes)]),
    ]),
    tag("rsm:SupplyChainTradeTransaction", [
      ...lines.map((line, index) =>
        tag("ram:IncludedSupplyChainTradeLineItem", [
          tag("ram:AssociatedDocumentLineDocument", [tag("ram:LineID", String(index + 1))]),
          tag("ram:SpecifiedTradeProduct", [tag("ram:Name", line.description)]),
          tag("ram:SpecifiedLineTradeAgreement", [
            tag("ram:NetPriceProductTradePrice", [
              tag("ram:ChargeAmount", String(Math.abs(line.unit_price))),
            ]),
          ]),
          tag("ram:SpecifiedLineTradeDelivery", [
            // The standard takes no price below zero: a discount has a quantity below zero instead.
            tag(
              "ram:BilledQuantity",
              String(line.quantity * (line.unit_price < 0 ? -1 : 1)),
              'unitCode="C62"',
            ),
          ]),
          tag("ram:SpecifiedLineTradeSettlement", [
            tag("ram:ApplicableTradeTax", [tag("ram:TypeCode", "VAT"), ...tax(line.vat_rate)]),
            tag("ram:SpecifiedTradeSettlementLineMonetarySummation", [
              tag("ram:LineTotalAmount", euros(lineNet(line))),
            ]),
          ]),
        ]),
      ),
      tag("ram:ApplicableHeaderTradeAgreement", [
        tag("ram:SellerTradeParty", [
          tag("ram:Name", seller.name),
          registration(seller.siren),
          address(seller, "FR"),
          vatRegistration(vatNumberOf(seller)),
        ]),
        tag("ram:BuyerTradeParty", [
          tag("ram:Name", buyer.name),
          registration(buyer.siret),
          address(buyer, buyer.country_code),
          tag("ram:URIUniversalCommunication", [tag("ram:URIID", buyer.email, 'schemeID="EM"')]),
          vatRegistration(buyer.vat_number),
        ]),
      ]),
      // A supply within the Union has to say when it goes where.
      withinUnion
        ? tag("ram:ApplicableHeaderTradeDelivery", [
            tag("ram:ShipToTradeParty", [address(buyer, buyer.country_code)]),
            tag("ram:ActualDeliverySupplyChainEvent", [date("ram:OccurrenceDateTime", issue_date)]),
          ])
        : "<ram:ApplicableHeaderTradeDelivery/>",
      tag("ram:ApplicableHeaderTradeSettlement", [
        tag("ram:InvoiceCurrencyCode", "EUR"),
        seller.iban
          ? tag("ram:SpecifiedTradeSettlementPaymentMeans", [
              tag("ram:TypeCode", "30"),
              tag("ram:PayeePartyCreditorFinancialAccount", [tag("ram:IBANID", seller.iban)]),
            ])
          : undefined,
        ...rates.map((one) =>
          tag("ram:ApplicableTradeTax", [
            tag("ram:CalculatedAmount", euros(one.vat)),
            tag("ram:TypeCode", "VAT"),
            one.rate === 0 ? tag("ram:ExemptionReason", exemption.reason) : undefined,
            tag("ram:BasisAmount", euros(one.net)),
            ...tax(one.rate),
          ]),
        ),
        tag("ram:SpecifiedTradePaymentTerms", [date("ram:DueDateDateTime", due_date)]),
        tag("ram:SpecifiedTradeSettlementHeaderMonetarySummation", [
          tag("ram:LineTotalAmount", euros(net)),
          tag("ram:TaxBasisTotalAmount", euros(net)),
          tag("ram:TaxTotalAmount", euros(vat), 'currencyID="EUR"'),
          tag("ram:GrandTotalAmount", euros(gross)),
          invoice.is_paid ? tag("ram:TotalPrepaidAmount", euros(gross)) : undefined,
          tag("ram:DuePayableAmount", euros(invoice.is_paid ? noCents : gross)),
        ]),
      ]),
    ]),
  ];
  // Each prefix used in a tag name above has to be declared here, or the document cannot be
  // parsed.
  const namespaces = [
    'xmlns:rsm="urn:un:unece:uncefact:data:standard:CrossIndustryInvoice:100"',
    'xmlns:ram="urn:un:unece:uncefact:data:standard:ReusableAggregateBusinessInformationEntity:100"',
    'xmlns:udt="urn:un:unece:uncefact:data:standard:UnqualifiedDataType:100"',
  ].join(" ");
  // The body goes through joined and not through tag's text branch, as its elements are already
  // escaped.
  return `<?xml version="1.0" encoding="UTF-8"?>\n<rsm:CrossIndustryInvoice ${namespaces}>${joined(body)}</rsm:CrossIndustryInvoice>\n`;
}
