/*
 * Shows form rows as they look in settings and in a panel, then small controls: segmented choices,
 * searches and tags. Some samples use the kit's components, others write the bare markup with its
 * classes and data attributes, so both ways can be compared on one page. Values are fixed and the
 * handlers given are empty; nothing typed or chosen here is stored by the section.
 */
import { For } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Select } from "../../kit/select/select";
import { SettingsRow, SettingsSelectRow } from "../../kit/settings-row/settings-row";
import { Switch } from "../../kit/switch/switch";
import { TolvoTag } from "../../kit/tag/tag";
import { TolvoSearchField } from "../../kit/text-field/tolvo-search-field";
import { TolvoNumberInput, TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import type { Section } from "../section";
import "./canon.css";

/**
 * Used by both selects. Settings names the current option by its value, "normal", whereas Form
 * passes the object regimes[0] itself along with functions that read value and label from an
 * option.
 */
const regimes = [
  { value: "normal", label: "Réel normal" },
  { value: "simple", label: "Réel simplifié" },
];

/**
 * Goes through the kinds of control a row can hold: text input, select, switch, button and plain
 * value. The select has a row component of its own, which takes the options directly instead of a
 * child. The switch hides its label, as the row title already shows the same words.
 */
const Settings = () => (
  <div>
    <SettingsRow title="Nom" description="Raison sociale">
      <TolvoTextInput aria-label="Nom" value="Boulangerie Morvan et Filles" />
    </SettingsRow>
    <SettingsSelectRow
      title="Régime fiscal"
      description="Mode de déclaration"
      options={regimes}
      current="normal"
      onSelect={() => {}}
    />
    <SettingsRow title="Sauvegarde automatique" description="Au lancement de l'app">
      <Switch hideLabel checked>
        Sauvegarde automatique
      </Switch>
    </SettingsRow>
    <SettingsRow title="Exporter" description="Archive .zip complète de la société">
      <button type="button" class="tolvo-canon-btn" data-size="compact">
        Exporter
      </button>
    </SettingsRow>
    <SettingsRow title="SIREN" description="Identifiant unique">
      <span class="tolvo-canon-fieldrow-value" data-mono="true">
        123456782
      </span>
    </SettingsRow>
  </div>
);

/**
 * The invalid and read-only rows are written out by hand, so their state rests on the data
 * attributes alone. In the invalid row, data-invalid is set on the row and again on the input, and
 * the message is a sibling of the control, not its child. For the read-only rows, "—" stands for
 * no value and sets data-empty to "true"; for "Fournisseur" the expression is undefined, and Solid
 * then leaves the attribute out.
 */
const Form = () => (
  <div class="tolvo-canon-fieldrows canon-panel">
    <SettingsRow title="Nom">
      <TolvoTextInput aria-label="Nom" value="Laiterie du Léguer" />
    </SettingsRow>
    <SettingsRow title="Rôle">
      <Select
        options={regimes}
        current={regimes[0]}
        value={({ value }) => value}
        label={({ label }) => label}
        triggerVariant="settings"
        triggerProps={{ "aria-label": "Rôle" }}
      />
    </SettingsRow>
    <SettingsRow title="Montant">
      <TolvoNumberInput aria-label="Montant" value="2060" align="right" unit="€" />
    </SettingsRow>
    <div class="tolvo-canon-fieldrow" data-invalid="true">
      <div class="tolvo-canon-fieldrow-text">
        <span class="tolvo-canon-fieldrow-label">N° facture</span>
      </div>
      <div class="tolvo-canon-fieldrow-control-inner">
        <TolvoTextInput aria-label="N° facture" data-invalid="true" />
      </div>
      <div class="tolvo-canon-message" data-tone="critical">
        Champ obligatoire
      </div>
    </div>
    <For each={["Fournisseur", "—"]}>
      {(value) => (
        <div class="tolvo-canon-fieldrow" data-readonly="true">
          <div class="tolvo-canon-fieldrow-text">
            <span class="tolvo-canon-fieldrow-label">Lecture seule</span>
          </div>
          <span class="tolvo-canon-fieldrow-value" data-empty={value === "—" ? "true" : undefined}>
            {value}
          </span>
        </div>
      )}
    </For>
  </div>
);

/**
 * The undefined variant gives a segmented control without data-variant, which is the default look,
 * next to the plain one. aria-pressed is constant, so a click does not move the choice. The third
 * search is a button styled like a field, with its shortcut shown as text only; no key is bound
 * here.
 */
const Choices = () => (
  <>
    <div class="gallery-row">
      <For each={[undefined, "plain"]}>
        {(variant) => (
          <div class="tolvo-canon-segmented" data-variant={variant}>
            <button type="button" aria-pressed="true">
              Annuel
            </button>
            <button type="button" aria-pressed="false">
              Mensuel
            </button>
          </div>
        )}
      </For>
      <TolvoSearchField label="Rechercher des modèles" value="" onSearch={() => {}} />
      <TolvoSearchField label="Rechercher..." value="" onSearch={() => {}} density="compact" />
      <button type="button" class="tolvo-canon-search">
        <OutlineIcon name="search" /> Rechercher
        <kbd class="tolvo-canon-search-action">Ctrl P</kbd>
      </button>
    </div>
    <div class="gallery-row">
      <TolvoTag variant="critical">à résoudre</TolvoTag>
      <TolvoTag variant="critical" data-size="mini">
        4
      </TolvoTag>
      <TolvoTag data-plain="true">En attente</TolvoTag>
      <span class="tolvo-canon-actionicon">
        <OutlineIcon name="package" />
      </span>
      <span class="tolvo-canon-actionicon" data-muted="true">
        <OutlineIcon name="folder-input" />
      </span>
    </div>
  </>
);

/**
 * Settings and Form stand side by side so that the same row component can be compared in both
 * settings.
 */
const FieldRows = () => (
  <>
    <h2>In settings and dialogs; in a panel</h2>
    <div class="canon-columns">
      <Settings />
      <Form />
    </div>
    <h2>Small choices, searches, badges</h2>
    <Choices />
  </>
);

export default { title: "Field rows", component: FieldRows } satisfies Section;
