/*
 * Shows the text inputs in their various states: labelled fields, the bare canon inputs, and a
 * name edited in place. Everything is given as fixed props, with no signals or handlers, so
 * nothing typed here is kept by this component.
 */
import { InlineInput } from "../../kit/text-field/inline-input";
import { TextField } from "../../kit/text-field/text-field";
import { TolvoNumberInput, TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import type { Section } from "../section";
import "./text-fields.css";

function TextFields() {
  // The labelled fields take a defaultValue, a starting text, while the canon and inline inputs
  // take value. Inputs without a visible label carry an aria-label, which is then their only
  // accessible name. Amounts are strings in French format, such as "12 480,35", even in the number
  // input, and the unit is passed separately from the value. Of the two read-only copyable fields,
  // the second sets copyKind to mark its content as a link.
  return (
    <>
      <h2>Text field</h2>
      <div class="text-fields">
        <TextField label="Dénomination" defaultValue="Atelier Morel SARL" />
        <TextField label="SIREN" placeholder="9 chiffres" description="Il figure sur le Kbis." />
        <TextField
          label="Adresse électronique"
          defaultValue="contact@atelier"
          validationState="invalid"
          error="Cette adresse est incomplète : il manque ce qui suit le point."
        />
        <TextField label="Clé" defaultValue="tlv-7Qx2-91fa" readOnly copyable />
        <TextField
          label="Lien de partage"
          defaultValue="https://exemple.fr/partage/2f9c1b7a"
          readOnly
          copyable
          copyKind="link"
        />
        <TextField label="Désactivé" defaultValue="512000" disabled />
        <TextField
          label="Commentaire"
          multiline
          defaultValue="Facture reçue en double ; la seconde a été écartée le 12 novembre après vérification avec le fournisseur."
        />
        <TextField label="Attention" tone="warning" defaultValue="1 240,00" />
        <TextField label="Bloquant" tone="critical" defaultValue="1 240,00" />
        <TextField label="Filtre" hideLabel variant="ghost" placeholder="Sans cadre" />
      </div>

      <h2>Canon input</h2>
      <div class="text-fields">
        <TolvoTextInput aria-label="Libellé" value="Loyer du 4e trimestre" />
        <TolvoTextInput aria-label="Libellé" placeholder="Libellé de l’écriture" />
        <TolvoTextInput aria-label="Compte" data-invalid="true" value="40100" mono />
        <TolvoNumberInput aria-label="Montant" unit="€ HT" align="right" value="12 480,35" />
        <TolvoNumberInput aria-label="Taux" unit="%" align="right" density="compact" value="20" />
        <TolvoTextInput aria-label="Désactivé" disabled value="Exercice clos" />
      </div>

      <h2>Renaming in place</h2>
      <p>
        <InlineInput aria-label="Nom" value="Trésorerie prévisionnelle" width="220px" />
      </p>
    </>
  );
}

export default { title: "Text fields", component: TextFields } satisfies Section;
