import { sirenIn } from "./names";

/** What the law wants on an invoice of a company, and its record lacks. */
export interface SellerGaps {
  readonly address: boolean;
  readonly capital: boolean;
  readonly registered_in: boolean;
}

/** In the notes of an invoice, before the number of the one that it stands for. */
export const REPLACES = "Annule et remplace la facture";

/** In SQL, by the files that their facts were read from: whether an own invoice says that it stands for another. */
export const saysItReplaces = (file: string, former: string): string =>
  `'${REPLACES} ' || (${former}.extract_json->>'numero_facture')
     = ANY (string_to_array(${file}.extract_json #>> '{facture,metadata,notes}', chr(10)))`;

/** Of a customer in France; abroad the invoice says it by itself. */
export const untaxedMention =
  "Une ligne est sans TVA\u00a0: les notes doivent dire pourquoi, par exemple «\u00a0Autoliquidation\u00a0» en sous-traitance du bâtiment.";

/** Building work for another company is done for a builder: he owes its VAT, and the invoice says so by itself. */
export const isForBuilder = (category: unknown, siret: string | null | undefined): boolean =>
  category === "travaux" && sirenIn(siret) !== undefined;

/** Of a customer abroad. */
export const taxedAbroadMention =
  "Ce client est à l’étranger\u00a0: une vente y est en général sans TVA. Mettez son taux à 0, sauf si la TVA française est due.";

/** Of houses, flats and premises. */
export const isRent = (category: unknown): boolean => category === "revenus_immeubles";

export const rentMention =
  "Un logement se loue sans TVA\u00a0: son taux est 0. Un local professionnel a la sienne si son bail la prévoit.";

/** They have no capital to print. */
export const formsWithoutShares: readonly string[] = ["Entrepreneur individuel", "Association"];

const list = new Intl.ListFormat("fr");

/** What French law wants on an invoice, though neither its form nor the settings require it; empty without any. */
export function missingMentions(
  seller: SellerGaps | undefined,
  isBuyerPlaceless: boolean,
  isBuyerUnnumbered = false,
): string {
  const own = [
    ...(seller?.address ? ["l’adresse"] : []),
    ...(seller?.capital ? ["le capital"] : []),
    ...(seller?.registered_in ? ["la ville du RCS"] : []),
  ];
  const last = own.pop();
  return list.format([
    ...(isBuyerPlaceless ? ["l’adresse du client"] : []),
    // Only a company that is registered in another country of the Union buys without VAT.
    ...(isBuyerUnnumbered ? ["le numéro de TVA du client"] : []),
    ...own,
    ...(last ? [`${last} de votre société`] : []),
  ]);
}

/** Begins the numbers of invoices where nobody chose otherwise. */
export const usualPrefix = "FA";
/** "FA11": of payments of November that are billed after invoices of December. */
export const monthlyPrefix = (day: string) => usualPrefix + day.slice(5, 7);
