import { readDay } from "../../../platform/accounting/records/days";
import {
  isBalance,
  mainPoste,
  outerBalances,
} from "../../../platform/accounting/records/statement-balances";
import { numberOrNull } from "../../forms/document-values";
import { type Fields, groupBy, isSame, listOf, recordOf, textOf } from "../../foundation/values";
import { parseTypedAmount, parseTypedNumber } from "../../tables/amount";
import { amountToReconciliationInput, normalizeCurrency } from "./amounts";

/** One line as it was read from a statement. */
type StatementOperation = Fields;

/** A line in the form in which tables show and change it. */
interface OperationRow {
  /** Its place among all that was read, from 0: its only name. */
  readonly operationIndex: number;
  readonly operation: StatementOperation;
  readonly type: "SOLDE" | "MOUVEMENT";
  readonly date: string;
  readonly poste: string;
  readonly label: string;
  readonly amount: number | null;
  readonly sens: "DEBIT" | "CREDIT";
  /** Nothing for euros. */
  readonly currency: string;
}

/** Operations of a statement, from the data read in its file. */
export function operationRows(operations: unknown): readonly OperationRow[] {
  const rows = listOf(operations).map(recordOf).map(operationRow);
  const lines = rows.map((row) => {
    const { label, poste, type, operation: stored } = row;
    return { row, label, poste, stored, isBalance: type === "SOLDE" };
  });
  // Few banks call it final: "Nouveau solde", "Solde au 31/12".
  const closing = [...groupBy(lines, ({ poste }) => poste).values()].map(
    (own) => balancesAround(own).closing?.row,
  );
  return rows.map((row) => (closing.includes(row) ? { ...row, label: "Solde final" } : row));
}

interface Line {
  readonly label: string;
  readonly stored?: StatementOperation | undefined;
  readonly isBalance: boolean;
}

const openingName = /initial|ancien|pr[ée]c[ée]dent|report/i;

/** The first and the last balance among the lines of one poste. */
function balancesAround<Own extends Line>(lines: readonly Own[]) {
  const balances = lines.filter(({ isBalance }) => isBalance);
  const read = lines.filter(({ stored }) => stored);
  const last = read.at(-1);
  // OFX files tell the last balance alone, behind the movements.
  const isAlone = read.length > 1 && balances.length === 1 && balances[0] === last;
  return isAlone && !openingName.test(textOf(last?.stored?.libelle))
    ? { opening: undefined, closing: last }
    : outerBalances(balances);
}

function operationRow(operation: StatementOperation, operationIndex: number): OperationRow {
  const label = textOf(operation.libelle);
  const isOfBalance = isBalance(operation);
  const balance = /final/i.test(label) ? "Solde final" : "Solde initial";
  const currency = normalizeCurrency(textOf(operation.currency)) ?? "EUR";
  const amount = numberOrNull(operation.montant);
  return {
    operationIndex,
    operation,
    type: isOfBalance ? "SOLDE" : "MOUVEMENT",
    date: textOf(operation.date_operation),
    poste: textOf(operation.poste) || mainPoste,
    label: isOfBalance ? balance : label,
    currency: currency === "EUR" ? "" : currency,
    // Some statements print a minus before their debits too.
    amount: amount && Math.abs(amount),
    sens: textOf(operation.sens).toUpperCase() === "DEBIT" ? "DEBIT" : "CREDIT",
  };
}

/** A line while it is being corrected. It knows what it came from, wherever it moves in the list. */
export interface EditedOperation {
  readonly stored?: StatementOperation | undefined;
  /** An approved entry rests on it. */
  readonly isLocked: boolean;
  readonly isBalance: boolean;
  readonly date: string;
  readonly label: string;
  /** As typed, below zero for a debit. */
  readonly amount: string;
  readonly poste: string;
  /** Nothing for euros. */
  readonly currency: string;
  /** As typed: euros for one unit of a foreign currency. */
  readonly rate: string;
}

/** A line is in the currency of those around it. */
export function newOperation(
  poste: string,
  rows: readonly EditedOperation[] = [],
): EditedOperation {
  const told = rows.filter((row) => !isBlank(row));
  const { currency = "", rate = "" } =
    told.findLast((row) => row.poste === poste) ?? told.at(-1) ?? {};
  return {
    isLocked: false,
    isBalance: false,
    date: "",
    label: "",
    amount: "",
    poste,
    currency,
    rate,
  };
}

function editedOperation(stored: StatementOperation, isLocked = false): EditedOperation {
  const { type, date, label, amount, sens, poste, currency } = operationRow(stored, 0);
  const signed = amount !== null && sens === "DEBIT" ? -amount : amount;
  return {
    stored,
    isLocked,
    isBalance: type === "SOLDE",
    date,
    label,
    poste,
    currency,
    amount: amountToReconciliationInput(signed),
    // To be typed over: all of it.
    rate: currency ? String(numberOrNull(stored.taux_change) ?? "").replace(".", ",") : "",
  };
}

/** One correction: of a stored line, its removal when nothing is typed, or a new line. */
export interface OperationEdit {
  readonly stored?: StatementOperation | undefined;
  readonly typed?: EditedOperation;
}

/** Waits for a line, or for the balance that the bank may have printed. */
export const isBlank = ({ stored, isBalance, date, label, amount }: EditedOperation) =>
  !stored && !date && !amount && (isBalance || !label);

/** The lines of each poste together, between its two balances. */
export function arranged(rows: readonly EditedOperation[]): readonly EditedOperation[] {
  const postes = groupBy(rows, ({ poste }) => poste);
  if (rows.length === 0) postes.set(mainPoste, []);
  return [...postes].flatMap(([poste, all]) => {
    const own = all.filter((row) => !row.isBalance || !isBlank(row));
    const blank = { ...newOperation(poste, all), isBalance: true };
    const {
      opening = { ...blank, label: "Solde initial" },
      closing = { ...blank, label: "Solde final" },
    } = balancesAround(own);
    return [opening, ...own.filter((row) => row !== opening && row !== closing), closing];
  });
}

/** Places at which a poste begins, among arranged lines. */
export const posteStarts = (rows: readonly EditedOperation[]) =>
  rows.flatMap(({ poste }, place) => (poste === rows[place - 1]?.poste ? [] : place));

/** By its place among arranged lines: banks name their balances in many ways. */
export function balanceName(rows: readonly EditedOperation[], place: number) {
  const poste = rows[place]?.poste;
  if (rows[place - 1]?.poste !== poste) return "Solde initial";
  return rows[place + 1]?.poste === poste ? "Solde intermédiaire" : "Solde final";
}

export function withNewPoste(rows: readonly EditedOperation[]) {
  const names = new Set(rows.map(({ poste }) => poste));
  let name = "Nouveau poste";
  for (let number = 2; names.has(name); number += 1) name = `Nouveau poste ${number}`;
  return arranged([...rows, { ...newOperation(name, rows), isBalance: true }]);
}

/** Another poste of that name takes the lines up. */
export function withPosteNamed(rows: readonly EditedOperation[], poste: string, typed: string) {
  const name = typed.trim() || poste;
  return arranged(rows.map((row) => (row.poste === poste ? { ...row, poste: name } : row)));
}

/** What was corrected in lines that were read from `stored`. */
export function editsOf(
  rows: readonly EditedOperation[],
  stored: readonly EditedOperation[],
): readonly OperationEdit[] {
  const kept = new Set(rows.map((row) => row.stored));
  return [
    ...stored.filter((row) => !kept.has(row.stored)).map((row) => ({ stored: row.stored })),
    ...rows
      .filter((row) => !isBlank(row) && writtenOperation(row) !== row.stored)
      .map((typed) => ({ stored: typed.stored, typed })),
  ];
}

/** The same corrections on the lines as they are now; `lost` are those whose line has changed or is gone. */
export function withEdits(stored: readonly EditedOperation[], edits: readonly OperationEdit[]) {
  let rows = stored;
  const lost: EditedOperation[] = [];
  for (const { stored: before, typed } of edits) {
    if (!before && typed) rows = [...rows, typed];
    if (!before) continue;
    const place = rows.findIndex(
      (row) => !row.isLocked && stored.includes(row) && isSame(row.stored, before),
    );
    const row = rows[place];
    if (row) rows = rows.toSpliced(place, 1, ...(typed ? [{ ...typed, stored: row.stored }] : []));
    else if (typed) lost.push(typed);
  }
  return { rows: arranged(rows), lost };
}

/** The lines as the books keep them. */
export const writtenOperations = (rows: readonly EditedOperation[]) =>
  rows.filter((row) => !isBlank(row)).map(writtenOperation);

export const editedOperations = (operations: unknown, locked: ReadonlySet<number>) =>
  operationRows(operations).map(({ operation, label }, index) => {
    const row = editedOperation(operation, locked.has(index));
    // One that the bank left without a name has it from its place.
    return textOf(operation.libelle) ? row : { ...row, label };
  });

export const isRateRight = ({ currency, rate }: EditedOperation) =>
  !currency || (parseTypedNumber(rate) ?? 0) > 0;

const isFilled = (row: EditedOperation) =>
  readDay(row.date.slice(0, 10)) !== undefined &&
  row.label.trim() !== "" &&
  parseTypedAmount(row.amount) !== undefined &&
  isRateRight(row);

/** What was read but can't be shown stays as it is; what was typed has to be whole. */
export const isOperationRight = (row: EditedOperation) =>
  isFilled(row) ||
  isBlank(row) ||
  (row.stored !== undefined && writtenOperation(row) === row.stored);

/** Other names that a statement's own columns gave to the same thing. */
const dateKeys = ["date_valeur", "value_date", "operation_date", "date"];
const labelKeys = ["libellé", "label", "description"];

/** The line as the books keep it: only what was changed is written over, and what was shown but missing. */
export function writtenOperation(row: EditedOperation): StatementOperation {
  const { stored = {}, isBalance, date, label, poste, currency } = row;
  if (row.isLocked) return stored;
  const before = row.stored && editedOperation(row.stored);
  const lacks = (key: string) => isFilled(row) && !textOf(stored[key]);
  const alike = (keys: readonly string[], value: string) =>
    Object.fromEntries(keys.filter((key) => key in stored).map((key) => [key, value]));
  const typed = parseTypedAmount(row.amount);
  const amount = typed ?? 0;
  const isOtherAmount = typed !== parseTypedAmount(before?.amount ?? "");
  const changes = {
    ...((!before || lacks("type")) && { type: isBalance ? "SOLDE" : "MOUVEMENT" }),
    ...(poste !== before?.poste && { poste }),
    ...(date !== before?.date && { date_operation: date, ...alike(dateKeys, date) }),
    ...((label !== before?.label || lacks("libelle")) && {
      libelle: label,
      ...alike(labelKeys, label),
    }),
    ...(isOtherAmount && { montant: Math.abs(amount) }),
    ...((isOtherAmount || lacks("sens")) && { sens: amount < 0 ? "DEBIT" : "CREDIT" }),
    ...(!before && currency && { currency }),
    ...(currency && row.rate !== before?.rate && { taux_change: parseTypedNumber(row.rate) }),
  };
  return Object.keys(changes).length > 0 ? { ...stored, ...changes } : stored;
}
