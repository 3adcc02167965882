import { createMemo, For, onCleanup, Show } from "solid-js";
import { type Fields, sameList } from "../../foundation/values";
import { enterControl, firstFocusable, focusables } from "../../kit/focusable";
import { fadeSideways } from "../../kit/scroll-fade";
import { SectionFlexTable } from "../../kit/section/flex-table";
import { SectionLabel } from "../../kit/section/section";
import { showToast, toaster } from "../../kit/toast/toast";
import type { EntityFieldConfig, FieldWidget } from "./entity-config";
import { FieldControl } from "./field-control";
import {
  emptyLine,
  hasEntityFieldValue,
  isAmountField,
  isEmptyLine,
  isFieldVisible,
} from "./form-values";

/** In pixels; amounts and choices need less than words. */
const widths: Readonly<Partial<Record<FieldWidget, number>>> = {
  text: 188,
  date: 148,
  number: 120,
  "select-dynamic": 168,
};

/** A rate needs little; "Acquisition intracommunautaire exonérée" differs from others in its last words. */
function widthOf(field: EntityFieldConfig, isAmongFew: boolean): number {
  const { type, options = [] } = field;
  if (type === "select-dynamic" && isAmongFew) return 300;
  if (type === "number" && !isAmountField(field)) return 76;
  if (type !== "select") return widths[type] ?? 120;
  const longest = Math.max(...options.map(({ label }) => label.length));
  if (longest <= 6) return 92;
  return longest > 12 ? 208 : 120;
}

/** What was paid for a due date stands in the books. */
const isPaid = (row: Fields) => hasEntityFieldValue(row.paid_at);

/** The lines of a record: accounts of an entry, due dates of a contract. */
export function LinesField(props: {
  readonly field: EntityFieldConfig;
  readonly rows: readonly Fields[];
  /** Of the whole form: columns may depend on them. */
  readonly values?: Fields | undefined;
  readonly onChange: (rows: readonly Fields[]) => void;
  /** What is wrong with the list, or with a cell of it: ["2", "amount"]. */
  readonly messages?: ((place: readonly string[]) => readonly string[]) | undefined;
}) {
  /** Cells stay as they are while one types beside them. */
  const shown = createMemo(
    () => (props.field.fields ?? []).filter((column) => isFieldVisible(column, props.values ?? {})),
    undefined,
    { equals: sameList },
  );
  const columns = () =>
    shown().map((field) => ({
      ...field,
      field,
      align: field.type === "number" ? ("right" as const) : undefined,
      width: `${widthOf(field, shown().length < 3)}px`,
    }));
  /** A choice that another cell ruled out goes with it. */
  const withoutStale = (row: Fields): Fields => {
    const stale = (props.field.fields ?? []).filter(
      ({ key, optionsFor }) =>
        hasEntityFieldValue(row[key]) &&
        optionsFor?.(row).every(({ value }) => value !== String(row[key])),
    );
    return { ...row, ...Object.fromEntries(stale.map(({ key }) => [key, null])) };
  };
  const messagesOf = (position: number) =>
    (props.field.fields ?? []).flatMap(({ key }) => cellMessages(position, key)).filter(Boolean);
  const cellMessages = (position: number, key: string) =>
    props.messages?.([String(position), key]) ?? [];
  let host!: HTMLDivElement;
  function add() {
    props.onChange([...props.rows, emptyLine(props.field)]);
    const line = host.querySelector<HTMLElement>("tbody > tr:last-child") ?? undefined;
    // It may stand below the buttons of the form.
    line?.scrollIntoView({ block: "nearest" });
    firstFocusable(line)?.focus({ preventScroll: true });
  }
  let notice: number | undefined;
  const endNotice = () => notice !== undefined && toaster.dismiss(notice);
  onCleanup(endNotice);
  /** By keys one comes to this button before the one that adds a line. */
  function remove(position: number) {
    const row = props.rows[position];
    props.onChange(props.rows.toSpliced(position, 1));
    endNotice();
    if (!row || isEmptyLine(row)) return;
    const onClick = () => props.onChange(props.rows.toSpliced(position, 0, row));
    notice = showToast({ title: "Ligne supprimée", actions: [{ label: "Rétablir", onClick }] });
  }
  /** Out of the lines, by a last one that was left empty. */
  function leave(form: HTMLFormElement) {
    props.onChange(props.rows.slice(0, -1));
    const controls = focusables(form);
    controls[controls.findLastIndex((control) => host.contains(control)) + 1]?.focus();
  }
  /** Enter goes on as in a spreadsheet: the form would be sent with its first line. */
  function goOn(event: KeyboardEvent) {
    const { target, key, repeat, isComposing, defaultPrevented } = event;
    // Without a form around the lines, Enter saves them.
    const form = target instanceof HTMLInputElement && target.form;
    if (!form || key !== "Enter" || repeat || isComposing || defaultPrevented) return;
    const cells = [...host.querySelectorAll(".tolvo-section-flex-table-cell")];
    const place = cells.findIndex((cell) => cell.contains(target));
    if (place < 0) return;
    event.preventDefault();
    const last = props.rows.at(-1);
    const isLast = place >= cells.length - shown().length;
    const isExtra = props.rows.length > Math.max(1, props.field.min ?? 0);
    if (isLast && isExtra && last && isEmptyLine(last)) return leave(form);
    const next = cells.slice(place + 1).flatMap((cell) => firstFocusable(cell) ?? [])[0];
    if (!next) return add();
    enterControl(next);
  }
  /** What its empty cell stands for is seen in it. */
  const cellField = (field: EntityFieldConfig, row: Fields): EntityFieldConfig => {
    const usual = props.values?.[field.usual ?? ""];
    return {
      ...field,
      ...(field.optionsFor && { options: field.optionsFor(row) }),
      ...(hasEntityFieldValue(usual) && { placeholder: String(Number(usual)) }),
    };
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the fields inside take the keys
    <div
      class="entity-lines"
      ref={(element) => {
        host = element;
      }}
      onKeyDown={goOn}
    >
      <div
        ref={fadeSideways}
        class="entity-lines-scroll"
        data-words={shown().some(({ type }) => type === "text")}
      >
        <Show when={props.rows.length > 0}>
          <SectionFlexTable
            columns={columns()}
            rows={props.rows}
            minRows={props.field.min}
            isFixed={isPaid}
            onRemove={remove}
            rowMessages={messagesOf}
            renderCell={({ field }, row, position) => (
              <FieldControl
                field={cellField(field, row())}
                value={row()[field.key]}
                name={`${field.label}, ligne ${position + 1}`}
                density="compact"
                disabled={isPaid(row())}
                tone={cellMessages(position, field.key).length > 0 ? "critical" : undefined}
                onChange={(value) =>
                  props.onChange(
                    props.rows.with(position, withoutStale({ ...row(), [field.key]: value })),
                  )
                }
              />
            )}
          />
        </Show>
      </div>
      {/* Seen above the lines, and reached after them: one comes to fill in those that are there. */}
      <SectionLabel
        title={props.field.label}
        count={props.rows.length}
        addLabel="Ajouter une ligne"
        onAdd={add}
      />
      <For each={props.messages?.([]).filter(Boolean)}>
        {(message) => (
          <p class="tolvo-canon-message" data-tone="critical">
            {message}
          </p>
        )}
      </For>
    </div>
  );
}
