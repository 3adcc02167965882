import { replaceEqualDeep } from "@tanstack/solid-query";
import { createVirtualizer } from "@tanstack/solid-virtual";
import { createEffect, createMemo, createSignal, For, on, Show } from "solid-js";
import type { SourceFileRecord } from "../../../platform/accounting/records/pieces";
import { useDatabase } from "../../data/context";
import { createTask } from "../../forms/task";
import { joined, sameList } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { focusables } from "../../kit/focusable";
import { plainText } from "../../kit/plain-text";
import { SectionLabel } from "../../kit/section/section";
import { TolvoSearchField } from "../../kit/text-field/tolvo-search-field";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import { showToast } from "../../kit/toast/toast";
import type { UnsavedWork } from "../../state/unsaved-work";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import { formatDisplay } from "../../tables/date-field/days";
import {
  arranged,
  balanceName,
  type EditedOperation,
  editedOperations,
  editsOf,
  isBlank,
  isOperationRight,
  newOperation,
  type OperationEdit,
  posteStarts,
  withEdits,
  withNewPoste,
  withPosteNamed,
  writtenOperations,
} from "../records/operations";
import "./statement-tables.css";

/** Under which corrections wait that were left without an answer. */
export const OPERATIONS = "operations";

function toldChange(lost: readonly EditedOperation[]) {
  const said = lost.map(({ date, label, amount }) => joined(formatDisplay(date), label, amount));
  return [
    "Ces opérations ont changé entre-temps : vérifiez avant d'enregistrer.",
    ...(said.length > 0 ? [`À ressaisir si besoin : ${said.join(" ; ")}`] : []),
  ].join(" ");
}

/** As high as a line with its fields, in px. */
const LINE_HEIGHT = 36;
/** With the room above it. */
const POSTE_HEIGHT = 56;
/** Fewer lines are found at a glance. */
const SEARCHED_FROM = 20;

/** Corrects, adds and takes out lines of a statement; those behind approved entries stand still. */
export function OperationsDialog(props: {
  readonly file: SourceFileRecord;
  readonly locked: ReadonlySet<number>;
  readonly unsaved: UnsavedWork;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  const task = createTask();
  const read = () => props.file.extract_json?.operations;
  let opened = read();
  const [stored, setStored] = createSignal(editedOperations(opened, props.locked));
  const [rows, setRows] = createSignal<readonly EditedOperation[]>(stored());
  const [error, setError] = createSignal<string>();
  const edits = createMemo(() => editsOf(rows(), stored()));
  const isChanged = () => edits().length > 0;

  /** Takes corrections up on the lines as they are now. */
  function takeUp(left: readonly OperationEdit[]) {
    opened = read();
    const now = withEdits(setStored(editedOperations(opened, props.locked)), left);
    setRows(now.rows);
    return now.lost;
  }
  const lost = takeUp(props.unsaved.read<readonly OperationEdit[]>(OPERATIONS) ?? []);
  if (lost.length > 0) setError(toldChange(lost));
  const keep = (left: readonly OperationEdit[]) =>
    props.unsaved.write(OPERATIONS, left.length > 0 ? left : undefined);
  createEffect(() => keep(edits()));
  /** Escape only leaves the window: what was typed comes back with it. */
  function leave() {
    keep([]);
    dialog.close();
  }

  const save = () =>
    task.start(async () => {
      setError(undefined);
      const operations = writtenOperations(rows());
      // An answer that was lost may have done it; what others wrote since is not written over.
      const isDone = () => replaceEqualDeep(read(), operations) === read();
      const patch = { extract_json: { operations }, known: { operations: opened } };
      const result =
        isDone() || read() !== opened
          ? undefined
          : await database.patchEntity("source_file", props.file.id, patch);
      if (!result?.ok && !isDone()) {
        const refused = read() === opened ? result?.error : undefined;
        return setError(refused ?? toldChange(takeUp(edits())));
      }
      showToast({ variant: "success", title: "Opérations annotées mises à jour" });
      leave();
    });
  /** Keys go on at the first or last control of a line. */
  function goTo(place: number, control: 0 | -1) {
    lines.scrollToIndex(found().indexOf(place));
    // Lines that were out of sight are drawn by then.
    requestAnimationFrame(() => {
      const line = list?.querySelector(`[data-place="${place}"]`) ?? undefined;
      const next = focusables(line).at(control);
      next?.focus();
      if (next instanceof HTMLInputElement) next.select();
    });
  }
  function add(poste: string) {
    const line = newOperation(poste);
    setRows(arranged([...rows(), line]));
    goTo(rows().indexOf(line), 0);
  }
  function addPoste() {
    setQuery("");
    setRows(withNewPoste(rows()));
    goTo(-1 - (starts().at(-1) ?? 0), 0);
  }
  /** What comes after it can be taken out by the same key. */
  function remove(place: number, isGone: (row: EditedOperation) => boolean) {
    const index = found().indexOf(place);
    setRows(arranged(rows().filter((row) => !isGone(row))));
    goTo(found()[Math.min(index, found().length - 1)] ?? 0, -1);
  }
  /** A name on its way to another one doesn't join the poste that it passes by. */
  function rename(poste: string, typed: string, isDone: boolean) {
    const isTaken = rows().some((row) => row.poste === typed.trim());
    if (isDone || !isTaken) setRows(withPosteNamed(rows(), poste, typed));
  }
  const [query, setQuery] = createSignal("");
  const starts = createMemo(() => posteStarts(rows()), [], { equals: sameList });
  /** Places of the lines that were searched for; what is typed in one doesn't hide it. Below 0: the head of the poste that begins there. */
  const found = createMemo(
    on([query, () => rows().length, starts], ([text, , from]) => {
      const isFound = ({ stored, isBalance, date, label, amount }: EditedOperation) =>
        (!stored && !isBalance) ||
        plainText([formatDisplay(date), label, amount].join(" ")).includes(plainText(text));
      return from.flatMap((start, index) => {
        const own = rows().slice(start, from[index + 1]);
        const places = own.flatMap((row, place) => (isFound(row) ? start + place : []));
        return places.length > 0 ? [-1 - start, ...places] : [];
      });
    }),
  );
  let list: HTMLTableSectionElement | undefined;
  /** The window comes first: its lines take as long again. */
  const [isOpen, setOpen] = createSignal(false);
  requestAnimationFrame(() => setTimeout(setOpen, 0, true));
  const lines = createVirtualizer<HTMLElement, HTMLElement>({
    get count() {
      return isOpen() ? found().length : 0;
    },
    getScrollElement: () => list?.closest<HTMLElement>(".tolvo-dialog-page") ?? null,
    estimateSize: (index) => ((found()[index] ?? 0) < 0 ? POSTE_HEIGHT : LINE_HEIGHT),
    getItemKey: (index) => found()[index] ?? index,
    overscan: 4,
  });
  const shown = () => lines.getVirtualItems();
  const room = (height: number) => <tr style={{ height: `${height}px` }} />;
  const change = (place: number, changes: Partial<EditedOperation>) =>
    setRows(rows().with(place, { ...(rows()[place] as EditedOperation), ...changes }));
  return (
    <TolvoDialog
      lang="fr"
      title="Éditer les opérations annotées"
      description="Un débit s'écrit avec un signe moins."
      variant="form"
      size="x-large"
      focus="dialog"
    >
      <TolvoDialogBody class="statement-lines">
        <SectionLabel
          title="Opérations"
          count={rows().filter((row) => !isBlank(row)).length}
          addLabel="Ajouter un poste"
          onAdd={addPoste}
        />
        <Show when={stored().length >= SEARCHED_FROM}>
          <TolvoSearchField
            density="compact"
            label="Rechercher une opération..."
            value={query()}
            onSearch={setQuery}
          />
        </Show>
        <table class="tolvo-table">
          <thead>
            <tr>
              <th>Date</th>
              <th>Libellé</th>
              <th data-align="right">Montant</th>
              <th />
            </tr>
          </thead>
          <tbody ref={list}>
            {room(shown()[0]?.start ?? 0)}
            <For each={shown().flatMap(({ index }) => found()[index] ?? [])}>
              {(place) => (
                <Show when={rows()[place < 0 ? -1 - place : place]}>
                  {(row) =>
                    place < 0 ? (
                      <PosteHead
                        place={place}
                        name={row().poste}
                        isLocked={rows().some((one) => one.isLocked && one.poste === row().poste)}
                        onRename={(typed, isDone) => rename(row().poste, typed, isDone)}
                        onAdd={() => add(row().poste)}
                        onRemove={() => remove(place, ({ poste }) => poste === row().poste)}
                      />
                    ) : (
                      <OperationLine
                        row={row()}
                        label={row().isBalance ? balanceName(rows(), place) : row().label}
                        place={place}
                        onChange={(changes) => change(place, changes)}
                        onRemove={() => remove(place, (one) => one === row())}
                      />
                    )
                  }
                </Show>
              )}
            </For>
            {room(lines.getTotalSize() - (shown().at(-1)?.end ?? 0))}
          </tbody>
        </table>
      </TolvoDialogBody>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" disabled={task.running()} onClick={leave}>
          Annuler
        </TolvoButton>
        <Show when={error()}>
          <span class="tolvo-canon-message" data-tone="critical" role="alert">
            {error()}
          </span>
        </Show>
        <TolvoButton
          variant="primary"
          disabled={task.running() || !isChanged() || !rows().every(isOperationRight)}
          onClick={() => void save()}
        >
          {task.running() ? "Enregistrement..." : "Enregistrer"}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}

function PosteHead(props: {
  readonly place: number;
  readonly name: string;
  readonly isLocked: boolean;
  readonly onRename: (typed: string, isDone: boolean) => void;
  readonly onAdd: () => void;
  readonly onRemove: () => void;
}) {
  return (
    <tr class="statement-poste" data-place={props.place}>
      <td>Poste</td>
      <td>
        <Show when={!props.isLocked} fallback={<span class="statement-fixed">{props.name}</span>}>
          <TolvoTextInput
            aria-label={`Nom du poste ${props.name}`}
            value={props.name}
            density="compact"
            onInput={({ currentTarget }) => props.onRename(currentTarget.value, false)}
            onChange={({ currentTarget }) => {
              props.onRename(currentTarget.value, true);
              currentTarget.value = props.name;
            }}
          />
        </Show>
      </td>
      <td data-align="right">
        <TolvoButton variant="ghost" size="small" icon="plus-small" onClick={props.onAdd}>
          Ligne
        </TolvoButton>
      </td>
      <td>
        <TolvoIconButton
          icon="trash"
          aria-label={`Supprimer le poste ${props.name}`}
          title={props.isLocked ? "Une écriture validée repose sur ce poste" : undefined}
          disabled={props.isLocked}
          onClick={props.onRemove}
        />
      </td>
    </tr>
  );
}

function OperationLine(props: {
  readonly row: EditedOperation;
  readonly label: string;
  readonly place: number;
  readonly onChange: (changes: Partial<EditedOperation>) => void;
  readonly onRemove: () => void;
}) {
  const name = (field: string) => `${field}, ligne ${props.place + 1}`;
  const tone = (value: string) => (isOperationRight(props.row) || value ? undefined : "critical");
  const Fixed = (cell: { readonly children: string }) => (
    <span class="statement-fixed">{cell.children}</span>
  );
  return (
    <tr data-place={props.place}>
      <td>
        <Show when={!props.row.isLocked} fallback={<Fixed>{formatDisplay(props.row.date)}</Fixed>}>
          <TolvoDateInput
            aria-label={name("Date")}
            value={props.row.date.slice(0, 10)}
            density="compact"
            tone={tone(props.row.date)}
            onValueChange={(date) => props.onChange({ date })}
          />
        </Show>
      </td>
      <td>
        <Show
          when={!props.row.isLocked && !props.row.isBalance}
          fallback={<Fixed>{props.label}</Fixed>}
        >
          <TolvoTextInput
            aria-label={name("Libellé")}
            value={props.label}
            density="compact"
            tone={tone(props.row.label)}
            onInput={({ currentTarget }) => props.onChange({ label: currentTarget.value })}
          />
        </Show>
      </td>
      <td data-align="right">
        <Show when={!props.row.isLocked} fallback={<Fixed>{props.row.amount}</Fixed>}>
          <TolvoTextInput
            aria-label={name("Montant")}
            inputmode="decimal"
            align="right"
            value={props.row.amount}
            density="compact"
            tone={tone(props.row.amount)}
            onInput={({ currentTarget }) => props.onChange({ amount: currentTarget.value })}
          />
        </Show>
      </td>
      <td>
        <Show
          when={
            !props.row.isLocked &&
            (!props.row.isBalance || props.row.date !== "" || props.row.amount !== "")
          }
        >
          <TolvoIconButton
            icon="trash"
            aria-label={`Supprimer la ligne ${props.place + 1}`}
            onClick={props.onRemove}
          />
        </Show>
      </td>
    </tr>
  );
}
