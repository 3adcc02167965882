/**
 * Lists the vehicle types to choose from, each with its label.
 */
export const VEHICLE_TYPES = [
  { value: "auto", label: "Automobile" },
  { value: "moto", label: "Moto (> 50 cc)" },
  { value: "cyclomoteur", label: "Cyclomoteur (≤ 50 cc)" },
] as const;

/**
 * A type that is not in the list is shown as it stands.
 */
export const vehicleTypeLabel = (type: string): string =>
  VEHICLE_TYPES.find(({ value }) => value === type)?.label ?? type;
