type VehicleType = "auto" | "moto" | "cyclomoteur";

/** A private vehicle whose kilometres for work the company pays. */
export interface Vehicle {
  readonly id: string;
  readonly label: string;
  readonly vehicle_type: VehicleType;
  readonly puissance_cv: number;
  readonly is_electric: boolean;
  /** False once it was sold: its kilometres stay. */
  readonly is_active: boolean;
}
