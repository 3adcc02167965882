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

/** For VAT, where Monaco is a part of France. */
export const unionCountries: ReadonlySet<string> = new Set(
  "AT BE BG CY CZ DE DK EE ES FI FR GR HR HU IE IT LT LU LV MC MT NL PL PT RO SE SI SK".split(" "),
);
