import { createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import type { Vehicle } from "../../../../platform/accounting/records/vehicles";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { TolvoNumberInput } from "../../../kit/text-field/tolvo-text-input";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import { createNewRecord } from "../record/new-record";
import { VehicleForm } from "./vehicle-form";
import { readPower, type VehiclesReading } from "./vehicle-record";

type NewVehicle = Omit<Vehicle, "id" | "puissance_cv" | "is_active">;

export function CreateVehicleView(props: { reading: VehiclesReading; onBack: () => void }) {
  const [vehicle, setVehicle] = createStore<NewVehicle>({
    label: "",
    vehicle_type: "auto",
    is_electric: false,
  });
  const [power, setPower] = createSignal("5");
  const record = createNewRecord(props, () => {
    const puissance_cv = readPower(power());
    if (puissance_cv === undefined) return "La puissance fiscale doit être un nombre positif.";
    const params = { ...vehicle, label: vehicle.label.trim(), puissance_cv };
    return ({ mcpCall }) => mcpCall("ik_action", { action: "ADD_VEHICLE", params });
  });

  return (
    <SettingsPage onSubmit={record.create}>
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
            value={power()}
            data-invalid={readPower(power()) === undefined ? "true" : undefined}
            onInput={(event) => setPower(event.currentTarget.value)}
          />
        }
      />
    </SettingsPage>
  );
}
