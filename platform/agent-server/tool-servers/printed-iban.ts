import type { PrintedIbanChange } from "../../accounting/records/refusals";
import type { Question } from "../client/records";
import type { AccountingAnswer } from "./accounting";
import { isRecord } from "./answer";

/** What a call that waits for the user's consent would do to their next invoice. */
export function wantedIban(answer: AccountingAnswer): PrintedIbanChange | undefined {
  const wanted = answer.kind === "answered" ? answer.record.printed_iban : undefined;
  return isRecord(wanted)
    ? { before: textOf(wanted.before), after: textOf(wanted.after) }
    : undefined;
}

const textOf = (value: unknown) => (typeof value === "string" ? value : null);

/** As banks print it. */
const nameOf = (iban: string | null) => iban?.replace(/(.{4})(?=.)/g, "$1 ") ?? "Aucun IBAN";

export function ibanQuestion({ before, after }: PrintedIbanChange): Question {
  return {
    question: "Sur quel IBAN vos prochaines factures doivent-elles demander le paiement ?",
    options: [
      {
        label: nameOf(before),
        description: "Comme aujourd’hui. L’action de l’assistant n’est pas exécutée.",
      },
      { label: nameOf(after), description: "Nouveau, par l’action de l’assistant." },
    ],
  };
}

export const isNewIban = ({ after }: PrintedIbanChange, answer: string | undefined) =>
  answer === nameOf(after);
