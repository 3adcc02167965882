/*
 * Keeps the vehicles as one JSON list in the metadata of the company row. A change loads the list,
 * builds a new one and has store replace it whole, so it must start from the list as read in its
 * own transaction. Refusals are thrown before anything is written.
 */
import { randomUUID } from "node:crypto";
import { json, type Reader, type Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import type { Vehicle } from "../records/vehicles";

export async function loadVehicles(tx: Reader): Promise<readonly Vehicle[]> {
  const company = await tx.first<{ vehicles: readonly (Vehicle | Omit<Vehicle, "is_active">)[] }>(
    "SELECT coalesce(metadata->'vehicles', '[]') AS vehicles FROM company",
  );
  // The default stands before the spread, so a stored false wins and a vehicle saved without the
  // flag counts as active.
  return (company?.vehicles ?? []).map((vehicle) => ({ is_active: true, ...vehicle }));
}

export async function findVehicle(tx: Reader, id: string): Promise<Vehicle> {
  const vehicle = (await loadVehicles(tx)).find((one) => one.id === id);
  if (!vehicle) throw notFound("Ce véhicule n’existe pas, ou n’existe plus.");
  return vehicle;
}

export async function onlyVehicle(tx: Reader): Promise<string> {
  // Taking the first two is enough to tell none, one and several apart. Inactive vehicles are left
  // out, so one active beside one inactive is still a clear choice.
  const [only, other] = (await loadVehicles(tx)).filter(({ is_active }) => is_active);
  if (only && !other) return only.id;
  throw new Refusal(
    only ? "Indiquez le véhicule\u00a0: il y en a plusieurs." : "Ajoutez d’abord un véhicule.",
    { validation_errors: [{ loc: ["vehicle_id"], msg: "Véhicule attendu" }] },
  );
}

export async function addVehicle(
  tx: Transaction,
  given: Omit<Vehicle, "id" | "is_active">,
): Promise<string> {
  refusePowerless(given);
  const id = `veh_${randomUUID().replaceAll("-", "")}`;
  await store(tx, [...(await loadVehicles(tx)), { id, is_active: true, ...given }]);
  return id;
}

export async function changeVehicle(
  tx: Transaction,
  id: string,
  changes: Partial<Omit<Vehicle, "id">>,
): Promise<void> {
  // The merged vehicle is checked, not the changes alone: turning a cyclomoteur of 0 CV into an
  // auto is refused although the power is not among the changes. An unknown id fails here too; the
  // map below would pass over it in silence.
  refusePowerless({ ...(await findVehicle(tx, id)), ...changes });
  const vehicles = await loadVehicles(tx);
  await store(
    tx,
    vehicles.map((vehicle) => (vehicle.id === id ? { ...vehicle, ...changes } : vehicle)),
  );
}

/** Only the smallest motorcycles have no horsepower for the tax office. */
function refusePowerless({ vehicle_type, puissance_cv }: Omit<Vehicle, "id" | "is_active">): void {
  if (puissance_cv > 0 || vehicle_type === "cyclomoteur") return;
  throw new Refusal(
    "La puissance fiscale est d’au moins 1\u00a0CV\u00a0: elle figure sur la carte grise, en P.6.",
  );
}

/** Gives the name of what is gone. */
export async function removeVehicle(tx: Transaction, id: string): Promise<string> {
  const { label } = await findVehicle(tx, id);
  const claims = await tx.first<{ count: number }>(
    `SELECT count(*)::int AS count FROM document
     WHERE metadata->>'type_od' = 'ik_bareme' AND metadata->>'vehicle_id' = $1`,
    [id],
  );
  if (claims?.count) {
    throw new Refusal(
      `«\u00a0${label}\u00a0» a des indemnités kilométriques et ne peut pas être supprimé. Désactivez-le plutôt.`,
    );
  }
  await store(
    tx,
    (await loadVehicles(tx)).filter((vehicle) => vehicle.id !== id),
  );
  return label;
}

async function store(tx: Transaction, vehicles: readonly Vehicle[]): Promise<void> {
  // The merge replaces the vehicles key and keeps the rest of the metadata. No row updated means
  // that there is no company yet to hold the list.
  const found = await tx.run(
    "UPDATE company SET metadata = metadata || jsonb_build_object('vehicles', $1::jsonb)",
    [json(vehicles)],
  );
  if (found === 0) throw new Refusal("Renseignez d’abord la fiche de la société.");
}
