import { isDay, todayIso } from "../../../platform/accounting/records/days";
import { type Cents, negate, toEuros } from "../../../platform/accounting/records/money";
import {
  feeOn,
  isTakenOff,
  type Part,
  sumOfParts,
} from "../../../platform/accounting/records/settling";
import { joined } from "../../foundation/values";
import { formatAmount, parseTypedAmount } from "../../tables/amount";
import { amountCents, amountToReconciliationInput } from "../records/amounts";
import type { Balances } from "./reconciliation-sql";

/** One share of a payment, as it is being filled in. */
export interface SettlementLine {
  readonly kind: string;
  /** What was chosen among those that the kind offers. */
  readonly choice: string;
  readonly amount: string;
  /**
   * ISO day on which money outside of the bank changed hands; empty where the books find it. What was typed and
   * is no day stands here as it is.
   */
  readonly date?: string;
}

/** Something that a line can name: a movement, a piece, a category. */
export interface SettlementChoice {
  readonly value: string;
  readonly label: string;
  /** What else tells it from others: its date, its bank. */
  readonly detail?: string | undefined;
  /** How it stands: it waits, or gives money back. */
  readonly state?: string | undefined;
  /** What it is for, where names alone mislead. */
  readonly meaning?: string | undefined;
  /** What it is found by too, though it isn't shown. */
  readonly found?: string | undefined;
  /** Its own amount, as it is shown. */
  readonly figure?: number | undefined;
  /** What it would bring or take. */
  readonly amount?: number | undefined;
  /** Asks for money of the other side: taken off the rest, as a credit note is, or else a refund. */
  readonly isAgainst?: boolean | undefined;
  /** Something was paid that money of the other side can give back. */
  readonly isRefundable?: boolean | undefined;
  /** Gives back what was paid of the piece: more is left of it. */
  readonly givesBack?: boolean | undefined;
  /** Explains all of a movement, or nothing. */
  readonly isAlone?: boolean | undefined;
}

export interface SettlementKind {
  readonly value: string;
  readonly label: string;
  /** On the button that adds a line of it. */
  readonly addLabel?: string | undefined;
  readonly choices?: readonly SettlementChoice[] | undefined;
  readonly placeholder?: string | undefined;
  /** What its choices are found by. */
  readonly searchedBy?: string | undefined;
  /** ISO day that a new line proposes, where no movement tells it; empty where the books find it. */
  readonly day?: string | undefined;
  /** A correction: it may be below zero. */
  readonly isAdjustment?: boolean | undefined;
  /** Amount of the movement that it is a fee on. */
  readonly feeOf?: number | undefined;
  /** Explains all of a movement, or nothing. */
  readonly isAlone?: boolean | undefined;
}

/**
 * All that is known of a choice, to be searched and shown in one line. What tells it from others comes
 * first: long names are cut.
 */
export const choiceText = ({ label, detail, figure, state }: SettlementChoice) =>
  joined(detail, label, figure !== undefined && formatAmount(figure), state);

/** One by one: a whole one that is typed means its choice first. */
export const foundBy = ({ found }: SettlementChoice) => found?.split(" · ");

const centsOf = ({ amount }: SettlementLine) => amountCents(parseTypedAmount(amount) ?? 0);

export const kindOf = (kinds: readonly SettlementKind[], line: Pick<SettlementLine, "kind">) =>
  kinds.find(({ value }) => value === line.kind);

const choiceOf = (kinds: readonly SettlementKind[], line: SettlementLine) =>
  kindOf(kinds, line)?.choices?.find(({ value }) => value === line.choice);

/** Nothing else can stand beside such a line. */
export const explainsAll = (kinds: readonly SettlementKind[], line: SettlementLine) =>
  Boolean(kindOf(kinds, line)?.isAlone || choiceOf(kinds, line)?.isAlone);

/** Why lines that explain all of a movement can't be sent: one has others beside it, or a part of the amount. */
export function shareProblem(
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
): string | undefined {
  const alone = lines.find((line) => explainsAll(kinds, line));
  if (!alone) return undefined;
  const [kind, choice] = [kindOf(kinds, alone), choiceOf(kinds, alone)];
  const isPart = choice?.amount !== undefined && centsOf(alone) !== amountCents(choice.amount);
  if (lines.length === 1 && !isPart) return undefined;
  const label = kind?.isAlone ? kind.label : choice?.label;
  return `«\u00a0${label}\u00a0» vaut pour tout le mouvement, sans autre ligne à côté.`;
}

function partOf(kinds: readonly SettlementKind[], line: SettlementLine): Part {
  const kind = kindOf(kinds, line);
  const choice = choiceOf(kinds, line);
  const typed = centsOf(line) as Cents;
  const amount = kind?.feeOf ? feeOn(kind.feeOf, typed) : typed;
  return {
    amount: choice?.givesBack ? negate(amount) : amount,
    isAgainst: choice?.isAgainst ?? false,
    isPurpose: !kind?.isAdjustment && (!kind?.choices || choice !== undefined),
  };
}

export const totalOf = (kinds: readonly SettlementKind[], lines: readonly SettlementLine[]) =>
  toEuros(sumOfParts(lines.map((line) => partOf(kinds, line))));

/** Lines that give back what was paid. */
export function refundsIn(kinds: readonly SettlementKind[], lines: readonly SettlementLine[]) {
  const parts = lines.map((line) => partOf(kinds, line));
  return lines.filter((line, index) => {
    const part = parts[index];
    return choiceOf(kinds, line)?.givesBack || (part?.isAgainst && !isTakenOff(part, parts));
  });
}

/** "Remboursement : il restera 111,17 € à payer" */
export const refundText = (left: number, moved: number) =>
  `Remboursement\u00a0: il restera ${formatAmount(left)}\u00a0€ à ${moved > 0 ? "payer" : "encaisser"}.`;

/** "Solde CCA (455) : 120,00 € dus à l'associé" */
export function managersBalance({ account, manager }: Pick<Balances, "account" | "manager">) {
  if (account === "108")
    return `Solde de l'exploitant (108)\u00a0: ${formatAmount(manager)}\u00a0€`;
  const owed = manager < 0 ? " dus par l'associé" : " dus à l'associé";
  return `Solde CCA (455)\u00a0: ${formatAmount(Math.abs(manager))}\u00a0€${manager === 0 ? "" : owed}`;
}

/** What a line can name: without other lines to take it off, money of the other side has to be a refund. */
export function choicesFor(
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
  line: SettlementLine,
): readonly SettlementChoice[] | undefined {
  const others = lines.filter((other) => other !== line).map((other) => partOf(kinds, other));
  const isNetted = others.some(({ isPurpose, isAgainst }) => isPurpose && !isAgainst);
  return kindOf(kinds, line)
    ?.choices?.filter(({ isAgainst, isRefundable }) => !isAgainst || isRefundable || isNetted)
    .map((choice) =>
      // Beside others it gives nothing back: what is open of it comes off them.
      isNetted && choice.isAgainst ? { ...choice, amount: choice.figure } : choice,
    );
}

/** What is still to be told of the expected amount; below zero when too much was. */
export const restOf = (
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
  expected: number,
) => (amountCents(expected) - amountCents(totalOf(kinds, lines))) / 100;

export function isAmountRight(kind: SettlementKind | undefined, line: SettlementLine): boolean {
  const cents = centsOf(line);
  // "1120,00120" is two amounts, typed one behind the other.
  if (parseTypedAmount(line.amount) !== cents / 100) return false;
  return kind?.isAdjustment ? cents !== 0 : cents > 0;
}

const isDayRight = ({ date }: SettlementLine) => !date || (isDay(date) && date <= todayIso());

export const isLineComplete = (
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
  line: SettlementLine,
) => {
  const choices = choicesFor(kinds, lines, line);
  // What others settled meanwhile is no longer offered: nobody pays it unseen.
  const choice = choices?.find(({ value }) => value === line.choice);
  return (
    isAmountRight(kindOf(kinds, line), line) &&
    isDayRight(line) &&
    (!choices || choice !== undefined)
  );
};

/** Says how the sum stands to what was expected. */
export function balanceOf(rest: number): readonly [text: string, tone: "success" | "warning"] {
  if (rest === 0) return ["Soldé", "success"];
  const amount = formatAmount(Math.abs(rest));
  return [rest > 0 ? `Reste ${amount}` : `Excédent ${amount}`, "warning"];
}

/** A new line proposes what is missing, once it is said where that came from. */
export function newLine(kind: SettlementKind, rest = 0): SettlementLine {
  const isProposed = kind.feeOf
    ? rest * kind.feeOf < 0
    : !kind.choices && (rest > 0 || (kind.isAdjustment && rest !== 0));
  return {
    kind: kind.value,
    choice: "",
    amount: isProposed ? amountToReconciliationInput(rest) : "",
    ...(kind.day && { date: kind.day }),
  };
}

/**
 * The lines with one of them changed. Two purposes without a piece share a movement, as the capital and the
 * interest of an instalment do: what one takes comes off the other. A fee that was taken off money before it
 * came in was paid too, by a piece, and so was what a credit note takes off it.
 */
export function withChanged(
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
  position: number,
  next: SettlementLine,
  expected: number,
): readonly SettlementLine[] {
  const changed = lines.with(position, next);
  const gap = restOf(kinds, changed, expected);
  const isSettled = restOf(kinds, lines, expected) === 0;
  if (gap === 0 || !isSettled || lines[position]?.amount === next.amount) return changed;
  const others = changed.toSpliced(position, 1);
  const amountOf = (line: SettlementLine) => (centsOf(line) + amountCents(gap)) / 100;
  const isTakenOffMoney = (kindOf(kinds, next)?.feeOf ?? 0) > 0 || choiceOf(kinds, next)?.isAgainst;
  const isShared = others.length === 1 && changed.every(({ kind }) => kind === "DIRECT");
  /** A piece gets no more than is open of it. */
  const hasRoom = (line: SettlementLine) => {
    const { figure = 0, isAgainst } = choiceOf(kinds, line) ?? {};
    return isShared || (isTakenOffMoney && !isAgainst && amountOf(line) <= figure);
  };
  const other = others.findLast((line) => amountOf(line) > 0 && hasRoom(line));
  return changed.map((line) =>
    line === other ? { ...line, amount: amountToReconciliationInput(amountOf(line)) } : line,
  );
}

/** What it took from another line, or gave it, goes with it. */
export function withoutLine(
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
  position: number,
  expected: number,
): readonly SettlementLine[] {
  const [line] = lines.slice(position);
  const emptied = line && withChanged(kinds, lines, position, { ...line, amount: "" }, expected);
  return (emptied ?? lines).toSpliced(position, 1);
}

/** Whether lines say the same, however their amounts are written. */
export const saySame = (lines: readonly SettlementLine[], others: readonly SettlementLine[]) =>
  lines.length === others.length &&
  lines.every((line, index) => {
    const other = others[index];
    return (
      line.kind === other?.kind &&
      line.choice === other.choice &&
      (line.date ?? "") === (other.date ?? "") &&
      centsOf(line) === centsOf(other)
    );
  });

/** A line that was added and then not used. */
export const isBlank = ({ choice, amount }: SettlementLine) => !choice && !amount.trim();

export function withChosen(
  line: SettlementLine,
  { value, amount, figure, isAgainst, isAlone }: SettlementChoice,
  rest: number,
  isLimited = false,
): SettlementLine {
  const isNext = isBlank(line) && rest > 0;
  // The second of two invoices gets what the first has left of the movement.
  const isRest = amount === undefined || (isLimited && !isAgainst && !isAlone && amount > rest);
  // Another one takes the place of the first, beside what the other lines tell.
  const room = line.choice && isLimited && !isAgainst && !isAlone ? rest + centsOf(line) / 100 : 0;
  const replaced = figure && room > 0 ? Math.min(figure, room) : amount;
  const proposed = isNext && isRest ? rest : replaced;
  return {
    ...line,
    choice: value,
    amount: proposed === undefined ? line.amount : amountToReconciliationInput(proposed),
  };
}

/** What still waits for a choice gives way to a suggestion, and so does what explains all or nothing. */
export function withSuggested(
  kinds: readonly SettlementKind[],
  lines: readonly SettlementLine[],
  next: readonly SettlementLine[],
  expected: number,
  isLimited = false,
): readonly SettlementLine[] {
  const isAlone = (line: SettlementLine) => explainsAll(kinds, line);
  if (next.some(isAlone)) return next;
  // So does a piece that others have paid since it was chosen.
  const isOffered = ({ kind, choice }: SettlementLine) => {
    const choices = kindOf(kinds, { kind })?.choices;
    return !choices || choices.some(({ value }) => value === choice);
  };
  const told = lines.filter((line) => !isAlone(line) && isOffered(line));
  // Where all is told already, it can't stand beside that: it is meant instead.
  const kept = isLimited && restOf(kinds, told, expected) <= 0 ? [] : told;
  const [only, ...others] = next;
  const choice =
    only && choicesFor(kinds, [...kept, only], only)?.find(({ value }) => value === only.choice);
  if (!isLimited || !choice || others.length > 0) return [...kept, ...next];
  const left = restOf(kinds, kept, expected);
  return [...kept, withChosen({ ...only, choice: "", amount: "" }, choice, left, true)];
}
