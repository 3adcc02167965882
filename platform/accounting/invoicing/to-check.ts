/*
 * Reads a sales invoice before it goes out and returns French sentences to show, an empty list
 * meaning there is nothing to say. One check works on the invoice alone, one waits for the
 * printing code to tell which letters it can't draw, and one looks up the latest customer invoice
 * of the year that carries no sequence. A gap in the invoice doesn't throw: the caller decides
 * what to do with the text.
 */
import type { Reader } from "../core/database";
import type { Sequence } from "../pieces/invoice-series";
import { unprintableIn } from "../printing/print";
import {
  formsWithoutShares,
  missingMentions,
  taxedAbroadMention,
  untaxedMention,
} from "../records/invoice-mentions";
import { buysWithoutVat } from "../records/third-parties";
import { type SalesInvoice, untoldExemption } from "./invoice";

/** What its customer or the law will ask for, before it is sent. */
export function lackingOn({
  seller,
  buyer,
  lines,
  exemption,
  notes,
  is_paid,
}: SalesInvoice): string[] {
  // Compares endings, so a longer legal form that ends with one of the listed ones counts as
  // without shares too. Without a legal form, neither capital nor registration is asked for.
  const hasShares =
    seller.legal_form && !formsWithoutShares.some((form) => seller.legal_form?.endsWith(form));
  // Only null is an untold capital: 0 counts as told.
  const gaps = {
    address: !seller.street,
    capital: Boolean(hasShares) && seller.capital === null,
    registered_in: Boolean(hasShares) && !seller.registered_in,
  };
  const hasUntaxed = lines.some(({ vat_rate }) => vat_rate === 0);
  // Categories K and AE ask for the buyer's VAT number only if some line really has rate 0.
  const isUnnumbered = hasUntaxed && /^(K|AE)$/.test(exemption.category) && !buyer.vat_number;
  const mentions = missingMentions(gaps, !buyer.street && !buyer.city, isUnnumbered);
  return [
    ...(mentions ? [`Une facture doit aussi porter ${mentions}.`] : []),
    ...(exemption.reason === untoldExemption && !notes && hasUntaxed ? [untaxedMention] : []),
    ...(buysWithoutVat({ country: buyer.country_code, vatNumber: buyer.vat_number ?? undefined }) &&
    lines.some(({ vat_rate }) => vat_rate !== 0)
      ? [taxedAbroadMention]
      : []),
    ...(seller.iban || is_paid
      ? []
      : ["Elle ne dit pas où payer\u00a0: aucun compte bancaire n’a d’IBAN."]),
  ];
}

/** Names in letters that the paper lacks. */
export async function unprintableOn({ buyer, lines, notes }: SalesInvoice): Promise<string[]> {
  const texts = [
    buyer.name,
    buyer.street,
    buyer.city,
    notes,
    ...lines.map((one) => one.description),
  ];
  const letters = await unprintableIn(texts.join(""));
  if (letters.length === 0) return [];
  return [
    `La facture imprime «\u00a0?\u00a0» à la place de ${letters.slice(0, 10).join(" ")}\u00a0: écrivez ces mots en lettres latines.`,
  ];
}

/** Invoices of another program may bear numbers of their own: "F2026-002". Tills have theirs. */
export async function otherNumbers(tx: Reader, { year }: Sequence, own: string): Promise<string[]> {
  const last = await tx.first<{ number: string }>(
    `SELECT extract_json->>'numero_facture' AS number
     FROM document JOIN source_file file ON file.id = source_file_id
     LEFT JOIN third_party party ON party.id = third_party_id
     WHERE document.id <> $1 AND nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT')
       AND NOT is_of_till(party.name) AND NOT document.metadata ? 'sequence' AND extract_json->>'numero_facture' <> ''
       AND to_char(doc_date, 'YYYY') = $2 ORDER BY doc_date DESC, document.created_at DESC LIMIT 1`,
    [own, year],
  );
  if (!last) return [];
  // With year 2026, "FA-2026-002" gives the beginning "FA": the lazy group leaves the hyphen to
  // the separator. "2026-002" gives an empty beginning, so the year itself becomes the prefix. A
  // number of another shape matches nothing, and the message then suggests no prefix.
  const series = new RegExp(
    `^((?:\\p{L}[\\p{L}\\p{N}_-]{0,11}?)?)[-/. ]?${year}[-/. ]?\\d{1,9}$`,
    "u",
  );
  const [isAlike, beginning] = series.exec(last.number) ?? [];
  const prefix = isAlike && (beginning || year);
  const apart = `Vos factures de ${year} se suivaient autrement («\u00a0${last.number}\u00a0»)\u00a0: celle-ci commence une série à part.`;
  return [
    prefix ? `${apart} Avec le préfixe «\u00a0${prefix}\u00a0», elle prendrait leur suite.` : apart,
  ];
}
