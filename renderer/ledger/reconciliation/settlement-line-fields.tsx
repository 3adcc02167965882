/*
 * Draws the controls of one settlement line and keeps no state of its own. Each change goes to the
 * parent as a complete new line through `onChange`, and comes back as `props.line`. The kind
 * decides what else is shown: a list of choices where there are some, and a date field where the
 * kind has a `day`. The amount stays the text that was typed, and is only checked here to colour
 * the field.
 */
import { Show } from "solid-js";
import { todayIso } from "../../../platform/accounting/records/days";
import { TypedInput } from "../../forms/typed-input";
import { joined } from "../../foundation/values";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { Select } from "../../kit/select/select";
import { asWritten, formatAmount } from "../../tables/amount";
import { TolvoDateInput } from "../../tables/date-field/date-input";
import {
  choiceText,
  foundBy,
  isAmountRight,
  kindOf,
  type SettlementChoice,
  type SettlementKind,
  type SettlementLine,
  withChosen,
} from "./settlement-lines";

/** One part of a settlement: what it was for, and how much. */
export function LineFields(props: {
  readonly kinds: readonly SettlementKind[];
  readonly line: SettlementLine;
  /**
   * Counts from 0; the labels add 1.
   */
  readonly position: number;
  /** Without those that other lines name already. */
  readonly choices: readonly SettlementChoice[] | undefined;
  /**
   * What all lines together leave open, not this line's share; `withChosen` uses it to propose an
   * amount.
   */
  readonly rest: number;
  /**
   * Concerns the total, so each line with an amount turns critical at once.
   */
  readonly isTooMuch: boolean;
  readonly isLimited: boolean | undefined;
  readonly onChange: (line: SettlementLine) => void;
  readonly onRemove: () => void;
  /**
   * Called after `onChange`, so that the parent judges the lines with the new choice already in
   * them.
   */
  readonly onChosen: () => void;
}) {
  const kind = () => kindOf(props.kinds, props.line);
  // Position 0 gives "Montant, ligne 1", which tells the same field of several lines apart for a
  // screen reader.
  const name = (field: string) => `${field}, ligne ${props.position + 1}`;
  // An empty amount is merely not filled in yet, so a new line doesn't start out in red.
  const isWrong = () =>
    props.line.amount !== "" && (props.isTooMuch || !isAmountRight(kind(), props.line));
  return (
    <div class="settlement-line">
      <Select
        options={props.kinds}
        current={kind()}
        value={({ value }) => value}
        label={({ label }) => label}
        onSelect={(next) => {
          if (!next) return;
          // Money outside of the bank moved on its day, from whichever purse.
          const isOutside = kind()?.day !== undefined && next.day !== undefined;
          // From one kind with a `day` to another, the date already entered stays. Coming from a
          // kind without one, the new kind's own `day` is the start, and a kind without `day`
          // empties the date.
          const date = (isOutside ? props.line.date : next.day) ?? "";
          // The old choice belongs to the list of the former kind and has to go; the amount is
          // carried over.
          props.onChange({ ...props.line, kind: next.value, choice: "", date });
        }}
        variant="secondary"
        size="small"
        triggerVariant="settings"
        triggerProps={{ "aria-label": name("Nature") }}
      />
      <Show when={props.choices}>
        {(options) => (
          <Select
            class="settlement-choice"
            search
            searchPlaceholder={kind()?.searchedBy}
            foundBy={foundBy}
            options={options()}
            current={options().find(({ value }) => value === props.line.choice)}
            value={({ value }) => value}
            label={choiceText}
            onSelect={(next) => {
              if (!next) return;
              // Goes through `withChosen` rather than a plain spread, because a choice may bring
              // an amount: with 50 left, a blank line becomes "50,00".
              props.onChange(withChosen(props.line, next, props.rest, props.isLimited));
              props.onChosen();
            }}
            placeholder={kind()?.placeholder}
            variant="secondary"
            size="small"
            triggerVariant="settings"
            triggerProps={{ "aria-label": name(kind()?.label ?? "") }}
          >
            {({ label, detail, state, meaning, figure }) => (
              <span class="settlement-option">
                <span>{label}</span>
                <span>{figure === undefined ? "" : formatAmount(figure)}</span>
                <small>{joined(detail ?? meaning, state)}</small>
              </span>
            )}
          </Select>
        )}
      </Show>
      <Show when={kind()?.day !== undefined}>
        <TolvoDateInput
          class="settlement-day"
          aria-label={name("Date du règlement")}
          placeholder="Date"
          max={todayIso()}
          value={props.line.date}
          onValueChange={(date) => props.onChange({ ...props.line, date })}
          onUnread={(date) => props.onChange({ ...props.line, date })}
        />
      </Show>
      <TypedInput
        aria-label={name("Montant")}
        inputmode="decimal"
        align="right"
        placeholder="0,00"
        value={asWritten(props.line.amount)}
        tone={isWrong() ? "critical" : undefined}
        onType={(amount) => props.onChange({ ...props.line, amount })}
      />
      <TolvoIconButton
        icon="trash"
        aria-label={`Supprimer la ligne ${props.position + 1}`}
        onClick={props.onRemove}
      />
    </div>
  );
}
