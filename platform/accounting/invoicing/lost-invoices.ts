import { createHash } from "node:crypto";
import { readdir, readFile, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { z } from "zod";
import { runByItself } from "../changes/refresh-periods";
import type { Company } from "../core/company";
import type { Reader, Transaction } from "../core/database";
import { addressIn } from "../core/files";
import { isRestored, unmarkSchema } from "../core/restored";
import { type Call, type ChangeCall, changes } from "../core/tool";
import { checkedData } from "../pieces/data";
import { invoiceNumber, isNumberGiven, type Sequence } from "../pieces/invoice-series";
import { loadSeller } from "../pieces/seller";
import { depositsOf } from "./deposits";
import { dataOf } from "./invoice-data";
import { readInvoice } from "./read-invoice";
import { usualCategory } from "./usual-sale";

interface Paper {
  /** Address in the company's folder. */
  readonly path: string;
  readonly nature: "FACTURE_CLIENT" | "ACOMPTE_CLIENT";
  readonly sequence: Sequence;
}

/** Numbers that no page has heard of yet: the agent may be the first to open restored books. */
const untold = new WeakMap<Company, readonly string[]>();

/**
 * Customers have invoices that were sent after a backup was written. Once it is restored the books
 * lack them, but their papers still lie in the folder: they come back under the numbers that are
 * printed on them, before another one can get these.
 */
export async function bringInvoicesBack(call: ChangeCall): Promise<void> {
  const { tx, company } = call;
  const books = await tx.first<{ is_restored: boolean }>(isRestored);
  if (!books?.is_restored) return;
  const numbers: string[] = [];
  for (const paper of await unknownPapers(call)) {
    if (await isNumberGiven(tx, paper.sequence)) continue;
    const content = await readFile(join(company.folder, paper.path));
    await record(tx, paper, content);
    numbers.push(invoiceNumber(paper.sequence));
  }
  await tx.run(unmarkSchema);
  if (numbers.length === 0) return;
  call.detail(numbers.sort().join(", "));
  call.onSuccess(async () => {
    untold.set(company, numbers);
  });
}

async function record(tx: Transaction, paper: Paper, content: Uint8Array): Promise<void> {
  const { path, nature, sequence } = paper;
  const own = await ownInvoice(tx, paper, content);
  // One that another program wrote is still to be read, but its number is given all the same.
  const data = own ?? {
    numero_facture: invoiceNumber(sequence),
    date_facture: path.replace(/^pieces.(\d{4}).(\d{2}).*/, "$1-$2-01"),
  };
  const source_file_id = await tx.insert("source_file", {
    storage_url: path,
    filename: basename(path),
    type: "PDF",
    mime_type: "application/pdf",
    sha256: createHash("sha256").update(content).digest("hex"),
    size: content.length,
    extract_json: data,
    metadata: own && { generated: true },
  });
  await tx.insert("document", {
    source_file_id,
    nature,
    doc_date: data.date_facture,
    metadata: own && { sequence },
  });
}

/** What the books knew of an invoice that the company itself wrote. */
async function ownInvoice(tx: Reader, { nature, sequence }: Paper, content: Uint8Array) {
  const invoice = await readInvoice(content).catch(() => undefined);
  if (invoice?.number !== invoiceNumber(sequence)) return undefined;
  const seller = await loadSeller(tx, invoice.issue_date);
  if (invoice.seller_siren !== seller.siren) return undefined;
  const { name } = invoice.buyer;
  const category = await usualCategory(tx, name, undefined);
  const data = dataOf({ ...invoice, seller }, sequence, category, await depositsOf(tx, name));
  return checkedData(nature, data);
}

const written =
  /^pieces\/\d{4}\/\d{2}\/(?<nature>(?:FACTURE|ACOMPTE)_CLIENT)\/(?<prefix>[\p{L}\p{N}_-]{1,12})-(?<year>\d{4})-(?<number>\d{1,9})(?: \(\d+\))?\.pdf$/u;

/** Papers under the name of an invoice that the books don't know, the lowest number first. */
async function unknownPapers({ tx, company: { folder } }: ChangeCall): Promise<Paper[]> {
  const known = await tx.all<{ storage_url: string }>(
    "SELECT storage_url FROM source_file WHERE storage_url ~ '_CLIENT[/\\\\]'",
  );
  const addresses = new Set(known.map(({ storage_url }) => addressIn(folder, storage_url)));
  const files = await readdir(join(folder, "pieces"), { recursive: true }).catch(() => []);
  const papers = files.flatMap((file) => {
    const path = `pieces/${file.replaceAll("\\", "/")}`;
    const { nature, prefix = "", year = "", number = "" } = written.exec(path)?.groups ?? {};
    if (!nature || addresses.has(path)) return [];
    const digits = number.length;
    const sequence = { prefix, year, number: Number(number), ...(digits !== 4 && { digits }) };
    return [{ path, nature: nature as Paper["nature"], sequence }];
  });
  const dated = await Promise.all(
    papers.map(async (paper) => ({ paper, ...(await stat(join(folder, paper.path))) })),
  );
  // Of one that was written anew the last paper counts.
  return dated
    .sort((a, b) => a.paper.sequence.number - b.paper.sequence.number || b.mtimeMs - a.mtimeMs)
    .map(({ paper }) => paper);
}

const bringBack = changes({
  label: "Factures reprises après une restauration",
  params: z.object({}),
  run: (_, call) => bringInvoicesBack(call),
});

/** For a company that opens: nobody asks for it. Tells a page which ones came back. */
export async function completeRestored({ company, caller }: Call): Promise<readonly string[]> {
  const books = await company.database.read((tx) => tx.first<{ is_restored: boolean }>(isRestored));
  if (books?.is_restored) {
    await runByItself(company, bringBack, { name: "invoice_action", domain: "documents" });
  }
  if (caller.actor !== "USER") return [];
  const numbers = untold.get(company) ?? [];
  untold.delete(company);
  return numbers;
}
