/*
 * Builds the printed page and the electronic form from the same invoice object and hands both to
 * print, so the two can't tell different invoices.
 */
import type { PrintedDocument } from "../printing/document";
import { print } from "../printing/print";
import { electronicInvoice } from "./electronic-invoice";
import type { SalesInvoice } from "./invoice";
import { invoicePaper } from "./paper";

/** The paper with the electronic invoice inside. */
export function writeInvoice(
  invoice: SalesInvoice,
  head: Pick<PrintedDocument, "company" | "madeOn">,
): Promise<Uint8Array> {
  return print(invoicePaper(invoice, head), electronicInvoice(invoice));
}
