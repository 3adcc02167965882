import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { Day } from "../records/days";

/** Who the company's invoices say that it is, and where they ask to pay. */
export interface Seller {
  readonly name: string;
  readonly siren: string;
  readonly legal_form: string | null;
  readonly capital: number | null;
  /** Town whose register of companies has it. */
  readonly registered_in: string | null;
  readonly street: string | null;
  readonly postal_code: string | null;
  readonly city: string | null;
  readonly vat_number: string | null;
  /** False with the franchise: no VAT stands on its invoices. */
  readonly charges_vat: boolean;
  /** Care and lessons bear none in any case. */
  readonly is_exempt: boolean;
  readonly iban: string | null;
}

/** Why no VAT stands on its invoices. */
export const whyUntaxed = ({ is_exempt }: Pick<Seller, "is_exempt">) =>
  is_exempt
    ? "Exonération de TVA, article 261-4 du CGI"
    : "TVA non applicable, article 293 B du CGI";

export async function loadSeller(tx: Reader, issued: Day): Promise<Seller> {
  const seller = await findSeller(tx, issued);
  if (!seller) throw new Refusal("Renseignez d’abord la fiche de la société.");
  return seller;
}

export const findSeller = (tx: Reader, issued: Day) =>
  // A sole trader signs by his own name, whatever he calls his business; once, where it is the same.
  tx.first<Seller>(
    `SELECT name, siren, CASE WHEN is_sole_trader($1)
         THEN concat_ws(', ', CASE WHEN lower(manager) <> lower(name) THEN manager END, known.legal_form)
         ELSE known.legal_form END AS legal_form,
       share_capital() AS capital, metadata->'company'->>'registered_in' AS registered_in,
       known.address->>'street' AS street,
       known.address->>'zip' AS postal_code, known.address->>'city' AS city, vat_number,
       assujetti_tva AS charges_vat, coalesce(ventes_exonerees, false) AS is_exempt,
       (SELECT iban FROM bank_account WHERE id = printed_account()) AS iban
     FROM company, settings_on($1) AS known`,
    [issued],
  );
