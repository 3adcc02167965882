import { createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import type { Vehicle } from "../../../../platform/accounting/records/vehicles";
import { tellFailure } from "../../../forms/failure";
import { createTask } from "../../../forms/task";
import { tellChange } from "../../../forms/tell-change";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { TolvoNumberInput } from "../../../kit/text-field/tolvo-text-input";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import { VehicleForm } from "./vehicle-form";
import { readPower, type VehiclesReading } from "./vehicle-record";

type NewVehicle = Omit<Vehicle, "id" | "puissance_cv">;

export function CreateVehicleView(props: { reading: VehiclesReading; onBack: () => void }) {
  const [vehicle, setVehicle] = createStore<NewVehicle>({
    label: "",
    vehicle_type: "auto",
    is_electric: false,
  });
  const [power, setPower] = createSignal("5");
  const task = createTask();

  const create = () =>
    task.start(async () => {
      const puissance_cv = readPower(power());
      if (puissance_cv === undefined) {
        tellFailure("La puissance fiscale doit être un nombre positif.");
        return;
      }
      const params = { ...vehicle, label: vehicle.label.trim(), puissance_cv };
      const answer = await tellChange(props.reading.books(), ({ mcpCall }) =>
        mcpCall("ik_action", { action: "ADD_VEHICLE", params }),
      );
      if (!answer) return;
      // The list that comes next has it.
      await props.reading.arrived();
      props.onBack();
    });

  return (
    <SettingsPage onSubmit={() => void create()}>
      <SettingsHeader
        title="Nouveau véhicule"
        description="Ajoutez un véhicule pour le calcul des indemnités kilométriques (barème DGFIP)."
        onBack={props.onBack}
        actions={
          <TolvoButton type="submit" disabled={task.running() || !vehicle.label.trim()}>
            {task.running() ? "Enregistrement..." : "Créer"}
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
