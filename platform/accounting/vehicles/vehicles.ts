import { randomUUID } from "node:crypto";
import { json, type Reader, type Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import type { Vehicle } from "../records/vehicles";

export async function loadVehicles(tx: Reader): Promise<readonly Vehicle[]> {
  const company = await tx.first<{ vehicles: readonly Vehicle[] }>(
    "SELECT coalesce(metadata->'vehicles', '[]') AS vehicles FROM company",
  );
  return company?.vehicles ?? [];
}

export async function findVehicle(tx: Reader, id: string): Promise<Vehicle> {
  const vehicle = (await loadVehicles(tx)).find((one) => one.id === id);
  if (!vehicle) throw notFound("Ce véhicule n’existe pas, ou n’existe plus.");
  return vehicle;
}

export async function addVehicle(tx: Transaction, given: Omit<Vehicle, "id">): Promise<string> {
  const id = `veh_${randomUUID().replaceAll("-", "")}`;
  await store(tx, [...(await loadVehicles(tx)), { id, ...given }]);
  return id;
}

export async function changeVehicle(
  tx: Transaction,
  id: string,
  changes: Partial<Omit<Vehicle, "id">>,
): Promise<void> {
  await findVehicle(tx, id);
  const vehicles = await loadVehicles(tx);
  await store(
    tx,
    vehicles.map((vehicle) => (vehicle.id === id ? { ...vehicle, ...changes } : vehicle)),
  );
}

export async function removeVehicle(tx: Transaction, id: string): Promise<void> {
  const { label } = await findVehicle(tx, id);
  const claims = await tx.first<{ count: number }>(
    `SELECT count(*)::int AS count FROM document
     WHERE metadata->>'type_od' = 'ik_bareme' AND metadata->>'vehicle_id' = $1`,
    [id],
  );
  if (claims?.count) {
    throw new Refusal(
      `«\u00a0${label}\u00a0» a des indemnités kilométriques et ne peut pas être supprimé.`,
    );
  }
  await store(
    tx,
    (await loadVehicles(tx)).filter((vehicle) => vehicle.id !== id),
  );
}

async function store(tx: Transaction, vehicles: readonly Vehicle[]): Promise<void> {
  const found = await tx.run(
    "UPDATE company SET metadata = metadata || jsonb_build_object('vehicles', $1::jsonb)",
    [json(vehicles)],
  );
  if (found === 0) throw new Refusal("Renseignez d’abord la fiche de la société.");
}
