export interface ThirdPartyRecord {
  readonly id: string;
  readonly name: string;
  readonly role: "CLIENT" | "SUPPLIER" | "BOTH";
  readonly registration_number: string | null;
  readonly vat_number: string | null;
  readonly address: Readonly<Record<string, unknown>>;
  readonly country_code: string;
  readonly email: string | null;
  readonly phone: string | null;
  /** Pieces that bear its name. */
  readonly piece_count: number;
}

/** Where somebody is, as a code or by his VAT number. */
interface Place {
  readonly country: string | undefined;
  readonly vatNumber: string | undefined;
}

/** Codes of countries in VAT numbers differ from the usual ones for Greece only. */
export function countryOf({ country, vatNumber }: Place): string {
  if (country) return country;
  const prefix = /^[A-Z]{2}(?=[0-9A-Z]{2,})/.exec(vatNumber?.toUpperCase() ?? "")?.[0];
  return prefix === "EL" ? "GR" : (prefix ?? "FR");
}

const union = new Set(
  "AT BE BG CY CZ DE DK EE ES FI FR GR HR HU IE IT LT LU LV MC MT NL PL PT RO SE SI SK".split(" "),
);

/** For VAT, where Monaco is a part of France. */
export function isInUnion(party: Place | undefined): boolean {
  return party !== undefined && union.has(countryOf(party));
}

/** Monaco and three of the overseas departments bear the VAT of France, and so do foreign companies registered there. */
export function chargesFrenchVat(party: Place | undefined): boolean {
  if (!party || /^FR/i.test(party.vatNumber ?? "")) return true;
  return ["FR", "MC", "GP", "MQ", "RE"].includes(countryOf(party));
}

/** Only companies have VAT numbers; beyond the Union nobody needs one to buy without VAT. */
export const buysWithoutVat = (buyer: Place): boolean =>
  !chargesFrenchVat(buyer) && (Boolean(buyer.vatNumber) || !isInUnion(buyer));

/** A balance often has one sum for all clients, or all suppliers: a common name lets payments find it. */
export function allOf(account: string): string | null {
  // Accruals (408, 418) are taken back as a whole, and never paid; vouchers (4197) are whose who bears them.
  if (!/^4[01](?!8|97)/.test(account)) return null;
  return `${account.startsWith("41") ? "Clients" : "Fournisseurs"} repris à l’ouverture`;
}
