import { randomUUID } from "node:crypto";
import { readFile } from "node:fs/promises";
import type { PDFDocument } from "@cantoo/pdf-lib";
import { escaped } from "../core/xml";

/** A file for programs inside the paper for people. */
export interface Attachment {
  readonly name: string;
  readonly type: string;
  readonly description: string;
  readonly content: string;
  /** What programs recognise it by, as descriptions in the metadata of the document. */
  readonly metadata: string;
}

const colours = new URL("./srgb.icc", import.meta.url);

/**
 * Makes a document that can still be read when nobody knows today's programs, as the law wants of
 * accounts for ten years: PDF/A-3, which also lets it hold other files.
 */
export async function makeLasting(
  pdf: PDFDocument,
  { title, author }: { readonly title: string; readonly author: string },
  attachment?: Attachment,
): Promise<Uint8Array> {
  const { AFRelationship, PDFHexString, PDFName, PDFString } = await import("@cantoo/pdf-lib");
  const { catalog, context } = pdf;
  const now = new Date();
  const encode = (text: string) => new TextEncoder().encode(text);
  pdf.setTitle(title);
  pdf.setAuthor(author);
  pdf.setLanguage("fr-FR");
  pdf.setCreationDate(now);
  pdf.setModificationDate(now);

  const profile = context.flateStream(await readFile(colours), { N: 3 });
  const intent = context.obj({
    Type: "OutputIntent",
    S: "GTS_PDFA1",
    OutputConditionIdentifier: PDFString.of("sRGB"),
    Info: PDFString.of("sRGB"),
    DestOutputProfile: context.register(profile),
  });
  catalog.set(PDFName.of("OutputIntents"), context.obj([context.register(intent)]));

  if (attachment) {
    await pdf.attach(encode(attachment.content), attachment.name, {
      mimeType: attachment.type,
      description: attachment.description,
      creationDate: now,
      modificationDate: now,
      afRelationship: AFRelationship.Alternative,
    });
  }
  const metadata = context.stream(encode(metadataOf(title, author, now, attachment)), {
    Type: "Metadata",
    Subtype: "XML",
  });
  catalog.set(PDFName.of("Metadata"), context.register(metadata));
  // The books know files by their content: equal papers of one second are still two.
  const id = PDFHexString.of(randomUUID().replaceAll("-", ""));
  context.trailerInfo.ID = context.obj([id, id]);
  return pdf.save();
}

/** Title, author and dates are those of the document itself, else archives refuse it. */
function metadataOf(title: string, author: string, date: Date, attachment?: Attachment): string {
  const moment = `${date.toISOString().slice(0, 19)}Z`;
  return `<?xpacket begin="\ufeff" id="W5M0MpCehiHzreSzNTczkc9d"?>
<x:xmpmeta xmlns:x="adobe:ns:meta/">
  <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
    <rdf:Description rdf:about="" xmlns:pdfaid="http://www.aiim.org/pdfa/ns/id/">
      <pdfaid:part>3</pdfaid:part>
      <pdfaid:conformance>B</pdfaid:conformance>
    </rdf:Description>
    <rdf:Description rdf:about="" xmlns:dc="http://purl.org/dc/elements/1.1/">
      <dc:title><rdf:Alt><rdf:li xml:lang="x-default">${escaped(title)}</rdf:li></rdf:Alt></dc:title>
      <dc:creator><rdf:Seq><rdf:li>${escaped(author)}</rdf:li></rdf:Seq></dc:creator>
    </rdf:Description>
    <rdf:Description rdf:about="" xmlns:xmp="http://ns.adobe.com/xap/1.0/">
      <xmp:CreateDate>${moment}</xmp:CreateDate>
      <xmp:ModifyDate>${moment}</xmp:ModifyDate>
    </rdf:Description>
    ${attachment?.metadata ?? ""}
  </rdf:RDF>
</x:xmpmeta>
<?xpacket end="w"?>`;
}
