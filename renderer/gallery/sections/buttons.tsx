/*
 * Lays out the buttons of the kit in rows, so that variants, sizes and states can be compared at a
 * glance. The lists at the top drive the rows: nested `For` loops pair their values, and a value
 * added to a list appears wherever that list is used. States are set through props and attributes,
 * so hover or focus can be seen without a pointer or keyboard. The buttons have no click handlers.
 */
import { For } from "solid-js";
import { Button, type ButtonProps } from "../../kit/button/button";
import { IconButton, type IconButtonProps } from "../../kit/button/icon-button";
import { IconButtonV2, type IconButtonV2Props } from "../../kit/button/icon-button-v2";
import { TolvoButton, type TolvoButtonProps } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { Icon } from "../../kit/icons/icon";
import { IconV2 } from "../../kit/icons/icon-v2";
import { Link } from "../../kit/link/link";
import type { Section } from "../section";
import "./buttons.css";

/**
 * Used for both `TolvoButton` and `Button`, so a name has to be valid for the two. Order matters:
 * the rows of tones take the first three with `slice(0, 3)`, which leaves out "destructive". A
 * variant put before it would push another one out of those rows or bring it in.
 */
const canonVariants: TolvoButtonProps["variant"][] = [
  "primary",
  "secondary",
  "ghost",
  "destructive",
];
/**
 * Passed as `data-state`, where `undefined` stands for a button at rest. "disabled" is here no
 * more than such a value: the rows of `Button` and `IconButton` set the real `disabled` property
 * instead.
 */
const states = [undefined, "hover", "active", "focus", "disabled"];
/**
 * Typed after `Button`, but also given to `IconButton` and `IconButtonV2`, so each size has to
 * exist in all three.
 */
const sizes: ButtonProps["size"][] = ["small", "normal", "large"];
/**
 * One row for each tone, `undefined` being the plain one: three variants and a disabled button, 12
 * buttons in all.
 */
const tones: ButtonProps["tone"][] = [undefined, "critical", "warning"];
const iconVariants: IconButtonProps["variant"][] = ["primary", "secondary", "ghost"];
const v2Variants: IconButtonV2Props["variant"][] = ["neutral", "contrast", "ghost", "ghost-muted"];
/**
 * Goes into the `state` property, not into `data-state`, and has "pressed" where the list above
 * has "active".
 */
const v2States: IconButtonV2Props["state"][] = [undefined, "hover", "pressed", "focus", "disabled"];

/**
 * The title bar's buttons show sizes and states one after the other, not in every combination: 3 +
 * 5 = 8 to a row instead of 15. Buttons that hold just an icon carry an `aria-label`, as they have
 * no text to be named by. The two long labels are the same text, so that `Button` and
 * `TolvoButton` can be compared when space is short.
 */
function Buttons() {
  return (
    <>
      <h2>Canon button: at rest, hovered, pressed, focused, disabled, compact</h2>
      <For each={canonVariants}>
        {(variant) => (
          <p class="gallery-row">
            <For each={states}>
              {(state) => (
                <TolvoButton variant={variant} data-state={state}>
                  Enregistrer
                </TolvoButton>
              )}
            </For>
            <TolvoButton variant={variant} icon="plus-small">
              Ajouter une écriture
            </TolvoButton>
            <TolvoButton variant={variant} size="small" icon="download">
              Exporter
            </TolvoButton>
          </p>
        )}
      </For>

      <h2>Canon icon button: at rest, hovered, pressed, focused, disabled</h2>
      <p class="gallery-row">
        <For each={states}>
          {(state) => (
            <button
              type="button"
              class="tolvo-canon-iconbtn"
              data-state={state}
              aria-label="Barre latérale"
            >
              <Icon name="sidebar" size="small" />
            </button>
          )}
        </For>
      </p>
      <p class="gallery-row">
        <For each={states}>
          {(state) => <TolvoIconButton icon="trash" data-state={state} aria-label="Supprimer" />}
        </For>
      </p>

      <h2>Button: sizes, with an icon, disabled</h2>
      <For each={canonVariants}>
        {(variant) => (
          <p class="gallery-row">
            <For each={sizes}>
              {(size) => (
                <>
                  <Button variant={variant} size={size}>
                    Redémarrer
                  </Button>
                  <Button variant={variant} size={size} icon="download">
                    Exporter
                  </Button>
                </>
              )}
            </For>
            <Button variant={variant} disabled>
              Redémarrer
            </Button>
          </p>
        )}
      </For>

      <h2>Long labels in a narrow pane</h2>
      <div class="buttons-narrow">
        <Button size="large" variant="primary" icon="download">
          Télécharger la déclaration de résultat
        </Button>
        <TolvoButton icon="download">Télécharger la déclaration de résultat</TolvoButton>
      </div>

      <h2>Tones</h2>
      <For each={tones}>
        {(tone) => (
          <p class="gallery-row">
            <For each={canonVariants.slice(0, 3)}>
              {(variant) => (
                <Button variant={variant} size="large" tone={tone}>
                  Supprimer la pièce
                </Button>
              )}
            </For>
            <Button tone={tone} size="large" disabled>
              Supprimer la pièce
            </Button>
          </p>
        )}
      </For>

      <h2>Icon button</h2>
      <For each={iconVariants}>
        {(variant) => (
          <p class="gallery-row">
            <For each={sizes}>
              {(size) => (
                <IconButton icon="edit" variant={variant} size={size} aria-label="Modifier" />
              )}
            </For>
            <IconButton icon="close" variant={variant} disabled aria-label="Fermer" />
          </p>
        )}
      </For>

      <h2>Icon button of the title bar: sizes and states</h2>
      <For each={v2Variants}>
        {(variant) => (
          <p class="gallery-row">
            <For each={sizes}>
              {(size) => (
                <IconButtonV2
                  icon={<IconV2 name="plus" />}
                  variant={variant}
                  size={size}
                  aria-label="Nouvel onglet"
                />
              )}
            </For>
            <For each={v2States}>
              {(state) => (
                <IconButtonV2
                  icon={<IconV2 name="sidebar-right" />}
                  variant={variant}
                  state={state}
                  aria-label="Panneau latéral"
                />
              )}
            </For>
          </p>
        )}
      </For>
      <h2>Link out of the application</h2>
      <p>
        <Link href="https://example.com">Documentation</Link>
      </p>
    </>
  );
}

/**
 * The gallery imports the default export of each section file, so a named one would not be found.
 * `title` is the text of the link and decides its place in the list, while the address comes from
 * the file name. `satisfies` checks the shape without widening the type.
 */
export default { title: "Buttons", component: Buttons } satisfies Section;
