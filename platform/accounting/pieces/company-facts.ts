import type { Reader } from "../core/database";
import { changedColumns, type Row, type RowChange } from "../core/recorded";
import { allInWork, type TiesOf } from "../core/ties";
import { formsWithEmployedManager } from "../records/company";
import type { Day } from "../records/days";
import { plainName, sirenIn } from "../records/names";
import type { Party } from "./facts";

/** What follows from settings that change in the course of a company's life. */
interface Regime {
  readonly chargesVat: boolean;
  /** By their nature its sales bear no VAT: care, lessons. */
  readonly sellsExempt: boolean;
  /** Land and buildings are its business: it lets them. */
  readonly letsProperty: boolean;
  readonly soleTrader: boolean;
  /** Its manager has payslips, as staff do. */
  readonly employsManager: boolean;
  /** Its manager pays contributions of his own. */
  readonly insuresManager: boolean;
  /** Its profit is taxed as the income of whoever owns it. */
  readonly paysIncomeTax: boolean;
  /** In percent. */
  readonly standardVat: number;
}

/** What the rules must know of the company itself. Whatever has a day is judged by `companyOn` that day. */
export interface CompanyFacts extends Regime {
  readonly siren: string;
  readonly name: string;
  readonly formerNames: readonly string[];
  /** Other names under which papers came that its owner said are its own, as `plainName` writes them. */
  readonly toldNames: readonly string[];
  readonly address: string;
  /** Former ones too: bills go on naming them for a while. */
  readonly managers: readonly string[];
  /** By its registered activity: it repairs those of others, or carries people in its own. */
  readonly vehicleTrade: "repair" | "carriage" | null;
  /** Whether it ever told to be in franchise and not to be: pieces may have been approved as either. */
  readonly changedVat: boolean;
  /** What was so until a day, the first one first. */
  readonly formerRegimes: readonly (Regime & { readonly until: Day })[];
}

type Known = Omit<CompanyFacts, keyof Regime | "formerRegimes">;

export async function loadCompany(tx: Reader): Promise<CompanyFacts | undefined> {
  const company = await tx.first<Known>(
    `SELECT siren, name,
       ARRAY(SELECT DISTINCT before->>'name' FROM audit_change
         WHERE table_name = 'company' AND op = 'update' AND before ? 'name') AS "formerNames",
       ARRAY(SELECT DISTINCT split_part(party, ': ', 2)
         FROM document, LATERAL (SELECT metadata #> '{answers,orientation_undetermined}' AS given) told,
           jsonb_array_elements_text(given->'about') AS party
         WHERE metadata->'answers' ? 'orientation_undetermined' AND party LIKE CASE given->>'answer'
           WHEN 'FACTURE_FOURNISSEUR' THEN 'receiver: %' WHEN 'FACTURE_CLIENT' THEN 'sender: %' END) AS "toldNames",
       coalesce((SELECT string_agg(value, ' ') FROM jsonb_each_text(address)), '') AS address,
       -- Sole traders are their company, and seldom tell their name twice.
       ARRAY(SELECT DISTINCT who FROM settings_turns() AS until, settings_on(until - 1),
         coalesce(manager, CASE legal_form WHEN 'Entrepreneur individuel' THEN company.name END) AS who
         WHERE who IS NOT NULL) AS managers,
       CASE WHEN naf_code ~ '^(45|95\\.?3)' THEN 'repair'
         WHEN naf_code ~ '^(49\\.?3|85\\.?53)' THEN 'carriage' END AS "vehicleTrade",
       EXISTS (SELECT FROM audit_change WHERE table_name = 'fiscal_settings' AND op = 'update'
         AND before ? 'assujetti_tva') AS "changedVat"
     FROM company`,
  );
  const regimes = await tx.all<Regime & { readonly until: Day }>(
    `SELECT until, assujetti_tva AS "chargesVat", coalesce(ventes_exonerees, false) AS "sellsExempt",
       coalesce(categorie_activite = 'SCI', false)
         OR EXISTS (SELECT FROM company WHERE naf_code ~ '^68\\.?20') AS "letsProperty",
       coalesce(legal_form = 'Entrepreneur individuel', false) AS "soleTrader",
       coalesce(legal_form = ANY ($1), false) AS "employsManager",
       caisse_retraite IS NOT NULL AND (legal_form = ANY ($1)) IS NOT TRUE AS "insuresManager",
       coalesce(regime_imposition = 'IR', false) AS "paysIncomeTax",
       CASE WHEN zone_geo = 'dom' THEN 8.5 ELSE 20 END AS "standardVat"
     FROM settings_turns() AS until, settings_on(until - 1) ORDER BY until`,
    [formsWithEmployedManager],
  );
  const present = regimes.at(-1);
  return company && present && { ...company, ...present, formerRegimes: regimes.slice(0, -1) };
}

/** The company as it was on a day; without one as it is. */
export function companyOn<Known extends CompanyFacts | undefined>(
  company: Known,
  day: Day | undefined,
): Known {
  const then = day && company?.formerRegimes.find(({ until }) => day < until);
  return then ? { ...company, ...then, formerRegimes: [] } : company;
}

/** Whether VAT stands on what the company sold on a day, and comes back from what it bought. */
export const chargedVatOn = (company: CompanyFacts | undefined, day: Day | undefined) =>
  companyOn(company, day)?.chargesVat ?? true;

/** The day from which VAT is due after the last franchise before a day; none where the company always charged it. */
export function vatSince({ formerRegimes, chargesVat }: CompanyFacts, day: Day | undefined) {
  const place = formerRegimes.findIndex(({ until }) => day && day < until);
  const then = place < 0 ? chargesVat : formerRegimes[place]?.chargesVat;
  const before = place < 0 ? formerRegimes : formerRegimes.slice(0, place);
  return then ? before.findLast((regime) => !regime.chargesVat)?.until : undefined;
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
  if (names.some((name) => isCompany(party, { ...company, name }))) return true;
  if (party.registrationNumber || party.vatNumber) return false;
  return (
    company.toldNames.includes(plainName(party.name)) ||
    names.some((name) => isWrittenFor(name, party.name, company.address))
  );
}

const besidesName = /\b(ste|societe|ets|etablissements?|entreprise|et) /g;

/** From here on programs cut names. */
const longName = 20;

/** Whether a supplier may write a name so: with what it is before it, with its town behind, or cut off. */
function isWrittenFor(name: string, printed: string, address: string): boolean {
  const [own, given] = [name, printed].map((one) => plainName(one).replace(besidesName, ""));
  if (!own || !given) return false;
  if (given.length >= longName && own.startsWith(given)) return true;
  const places = plainName(address).split(" ");
  const added = given.slice(own.length).trim().split(" ");
  return (
    given === own || (given.startsWith(`${own} `) && added.every((one) => places.includes(one)))
  );
}

/** Names come as "Prénom Nom" or "NOM Prénom", with or without a title. */
export function isManager(party: Party, { managers }: CompanyFacts): boolean {
  const words = new Set(plainName(party.name).split(" "));
  return managers.some((manager) =>
    plainName(manager)
      .split(" ")
      .every((word) => words.has(word)),
  );
}

/** Payslips shorten the employer's name, or have that of its manager beside it. */
export function isEmployer(employer: string, company: CompanyFacts): boolean {
  const name = plainName(employer);
  const own = [company.name, ...company.formerNames, ...company.managers].map(plainName);
  const words = own.flatMap((one) => one.split(" ")).filter(({ length }) => length > 3);
  return own.includes(name) || name.split(" ").some((word) => words.includes(word));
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

const ownNameTold = (row: Row) =>
  JSON.stringify(Object(Object(row.metadata).answers).orientation_undetermined);

export const companyTies: TiesOf = (changed) => [
  allInWork(
    changed.in("document").where((change) => {
      const before = change.op === "insert" ? undefined : ownNameTold(change.before);
      return before !== (change.op === "delete" ? undefined : ownNameTold(change.after));
    }),
  ),
  allInWork(
    changed
      .telling("company", "siren", "name", "address", "legal_form", "naf_code", "metadata")
      .where(changesMoreThanVehicles),
  ),
  allInWork(
    changed.telling(
      "fiscal_settings",
      "assujetti_tva",
      "caisse_retraite",
      "categorie_activite",
      "regime_imposition",
      "salaries_jusqu_au",
      "tva_depuis",
      "ventes_exonerees",
      "zone_geo",
      "metadata",
    ),
  ),
];
