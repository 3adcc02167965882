import {
  createEffect,
  createMemo,
  createSignal,
  createUniqueId,
  For,
  type JSX,
  Show,
  untrack,
} from "solid-js";
import { useDatabase } from "../../data/context";
import type { Sql } from "../../foundation/sql";
import { type Fields, isSame, textOf } from "../../foundation/values";
import { tolvoMenuRowClass } from "../../kit/menu/classes";
import { plainText } from "../../kit/plain-text";
import { AnchoredPopover } from "../../kit/popover/popover";
import { searchFor } from "../../kit/select/options";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import type { Tone } from "../../kit/tone";
import "./known-text.css";

const MOST = 6;

/** A text that the books may know already: choosing it fills in what is known besides. */
export function KnownText(props: {
  /** Rows with a column for each field that they fill, and a `hint` that tells equal names apart. */
  readonly source: Sql<Fields>;
  /** The column of the text itself. */
  readonly column: string;
  readonly value: string;
  readonly onType: (text: string) => void;
  /** Told again when somebody changes what was taken. */
  readonly onTake: (row: Fields) => void;
  readonly naming: Pick<JSX.AriaAttributes, "aria-labelledby" | "aria-label">;
  readonly placeholder?: string | undefined;
  readonly disabled?: boolean | undefined;
  readonly tone?: Tone | undefined;
}) {
  const known = useDatabase().rows(() => props.source);
  const listId = createUniqueId();
  const [isOpen, setOpen] = createSignal(false);
  const [marked, mark] = createSignal(-1);
  let box: HTMLElement | undefined;
  const nameOf = (row: Fields) => textOf(row[props.column]);
  const found = createMemo(() => {
    const rows = known.value() ?? [];
    const isMeant = searchFor<Fields>(props.value, (row) => [nameOf(row)]);
    return (isMeant ? rows.filter(isMeant) : rows).slice(0, MOST);
  });
  const isShown = () => isOpen() && found().length > 0 && !props.disabled;

  function open(next: boolean) {
    setOpen(next);
    mark(-1);
  }
  let taken: Fields | undefined;
  function take(row: Fields) {
    open(false);
    taken = row;
    props.onTake(row);
  }
  createEffect(() => {
    const rows = known.value() ?? [];
    const before = taken;
    if (!before) return;
    const [now, ...others] = rows.filter((row) => nameOf(row) === nameOf(before));
    // Of several with one name, nobody knows which it was.
    if (!now || others.length > 0 || isSame(now, before)) return;
    taken = now;
    untrack(() => props.onTake(now));
  });
  /** Whoever has typed all of a name means its record, as if he had chosen it. */
  function takeNamed() {
    const isNamed = (row: Fields) => plainText(nameOf(row)) === plainText(props.value);
    const [row, ...others] = taken ? [] : (known.value() ?? []).filter(isNamed);
    if (row && others.length === 0) take(row);
  }
  function onKeyDown(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Whoever typed enough to leave one means it.
    const only = props.value.trim() && found().length === 1 ? found()[0] : undefined;
    const chosen = found()[marked()] ?? only;
    if (step) {
      if (isShown()) mark((now) => Math.min(Math.max(now + step, -1), found().length - 1));
      else open(true);
    } else if (event.key === "Enter" && isShown()) {
      // The first Enter is for the list, which lies over the form.
      if (chosen) take(chosen);
      else open(false);
    } else return;
    event.preventDefault();
  }
  return (
    <>
      <span
        class="known-text"
        ref={(element) => {
          box = element;
        }}
      >
        <TolvoTextInput
          {...props.naming}
          role="combobox"
          autocomplete="off"
          aria-autocomplete="list"
          aria-expanded={isShown()}
          aria-controls={isShown() ? listId : undefined}
          aria-activedescendant={isShown() && marked() >= 0 ? `${listId}-${marked()}` : undefined}
          value={props.value}
          placeholder={props.placeholder}
          disabled={props.disabled}
          tone={props.tone}
          onClick={() => open(true)}
          onKeyDown={onKeyDown}
          onInput={({ currentTarget }) => {
            taken = undefined;
            props.onType(currentTarget.value);
            open(true);
          }}
          onChange={takeNamed}
          onBlur={() => open(false)}
        />
      </span>
      <AnchoredPopover
        open={isShown()}
        onOpenChange={open}
        anchorRef={() => box}
        placement="bottom-start"
        sameWidth
        class="tolvo-canon-menu known-text-list"
      >
        <div id={listId} role="listbox" aria-label="Déjà connus">
          <For each={found()}>
            {(row, place) => (
              <div
                role="option"
                tabIndex={-1}
                id={`${listId}-${place()}`}
                class={tolvoMenuRowClass()}
                aria-selected={place() === marked()}
                data-highlighted={place() === marked() ? "" : undefined}
                onPointerMove={() => mark(place())}
                // The field keeps the focus until the choice is made.
                onMouseDown={(event) => event.preventDefault()}
                onClick={() => take(row)}
                onKeyDown={(event) => event.key === "Enter" && take(row)}
              >
                <span>{nameOf(row)}</span>
                <Show when={row.hint}>
                  <small>{textOf(row.hint)}</small>
                </Show>
              </div>
            )}
          </For>
        </div>
      </AnchoredPopover>
    </>
  );
}
