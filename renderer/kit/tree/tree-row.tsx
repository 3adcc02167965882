/*
 * Draws a single line of the tree, choosing between a field for editing, the row's own drawing and
 * a plain look. Whether the menu is open is held in DrawnRow, so the context menu event and the
 * menu's button work on the same state. The tree that holds the rows decides about the focus: it
 * hears when a menu opens or closes, and gets a call when a field is done. The two offsets and the
 * level go out as CSS variables, not as computed positions.
 */
import { createSignal, type JSX, onCleanup, onMount, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { OutlineIcon } from "../icons/outline-icon";
import { DropdownMenu } from "../menu/menus";
import { isWindowLeft } from "../text-field/window-left";
import type { TreeEditor, TreeItemAttributes, TreePlace, TreeRow } from "./rows";

/** From so many children on, a row tells their number. */
const FIRST_COUNT = 2;

interface DrawnRowProps {
  row: TreeRow;
  /**
   * Undefined once the row has left the list but is still drawn; both offsets then fall back to 0.
   */
  place: TreePlace | undefined;
  /**
   * Belongs on the element that takes the focus, since the tree looks that element up by the id in
   * here. The values are getters, so copying them out once would freeze tabIndex and the aria
   * states.
   */
  attributes: TreeItemAttributes;
  /** Gives the focus back to the row once its field has done its work. */
  focus: () => void;
  menus: TreeMenus;
}

/** A menu gives the focus back to its button; in the tree it belongs on the row. */
export interface TreeMenus {
  opened: () => void;
  closed: () => void;
}

export function DrawnRow(props: DrawnRowProps) {
  const [isMenuOpen, setMenuOpen] = createSignal(false);

  /** By the secondary button or by the keyboard's menu key. */
  function openMenu(event: MouseEvent) {
    // A row without a menu leaves the event alone, so the browser's own menu can still come.
    if (!props.row.menu || event.defaultPrevented) return;
    event.preventDefault();
    props.menus.opened();
    setMenuOpen(true);
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the row within is the item, this only holds its menu too
    <div
      role="presentation"
      data-slot="tree-row"
      data-row={props.row.id}
      style={{ "--rows": props.place?.rows ?? 0, "--gaps": props.place?.gaps ?? 0 }}
      onContextMenu={openMenu}
    >
      <Show
        when={props.row.editor}
        fallback={
          <Show when={props.row.draw} fallback={<PlainRow {...props} />}>
            {(draw) => draw()(props.attributes)}
          </Show>
        }
      >
        {(editor) => <RowField row={props.row} editor={editor()} focusRow={props.focus} />}
      </Show>
      <Show when={props.row.menu}>
        {(items) => (
          <RowMenu
            items={items()}
            isOpen={isMenuOpen()}
            onOpenChange={(open) => {
              // Only the opening is told here. The closing is told by RowMenu, once the kit is
              // done with the focus or the menu is taken away.
              if (open) props.menus.opened();
              setMenuOpen(open);
            }}
            onClosed={props.menus.closed}
          />
        )}
      </Show>
    </div>
  );
}

function PlainRow(props: DrawnRowProps) {
  const { locale } = useI18n();
  const count = () => {
    // A missing count reads as 0, and 0 and 1 both give undefined, so no number is drawn; 3000
    // becomes "3,000" in an English locale.
    const { count: number = 0 } = props.row;
    return number >= FIRST_COUNT ? number.toLocaleString(locale()) : undefined;
  };
  return (
    <Show
      when={props.row.kind !== "note"}
      fallback={
        <div
          {...props.attributes}
          class="tolvo-canon-sidebar-child"
          style={{ "--level": props.row.level }}
        >
          {props.row.text?.() ?? props.row.label}
        </div>
      }
    >
      <button
        type="button"
        {...props.attributes}
        class="tolvo-canon-sidebar-row"
        data-kind={props.row.kind ?? "leaf"}
        style={{ "--level": props.row.level }}
        onClick={() => props.row.onPress?.()}
      >
        <RowIcon icon={props.row.icon} isOpen={props.row.isOpen} />
        <span
          class="tolvo-canon-sidebar-label"
          title={props.row.text ? undefined : props.row.label}
        >
          {props.row.text?.() ?? props.row.label}
        </span>
        <Show when={count()}>
          {(text) => <span class="tolvo-canon-sidebar-meta">{text()}</span>}
        </Show>
      </button>
    </Show>
  );
}

/**
 * An undefined isOpen means that the row doesn't open at all, so it gets no chevron; false means
 * closed and points right.
 */
function RowIcon(props: { icon: TreeRow["icon"]; isOpen?: boolean | undefined }) {
  return (
    <Show when={props.icon}>
      {(icon) => (
        <span data-slot="tree-icon" data-opens={props.isOpen === undefined ? undefined : "true"}>
          {icon()()}
          <Show when={props.isOpen !== undefined}>
            <OutlineIcon
              name={props.isOpen ? "chevron-down" : "chevron-right"}
              data-slot="tree-chevron"
            />
          </Show>
        </span>
      )}
    </Show>
  );
}

interface RowFieldProps {
  row: TreeRow;
  editor: TreeEditor;
  focusRow: () => void;
}

/**
 * Leaving the field saves as well. The blur handler asks the row for its editor at that moment, so
 * after a cancel has removed the editor, a late blur saves nothing.
 */
function RowField(props: RowFieldProps) {
  let field: HTMLInputElement | undefined;
  onMount(() => field?.select());

  function onKeyDown(event: KeyboardEvent) {
    // Without this the letters typed here would reach the tree, which takes them as a search for a
    // row.
    event.stopPropagation();
    // Enter may also confirm a composed character, and must not save the name then.
    if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
    event.preventDefault();
    if (event.key === "Enter") props.editor.onSave();
    else props.editor.onCancel();
    // Has to come after saving or cancelling: the tree refuses to move the focus while some row
    // still has an editor.
    props.focusRow();
  }
  return (
    <div
      class="tolvo-canon-sidebar-row"
      data-slot="tree-editor"
      style={{ "--level": props.row.level }}
    >
      <RowIcon icon={props.row.icon} />
      <input
        ref={field}
        aria-label={props.editor.placeholder ?? props.row.label}
        placeholder={props.editor.placeholder}
        value={props.editor.value}
        onInput={(event) => props.editor.onInput(event.currentTarget.value)}
        onKeyDown={onKeyDown}
        onBlur={(event) => isWindowLeft(event) || props.row.editor?.onSave()}
      />
    </div>
  );
}

interface RowMenuProps {
  items: () => JSX.Element;
  isOpen: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Can come twice for one closing, and also for a menu that was never opened, so the receiver has
   * to bear extra calls.
   */
  onClosed: () => void;
}

/**
 * The button is out of the Tab order, which keeps the tree a single stop for the keyboard.
 */
function RowMenu(props: RowMenuProps) {
  const { t } = useI18n();
  // A choice may take the row away, and the menu with it.
  onCleanup(() => props.onClosed());
  return (
    <DropdownMenu open={props.isOpen} onOpenChange={props.onOpenChange} gutter={4}>
      <DropdownMenu.Trigger tabIndex={-1} aria-label={t("ui.common.moreOptions")}>
        <OutlineIcon name="ellipsis" />
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          style={{ "--tolvo-canon-menu-min-width": "190px" }}
          // The control kit puts the focus on the trigger right after this.
          onCloseAutoFocus={() => queueMicrotask(props.onClosed)}
        >
          {props.items()}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}
