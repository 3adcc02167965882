/*
 * Collects a new vehicle as a draft and sends it with a single ADD_VEHICLE call on submit. The
 * fiscal power stays text while it is typed and is read as a number twice: at each change to mark
 * the field, and on submit to refuse or build the call.
 */
import type { Vehicle } from "../../../../platform/accounting/records/vehicles";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { TolvoNumberInput } from "../../../kit/text-field/tolvo-text-input";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import { createNewRecord } from "../record/new-record";
import { createNewFields } from "../record/unsaved";
import { VehicleForm } from "./vehicle-form";
import { readPower, type VehiclesReading } from "./vehicle-record";

interface NewVehicle extends Pick<Vehicle, "label" | "vehicle_type" | "is_electric"> {
  /**
   * Text and not a number, so that an empty or half-typed entry can stay in the field.
   */
  readonly power: string;
}

export function CreateVehicleView(props: { reading: VehiclesReading; onBack: () => void }) {
  const [vehicle, setVehicle, isEntered] = createNewFields<NewVehicle>(props.reading, "vehicle", {
    label: "",
    vehicle_type: "auto",
    is_electric: false,
    power: "5",
  });
  const record = createNewRecord(props, () => {
    // Takes the text out of what is sent; the number goes in its place as puissance_cv.
    const { power, ...fields } = vehicle;
    const puissance_cv = readPower(power);
    // An unreadable power doesn't disable the button, so submitting has to stop here with a
    // message.
    if (puissance_cv === undefined) return "La puissance fiscale doit être un nombre positif.";
    // The trimmed label comes after the spread and so replaces the one typed.
    const params = { ...fields, label: vehicle.label.trim(), puissance_cv };
    return ({ mcpCall }) => mcpCall("ik_action", { action: "ADD_VEHICLE", params });
  });

  // A label of blanks or a creation under way disables the button. An invalid power only marks its
  // field.
  return (
    <SettingsPage onSubmit={record.create} isEntered={isEntered()}>
      <SettingsHeader
        title="Nouveau véhicule"
        description="Ajoutez un véhicule pour le calcul des indemnités kilométriques (barème DGFIP)."
        onBack={props.onBack}
        actions={
          <TolvoButton type="submit" disabled={record.isRunning() || !vehicle.label.trim()}>
            {record.isRunning() ? "Enregistrement..." : "Créer"}
          </TolvoButton>
        }
      />
      <VehicleForm
        isNew
        vehicle={vehicle}
        onType={setVehicle}
        onChoose={setVehicle}
        power={
          <TolvoNumberInput
            aria-label="CV"
            unit="CV"
            align="right"
            inputMode="numeric"
            value={vehicle.power}
            data-invalid={readPower(vehicle.power) === undefined ? "true" : undefined}
            onInput={(event) => setVehicle({ power: event.currentTarget.value })}
          />
        }
      />
    </SettingsPage>
  );
}
