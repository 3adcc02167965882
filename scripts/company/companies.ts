/** What is told about a company when it is created. */
export interface CompanyProfile {
  /**
   * Also the key of the company: `installCompany` files its registry entry and its database
   * cluster under this number.
   */
  readonly siren: string;
  readonly name: string;
  readonly legalForm: string;
  readonly address: string;
  readonly manager: string;
  readonly activity: string;
  readonly bank: string;
  /**
   * Copies get an IBAN of their own by having the last six digits replaced, which works for `FR76`
   * followed by 23 digits without spaces.
   */
  readonly iban: string;
  readonly employees: readonly string[];
}

/**
 * The order counts: `installCompany` takes a position from 1.
 */
export const companies: readonly [CompanyProfile, ...CompanyProfile[]] = [
  {
    siren: "123456782",
    name: "Lampes Corvaisier",
    legalForm: "SAS",
    address: "14 rue des Tanneurs, 44000 Nantes",
    manager: "Ana Corvaisier",
    activity: "74.10Z",
    bank: "Banque du Port",
    iban: "FR7630006000011234567890189",
    employees: ["Léo Roux", "Inès Marchand"],
  },
  {
    siren: "987654324",
    name: "Menuiserie Aubry & Filles",
    legalForm: "SARL",
    address: "3 chemin du Moulin, 35400 Saint-Malo",
    manager: "Claire Aubry",
    activity: "43.32A",
    bank: "Crédit des Remparts",
    iban: "FR7610107001011234567890129",
    employees: ["Yann Aubry", "Sofia Benali"],
  },
];
