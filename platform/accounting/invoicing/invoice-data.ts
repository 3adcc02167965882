/*
 * Turns a sales invoice into the record that a read paper would give. The totals come from the
 * lines, and those lines are then written twice: with net amounts and two-decimal rates in
 * `lignes_economiques`, and as they were entered in `facture`, from which a form can be filled
 * again. A negative line is marked as a deposit when it names a number from `deposits` or speaks
 * of one. With an empty `deposits` no line is marked, whatever its text.
 */
import type { Data } from "../pieces/facts";
import type { Sequence } from "../pieces/invoice-series";
import { type InvoiceLine, lineNet, totalsOf } from "../records/invoice-lines";
import { toEuros } from "../records/money";
import { type SalesInvoice, vatNumberOf } from "./invoice";

/** "Acompte versé le 12 mars", typed without its number. */
const saysDeposit = (text: string) => /\b(acomptes?|arrhes)\b/i.test(text);

/** As if it had been read from a file, with what the form asks for again when it is edited. */
export function dataOf(
  invoice: Omit<SalesInvoice, "exemption">,
  sequence: Sequence,
  category: string | undefined,
  deposits: readonly string[],
): Data {
  const { number, issue_date, due_date, seller, buyer, lines, notes } = invoice;
  // Without VAT, `has_taxes` is false and `detail_ht` is left out rather than empty. With 90 net
  // at 20 % and 10 at 5.5 %, `ttc` comes from 118.55 and the detail has the rates "20.00" and
  // "5.50".
  const { gross, vat, rates } = totalsOf(lines);
  // Parts that the buyer lacks stay null here. The form's client gets the same address with the
  // country code added.
  const address = {
    line1: buyer.street,
    postal_code: buyer.postal_code,
    city: buyer.city,
  };
  // What takes a deposit off is no discount: the deposit becomes turnover now.
  const isDeposit = (line: InvoiceLine) =>
    lineNet(line) < 0 &&
    deposits.some((number) => line.description.includes(number) || saysDeposit(line.description));
  // Shared by `receiver` and the form's client. They differ on a missing VAT number: the first
  // drops the key, the second keeps null.
  const party = { nom: buyer.name, registration_number: buyer.siret };
  return {
    description: lines.map(({ description }) => description).join(", "),
    numero_facture: number,
    date_facture: issue_date,
    date_echeance: due_date,
    settlement_channel: "bank",
    ...(category && { accounting_category: category }),
    montants: {
      ttc: toEuros(gross),
      has_taxes: vat !== 0,
      ...(vat !== 0 && {
        detail_ht: rates.map(({ rate, net }) => ({
          montant_ht: toEuros(net),
          taux_tva: rate.toFixed(2),
        })),
      }),
    },
    sender: {
      nom: seller.name,
      registration_number: seller.siren,
      ...(seller.charges_vat && { tax_id: vatNumberOf(seller) }),
      country_code: "FR",
    },
    receiver: {
      ...party,
      ...(buyer.vat_number && { tax_id: buyer.vat_number }),
      country_code: buyer.country_code,
      address,
    },
    lignes_economiques: lines.map((line, index) => ({
      line_id: String(index + 1),
      description: line.description,
      quantite: line.quantity,
      prix_unitaire: line.unit_price,
      montant_ht: toEuros(lineNet(line)),
      taux_tva: line.vat_rate.toFixed(2),
      ...(line.category && { accounting_category: line.category }),
      ...(isDeposit(line) && { accounting_category: "acompte_fournisseur" }),
    })),
    facture: {
      client: {
        ...party,
        vat_number: buyer.vat_number,
        email: buyer.email,
        country_code: buyer.country_code,
        address: { ...address, country_code: buyer.country_code },
      },
      date_echeance: due_date,
      sequence,
      metadata: { notes },
      ...(invoice.is_paid && { is_paid: true }),
      lignes: lines.map(({ description, quantity, unit_price, vat_rate, category }) => ({
        description,
        quantite: quantity,
        prix_unitaire: unit_price,
        tva: vat_rate,
        ...(category && { accounting_category: category }),
      })),
    },
  };
}
