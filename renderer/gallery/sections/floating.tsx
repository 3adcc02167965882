/*
 * Shows what floats above the page: tooltips, a hover card and popovers, including two that act as
 * search menus. Most samples open through their own trigger, while one tooltip is driven by a
 * signal to show the forced state. The menus are still pictures of a search: their rows and the
 * typed text are fixed, and no filtering takes place.
 */
import { createSignal, For } from "solid-js";
import { Button } from "../../kit/button/button";
import { IconButton } from "../../kit/button/icon-button";
import { HoverCard } from "../../kit/hover-card/hover-card";
import { Icon } from "../../kit/icons/icon";
import {
  TolvoMenuCheck,
  TolvoMenuEmpty,
  TolvoMenuRow,
  TolvoMenuSearch,
  TolvoMenuSearchInput,
} from "../../kit/menu/rows";
import { Popover } from "../../kit/popover/popover";
import { Select } from "../../kit/select/select";
import { Tooltip, TooltipKeybind } from "../../kit/tooltip/tooltip";
import type { Section } from "../section";
import "./floating.css";

/**
 * Long enough to show how text wraps. It is used in a tooltip, in a nested popover and in a
 * popover without a title.
 */
const long =
  "Le relevé de novembre 2026 contient deux mouvements sans pièce justificative ; ils restent à rapprocher avant la clôture.";

/**
 * All three names begin with "Boul", to agree with the fixed "boul" in the search field. The
 * second is long on purpose of layout: it has to share its row with the SIREN at the end. The
 * first entry is drawn as active and checked by its position, so reordering the list moves both
 * marks.
 */
const companies = [
  { name: "Boulangerie Lefèvre", siren: "823 456 719" },
  { name: "Boulangerie pâtisserie artisanale du Vieux-Port de Marseille", siren: "512 004 338" },
  { name: "Boulard & Fils", siren: "440 118 902" },
];

/**
 * The placements are marked as const because Tooltip needs the exact words, not any string. The
 * filter popover holds a select and another popover, which shows floating layers opened from
 * inside one that is already open. Giving Button as triggerAs makes the popover's trigger a kit
 * button, and triggerProps passes that button its icon. The last menu has no query and shows the
 * hint about three characters in place of rows.
 */
function Floating() {
  // Drives forceOpen for one tooltip: the first click on its button sets it to true and the next
  // sets it back to false. Nothing is copied to the clipboard.
  const [isCopied, setCopied] = createSignal(false);
  return (
    <>
      <h2>Tooltips</h2>
      <p class="gallery-row">
        <For each={["top", "bottom", "left", "right"] as const}>
          {(placement) => (
            <Tooltip value={`Placement ${placement}`} placement={placement}>
              <Button>{placement}</Button>
            </Tooltip>
          )}
        </For>
        <TooltipKeybind title="Nouvelle session" keybind="Ctrl N" placement="bottom">
          <IconButton icon="new-session" variant="ghost" aria-label="Nouvelle session" />
        </TooltipKeybind>
        <Tooltip value={long}>
          <Button>Long text</Button>
        </Tooltip>
        <Tooltip value="Copié" forceOpen={isCopied()} placement="top">
          <Button icon="copy" onClick={() => setCopied(!isCopied())}>
            Forced open by a click
          </Button>
        </Tooltip>
        <Tooltip value="Jamais visible" inactive>
          <Button>Inactive</Button>
        </Tooltip>
      </p>

      <h2>Hover card</h2>
      <div class="floating-rail">
        <HoverCard
          trigger={<div class="floating-project">Boulangerie Lefèvre</div>}
          openDelay={0}
          closeDelay={0}
          placement="right-start"
          gutter={6}
        >
          <strong>Boulangerie Lefèvre</strong>
          <p class="gallery-note">SIREN 823 456 719 · exercice 2026 · 14 pièces à traiter</p>
        </HoverCard>
      </div>

      <h2>Popovers</h2>
      <p class="gallery-row">
        <Popover
          triggerAs={Button}
          triggerProps={{ icon: "sliders" }}
          trigger="Filtrer"
          title="Filtrer les mouvements"
          description="Seuls les mouvements de la période choisie sont affichés."
          placement="bottom-start"
        >
          <div class="gallery-controls">
            <Select
              options={["Tous", "Rapprochés", "À rapprocher"]}
              current="À rapprocher"
              triggerVariant="canon"
            />
            <Popover triggerAs={Button} trigger="Autre période…" placement="bottom-start">
              <p>{long}</p>
            </Popover>
          </div>
        </Popover>
        <Popover triggerAs={Button} trigger="Without a title" placement="bottom-start">
          {long}
        </Popover>
        <Popover
          triggerAs={Button}
          trigger="Company search"
          placement="bottom-start"
          class="tolvo-canon-menu"
        >
          <TolvoMenuSearch>
            <Icon name="magnifying-glass" size="small" />
            <TolvoMenuSearchInput placeholder="Nom ou SIREN" value="boul" aria-label="Entreprise" />
          </TolvoMenuSearch>
          <For each={companies}>
            {(company, index) => (
              <TolvoMenuRow active={index() === 0}>
                <span class="floating-name">{company.name}</span>
                <span class="tolvo-canon-menu-end">{company.siren}</span>
                {index() === 0 && (
                  <TolvoMenuCheck>
                    <Icon name="check-small" size="small" />
                  </TolvoMenuCheck>
                )}
              </TolvoMenuRow>
            )}
          </For>
          <TolvoMenuRow muted>Déjà dans la liste</TolvoMenuRow>
        </Popover>
        <Popover
          triggerAs={Button}
          trigger="Nothing found"
          placement="bottom-start"
          class="tolvo-canon-menu"
        >
          <TolvoMenuSearch>
            <Icon name="magnifying-glass" size="small" />
            <TolvoMenuSearchInput placeholder="Nom ou SIREN" aria-label="Entreprise" />
          </TolvoMenuSearch>
          <TolvoMenuEmpty>Saisir au moins 3 caractères</TolvoMenuEmpty>
        </Popover>
      </p>
    </>
  );
}

/**
 * The component is handed over uncalled, so its signal and elements are created only when the
 * section is rendered. satisfies checks the shape against Section and keeps the exact type of the
 * object.
 */
export default { title: "Popovers and hints", component: Floating } satisfies Section;
