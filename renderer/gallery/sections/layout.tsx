/*
 * Shows the kit's structural pieces on one page: tags, alerts, settings rows, cards, collapsibles,
 * an accordion and a resize handle. Most of it is fixed sample content run through For, one copy
 * per tone or variant. Two signals make the rest interactive: the select row reads and writes the
 * period, and the resize handle reads and writes the width. In both cases the control gets its
 * current value from the signal and reports a change through its callback, so the signal is the
 * single source of the value.
 */
import { createSignal, For } from "solid-js";
import { Accordion, StickyAccordionHeader } from "../../kit/accordion/accordion";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { Card, CardDescription, type CardProps } from "../../kit/card/card";
import { Collapsible } from "../../kit/collapsible/collapsible";
import { Icon } from "../../kit/icons/icon";
import { TolvoProviderRowLead } from "../../kit/icons/provider-row-lead";
import { ResizeHandle } from "../../kit/resize-handle/resize-handle";
import { SettingsRow, SettingsSelectRow } from "../../kit/settings-row/settings-row";
import { Switch } from "../../kit/switch/switch";
import { TolvoTag } from "../../kit/tag/tag";
import type { Tone } from "../../kit/tone";
import type { Section } from "../section";
import "./layout.css";

/**
 * Typed as a Record over Tone, so a tone added to the kit fails to compile here until it has a
 * sample text. The tags appear in the order of these keys. Object.entries widens the keys to
 * string, hence the cast where the tags are drawn. The alerts further down use their own shorter
 * list, without "skipped" and "planned".
 */
const tones: Record<Tone, string> = {
  neutral: "Brouillon",
  success: "Payé",
  warning: "À vérifier",
  critical: "Bloquant",
  info: "Qualifié",
  skipped: "Ignoré",
  planned: "Prévu",
};
/**
 * The variant doubles as the card's title, so these words are visible on the page. The array type
 * rejects a variant the card doesn't know, but it doesn't demand a complete list as the Record
 * above does.
 */
const cards: CardProps["variant"][] = ["normal", "info", "success", "warning", "error"];

/**
 * The starting states differ on purpose of comparison: the "ghost" collapsible begins open and the
 * "normal" one closed, while the accordion opens "Achats" and leaves the other two shut. An
 * accordion item is identified by its name, so the strings in defaultValue must match the item
 * values exactly. In the card description the line break is written as an explicit "\n"
 * expression, because JSX would fold a plain line break in the source into a space.
 */
function Layout() {
  // Width of the pane in pixels. The start value has to lie within the handle's range of 160 to
  // 600. The pane's style and the handle take the exact number, and only the heading rounds it, so
  // a width of 320.6 reads as 321 px while the pane keeps its fraction.
  const [width, setWidth] = createSignal(320);
  // Holds an option's value, not its label: "month" selects the row labelled "Mensuelle".
  const [period, setPeriod] = createSignal("month");
  return (
    <>
      <h2>Tags</h2>
      <p class="gallery-row">
        <For each={Object.entries(tones) as [Tone, string][]}>
          {([tone, text]) => <TolvoTag variant={tone}>{text}</TolvoTag>}
        </For>
      </p>

      <h2>Alerts</h2>
      <div class="layout-cards">
        <For each={["neutral", "success", "warning", "critical", "info"]}>
          {(tone) => (
            <div class="tolvo-canon-alert" data-tone={tone}>
              <Icon name="warning" size="small" />
              <div class="tolvo-canon-alert-body">
                <p class="tolvo-canon-alert-title">Période incomplète</p>
                <p class="tolvo-canon-alert-text">
                  Trois mouvements bancaires n’ont pas encore de pièce.
                </p>
              </div>
            </div>
          )}
        </For>
      </div>

      <h2>Settings rows</h2>
      <div class="layout-rows">
        <SettingsRow
          title="Sauvegarde automatique"
          description="Une copie complète de la comptabilité et des pièces est enregistrée chaque jour ; les trois plus récentes sont conservées."
        >
          <Switch hideLabel defaultChecked>
            Sauvegarde automatique
          </Switch>
        </SettingsRow>
        <SettingsSelectRow
          title="Déclaration de TVA"
          options={[
            { value: "month", label: "Mensuelle" },
            { value: "quarter", label: "Trimestrielle" },
          ]}
          current={period()}
          onSelect={setPeriod}
        />
        <div class="tolvo-canon-fieldrow">
          <TolvoProviderRowLead
            id="anthropic"
            name="Anthropic"
            description="Modèles Claude, avec une clé API"
          />
          <TolvoButton size="small">Connecter</TolvoButton>
        </div>
      </div>

      <h2>Cards</h2>
      <div class="layout-cards">
        <For each={cards}>
          {(variant) => (
            <Card variant={variant}>
              <div data-slot="card-title">
                <span data-slot="card-title-icon">
                  <Icon name="warning" size="small" />
                </span>
                {variant}
              </div>
              <CardDescription>
                Le serveur n’a pas répondu.{"\n"}Nouvel essai dans 4 s.
              </CardDescription>
            </Card>
          )}
        </For>
      </div>

      <h2>Collapsible</h2>
      <div class="layout-rows">
        <For each={["normal", "ghost"] as const}>
          {(variant) => (
            <Collapsible variant={variant} defaultOpen={variant === "ghost"}>
              <Collapsible.Trigger>
                Lecture de 3 pièces <Collapsible.Arrow />
              </Collapsible.Trigger>
              <Collapsible.Content>facture-2026-118.pdf</Collapsible.Content>
            </Collapsible>
          )}
        </For>
      </div>

      <h2>Accordion</h2>
      <Accordion class="layout-rows" multiple defaultValue={["Achats"]}>
        <For each={["Achats", "Ventes", "Banque"]}>
          {(name) => (
            <Accordion.Item value={name}>
              <StickyAccordionHeader>
                <Accordion.Trigger>{name}</Accordion.Trigger>
              </StickyAccordionHeader>
              <Accordion.Content>
                <p style={{ padding: "12px" }}>Écritures de {name.toLowerCase()}</p>
              </Accordion.Content>
            </Accordion.Item>
          )}
        </For>
      </Accordion>

      <h2>Resize handle: {Math.round(width())} px</h2>
      <div class="layout-pane" style={{ width: `${width()}px` }}>
        <ResizeHandle
          direction="horizontal"
          size={width()}
          min={160}
          max={600}
          onResize={setWidth}
        />
      </div>
    </>
  );
}

export default { title: "Layout pieces", component: Layout } satisfies Section;
