/*
 * Shows the window in which a statement's lines are searched, edited, added and removed. The rows,
 * their corrections and saving live in the desk; this component adds the search, the focus and the
 * drawing of only those lines that are near the visible part. Everything on screen goes through
 * found(), a flat list of places in which heads of postes are negative numbers and operations are
 * indexes into rows(). Each edit replaces the rows, from which starts() and found() are derived,
 * and the virtualizer then picks what to draw.
 */
import { createVirtualizer } from "@tanstack/solid-virtual";
import { createMemo, createSignal, For, on, Show } from "solid-js";
import { sameList } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { enterControl, focusables } from "../../kit/focusable";
import { findsWords, wordsText } from "../../kit/plain-text";
import { SectionLabel } from "../../kit/section/section";
import { TolvoSearchField } from "../../kit/text-field/tolvo-search-field";
import { formatDisplay } from "../../tables/date-field/days";
import {
  arranged,
  balanceName,
  type EditedOperation,
  isBlank,
  newOperation,
  posteStarts,
  withNewPoste,
  withPosteNamed,
} from "../records/operations";
import { OperationLine, PosteHead } from "./operation-lines";
import { type CorrectedStatement, createOperationsDesk } from "./operations-desk";
import "./statement-tables.css";

/** As high as a line with its fields, in px. */
const LINE_HEIGHT = 36;
/** With the room above it. */
const POSTE_HEIGHT = 56;
/** Fewer lines are found at a glance. */
const SEARCHED_FROM = 20;

/** Corrects, adds and takes out lines of a statement; those behind approved entries stand still. */
export function OperationsDialog(props: CorrectedStatement) {
  const dialog = useDialog();
  // The desk closes the window through dialog.close after a save or on "Annuler", in both cases
  // once it has dropped the kept corrections. It needs props itself, not a copy of its fields, to
  // see the file as it is after a change.
  const desk = createOperationsDesk(props, dialog.close);
  const { rows, setRows } = desk;
  /** Keys go on at the first or last control of a line. */
  function goTo(place: number, control: 0 | -1) {
    // Scrolling comes first, since a line outside the drawn range has no element that could take
    // the focus. The place must be in found() by now, so callers set the rows before they call
    // this.
    lines.scrollToIndex(found().indexOf(place));
    const before = document.activeElement;
    // Lines that were out of sight are drawn by then.
    requestAnimationFrame(() => {
      const now = document.activeElement;
      // Whoever is in another field by now types there.
      if (now !== before && now instanceof HTMLInputElement) return;
      const line = list?.querySelector(`[data-place="${place}"]`) ?? undefined;
      enterControl(focusables(line).at(control));
    });
  }
  function add(poste: string) {
    const line = newOperation(poste, rows());
    setRows(arranged([...rows(), line]));
    // Arranging may put the line elsewhere than at the end, so its place is looked up afterwards,
    // by identity.
    goTo(rows().indexOf(line), 0);
  }
  function addPoste() {
    // A head is in found() only if a line of its poste matches, so the search is emptied before
    // goTo looks for the last poste.
    setQuery("");
    setRows(withNewPoste(rows()));
    goTo(-1 - (starts().at(-1) ?? 0), 0);
  }
  /** What comes after it can be taken out by the same key. */
  function remove(place: number, isGone: (row: EditedOperation) => boolean) {
    // The index is taken before the rows change, because afterwards it points at what followed.
    // With 6 entries, removing the one at index 2 goes on at the new index 2; removing the last,
    // at 5, goes on at 4.
    const index = found().indexOf(place);
    setRows(arranged(rows().filter((row) => !isGone(row))));
    goTo(found()[Math.min(index, found().length - 1)] ?? 0, -1);
  }
  /** A name on its way to another one doesn't join the poste that it passes by. */
  function rename(poste: string, typed: string, isDone: boolean) {
    // The poste's own name counts as taken too: typing a space after "Frais" changes nothing,
    // because the trimmed text is still "Frais". Leaving the field applies the name in any case.
    const isTaken = rows().some((row) => row.poste === typed.trim());
    if (isDone || !isTaken) setRows(withPosteNamed(rows(), poste, typed));
  }
  const hasRates = createMemo(() => rows().some(({ currency }) => currency !== ""));
  const [query, setQuery] = createSignal("");
  // Made anew at each edit of a row, but compared by content: as long as no poste begins
  // elsewhere, found() doesn't run again and the lines stay put under the cursor.
  const starts = createMemo(() => posteStarts(rows()), [], { equals: sameList });
  /** Places of the lines that were searched for; what is typed in one doesn't hide it. Below 0: the head of the poste that begins there. */
  const found = createMemo(
    on([query, () => rows().length, starts], ([text, , from]) => {
      const holdsWords = findsWords(text);
      // A new line that isn't a balance is found whatever the search says; otherwise it would
      // vanish as soon as it was added.
      const isFound = ({ stored, isBalance, date, label, amount }: EditedOperation) =>
        (!stored && !isBalance) ||
        holdsWords(wordsText([formatDisplay(date), label, amount].join(" ")));
      // With postes starting at 0 and 3 among 5 rows, all found, this gives -1, 0, 1, 2, -4, 3, 4.
      // If only row 4 matches, it gives -4, 4: a poste without a match loses its head as well. The
      // -1 keeps a head at 0 apart from the operation at 0.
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
  // The frame callback runs before painting and the timeout after it, so the window is normally
  // painted once with no lines.
  requestAnimationFrame(() => setTimeout(setOpen, 0, true));
  const lines = createVirtualizer<HTMLElement, HTMLElement>({
    // A getter, so that the virtualizer follows isOpen() and found() instead of keeping the first
    // count.
    get count() {
      return isOpen() ? found().length : 0;
    },
    // The page of the dialog scrolls, not the table; it is found from the table body, and is null
    // until that is mounted.
    getScrollElement: () => list?.closest<HTMLElement>(".tolvo-dialog-page") ?? null,
    estimateSize: (index) => ((found()[index] ?? 0) < 0 ? POSTE_HEIGHT : LINE_HEIGHT),
    getItemKey: (index) => found()[index] ?? index,
    overscan: 4,
  });
  const shown = () => lines.getVirtualItems();
  // Empty rows stand in for the lines that aren't drawn, so that the scrollbar fits the full list.
  // One poste of 100 lines is 56 + 100 × 36 = 3656 px high; if the last drawn line ends at 1496,
  // the row below takes 2160.
  const room = (height: number) => <tr style={{ height: `${height}px` }} />;
  // Replaces one row by a changed copy and leaves the others as the same objects. The place must
  // be that of an existing row, as with() throws outside the list.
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
      {/* What is typed while they are saved would go with the window. */}
      <TolvoDialogBody class="statement-lines" inert={desk.isSaving()}>
        <SectionLabel
          title="Opérations"
          count={rows().filter((row) => !isBlank(row)).length}
          addLabel="Ajouter un poste"
          onAdd={addPoste}
        />
        <Show when={desk.storedCount() >= SEARCHED_FROM}>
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
              <th>#</th>
              <th>Date</th>
              <th>Libellé</th>
              <th data-align="right">Montant</th>
              <Show when={hasRates()}>
                <th data-align="right">Taux de change</th>
              </Show>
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
                        hasRates={hasRates()}
                        onRename={(typed, isDone) => rename(row().poste, typed, isDone)}
                        onAdd={() => add(row().poste)}
                        onRemove={() => remove(place, ({ poste }) => poste === row().poste)}
                      />
                    ) : (
                      <OperationLine
                        row={row()}
                        label={row().isBalance ? balanceName(rows(), place) : row().label}
                        place={place}
                        number={desk.numberOf(row())}
                        hasRates={hasRates()}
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
        <TolvoButton variant="ghost" disabled={desk.isSaving()} onClick={desk.leave}>
          Annuler
        </TolvoButton>
        <Show when={desk.error()}>
          <span class="tolvo-canon-message" data-tone="critical" role="alert">
            {desk.error()}
          </span>
        </Show>
        <TolvoButton variant="primary" disabled={!desk.canSave()} onClick={() => void desk.save()}>
          {desk.isSaving() ? "Enregistrement..." : "Enregistrer"}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
