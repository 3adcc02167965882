import { joined } from "../../foundation/values";
import { formatAmount, parseTypedAmount } from "../../tables/amount";
import { amountCents, amountToReconciliationInput } from "../records/amounts";

/** One share of a payment, as it is being filled in. */
export interface SettlementLine {
  readonly kind: string;
  /** What was chosen among those that the kind offers. */
  readonly choice: string;
  readonly amount: string;
}

/** Something that a line can name: a movement, a piece, a category. */
export interface SettlementChoice {
  readonly value: string;
  readonly label: string;
  /** What else tells it from others: its date, its bank. */
  readonly detail?: string | undefined;
  /** Its own amount, as it is shown. */
  readonly figure?: number | undefined;
  /** What it would bring or take. */
  readonly amount?: number | undefined;
  /** Takes money off the sum, as a credit note among invoices does. */
  readonly isAgainst?: boolean | undefined;
}

export interface SettlementKind {
  readonly value: string;
  readonly label: string;
  /** On the button that adds a line of it. */
  readonly addLabel?: string | undefined;
  readonly choices?: readonly SettlementChoice[] | undefined;
  readonly placeholder?: string | undefined;
  /** A correction: it may be below zero. */
  readonly isAdjustment?: boolean | undefined;
  /** Explains all of a movement, or nothing. */
  readonly isAlone?: boolean | undefined;
}

/**
 * All that is known of a choice, to be searched and shown in one line. What tells it from others comes
 * first: long names are cut.
 */
export const choiceText = ({ label, detail, figure }: SettlementChoice) =>
  joined(detail, label, figure !== undefined && formatAmount(figure));

const centsOf = ({ amount }: SettlementLine) => amountCents(parseTypedAmount(amount) ?? 0);

export const kindOf = (kinds: readonly SettlementKind[], line: SettlementLine) =>
  kinds.find(({ value }) => value === line.kind);

const choiceOf = (kinds: readonly SettlementKind[], line: SettlementLine) =>
  kindOf(kinds, line)?.choices?.find(({ value }) => value === line.choice);

export function totalOf(
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
): number {
  const cents = lines.map((line) => {
    // Alone it is no part of a payment, but money that went back.
    const isTakenOff = lines.length > 1 && choiceOf(kinds, line)?.isAgainst;
    return isTakenOff ? -centsOf(line) : centsOf(line);
  });
  return cents.reduce((sum, one) => sum + one, 0) / 100;
}

/** What is still to be told of the expected amount; below zero when too much was. */
export const restOf = (
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
  expected: number,
) => (amountCents(expected) - amountCents(totalOf(kinds, lines))) / 100;

export const isAmountRight = (kind: SettlementKind | undefined, line: SettlementLine) =>
  kind?.isAdjustment ? centsOf(line) !== 0 : centsOf(line) > 0;

export const isLineComplete = (kinds: readonly SettlementKind[], line: SettlementLine) => {
  const kind = kindOf(kinds, line);
  // What others settled meanwhile is no longer offered: nobody pays it unseen.
  return isAmountRight(kind, line) && (!kind?.choices || choiceOf(kinds, line) !== undefined);
};

/** Says how the sum stands to what was expected. */
export function balanceOf(rest: number): readonly [text: string, tone: "success" | "warning"] {
  if (rest === 0) return ["Soldé", "success"];
  const amount = formatAmount(Math.abs(rest));
  return [rest > 0 ? `Reste ${amount}` : `Excédent ${amount}`, "warning"];
}

/** A new line proposes what is missing, once it is said where that came from. */
export function newLine(kind: SettlementKind, rest = 0): SettlementLine {
  const isProposed = !kind.choices && (rest > 0 || (kind.isAdjustment && rest !== 0));
  return {
    kind: kind.value,
    choice: "",
    amount: isProposed ? amountToReconciliationInput(rest) : "",
  };
}

/** Whether lines say the same, however their amounts are written. */
export const saySame = (lines: readonly SettlementLine[], others: readonly SettlementLine[]) =>
  lines.length === others.length &&
  lines.every((line, index) => {
    const other = others[index];
    return (
      line.kind === other?.kind && line.choice === other.choice && centsOf(line) === centsOf(other)
    );
  });

/** A line that was added and then not used. */
export const isBlank = ({ choice, amount }: SettlementLine) => !choice && !amount.trim();

export function withChosen(
  line: SettlementLine,
  { value, amount }: SettlementChoice,
  rest: number,
): SettlementLine {
  const proposed = amount ?? (isBlank(line) && rest > 0 ? rest : undefined);
  return {
    ...line,
    choice: value,
    amount: proposed === undefined ? line.amount : amountToReconciliationInput(proposed),
  };
}
