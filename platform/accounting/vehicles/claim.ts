/*
 * Turns the kilometres driven in a month into an entry that debits the allowance and credits the
 * owner's account. The scale is applied to a whole year, so a claim is worth the year's allowance
 * less what the other claims already have. That makes claims depend on each other: when one goes
 * or its vehicle is corrected, those not yet approved are booked again, while approved ones keep
 * their amount. Claims have no table here: they are documents of type `ik_bareme`, found through
 * their metadata.
 */
import { ownerAccount } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { saveEntry } from "../manual-entries/save-entry";
import { loadCompany } from "../pieces/company-facts";
import { type Day, endOfMonth } from "../records/days";
import { subtract, toEuros, total } from "../records/money";
import { monthLabel } from "../records/months";
import { uncountedStages } from "../records/stages";
import type { Vehicle } from "../records/vehicles";
import { type Bracket, yearlyAllowance } from "./mileage";
import { findVehicle } from "./vehicles";

/**
 * Without an id the claim is new; with one it replaces the claim that bears it.
 */
export interface Claim {
  readonly id?: string | undefined;
  readonly vehicle_id: string;
  readonly km: number;
  /** "2026-03" */
  readonly period: string;
}

/**
 * Names a vehicle and a year: for finding the claims, just the first four characters of the period
 * count, so any month of the year will do.
 */
type ClaimPlace = Pick<Claim, "vehicle_id" | "period">;

interface FormerClaim {
  readonly id: string;
  readonly km: number;
  readonly amount: number;
  readonly period: string;
  readonly approved: boolean;
}

/** Books the kilometres of a month as a debt to whoever drove. */
export async function saveClaim(
  call: ChangeCall,
  claim: Claim,
): Promise<{ id: string; amount: number }> {
  const { tx } = call;
  const claims = await claimsOfYear(tx, claim);
  // Called for its refusal alone: an id that belongs to no claim stops here, before anything is
  // written.
  if (claim.id) await findClaim(tx, claim.id);
  // The claim's own former kilometres have to leave the sum, or a correction from 100 to 120 km
  // would be valued as 220.
  const others = claims.filter(({ id }) => id !== claim.id);
  // A vehicle has one claim a month. This also stops an existing claim from being moved onto a
  // month that is taken.
  if (others.some(({ period }) => period === claim.period)) {
    throw new Refusal(
      `Les trajets de ${monthLabel(`${claim.period}-01`)} sont déjà saisis pour ce véhicule.`,
      { suggested_alternative: "Modifiez l’indemnité existante." },
    );
  }
  return bookClaim(call, claim, others);
}

/**
 * Once a claim has gone, whatever the way, those of its year that wait for approval are worth
 * something else.
 */
export async function renewClaims(call: ChangeCall): Promise<void> {
  // Has to run in the same action as the loss, since the changes are looked up by the current
  // correlation id.
  for (const gone of await goneClaims(call.tx)) {
    if (!(await addsUp(call.tx, gone))) await renewYear(call, gone);
  }
}

/** Without the last claim that was made, the others still have what they added. */
async function addsUp(tx: Reader, year: ClaimPlace): Promise<boolean> {
  const claims = await claimsOfYear(tx, year);
  // With no claims left there is nothing to book again.
  if (claims.length === 0) return true;
  const vehicle = await findVehicle(tx, year.vehicle_id);
  const scale = await scaleFor(tx, vehicle, `${year.period}-01`);
  const driven = claims.reduce((sum, { km }) => sum + km, 0);
  // Say January has 100 km and February 50. Without February, January still has the allowance for
  // 100. Without January, February keeps the allowance for 150 less that for 100, which may differ
  // from that for 50.
  return total(claims.map(({ amount }) => amount)) === yearlyAllowance(driven, vehicle, scale);
}

/** Claims that wait for approval follow what is corrected on their vehicle. */
export async function renewClaimsOf(call: ChangeCall, vehicle_id: string): Promise<void> {
  // One row per year is enough, whichever month it shows. Years whose claims no longer count come
  // back too, but find nothing to renew.
  const years = await call.tx.all<ClaimPlace>(
    `SELECT DISTINCT ON (left(period, 4)) vehicle_id, period
     FROM document CROSS JOIN LATERAL (
       SELECT metadata->>'vehicle_id' AS vehicle_id, metadata->>'period' AS period) place
     WHERE metadata->>'type_od' = 'ik_bareme' AND vehicle_id = $1`,
    [vehicle_id],
  );
  for (const year of years) await renewYear(call, year);
}

async function renewYear(call: ChangeCall, year: ClaimPlace): Promise<void> {
  const claims = await claimsOfYear(call.tx, year);
  // Approved claims are the fixed base, even when their month is later than that of a claim still
  // waiting.
  const booked = claims.filter(({ approved }) => approved);
  // The waiting claims go by month, and each one booked joins the base of the next, so together
  // they add up to the year. A refusal from `bookClaim` ends the loop and goes to the caller.
  for (const claim of claims.filter(({ approved }) => !approved)) {
    const { amount } = await bookClaim(call, { ...claim, vehicle_id: year.vehicle_id }, booked);
    booked.push({ ...claim, amount });
  }
}

/** The scale counts whole years: a claim is worth what it adds to the others. */
async function bookClaim(
  call: ChangeCall,
  { id: known, km, period, vehicle_id }: Claim,
  others: readonly FormerClaim[],
): Promise<{ id: string; amount: number }> {
  const { tx } = call;
  const vehicle = await findVehicle(tx, vehicle_id);
  const date = await claimDay(tx, period);
  // The sum starts at this claim's own kilometres, so `driven` is the whole year including it.
  const driven = others.reduce((sum, other) => sum + other.km, km);
  const scale = await scaleFor(tx, vehicle, date);
  const counted = total(others.map((other) => other.amount));
  // If the others hold 50 for 100 km and the scale gives 75 for 150 km, a claim of 50 km is worth
  // 25.
  const added = subtract(yearlyAllowance(driven, vehicle, scale), counted);
  // Two reasons lead here. If the others hold more than the scale gives for their own kilometres,
  // they have to be reversed first; otherwise these kilometres simply add nothing.
  if (added <= 0) {
    throw new Refusal(
      counted > yearlyAllowance(driven - km, vehicle, scale)
        ? `Les indemnités déjà comptées en ${period.slice(0, 4)} dépassent le barème de ce véhicule\u00a0: contrepassez-les d’abord.`
        : "Ces kilomètres n’ajoutent rien aux indemnités de l’année.",
    );
  }
  const amount = toEuros(added);
  const libelle = `Indemnités kilométriques ${monthLabel(date)} · ${vehicle.label}`;
  const line = { libelle, tiers_name: null };
  // A known id rewrites that entry instead of adding one. The metadata must keep `km`,
  // `vehicle_id` and `period`, from which the queries below rebuild the claim.
  const id = await saveEntry(
    call,
    {
      type_od: "ik_bareme",
      date_piece: date,
      libelle,
      justification: `${distance(km)} avec ${vehicle.label} (${vehicle.puissance_cv} CV${vehicle.is_electric ? ", électrique" : ""}), au barème officiel. Total de l’année\u00a0: ${distance(driven)}.`,
      lignes: [
        { ...line, compte: "6251", debit: amount, credit: null },
        { ...line, compte: ownerAccount(await loadCompany(tx)), debit: null, credit: amount },
      ],
    },
    { id: known, metadata: { km, vehicle_id, period, is_electric: vehicle.is_electric } },
  );
  return { id, amount };
}

export function distance(km: number): string {
  // At most one decimal, with a comma and no thousands separator: 1234.56 gives "1234,6 km".
  return `${km.toLocaleString("fr-FR", { maximumFractionDigits: 1, useGrouping: false })} km`;
}

/** The month's last day, or today while it lasts. */
async function claimDay(tx: Transaction, period: string): Promise<Day> {
  const first = `${period}-01`;
  // For "2026-03", a call in May gives 31 March and one on 10 March gives that day. In February
  // `begun` is false and the claim is refused. Today is the database's date.
  const found = await tx.first<{ day: Day; begun: boolean }>(
    "SELECT least($2::date, current_date) AS day, $1 <= current_date AS begun",
    [first, endOfMonth(first)],
  );
  if (found?.begun) return found.day;
  throw new Refusal("Ce mois n’a pas encore commencé\u00a0: saisissez les trajets une fois faits.");
}

function claimsOfYear(tx: Reader, { vehicle_id, period }: ClaimPlace): Promise<FormerClaim[]> {
  // A claim is approved as soon as one of its entries is. The order by month is what `renewYear`
  // relies on, and "2026-03" sorts correctly as text.
  return tx.all(
    `SELECT id, (metadata->>'km')::numeric AS km, amount, metadata->>'period' AS period,
       EXISTS (SELECT 1 FROM journal_entry_header
               WHERE source_doc_id = document.id AND decision = 'APPROVED') AS approved
     FROM document WHERE metadata->>'type_od' = 'ik_bareme' AND metadata->>'vehicle_id' = $1
       AND left(metadata->>'period', 4) = $2 AND counts(document)
     ORDER BY period`,
    [vehicle_id, period.slice(0, 4)],
  );
}

/** Years that lost a claim in this action: it was deleted, ended, or moved to another year or vehicle. */
function goneClaims(tx: Reader): Promise<ClaimPlace[]> {
  // `before` is asked first and the present row fills in what it lacks; the left join keeps
  // deleted documents, which have no row. A claim is gone if it counted before and now is missing,
  // no longer counts, or has another vehicle or year. `IS DISTINCT FROM` also catches a value that
  // became null.
  return tx.all(
    `SELECT DISTINCT ON (vehicle_id, left(period, 4)) vehicle_id, period
     FROM audit_change change LEFT JOIN document piece ON piece.id = row_id
     CROSS JOIN LATERAL (SELECT coalesce(before->'metadata', piece.metadata) AS data,
       coalesce(before->>'stage', piece.stage) AS stage) former
     CROSS JOIN LATERAL (SELECT data->>'vehicle_id' AS vehicle_id, data->>'period' AS period) place
     WHERE correlation_id = current_setting('tolvo.correlation_id') AND table_name = 'document'
       AND op <> 'insert' AND data->>'type_od' = 'ik_bareme' AND vehicle_id IS NOT NULL
       AND former.stage NOT IN ${uncountedStages}
       AND (piece.id IS NULL OR NOT counts(piece)
         OR piece.metadata->>'vehicle_id' IS DISTINCT FROM vehicle_id
         OR left(piece.metadata->>'period', 4) IS DISTINCT FROM left(period, 4))`,
  );
}

export async function findClaim(tx: Reader, id: string): Promise<Required<Claim>> {
  // The type is part of the condition, so the id of another kind of document is refused as well.
  const claim = await tx.first<Required<Claim>>(
    `SELECT id, metadata->>'vehicle_id' AS vehicle_id, (metadata->>'km')::numeric AS km,
       metadata->>'period' AS period
     FROM document WHERE id = $1 AND metadata->>'type_od' = 'ik_bareme'`,
    [id],
  );
  if (!claim) throw notFound("Cette indemnité n’existe pas.");
  return claim;
}

function scaleFor(tx: Reader, vehicle: Vehicle, date: Day): Promise<Bracket[]> {
  // The newest `valid_from` up to the date is sought over the whole table, so a new scale has to
  // come with rows for every vehicle type. An empty `cv_to` means no upper limit. Without a match
  // the list is empty.
  return tx.all(
    `SELECT km_from, km_to, rate, fixed_amount FROM ref_mileage_scale
     WHERE vehicle_type = $1 AND $2 BETWEEN cv_from AND coalesce(cv_to, $2) AND valid_from = (
       SELECT max(valid_from) FROM ref_mileage_scale WHERE valid_from <= $3)
     ORDER BY km_from`,
    [vehicle.vehicle_type, vehicle.puissance_cv, date],
  );
}
