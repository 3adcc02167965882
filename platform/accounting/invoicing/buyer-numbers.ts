import { Refusal } from "../core/refusal";
import { vatNumberIn } from "../records/names";
import { countryOf, isInUnion } from "../records/third-parties";

interface Written {
  readonly buyer_siret?: string | undefined;
  readonly buyer_vat_number?: string | undefined;
  readonly buyer_country_code?: string | undefined;
}

/** The customer's numbers as the invoice prints them. An address or half a number, typed a field too low, is refused. */
export function buyerNumbers({ buyer_siret, buyer_vat_number, buyer_country_code }: Written) {
  // Whoever looks for the place of a foreign number finds the SIRET first.
  const misplaced = vatNumberIn(buyer_siret);
  const siret = misplaced ? null : (buyer_siret ?? null);
  const vat_number = vatNumberIn(buyer_vat_number) ?? buyer_vat_number ?? misplaced ?? null;
  const country = countryOf({ country: buyer_country_code, vatNumber: vat_number ?? undefined });
  if (siret && country === "FR") refuseOtherThanSiret(siret);
  if (vat_number && isInUnion({ country, vatNumber: undefined }) && !vatNumberIn(vat_number)) {
    throw new Refusal(
      `Un numéro de TVA commence par les deux lettres du pays, comme FR12345678901\u00a0: «\u00a0${vat_number}\u00a0» n’en est pas un.`,
      { validation_errors: [{ loc: ["buyer_vat_number"], msg: "Numéro de TVA attendu" }] },
    );
  }
  return { siret, vat_number };
}

/** Foreign registers number in their own ways, and associations without a SIREN have a W and nine digits. */
function refuseOtherThanSiret(siret: string): void {
  const number = siret.replace(/[\s.]/g, "");
  if (/^(\d{9}|\d{14}|W\d{9})$/i.test(number)) return;
  const reason = /^\d+$/.test(number)
    ? `«\u00a0${siret}\u00a0» en a ${number.length}.`
    : `«\u00a0${siret}\u00a0» n’en est pas un. Pour un client étranger, indiquez son pays.`;
  throw new Refusal(`Le SIRET du client a 14 chiffres, et son SIREN 9\u00a0: ${reason}`, {
    validation_errors: [{ loc: ["buyer_siret"], msg: "SIRET ou SIREN attendu" }],
  });
}
