import type { PrintedDocument } from "../printing/document";
import { print } from "../printing/print";
import { electronicInvoice } from "./electronic-invoice";
import type { SalesInvoice } from "./invoice";
import { invoicePaper } from "./paper";

const name = "factur-x.xml";
const namespace = "urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#";

/** By this accounting programs recognise what the file holds. */
const properties = [
  ["DocumentType", "INVOICE", "The type of the hybrid document in capital letters"],
  ["DocumentFileName", name, "The name of the embedded XML document"],
  ["Version", "1.0", "The actual version of the standard applying to the embedded XML document"],
  ["ConformanceLevel", "BASIC", "The conformance level of the embedded XML document"],
] as const;

/** Archives want names of their own explained. */
const metadata = `<rdf:Description rdf:about="" xmlns:fx="${namespace}">
      ${properties.map(([property, value]) => `<fx:${property}>${value}</fx:${property}>`).join("\n      ")}
    </rdf:Description>
    <rdf:Description rdf:about=""
      xmlns:pdfaExtension="http://www.aiim.org/pdfa/ns/extension/"
      xmlns:pdfaSchema="http://www.aiim.org/pdfa/ns/schema#"
      xmlns:pdfaProperty="http://www.aiim.org/pdfa/ns/property#">
      <pdfaExtension:schemas><rdf:Bag><rdf:li rdf:parseType="Resource">
        <pdfaSchema:schema>Factur-X PDFA Extension Schema</pdfaSchema:schema>
        <pdfaSchema:namespaceURI>${namespace}</pdfaSchema:namespaceURI>
        <pdfaSchema:prefix>fx</pdfaSchema:prefix>
        <pdfaSchema:property><rdf:Seq>
          ${properties
            .map(
              ([property, , description]) => `<rdf:li rdf:parseType="Resource">
            <pdfaProperty:name>${property}</pdfaProperty:name>
            <pdfaProperty:valueType>Text</pdfaProperty:valueType>
            <pdfaProperty:category>external</pdfaProperty:category>
            <pdfaProperty:description>${description}</pdfaProperty:description>
          </rdf:li>`,
            )
            .join("\n          ")}
        </rdf:Seq></pdfaSchema:property>
      </rdf:li></rdf:Bag></pdfaExtension:schemas>
    </rdf:Description>`;

/** The paper with the electronic invoice inside. */
export function writeInvoice(
  invoice: SalesInvoice,
  head: Pick<PrintedDocument, "company" | "period" | "madeOn">,
): Promise<Uint8Array> {
  return print(invoicePaper(invoice, head), {
    name,
    type: "text/xml",
    description: "Facture électronique",
    content: electronicInvoice(invoice),
    metadata,
  });
}
