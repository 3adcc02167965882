/*
 * Puts fields, selects and buttons from different parts of the kit next to each other, in three
 * rows of decreasing height. A control that is a pixel off or sits on another baseline is easy to
 * spot this way. The content is fixed and nothing is stored.
 */
import { Button } from "../../kit/button/button";
import { IconButton } from "../../kit/button/icon-button";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { Icon } from "../../kit/icons/icon";
import { RadioGroup } from "../../kit/radio-group/radio-group";
import { Combobox } from "../../kit/select/combobox";
import { Select } from "../../kit/select/select";
import { TextField } from "../../kit/text-field/text-field";
import { TolvoNumberInput, TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import type { Section } from "../section";
import "./one-row.css";

/**
 * The Select takes these strings directly, so its current value has to be spelled like one of
 * them.
 */
const journals = ["Achats", "Ventes", "Banque", "Opérations diverses"];
/**
 * The Combobox takes objects instead, with the label serving as the value too. Its current choice
 * is an element of this same array.
 */
const options = journals.map((label) => ({ value: label, label }));

/** Controls of one size share a height and a baseline, whichever of them a screen puts together. */
function OneRow() {
  // There is no common size prop across the kit, so each control reaches the row's height in its
  // own way: a text input by density, a select by size or triggerVariant, a button by size. When a
  // control's height changes in the kit, the heading of its row must still be true. The amount is
  // passed as formatted text, with the unit kept apart from it.
  return (
    <>
      <h2>Canon controls, 36 px</h2>
      <div class="gallery-controls">
        <TolvoTextInput aria-label="Libellé" value="Loyer de décembre" />
        <TolvoNumberInput
          aria-label="Montant"
          class="one-row-amount"
          align="right"
          value="1 240,00"
          unit="€"
        />
        <Combobox
          options={options}
          current={options[0]}
          onSelect={() => {}}
          triggerVariant="canon"
        />
        <Select options={journals} current="Banque" triggerVariant="settings" />
        <TolvoButton>Annuler</TolvoButton>
        <TolvoButton variant="primary">Enregistrer</TolvoButton>
      </div>

      <h2>Fields and large buttons, 32 px</h2>
      <div class="gallery-controls">
        <TextField label="Libellé" hideLabel defaultValue="Loyer de décembre" />
        <Select options={journals} current="Banque" size="large" />
        <Button size="large">Annuler</Button>
        <Button size="large" variant="primary" icon="check">
          Enregistrer
        </Button>
        <IconButton size="large" icon="trash" variant="ghost" aria-label="Supprimer" />
      </div>

      <h2>Toolbars, 28 px</h2>
      <div class="gallery-controls">
        <TolvoTextInput aria-label="Recherche" density="compact" placeholder="Rechercher" />
        <RadioGroup aria-label="Sens" options={["Débit", "Crédit"]} defaultValue="Débit" />
        <Select options={journals} current="Banque" />
        <Button icon="sliders">Filtrer</Button>
        <TolvoButton size="small" icon="download">
          Exporter
        </TolvoButton>
        <button type="button" class="tolvo-canon-iconbtn" aria-label="Panneau">
          <Icon name="sidebar" size="small" />
        </button>
      </div>
    </>
  );
}

export default { title: "Controls in one row", component: OneRow } satisfies Section;
