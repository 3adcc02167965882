/*
 * Lays out checkboxes, switches, radio groups and tabs in their various states, to be looked at
 * and tried by hand. The choice in the first radio group is held by a signal here; the other
 * controls get at most a starting value and no handler. The file tabs are drawn once per variant
 * from one list of names, so the variants can be compared on the same content.
 */
import { createSignal, For } from "solid-js";
import { IconButton } from "../../kit/button/icon-button";
import { Checkbox } from "../../kit/checkbox/checkbox";
import { Icon } from "../../kit/icons/icon";
import { RadioGroup } from "../../kit/radio-group/radio-group";
import { Switch } from "../../kit/switch/switch";
import { Tabs, type TabsProps } from "../../kit/tabs/tabs";
import type { Section } from "../section";
import "./choices.css";

/**
 * The options are objects, so the radio group is given two functions: one takes the id as the
 * value, the other takes the name as the text to show. Ids must stay distinct for the options to
 * be told apart.
 */
const views = [
  { id: "month", name: "Mois" },
  { id: "quarter", name: "Trimestre" },
  { id: "year", name: "Exercice" },
];
/**
 * Each name serves as tab value, tab text and panel content at once, so the names must differ from
 * one another and from "off", the value of the disabled tab. The long second name is the one
 * selected at the start, which shows how an active tab copes with its width.
 */
const files = ["Journal des achats", "Relevé du 30 novembre 2026 - compte courant.pdf", "TVA"];

function Choices() {
  // Holds the whole option, not its id, and starts on the quarter. The setter is passed straight
  // to onSelect; that works because options are objects, whereas Solid would call a function given
  // to a setter as an updater.
  const [view, setView] = createSignal(views[1]);
  // Close buttons are passed for the "normal" variant; for "alt" and "pill" the expression yields
  // false. They carry no click handler, so the list of files stays as it is. In the settings tabs,
  // "company" has a panel, while "assets" and "models" have a trigger alone.
  return (
    <>
      <h2>Checkbox</h2>
      <div class="choices">
        <Checkbox>Pièces jointes comprises</Checkbox>
        <Checkbox defaultChecked>Écritures validées</Checkbox>
        <Checkbox indeterminate>Toutes les périodes</Checkbox>
        <Checkbox
          defaultChecked
          description="Les écritures de l’exercice précédent restent modifiables jusqu’à sa clôture."
        >
          Exercice précédent
        </Checkbox>
        <Checkbox tone="warning" defaultChecked>
          TVA à vérifier
        </Checkbox>
        <Checkbox tone="critical">Supprimer aussi les pièces</Checkbox>
        <Checkbox disabled defaultChecked>
          Désactivée
        </Checkbox>
        <Checkbox readOnly defaultChecked>
          En lecture seule
        </Checkbox>
        <Checkbox validationState="invalid">Conditions lues</Checkbox>
      </div>

      <h2>Switch</h2>
      <div class="choices">
        <Switch>Sauvegarde automatique</Switch>
        <Switch defaultChecked description="Une fois par jour, pendant la pause.">
          Sauvegarde automatique
        </Switch>
        <Switch defaultChecked disabled>
          Désactivé
        </Switch>
      </div>

      <h2>Radio group</h2>
      <div class="choices">
        <RadioGroup
          aria-label="Vue"
          options={views}
          current={view()}
          value={(item) => item.id}
          label={(item) => item.name}
          onSelect={setView}
        />
        <RadioGroup aria-label="Différences" options={["Unifié", "Côte à côte"]} size="small" />
        <RadioGroup aria-label="Sens" options={["Débit", "Crédit"]} defaultValue="Débit" fill />
        <RadioGroup aria-label="Sens" options={["Débit", "Crédit"]} defaultValue="Débit" disabled />
      </div>

      <For each={["normal", "alt", "pill"] satisfies TabsProps["variant"][]}>
        {(variant) => (
          <>
            <h2>Tabs, {variant}</h2>
            <Tabs class="choices-tabs" variant={variant} defaultValue={files[1]}>
              <Tabs.List>
                <For each={files}>
                  {(file) => (
                    <Tabs.Trigger
                      value={file}
                      closeButton={
                        variant === "normal" && (
                          <IconButton
                            icon="close-small"
                            variant="ghost"
                            size="small"
                            aria-label={`Fermer ${file}`}
                          />
                        )
                      }
                    >
                      {file}
                    </Tabs.Trigger>
                  )}
                </For>
                <Tabs.Trigger value="off" disabled>
                  Désactivé
                </Tabs.Trigger>
              </Tabs.List>
              <For each={files}>{(file) => <Tabs.Content value={file}>{file}</Tabs.Content>}</For>
            </Tabs>
          </>
        )}
      </For>

      <h2>Tabs, settings</h2>
      <Tabs
        class="choices-tabs"
        data-variant="settings"
        variant="settings"
        orientation="vertical"
        defaultValue="company"
      >
        <Tabs.List>
          <Tabs.SectionTitle>Entreprise</Tabs.SectionTitle>
          <Tabs.Trigger value="company">
            <Icon name="book-open" size="small" /> Identité
          </Tabs.Trigger>
          <Tabs.Trigger value="assets">
            <Icon name="scale" size="small" /> Immobilisations
          </Tabs.Trigger>
          <Tabs.SectionTitle>Assistant</Tabs.SectionTitle>
          <Tabs.Trigger value="models">
            <Icon name="models" size="small" /> Modèles
          </Tabs.Trigger>
        </Tabs.List>
        <Tabs.Content value="company">Atelier Morel SARL</Tabs.Content>
      </Tabs>
    </>
  );
}

/**
 * The component is handed over uncalled, for the gallery to render. With satisfies, the object is
 * checked against Section but keeps its own narrower type.
 */
export default { title: "Choices", component: Choices } satisfies Section;
