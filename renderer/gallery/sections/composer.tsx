/*
 * Draws a static message composer next to a question with two possible answers, mostly from plain
 * elements styled by the tolvo-canon classes. Nothing is sent or stored: the states come from the
 * two constants and stay fixed.
 */
import { For } from "solid-js";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { Section } from "../section";
import "./canon.css";

/**
 * Attributes spread onto three send buttons: ready, disabled and stopping. The icon depends on
 * whether the "data-stopping" key is present, not on its value, so even "false" would give the
 * square.
 */
const sendStates = [{}, { disabled: true }, { "data-stopping": "true" }];
/**
 * As const makes each entry a pair, so label and description are plain strings when taken apart
 * below.
 */
const answers = [
  ["Un apport en compte courant d’associé", "Compte 455, sans TVA. Remboursable à tout moment."],
  ["Une augmentation de capital", "Demande un acte et une annonce légale."],
] as const;

const ComposerCard = () => (
  <div>
    <div class="tolvo-canon-input-card canon-composer">
      Demandez à Tolvo…
      <div class="tolvo-canon-input-toolbar">
        <TolvoIconButton icon="plus" aria-label="Ajouter" />
        <div class="gallery-row">
          <For each={sendStates}>
            {(state) => (
              <button type="button" class="tolvo-canon-send" aria-label="Envoyer" {...state}>
                <OutlineIcon name={"data-stopping" in state ? "square" : "arrow-up"} />
              </button>
            )}
          </For>
        </div>
      </div>
    </div>
    <div class="tolvo-canon-input-tray">
      <button type="button" class="tolvo-canon-btn" data-variant="ghost" data-size="compact">
        Claude Sonnet 4.5 <OutlineIcon name="chevron-down" />
      </button>
    </div>
  </div>
);

/**
 * The checked answer is set by position: index() is 0 for the first row, so that one is checked
 * and the other is not. Clicking changes nothing, as the buttons have no handler.
 */
const Question = () => (
  <div class="tolvo-canon-question" role="radiogroup" aria-label="Origine du virement">
    <For each={answers}>
      {([label, description], index) => (
        // biome-ignore lint/a11y/useSemanticElements: the whole row is the button
        <button
          type="button"
          role="radio"
          aria-checked={index() === 0}
          class="tolvo-canon-question-option"
        >
          <span class="tolvo-canon-radio" />
          <span class="tolvo-canon-question-option-label">{label}</span>
          <span class="tolvo-canon-question-option-desc">{description}</span>
        </button>
      )}
    </For>
  </div>
);

const Composer = () => (
  <div class="canon-columns">
    <ComposerCard />
    <Question />
  </div>
);

export default { title: "Composer and question", component: Composer } satisfies Section;
