/*
 * Pairs the actions on vehicles and mileage claims with zod schemas and runs them in the
 * transaction of the call. Vehicles go to the store in ./vehicles, while creating and correcting a
 * claim both end in claimMileage, which announces the kilometres and then saves. The two sides
 * meet where a vehicle changes: its claims are renewed if a fact that the scale depends on came
 * out different.
 */
import { z } from "zod";
import { boolean, choice, month, number, optional, text, whole } from "../core/fields";
import { type ActionTool, type ChangeCall, changes, reads } from "../core/tool";
import { monthLabel } from "../records/months";
import type { Vehicle } from "../records/vehicles";
import { type Claim, distance, findClaim, renewClaimsOf, saveClaim } from "./claim";
import {
  addVehicle,
  changeVehicle,
  findVehicle,
  loadVehicles,
  onlyVehicle,
  removeVehicle,
} from "./vehicles";

/**
 * Zero horsepower passes here, because whether it is allowed depends on the vehicle type, which
 * one field cannot see; the vehicle store checks the two together.
 */
const vehicle = {
  label: text,
  vehicle_type: choice(["auto", "moto", "cyclomoteur"]),
  puissance_cv: whole.pipe(z.number().min(0, "Nombre positif attendu").max(999)),
  is_electric: boolean,
};

const claim = z.object({
  vehicle_id: optional(text).describe("Left out, the only one in use"),
  km: number.pipe(z.number().positive("Nombre positif attendu").max(200_000)),
  period: month,
});

export const ikAction = {
  name: "ik_action",
  description:
    "Keeps the private vehicles used for work, and books their kilometres at the official scale.",
  domain: "comptabilite",
  actions: {
    LIST_VEHICLES: reads({
      label: "Véhicules",
      params: z.object({}),
      run: async (_, { tx }) => ({ vehicles: await loadVehicles(tx) }),
    }),
    ADD_VEHICLE: changes({
      label: "Véhicule ajouté",
      params: z.object({
        ...vehicle,
        vehicle_type: optional(vehicle.vehicle_type),
        is_electric: optional(vehicle.is_electric),
      }),
      run: async ({ vehicle_type = "auto", is_electric = false, ...given }, { tx, detail }) => {
        detail(given.label);
        return { id: await addVehicle(tx, { ...given, vehicle_type, is_electric }) };
      },
    }),
    UPDATE_VEHICLE: changes({
      label: "Véhicule modifié",
      params: z.object({
        vehicle_id: text,
        label: optional(vehicle.label),
        vehicle_type: optional(vehicle.vehicle_type),
        puissance_cv: optional(vehicle.puissance_cv),
        is_electric: optional(vehicle.is_electric),
        is_active: optional(boolean),
      }),
      run: async ({ vehicle_id, ...given }, call) => {
        // An omitted field must not travel on as undefined: spread over the stored vehicle, it
        // would wipe the value there. False and 0 are real values and stay.
        const told = Object.entries(given).filter(([, value]) => value !== undefined);
        // Read before the change, since afterwards the old facts are gone. Going from 5 to 4 CV
        // turns "auto,5,false" into "auto,4,false" and renews the claims; a new label or is_active
        // leaves the string as it was.
        const before = scaleOf(await findVehicle(call.tx, vehicle_id));
        await changeVehicle(call.tx, vehicle_id, Object.fromEntries(told));
        const after = scaleOf(await findVehicle(call.tx, vehicle_id));
        if (after !== before) await renewClaimsOf(call, vehicle_id);
      },
    }),
    REMOVE_VEHICLE: changes({
      label: "Véhicule supprimé",
      params: z.object({ vehicle_id: text }),
      run: async ({ vehicle_id }, { tx, detail }) => {
        detail(await removeVehicle(tx, vehicle_id));
      },
    }),
    CREATE: changes({
      label: "Indemnités kilométriques saisies",
      params: claim.extend({ id: optional(text) }),
      // Without a vehicle_id the one active vehicle is taken; onlyVehicle refuses when there is
      // none or more than one.
      run: async ({ vehicle_id, ...given }, call) =>
        claimMileage({ ...given, vehicle_id: vehicle_id ?? (await onlyVehicle(call.tx)) }, call),
    }),
    UPDATE: changes({
      label: "Indemnités kilométriques modifiées",
      params: claim.partial().extend({ id: text }),
      run: async ({ id, ...given }, call) => {
        // What is left out comes from the stored claim, the vehicle too, so correcting the
        // kilometres works even when several vehicles are active.
        const before = await findClaim(call.tx, id);
        return claimMileage(
          {
            id,
            vehicle_id: given.vehicle_id ?? before.vehicle_id,
            km: given.km ?? before.km,
            period: given.period ?? before.period,
          },
          call,
        );
      },
    }),
  },
} as const satisfies ActionTool;

/** What the official scale asks of a vehicle. */
const scaleOf = ({ vehicle_type, puissance_cv, is_electric }: Vehicle) =>
  [vehicle_type, puissance_cv, is_electric].join();

/**
 * The period is a month such as 2025-03; the first day is appended to make the full date that is
 * handed to monthLabel.
 */
function claimMileage(given: Claim, call: ChangeCall) {
  call.detail(`${distance(given.km)} en ${monthLabel(`${given.period}-01`)}`);
  return saveClaim(call, given);
}
