/*
 * Draws the two kinds of table row in the editor of a statement's lines: the head of a poste and a
 * single operation. Neither keeps state: values come in through props, and what is typed goes out
 * through callbacks, after which the owner's new rows flow back in. Locked content is shown as
 * plain text instead of fields. Both rows carry their place in data-place, by which the dialog
 * finds them again to move the focus.
 */
import { Show } from "solid-js";
import { TypedInput } from "../../forms/typed-input";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import { asWritten } from "../../tables/amount";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import { formatDisplay } from "../../tables/date-field/days";
import {
  type EditedOperation,
  isBlank,
  isOperationRight,
  isRateRight,
} from "../records/operations";

export function PosteHead(props: {
  /**
   * Below 0, unlike the place of an operation: -1 minus the index of the poste's first line, so -1
   * for a poste that starts at 0 and -13 for one that starts at 12.
   */
  readonly place: number;
  readonly name: string;
  readonly isLocked: boolean;
  readonly hasRates: boolean;
  /**
   * Called with isDone false at each input and with true once the field's change event fires; the
   * owner may hold back a name until then.
   */
  readonly onRename: (typed: string, isDone: boolean) => void;
  readonly onAdd: () => void;
  readonly onRemove: () => void;
}) {
  // The cells must add up to those of an operation: two under colSpan, the name, the button, the
  // rate if there is one, and the bin make 5 or 6 columns.
  return (
    <tr class="statement-poste" data-place={props.place}>
      <td colSpan={2}>Poste</td>
      <td>
        <Show when={!props.isLocked} fallback={<span class="statement-fixed">{props.name}</span>}>
          <TolvoTextInput
            aria-label={`Nom du poste ${props.name}`}
            value={props.name}
            density="compact"
            onInput={({ currentTarget }) => props.onRename(currentTarget.value, false)}
            onChange={({ currentTarget }) => {
              props.onRename(currentTarget.value, true);
              // The owner may have settled on another name than the typed one. If props.name is
              // the same as before, Solid doesn't write the input again, so it is set by hand to
              // the name that holds now.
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
      <Show when={props.hasRates}>
        <td />
      </Show>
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

export function OperationLine(props: {
  readonly row: EditedOperation;
  readonly label: string;
  /**
   * Index in the whole list of rows, from 0, also while a search hides some of them.
   */
  readonly place: number;
  /**
   * Position among the stored lines, from 1. A line that was just added has none, and its cell
   * stays empty.
   */
  readonly number: number | undefined;
  /** A line of the list is in another currency than the books. */
  readonly hasRates: boolean;
  /**
   * Gets only the fields that changed, as text. Text that can't be read as a date is passed on
   * too, so the row holds what was typed and can be judged by it.
   */
  readonly onChange: (changes: Partial<EditedOperation>) => void;
  readonly onRemove: () => void;
}) {
  // Counts from place and not from number, so that new lines have a name as well: place 4 gives
  // "Date, ligne 5".
  const name = (field: string) => `${field}, ligne ${props.place + 1}`;
  // Marks the gaps, not the whole line: if a row isn't right and has a date but no amount, only
  // the amount turns critical. A filled field is never marked here, even when its value is what
  // makes the row wrong.
  const tone = (value: string) => (isOperationRight(props.row) || value ? undefined : "critical");
  const Fixed = (cell: { readonly children: string }) => (
    <span class="statement-fixed">{cell.children}</span>
  );
  // Three cases differ: a locked line has no fields and no bin; a balance line has a computed
  // label that can't be typed over; a balance line that is blank has no bin either, as there is
  // nothing in it to take out.
  return (
    <tr data-place={props.place}>
      <td class="tolvo-table-row-number">{props.number}</td>
      <td>
        <Show when={!props.row.isLocked} fallback={<Fixed>{formatDisplay(props.row.date)}</Fixed>}>
          <TolvoDateInput
            aria-label={name("Date")}
            value={props.row.date}
            density="compact"
            tone={tone(props.row.date)}
            onValueChange={(date) => props.onChange({ date })}
            onUnread={(date) => props.onChange({ date })}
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
        <Show when={!props.row.isLocked} fallback={<Fixed>{asWritten(props.row.amount)}</Fixed>}>
          <TypedInput
            aria-label={name("Montant")}
            inputmode="decimal"
            align="right"
            value={asWritten(props.row.amount)}
            density="compact"
            tone={tone(props.row.amount)}
            onType={(amount) => props.onChange({ amount })}
          />
        </Show>
      </td>
      <Show when={props.hasRates}>
        <td>
          <Show when={props.row.currency}>
            <div class="statement-rate">
              {props.row.currency}
              <Show when={!props.row.isLocked} fallback={<Fixed>{props.row.rate}</Fixed>}>
                <TolvoTextInput
                  aria-label={name("Taux de change")}
                  inputmode="decimal"
                  align="right"
                  value={props.row.rate}
                  density="compact"
                  tone={isBlank(props.row) || isRateRight(props.row) ? undefined : "critical"}
                  onInput={({ currentTarget }) => props.onChange({ rate: currentTarget.value })}
                />
              </Show>
            </div>
          </Show>
        </td>
      </Show>
      <td>
        <Show when={!props.row.isLocked && !(props.row.isBalance && isBlank(props.row))}>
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
