import { ownerAccount } from "../core/accounts";
import type { Transaction } from "../core/database";
import { type Day, endOfMonth } from "../core/days";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { saveEntry } from "../manual-entries/save-entry";
import { subtract, toEuros, total } from "../money";
import { monthLabel } from "../periods/calendar";
import { loadCompany } from "../pieces/company-facts";
import type { Vehicle } from "../records/vehicles";
import { type Bracket, yearlyAllowance } from "./mileage";
import { findVehicle } from "./vehicles";

interface Claim {
  readonly id?: string | undefined;
  readonly vehicle_id: string;
  readonly km: number;
  /** "2026-03" */
  readonly period: string;
}

interface FormerClaim {
  readonly id: string;
  readonly km: number;
  readonly amount: number;
  readonly period: string;
}

/**
 * Books the kilometres of a month as a debt to whoever drove. The scale counts whole years, so that
 * a claim is worth what it adds to those made before.
 */
export async function saveClaim(call: ChangeCall, claim: Claim): Promise<{ id: string }> {
  const { tx } = call;
  const { km, period, vehicle_id } = claim;
  const vehicle = await findVehicle(tx, vehicle_id);
  const date = await claimDay(tx, period);
  const claims = await claimsOfYear(tx, vehicle_id, period.slice(0, 4));
  if (claim.id) await refuseOther(tx, claim.id);
  const others = claims.filter(({ id }) => id !== claim.id);
  const month = monthLabel(date);
  if (others.some((other) => other.period === period)) {
    throw new Refusal(`Les trajets de ${month} sont déjà saisis pour ce véhicule.`, {
      suggested_alternative: "Modifiez l’indemnité existante.",
    });
  }
  const driven = others.reduce((sum, other) => sum + other.km, km);
  const scale = await scaleFor(tx, vehicle, date);
  const amount = subtract(
    yearlyAllowance(driven, vehicle, scale),
    total(others.map((other) => other.amount)),
  );
  if (amount <= 0) throw new Refusal("Ces kilomètres n’ajoutent rien aux indemnités de l’année.");
  const euros = toEuros(amount);
  const libelle = `Indemnités kilométriques ${month} · ${vehicle.label}`;
  const line = { libelle, tiers_name: null };
  const id = await saveEntry(
    call,
    {
      type_od: "ik_bareme",
      date_piece: date,
      libelle,
      justification: `${distance(km)} avec ${vehicle.label} (${vehicle.puissance_cv} CV${vehicle.is_electric ? ", électrique" : ""}), au barème officiel. Total de l’année\u00a0: ${distance(driven)}.`,
      lignes: [
        { ...line, compte: "6251", debit: euros, credit: null },
        { ...line, compte: ownerAccount(await loadCompany(tx)), debit: null, credit: euros },
      ],
    },
    { id: claim.id, metadata: { km, vehicle_id, period, is_electric: vehicle.is_electric } },
  );
  call.detail(`${distance(km)} en ${month}`);
  return { id };
}

function distance(km: number): string {
  return `${km.toLocaleString("fr-FR", { maximumFractionDigits: 1, useGrouping: false })} km`;
}

/** The month's last day, or today while it lasts. */
async function claimDay(tx: Transaction, period: string): Promise<Day> {
  const first = `${period}-01`;
  const found = await tx.first<{ day: Day; begun: boolean }>(
    "SELECT least($2::date, current_date) AS day, $1 <= current_date AS begun",
    [first, endOfMonth(first)],
  );
  if (found?.begun) return found.day;
  throw new Refusal("Ce mois n’a pas encore commencé\u00a0: saisissez les trajets une fois faits.");
}

function claimsOfYear(tx: Transaction, vehicleId: string, year: string): Promise<FormerClaim[]> {
  return tx.all(
    `SELECT id, (metadata->>'km')::numeric AS km, amount, metadata->>'period' AS period
     FROM document WHERE metadata->>'type_od' = 'ik_bareme' AND metadata->>'vehicle_id' = $1
       AND left(metadata->>'period', 4) = $2 AND stage NOT IN ('rejected', 'reversed', 'cancelled')`,
    [vehicleId, year],
  );
}

async function refuseOther(tx: Transaction, id: string): Promise<void> {
  const claim = await tx.first(
    "SELECT 1 FROM document WHERE id = $1 AND metadata->>'type_od' = 'ik_bareme'",
    [id],
  );
  if (!claim) throw notFound("Cette indemnité n’existe pas.");
}

function scaleFor(tx: Transaction, vehicle: Vehicle, date: Day): Promise<Bracket[]> {
  return tx.all(
    `SELECT km_from, km_to, rate, fixed_amount FROM ref_mileage_scale
     WHERE vehicle_type = $1 AND $2 BETWEEN cv_from AND coalesce(cv_to, $2) AND valid_from = (
       SELECT max(valid_from) FROM ref_mileage_scale WHERE valid_from <= $3)
     ORDER BY km_from`,
    [vehicle.vehicle_type, vehicle.puissance_cv, date],
  );
}
