/*
 * Gets an invoice back from the XML that is attached to its PDF. The attachment is decoded and
 * parsed, its main blocks are looked up by tag name, and each field is then searched within its
 * own block, since the same tag names recur for seller, buyer and lines. A paper without the
 * attachment, or without one of the four main blocks, gives undefined; a single lacking field
 * gives null, an empty text or a default instead.
 */
import { DomUtils, parseDocument } from "htmlparser2";
import type { Day } from "../records/days";
import type { Buyer, SalesInvoice } from "./invoice";

/** What a paper still tells of the invoice that it was written for. */
type ReadInvoice = Pick<
  SalesInvoice,
  "number" | "issue_date" | "due_date" | "notes" | "lines" | "is_paid"
> & {
  /**
   * Enough to tell whose paper it is: bringing invoices back compares it with the seller it loads
   * and takes the other details from there.
   */
  readonly seller_siren: string;
  readonly buyer: Buyer;
};

type Place = Parameters<typeof DomUtils.getElementsByTagName>[1];

/** Reads the electronic half of a paper that the company wrote; nothing when there is none. */
export async function readInvoice(paper: Uint8Array): Promise<ReadInvoice | undefined> {
  const { PDFDocument } = await import("@cantoo/pdf-lib");
  // Without this option the library would put its own producer and modification date into the
  // loaded document.
  const pdf = await PDFDocument.load(paper, { updateMetadata: false });
  const half = pdf.getAttachments().find(({ name }) => name === "factur-x.xml");
  return half && invoiceIn(new TextDecoder().decode(half.data));
}

function invoiceIn(xml: string): ReadInvoice | undefined {
  // XML mode keeps the case of the tag names, on which the lookups below depend.
  const content = parseDocument(xml, { xmlMode: true });
  const [head] = all("rsm:ExchangedDocument", content);
  const [seller] = all("ram:SellerTradeParty", content);
  const [party] = all("ram:BuyerTradeParty", content);
  const [settlement] = all("ram:ApplicableHeaderTradeSettlement", content);
  if (!head || !seller || !party || !settlement) return undefined;
  return {
    number: textOf("ram:ID", head) ?? "",
    issue_date: dayOf("ram:IssueDateTime", head),
    due_date: dayOf("ram:DueDateDateTime", settlement),
    notes: textOf("ram:Content", head),
    is_paid: textOf("ram:TotalPrepaidAmount", settlement) !== null,
    seller_siren: registrationOf(seller) ?? "",
    buyer: {
      name: textOf("ram:Name", party) ?? "",
      siret: registrationOf(party),
      vat_number: textOf("ram:ID", all("ram:SpecifiedTaxRegistration", party)),
      street: textOf("ram:LineOne", party),
      postal_code: textOf("ram:PostcodeCode", party),
      city: textOf("ram:CityName", party),
      country_code: textOf("ram:CountryID", party) ?? "FR",
      email: textOf("ram:URIID", party),
    },
    lines: all("ram:IncludedSupplyChainTradeLineItem", content).map((line) => {
      // A quantity of -1 at 50 comes back as 1 at -50, so the line's net stays -50. A lacking
      // quantity or price counts as 0.
      const quantity = Number(textOf("ram:BilledQuantity", line));
      const price = Number(textOf("ram:ChargeAmount", line));
      return {
        description: textOf("ram:Name", line) ?? "",
        quantity: Math.abs(quantity),
        // The standard writes a discount as a quantity below zero.
        unit_price: quantity < 0 ? -price : price,
        vat_rate: Number(textOf("ram:RateApplicablePercent", line) ?? 0),
      };
    }),
  };
}

/**
 * Searches at any depth and in document order. A place may also be a list of elements; an empty
 * one finds nothing.
 */
const all = (name: string, place: Place) => DomUtils.getElementsByTagName(name, place, true);

/** Of the first element with this name. */
function textOf(name: string, place: Place): string | null {
  const [found] = all(name, place);
  return found ? DomUtils.textContent(found) : null;
}

/**
 * The search is narrowed to the legal organization, as the tax registration has a ram:ID too.
 */
const registrationOf = (party: Place) =>
  textOf("ram:ID", all("ram:SpecifiedLegalOrganization", party));

/**
 * "20240315" becomes "2024-03-15". Text of another form, even with spaces around the digits,
 * passes unchanged, and a lacking date is empty.
 */
const dayOf = (name: string, place: Place): Day =>
  (textOf(name, place) ?? "").replace(/^(\d{4})(\d{2})(\d{2})$/, "$1-$2-$3");
