import type { PrintedIbanChange } from "../../accounting/records/refusals";
import type { Question } from "../client/records";
import type { AccountingAnswer } from "./accounting";
import { isRecord } from "./answer";

/** What a call that waits for the user's consent would do to their next invoice. */
export function wantedIban(answer: AccountingAnswer): PrintedIbanChange | undefined {
  const wanted = answer.kind === "answered" ? answer.record.printed_iban : undefined;
  if (!isRecord(wanted)) return undefined;
  const text = textOf(wanted.text);
  return { before: textOf(wanted.before), after: textOf(wanted.after), ...(text && { text }) };
}

const textOf = (value: unknown) => (typeof value === "string" ? value : null);

/** As banks print it. */
const nameOf = (iban: string | null) => iban?.replace(/(\w{4})(?=\w)/g, "$1 ") ?? "Aucun IBAN";

/** Answers may be sent with nothing chosen: then it says that it needs one. */
export function ibanQuestion({ before, after, text }: PrintedIbanChange, turn?: "again"): Question {
  const question = "Quel IBAN vos prochaines factures doivent-elles porter ?";
  return {
    question: turn ? `Vous n’avez rien choisi. ${question}` : question,
    options: [
      {
        label: nameOf(before),
        description: "Comme aujourd’hui. L’agent renonce à ce qu’il allait faire.",
      },
      {
        label: nameOf(after),
        description: text
          ? `L’agent veut y écrire : « ${text} ».`
          : "Changement demandé par l’agent.",
      },
    ],
  };
}

export const isNewIban = ({ after }: PrintedIbanChange, answer: string | undefined) =>
  answer === nameOf(after);
