/*
 * Draws a row of buttons, one for each sample dialog, and opens the chosen one through the dialog
 * stack. The samples sit in a record whose keys serve as button labels and whose values are
 * components, so a new entry gets its button without further wiring. A sample is built only when
 * its button is pressed, and most of their own buttons have no handler.
 */
import { type Component, For } from "solid-js";
import { Button } from "../../kit/button/button";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { Dialog } from "../../kit/dialog/dialog";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { List } from "../../kit/list/list";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { TolvoTag } from "../../kit/tag/tag";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import type { Section } from "../section";

/**
 * Forty entries whose numbers run from 4010 to 7130 in steps of 80: index 2 gives "4170 Compte 2".
 * The whole string serves as the key in the picker's list, so entries must stay distinct.
 */
const accounts = Array.from({ length: 40 }, (_, index) => `${4010 + index * 80} Compte ${index}`);

/**
 * Filler shared by several samples. The x-large one repeats it 20 times to get a body much longer
 * than the others.
 */
const words =
  "Les écritures de la période sont validées et ne peuvent plus être modifiées. Une écriture de correction reste possible à une date postérieure.";

/**
 * String keys such as these keep the order in which they are written, which is also the order of
 * the buttons. Names must be unique, as a second entry with the same key would replace the first.
 */
const samples: Record<string, Component> = {
  Frame: () => (
    <Dialog title="Clôturer la période" description={words} transition>
      <p style={{ padding: "0 20px" }}>{words}</p>
    </Dialog>
  ),
  "Frame, fitted, with an action": () => (
    <Dialog
      title="Serveurs"
      action={
        <Button icon="plus-small" variant="ghost">
          Ajouter
        </Button>
      }
      fit
      transition
    >
      <p style={{ padding: "0 20px 20px" }}>{words}</p>
    </Dialog>
  ),
  "Product dialog": () => {
    // Taken inside the sample, which runs when the dialog is shown, so that Annuler can close it.
    // Supprimer has no handler and leaves the dialog open.
    const dialog = useDialog();
    return (
      <TolvoDialog
        title="Supprimer la pièce"
        description="Cette action est irréversible. Les écritures liées à la pièce seront contre-passées."
        transition
      >
        <TolvoDialogBody>
          <p>{words}</p>
        </TolvoDialogBody>
        <TolvoDialogActions>
          <TolvoButton onClick={() => dialog.close()}>Annuler</TolvoButton>
          <TolvoButton variant="destructive">Supprimer</TolvoButton>
        </TolvoDialogActions>
      </TolvoDialog>
    );
  },
  "Form with steps": () => (
    <TolvoDialog
      title="Informations"
      description="Vérifiez ou complétez les informations de la société"
      size="large"
      variant="form"
      leading={<TolvoIconButton icon="arrow-left" aria-label="Retour" />}
      action={<TolvoTag>1/3</TolvoTag>}
      transition
    >
      <TolvoDialogBody>
        <div class="tolvo-canon-fieldrows">
          <For
            each={["Nom", "Adresse", "Dirigeant", "SIRET", "TVA", "Activité", "Capital", "Ville"]}
          >
            {(name) => (
              <SettingsRow title={name} description="Registre des sociétés">
                <TolvoTextInput aria-label={name} />
              </SettingsRow>
            )}
          </For>
        </div>
      </TolvoDialogBody>
      <TolvoDialogActions>
        <TolvoButton variant="primary">Suivant</TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  ),
  // groupBy compares strings, not numbers. That works because each entry starts with a four-digit
  // number, so the first digit decides: "5930 Compte 24" sorts before "6" and goes to Bilan, "6010
  // Compte 25" goes to Résultat. This gives 25 entries in the first group and 15 in the second.
  Picker: () => (
    <TolvoDialog variant="picker" transition>
      <List
        items={accounts}
        key={(account) => account}
        groupBy={(account) => (account < "6" ? "Bilan" : "Résultat")}
        search={{ placeholder: "Rechercher un compte", hideIcon: true, autofocus: true }}
      >
        {(account) => account}
      </List>
    </TolvoDialog>
  ),
  "Small confirmation": () => (
    <TolvoDialog title="Supprimer la vue ?" description="Marge par produit" fit transition>
      <TolvoDialogActions>
        <TolvoButton variant="ghost">Annuler</TolvoButton>
        <TolvoButton variant="destructive">Supprimer</TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  ),
  "Product dialog, fitted": () => (
    <TolvoDialog
      title="Rapprochement bancaire du compte courant professionnel de novembre 2026"
      action={<TolvoButton size="small">Actualiser</TolvoButton>}
      fit
      transition
    >
      <TolvoDialogBody>{words}</TolvoDialogBody>
    </TolvoDialog>
  ),
  "Product dialog, x-large": () => (
    <TolvoDialog title="Paramètres" size="x-large" transition>
      <TolvoDialogBody>{words.repeat(20)}</TolvoDialogBody>
    </TolvoDialog>
  ),
};

function Dialogs() {
  // show gets a function rather than a ready element, so each press creates a new Sample with
  // fresh state. void drops whatever show returns, as nothing here waits for the dialog's result.
  const dialog = useDialog();
  return (
    <div class="gallery-row">
      <For each={Object.entries(samples)}>
        {([name, Sample]) => (
          <Button size="large" onClick={() => void dialog.show(() => <Sample />)}>
            {name}
          </Button>
        )}
      </For>
    </div>
  );
}

export default { title: "Dialogs", component: Dialogs } satisfies Section;
