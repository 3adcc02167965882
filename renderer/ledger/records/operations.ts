import { numberOrNull } from "../../forms/document-values";
import { type Fields, listOf, recordOf, textOf } from "../../foundation/values";

/** One line as it was read from a statement. */
export type StatementOperation = Fields;

/** A line in the form in which tables show and change it. */
export interface OperationRow {
  /** Its place among all that was read, from 0: its only name. */
  readonly operationIndex: number;
  readonly operation: StatementOperation;
  readonly type: "SOLDE" | "MOUVEMENT";
  readonly date: string;
  readonly poste: string;
  readonly label: string;
  readonly amount: number | null;
  readonly sens: "DEBIT" | "CREDIT";
}

/** Operations of a statement, from the data read in its file. */
export const operationRows = (operations: unknown): readonly OperationRow[] =>
  listOf(operations).map(recordOf).map(operationRow);

export function operationRow(operation: StatementOperation, operationIndex: number): OperationRow {
  const label = textOf(operation.libelle);
  const told = textOf(operation.type).toUpperCase();
  const isBalance = told === "SOLDE" || (told !== "MOUVEMENT" && /solde/i.test(label));
  const balance = /final/i.test(label) ? "Solde final" : "Solde initial";
  return {
    operationIndex,
    operation,
    type: isBalance ? "SOLDE" : "MOUVEMENT",
    date: textOf(operation.date_operation),
    poste: textOf(operation.poste) || "PRINCIPAL",
    label: isBalance ? balance : label,
    amount: numberOrNull(operation.montant),
    sens: textOf(operation.sens).toUpperCase() === "DEBIT" ? "DEBIT" : "CREDIT",
  };
}
