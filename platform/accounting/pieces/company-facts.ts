import type { Reader } from "../core/database";
import { changedColumns, type Row, type RowChange } from "../core/recorded";
import { allInWork, type TiesOf } from "../core/ties";
import { formsWithEmployedManager } from "../records/company";
import type { Day } from "../records/days";
import { plainName, sirenIn } from "../records/names";
import type { Party } from "./facts";

/** What the rules must know of the company itself. */
export interface CompanyFacts {
  readonly siren: string;
  readonly name: string;
  readonly formerNames: readonly string[];
  readonly manager: string | undefined;
  readonly chargesVat: boolean;
  /** Before that day it was the other way round; none for companies that never changed. */
  readonly vatSince: Day | undefined;
  readonly soleTrader: boolean;
  /** Its manager has payslips, as staff do. */
  readonly employsManager: boolean;
  /** Its profit is taxed as the income of whoever owns it. */
  readonly paysIncomeTax: boolean;
  /** In percent. */
  readonly standardVat: number;
}

export async function loadCompany(tx: Reader): Promise<CompanyFacts | undefined> {
  const row = await tx.first<{
    siren: string;
    name: string;
    former_names: string[];
    manager: string | null;
    charges_vat: boolean;
    vat_since: Day | null;
    overseas: boolean;
    sole_trader: boolean;
    employs_manager: boolean;
    pays_income_tax: boolean;
  }>(
    `SELECT siren, name, coalesce(assujetti_tva, true) AS charges_vat,
       tva_depuis AS vat_since,
       coalesce(zone_geo = 'dom', false) AS overseas,
       is_sole_trader() AS sole_trader,
       coalesce(legal_form = ANY ($1), false) AS employs_manager,
       coalesce(regime_imposition = 'IR', false) AS pays_income_tax,
       company.metadata->'company'->'representatives'->0->>'full_name' AS manager,
       ARRAY(SELECT DISTINCT before->>'name' FROM audit_change
         WHERE table_name = 'company' AND op = 'update' AND before ? 'name') AS former_names
     FROM company LEFT JOIN fiscal_settings settings ON true`,
    [formsWithEmployedManager],
  );
  if (!row) return undefined;
  return {
    siren: row.siren,
    name: row.name,
    formerNames: row.former_names,
    manager: row.manager ?? undefined,
    chargesVat: row.charges_vat,
    vatSince: row.vat_since ?? undefined,
    soleTrader: row.sole_trader,
    employsManager: row.employs_manager,
    paysIncomeTax: row.pays_income_tax,
    standardVat: row.overseas ? 8.5 : 20,
  };
}

/** Whether VAT stands on what the company sold on a day, and comes back from what it bought. */
export function chargedVatOn(company: CompanyFacts | undefined, day: Day | undefined): boolean {
  if (!company) return true;
  const isBefore = Boolean(company.vatSince && day && day < company.vatSince);
  return company.chargesVat !== isBefore;
}

export function isCompany(party: Party, { siren, name }: Pick<CompanyFacts, "siren" | "name">) {
  const number = sirenIn(party.registrationNumber) ?? sirenIn(party.vatNumber);
  return number ? number === siren : plainName(name) === plainName(party.name);
}

/**
 * Whether a paper means the company where this one has to stand: some bear its former name for months. On the
 * other side of a paper that name is somebody else's.
 */
export function isOwnSide(party: Party, company: CompanyFacts): boolean {
  const names = [company.name, ...company.formerNames];
  return names.some((name) => isCompany(party, { ...company, name }));
}

/** Names come as "Prénom Nom" or "NOM Prénom", with or without a title. */
export function isManager(party: Party, { manager }: CompanyFacts): boolean {
  if (!manager) return false;
  const words = new Set(plainName(party.name).split(" "));
  return plainName(manager)
    .split(" ")
    .every((word) => words.has(word));
}

/** Vehicles stand among the company's data too, and no piece is judged by them. */
function changesMoreThanVehicles(change: RowChange): boolean {
  const judging = (row: Row): Row => ({
    ...row,
    metadata: { ...Object(row.metadata), vehicles: undefined },
  });
  return (
    change.op !== "update" ||
    changedColumns(judging(change.before), judging(change.after)).length > 0
  );
}

export const companyTies: TiesOf = (changed) => [
  allInWork(
    changed
      .telling("company", "siren", "name", "legal_form", "metadata")
      .where(changesMoreThanVehicles),
  ),
  allInWork(
    changed.telling(
      "fiscal_settings",
      "assujetti_tva",
      "caisse_retraite",
      "regime_imposition",
      "tva_depuis",
      "zone_geo",
      "metadata",
    ),
  ),
];
