/*
 * Shows one listed vehicle in a form and can remove it. The record made here holds the edits: the
 * label goes through its type and settle, the horsepower through adjust and settle, and the type
 * and the two switches through choose. There is no save button; SaveMark follows the record
 * instead. Nothing is drawn while the record has no value.
 */
import { Show } from "solid-js";
import { DeleteButton } from "../../../forms/delete-button";
import { NumberField } from "../../../forms/number-field";
import { SaveMark } from "../../../forms/save-mark";
import { tellChange } from "../../../forms/tell-change";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { Switch } from "../../../kit/switch/switch";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import { VehicleForm } from "./vehicle-form";
import { createVehicleRecord, readPower, type VehiclesReading } from "./vehicle-record";

export function EditVehicleView(props: {
  reading: VehiclesReading;
  vehicleId: string;
  onBack: () => void;
}) {
  // The id goes in as a getter, so the record reads the prop anew at each use and is not tied to
  // the first vehicle.
  const record = createVehicleRecord(props.reading, () => props.vehicleId);

  async function remove(): Promise<boolean> {
    // Lets the record settle before the removal is sent, so that an edit under way and the removal
    // go out in this order.
    await record.settle();
    const params = { vehicle_id: props.vehicleId };
    const answer = await tellChange(props.reading.books(), ({ mcpCall }) =>
      mcpCall("ik_action", { action: "REMOVE_VEHICLE", params }),
    );
    // With undefined as the answer the view stays open and the delete button gets false.
    if (answer) props.onBack();
    return answer !== undefined;
  }

  return (
    <Show when={record.value()}>
      {(vehicle) => (
        <SettingsPage>
          <SettingsHeader
            title={vehicle().label}
            description="Véhicule utilisé pour le calcul des indemnités kilométriques."
            onBack={props.onBack}
            actions={
              <>
                <SaveMark of={[record]} />
                <DeleteButton remove={remove} />
              </>
            }
          />
          <VehicleForm
            vehicle={vehicle()}
            onType={record.type}
            onLeave={record.settle}
            onChoose={record.choose}
            power={
              <NumberField
                aria-label="CV"
                unit="CV"
                inputMode="numeric"
                value={vehicle().puissance_cv}
                read={readPower}
                refusal="Nombre positif attendu"
                onNumber={(puissance_cv) => record.adjust({ puissance_cv })}
                onLeave={record.settle}
              />
            }
          >
            <SettingsRow
              title="Véhicule actif"
              description="Désactivez un véhicule vendu plutôt que de le supprimer&nbsp;: ses indemnités restent"
            >
              <Switch
                hideLabel
                checked={vehicle().is_active}
                onChange={(is_active) => record.choose({ is_active })}
              >
                Véhicule actif
              </Switch>
            </SettingsRow>
          </VehicleForm>
        </SettingsPage>
      )}
    </Show>
  );
}
