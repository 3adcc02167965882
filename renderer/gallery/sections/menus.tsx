/*
 * Shows two dropdown menus and a context menu with the kinds of entries a screen can need. The
 * first dropdown holds plain actions, and the second holds choices whose state lives in two
 * signals. The context menu opens on a sample folder. The plain items have no handlers, so
 * choosing one changes nothing on the page, whereas the radio and checkbox items update their
 * signals.
 */
import { createSignal, For } from "solid-js";
import { Button } from "../../kit/button/button";
import { IconButton } from "../../kit/button/icon-button";
import { Icon, type IconName } from "../../kit/icons/icon";
import { ContextMenu, DropdownMenu } from "../../kit/menu/menus";
import type { Section } from "../section";

/**
 * Label, icon and an optional key hint. The third label is long on purpose of showing how the menu
 * copes with width, and it has no hint to compete with.
 */
const actions: [string, IconName, string?][] = [
  ["Ouvrir la pièce", "open-file", "Entrée"],
  ["Renommer", "pencil-line", "F2"],
  ["Rattacher à un mouvement bancaire existant de la période", "link"],
  ["Exporter", "download"],
];

/**
 * The trigger is rendered as an IconButton, and since it shows just an icon, its name for
 * assistive technology comes from aria-label. An entry without a key hint gets no description
 * element, because the undefined value renders as nothing. The disabled and the critical entries
 * are written out after the loop, as the tuples have no place for those settings.
 */
function Actions() {
  return (
    <DropdownMenu placement="bottom-start" gutter={4}>
      <DropdownMenu.Trigger as={IconButton} icon="dot-grid" variant="ghost" aria-label="Actions" />
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          <For each={actions}>
            {([label, icon, key]) => (
              <DropdownMenu.Item>
                <Icon name={icon} />
                <DropdownMenu.ItemLabel>{label}</DropdownMenu.ItemLabel>
                {key && <DropdownMenu.ItemDescription>{key}</DropdownMenu.ItemDescription>}
              </DropdownMenu.Item>
            )}
          </For>
          <DropdownMenu.Item disabled>
            <Icon name="rotate-ccw" />
            <DropdownMenu.ItemLabel>Extourner l’écriture</DropdownMenu.ItemLabel>
          </DropdownMenu.Item>
          <DropdownMenu.Separator />
          <DropdownMenu.Item data-tone="critical">
            <Icon name="trash" />
            <DropdownMenu.ItemLabel>Supprimer</DropdownMenu.ItemLabel>
          </DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}

/**
 * Combines a radio group, a checkbox and a submenu in one menu. The indicators sit inside their
 * items and take no state of their own here: the group's value and the checkbox's checked prop are
 * what the signals drive. The submenu has its own Portal and SubContent, nested inside the Sub
 * that joins them to their trigger.
 */
function Scope() {
  // Must equal the value of one radio item, or no period is selected at the start. The items use
  // the bare month as value and add the year in the label, so "novembre" matches and "novembre
  // 2026" would not.
  const [period, setPeriod] = createSignal("novembre");
  // Starts as true, so the checked look is visible as soon as the menu opens.
  const [archived, setArchived] = createSignal(true);
  return (
    <DropdownMenu placement="bottom-start" gutter={4}>
      <DropdownMenu.Trigger as={Button}>Période de travail</DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          <DropdownMenu.RadioGroup value={period()} onChange={setPeriod}>
            <DropdownMenu.GroupLabel>Exercice 2026</DropdownMenu.GroupLabel>
            <For each={["septembre", "octobre", "novembre"]}>
              {(name) => (
                <DropdownMenu.RadioItem value={name}>
                  <DropdownMenu.ItemLabel>{name} 2026</DropdownMenu.ItemLabel>
                  <DropdownMenu.ItemIndicator>
                    <Icon name="check-small" size="small" />
                  </DropdownMenu.ItemIndicator>
                </DropdownMenu.RadioItem>
              )}
            </For>
          </DropdownMenu.RadioGroup>
          <DropdownMenu.Separator />
          <DropdownMenu.CheckboxItem checked={archived()} onChange={setArchived}>
            <DropdownMenu.ItemLabel>Avec les périodes closes</DropdownMenu.ItemLabel>
            <DropdownMenu.ItemIndicator>
              <Icon name="check-small" size="small" />
            </DropdownMenu.ItemIndicator>
          </DropdownMenu.CheckboxItem>
          <DropdownMenu.Sub gutter={6} shift={-5}>
            <DropdownMenu.SubTrigger>
              Exercices antérieurs
              <span class="tolvo-canon-menu-end">
                <Icon name="chevron-right" size="small" />
              </span>
            </DropdownMenu.SubTrigger>
            <DropdownMenu.Portal>
              <DropdownMenu.SubContent>
                <DropdownMenu.Item>Exercice 2025</DropdownMenu.Item>
                <DropdownMenu.Item>Exercice 2024</DropdownMenu.Item>
              </DropdownMenu.SubContent>
            </DropdownMenu.Portal>
          </DropdownMenu.Sub>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}

/**
 * Both dropdowns stand in one row, each with its own trigger. The context menu wraps its target in
 * the Trigger instead, so a right click on the sample folder opens it.
 */
function Menus() {
  return (
    <>
      <h2>Dropdown menus</h2>
      <p class="gallery-row">
        <Actions />
        <Scope />
      </p>
      <h2>Context menu</h2>
      <ContextMenu>
        <ContextMenu.Trigger>
          <div class="floating-project">Clic droit sur ce dossier</div>
        </ContextMenu.Trigger>
        <ContextMenu.Portal>
          <ContextMenu.Content>
            <ContextMenu.Item>Modifier</ContextMenu.Item>
            <ContextMenu.Separator />
            <ContextMenu.Item data-tone="critical">Fermer</ContextMenu.Item>
          </ContextMenu.Content>
        </ContextMenu.Portal>
      </ContextMenu>
    </>
  );
}

export default { title: "Menus", component: Menus } satisfies Section;
