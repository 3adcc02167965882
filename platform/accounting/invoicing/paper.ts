/*
 * Turns an invoice into the description of a printed page: title, the two parties, key figures,
 * the lines, the totals and the closing paragraphs. It reads and writes nothing itself; all it
 * shows comes from the invoice and from the head that the caller passes in. Net, VAT and gross are
 * computed once and serve both the key figures and the table of totals, so the two can't disagree.
 * Texts that may be lacking are written as conditions and filtered out later, which keeps empty
 * lines off the paper.
 */
import type { PrintedDocument, TableRow } from "../printing/document";
import { inGroups } from "../records/check-digits";
import { formatDay } from "../records/days";
import { lineNet, totalsOf } from "../records/invoice-lines";
import { formatAmount, noCents, toCents } from "../records/money";
import { sirenIn } from "../records/names";
import { type SalesInvoice, vatNumberOf } from "./invoice";

/**
 * Forces no decimals: 20 prints as "20" and 5.5 as "5,5". A fifth decimal is rounded away on the
 * paper only.
 */
const number = new Intl.NumberFormat("fr-FR", { maximumFractionDigits: 4 });
/**
 * Two decimals at least, up to four for small unit prices: 12.5 becomes "12,50" and 0.1234 stays
 * "0,1234".
 */
const price = new Intl.NumberFormat("fr-FR", {
  minimumFractionDigits: 2,
  maximumFractionDigits: 4,
});

/**
 * Gives the French name for a region code; a text that doesn't have the form of such a code makes
 * it throw.
 */
const countries = new Intl.DisplayNames("fr", { type: "region" });

/** Below zero with the sign that amounts have. */
const told = (format: Intl.NumberFormat, value: number) =>
  format.format(value).replace("-", "\u2212");

const registerOf = (number: string) => {
  if (!sirenIn(number)) return "N°";
  // Spaces and other signs are dropped before counting, so "123 456 789" has nine digits and
  // counts as a SIREN.
  return number.replace(/\D/g, "").length === 9 ? "SIREN" : "SIRET";
};

/** The invoice for people, with everything that French law wants on it. */
export function invoicePaper(
  invoice: SalesInvoice,
  head: Pick<PrintedDocument, "company" | "madeOn">,
): PrintedDocument {
  const { seller, buyer, lines, notes, issue_date, due_date, is_paid } = invoice;
  const { net, vat, gross, rates } = totalsOf(lines);
  const title = `Facture ${invoice.is_deposit ? "d’acompte " : ""}${invoice.number}`;
  // Drops null, undefined, false and empty texts, which is why callers can put a condition with &&
  // right into the list.
  const present = (...texts: readonly (string | null | undefined | false)[]) =>
    texts.filter((text): text is string => Boolean(text));
  // When both postal code and city are lacking, the second text is empty and goes when the outer
  // list is filtered.
  const place = (at: typeof seller | typeof buyer) => [
    at.street,
    present(at.postal_code, at.city).join(" "),
  ];
  // Only null means that there is no capital; a capital of 0 is still printed.
  const capital = seller.capital !== null && formatAmount(toCents(seller.capital));
  // One VAT row per rate above zero. A group at 0 % gets none, so an invoice wholly without VAT
  // goes from "Total HT" straight to the total.
  const totals: TableRow[] = [
    ["Total HT", formatAmount(net)],
    ...rates
      .filter(({ rate }) => rate > 0)
      .map((one) => [
        `TVA ${number.format(one.rate)} % sur ${formatAmount(one.net)}`,
        formatAmount(one.vat),
      ]),
  ].map((cells) => ({ cells }));
  // Entries whose condition fails stay in here as false or empty values until the paragraphs are
  // built, where they are dropped together with the blank lines of the notes. The reason for the
  // exemption is printed as soon as one group of lines is at 0 %, even beside taxed ones.
  const terms = [
    rates.some(({ rate }) => rate === 0) && `${invoice.exemption.reason}.`,
    is_paid && "Facture acquittée.",
    !is_paid && seller.iban && `Règlement par virement\u00a0: ${inGroups(seller.iban)}.`,
    "En cas de retard, pénalités au triple du taux d’intérêt légal et indemnité forfaitaire de 40\u00a0€ pour frais de recouvrement. Pas d’escompte pour paiement anticipé.",
  ];
  // The head is spread first, so that the fields named after it win.
  return {
    ...head,
    // The seller's years say nothing to a customer.
    period: "",
    title,
    parts: [
      [
        { kind: "heading", level: 1, text: title },
        {
          kind: "parties",
          parties: [
            {
              label: "Vendeur",
              name: seller.name,
              lines: present(
                present(seller.legal_form, capital && `au capital de ${capital}`).join(" "),
                ...place(seller),
                `SIREN ${seller.siren}${seller.registered_in ? ` RCS ${seller.registered_in}` : ""}`,
                seller.charges_vat && `TVA ${vatNumberOf(seller)}`,
              ),
            },
            {
              label: "Client",
              name: buyer.name,
              lines: present(
                ...place(buyer),
                buyer.country_code !== "FR" && countries.of(buyer.country_code),
                buyer.siret && `${registerOf(buyer.siret)} ${buyer.siret}`,
                buyer.vat_number && `TVA ${buyer.vat_number}`,
                buyer.email,
              ),
            },
          ],
        },
        {
          kind: "figures",
          items: [
            { label: "Date", value: formatDay(issue_date) },
            ...(is_paid
              ? [
                  { label: "Déjà payé", value: formatAmount(gross) },
                  { label: "À payer", value: formatAmount(noCents) },
                ]
              : [
                  { label: "Échéance", value: formatDay(due_date) },
                  { label: vat > 0 ? "À payer TTC" : "À payer", value: formatAmount(gross) },
                ]),
          ],
        },
        {
          kind: "table",
          columns: [
            { label: "Description", align: "left" },
            { label: "Quantité", align: "right" },
            { label: "Prix unitaire HT", align: "right" },
            { label: "TVA", align: "right" },
            { label: "Total HT", align: "right" },
          ],
          rows: lines.map((line) => ({
            cells: [
              line.description,
              told(number, line.quantity),
              `${told(price, line.unit_price)}\u00a0€`,
              `${number.format(line.vat_rate)} %`,
              formatAmount(lineNet(line)),
            ],
          })),
        },
        {
          kind: "table",
          columns: [
            { label: "", align: "left" },
            { label: "", align: "right" },
          ],
          rows: [
            ...totals,
            { cells: [vat > 0 ? "Total TTC" : "Total", formatAmount(gross)], style: "total" },
          ],
        },
        ...[...(notes?.split("\n") ?? []), ...terms].flatMap((text) =>
          text ? [{ kind: "paragraph" as const, text }] : [],
        ),
      ],
    ],
  };
}
