/*
 * Draws the fields that a new vehicle and a listed one share. It keeps no state: the values come
 * in through the vehicle prop, and each input hands a partial change to the caller, who must feed
 * the result back. The horsepower comes as a finished element, so each caller brings its own way
 * to read and save it.
 */
import type { JSX } from "solid-js";
import type { Vehicle } from "../../../../platform/accounting/records/vehicles";
import { SettingsRow, SettingsSelectRow } from "../../../kit/settings-row/settings-row";
import { Switch } from "../../../kit/switch/switch";
import { TolvoTextInput } from "../../../kit/text-field/tolvo-text-input";
import { SettingsSection } from "../../blocks/blocks";
import { VEHICLE_TYPES } from "./vehicle-record";

/**
 * Only the fields that the form itself reads, so a draft without an id fits as well.
 */
type VehicleFields = Pick<Vehicle, "label" | "vehicle_type" | "is_electric">;

export function VehicleForm(props: {
  /** Rows that only a vehicle of the list has. */
  children?: JSX.Element;
  vehicle: VehicleFields;
  /**
   * Changes only the hints and the placeholder, not which fields are shown.
   */
  isNew?: boolean;
  /** The field of the horsepower. */
  power: JSX.Element;
  /**
   * Runs at each input event with the raw text, outer spaces included; trimming is left to the
   * caller.
   */
  onType: (change: Pick<Vehicle, "label">) => void;
  /** The text is complete. */
  onLeave?: () => void;
  /**
   * Gets one field per call, such as { is_electric: true }, which the caller merges with the rest.
   */
  onChoose: (change: Partial<VehicleFields>) => void;
}) {
  return (
    <SettingsSection>
      <SettingsRow
        title="Libellé"
        description={
          props.isNew ? "Ex\u00a0: Clio 5CV, Scooter 125" : "Nom affiché dans l'interface"
        }
      >
        <TolvoTextInput
          aria-label="Libellé"
          placeholder={props.isNew ? "Mon véhicule" : undefined}
          value={props.vehicle.label}
          onInput={(event) => props.onType({ label: event.currentTarget.value })}
          onBlur={() => props.onLeave?.()}
        />
      </SettingsRow>
      <SettingsSelectRow
        title="Type"
        description="Catégorie du véhicule"
        options={VEHICLE_TYPES}
        current={props.vehicle.vehicle_type}
        onSelect={(vehicle_type) => props.onChoose({ vehicle_type })}
      />
      <SettingsRow
        title="Puissance fiscale"
        description={
          props.isNew
            ? "En chevaux fiscaux (CV)"
            : "En chevaux fiscaux (CV). Une autre voiture s’ajoute à part\u00a0: corriger celle-ci change ses trajets de l’année"
        }
      >
        {props.power}
      </SettingsRow>
      <SettingsRow title="Véhicule électrique" description="Majoration de 20&nbsp;% du barème">
        <Switch
          hideLabel
          checked={props.vehicle.is_electric}
          onChange={(is_electric) => props.onChoose({ is_electric })}
        >
          Véhicule électrique
        </Switch>
      </SettingsRow>
      {props.children}
    </SettingsSection>
  );
}
