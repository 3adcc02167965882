import type { PrintedDocument } from "../printing/document";
import { print } from "../printing/print";
import { electronicInvoice } from "./electronic-invoice";
import type { SalesInvoice } from "./invoice";
import { invoicePaper } from "./paper";

const attachment = "factur-x.xml";

/** By this accounting programs recognise what the file holds. */
const description = `<?xpacket begin="\ufeff" id="W5M0MpCehiHzreSzNTczkc9d"?>
<x:xmpmeta xmlns:x="adobe:ns:meta/">
  <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
    <rdf:Description rdf:about="" xmlns:fx="urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#">
      <fx:DocumentType>INVOICE</fx:DocumentType>
      <fx:DocumentFileName>${attachment}</fx:DocumentFileName>
      <fx:Version>1.0</fx:Version>
      <fx:ConformanceLevel>BASIC</fx:ConformanceLevel>
    </rdf:Description>
  </rdf:RDF>
</x:xmpmeta>
<?xpacket end="w"?>`;

/** The paper with the electronic invoice inside. */
export async function writeInvoice(
  invoice: SalesInvoice,
  head: Pick<PrintedDocument, "company" | "period" | "madeOn">,
): Promise<Uint8Array> {
  const paper = await print(invoicePaper(invoice, head));
  const { AFRelationship, PDFDocument, PDFName } = await import("@cantoo/pdf-lib");
  const pdf = await PDFDocument.load(paper);
  const encode = (text: string) => new TextEncoder().encode(text);
  await pdf.attach(encode(electronicInvoice(invoice)), attachment, {
    mimeType: "text/xml",
    description: "Facture électronique",
    afRelationship: AFRelationship.Alternative,
  });
  const metadata = pdf.context.stream(encode(description), { Type: "Metadata", Subtype: "XML" });
  pdf.catalog.set(PDFName.of("Metadata"), pdf.context.register(metadata));
  return pdf.save();
}
