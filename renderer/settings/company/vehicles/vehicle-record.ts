/*
 * Holds what the vehicle pages share: the list of types, the reading of a horsepower, the one-line
 * description, and the record through which a vehicle is read and saved.
 */
import type { Vehicle } from "../../../../platform/accounting/records/vehicles";
import { createKeptRecord } from "../../../forms/kept-record";
import type { CompanyReading } from "../../company-reads";

export type VehiclesReading = CompanyReading<readonly Vehicle[]>;

export const VEHICLE_TYPES = [
  { value: "auto", label: "Automobile" },
  { value: "moto", label: "Moto (> 50 cc)" },
  { value: "cyclomoteur", label: "Cyclomoteur (≤ 50 cc)" },
] as const;

const vehicleTypeLabel = (type: string): string =>
  VEHICLE_TYPES.find(({ value }) => value === type)?.label ?? type;

/** The whole horsepower that a text begins with. */
export function readPower(text: string): number | undefined {
  // "7 CV" gives 7 and "5.9" gives 5. An empty text gives NaN, which fails the comparison and so
  // ends as undefined, as does "-3"; 0 passes.
  const power = Number.parseInt(text, 10);
  return power >= 0 ? power : undefined;
}

export const describeVehicle = ({ vehicle_type, puissance_cv, is_electric, is_active }: Vehicle) =>
  [
    vehicleTypeLabel(vehicle_type),
    `${puissance_cv}\u00a0CV`,
    ...(is_electric ? ["Électrique (+20%)"] : []),
    ...(is_active ? [] : ["Inactif"]),
  ].join(" — ");

/** One vehicle that saves itself. */
export const createVehicleRecord = (reading: VehiclesReading, id: () => string) =>
  createKeptRecord<Vehicle>({
    reading,
    id,
    // Undefined while the list has no value or holds no vehicle with this id.
    stored: () => reading.value()?.find((vehicle) => vehicle.id === id()),
    save: (vehicle, changed, { mcpCall }) =>
      mcpCall("ik_action", {
        action: "UPDATE_VEHICLE",
        params: { vehicle_id: vehicle.id, ...changed },
      }),
    undoes: ["vehicle_type", "is_electric", "is_active"],
    // A label of spaces only falls back to the stored one, so a vehicle does not lose its name.
    tidy: (entered, stored) => ({ ...entered, label: entered.label.trim() || stored.label }),
  });
