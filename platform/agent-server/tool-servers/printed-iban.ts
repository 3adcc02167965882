/*
 * Turns a tool server's waiting answer into a question about the IBAN or link on the next
 * invoices, and tells whether the user's reply accepts it. The change is read from the answer's
 * record, worded as two options, and the reply is compared with the label of the second. Both
 * label and comparison come from `wish`, so they can't drift apart.
 */
import type { PrintedIbanChange } from "../../accounting/records/refusals";
import type { Question } from "../client/records";
import type { AccountingAnswer } from "./accounting";
import { isRecord } from "./answer";

/** What a call that waits for the user's consent would do to their next invoice. */
export function wantedIban(answer: AccountingAnswer): PrintedIbanChange | undefined {
  const wanted = answer.kind === "answered" ? answer.record.printed_iban : undefined;
  if (!isRecord(wanted)) return undefined;
  const text = textOf(wanted.text);
  // A missing or empty text leaves the key out, and the question then falls back to its general
  // description.
  return {
    ...{ before: textOf(wanted.before), after: textOf(wanted.after) },
    ...(text && { text }),
    isLink: wanted.isLink === true,
  };
}

const textOf = (value: unknown) => (typeof value === "string" ? value : null);

/** As banks print it. */
const nameOf = (iban: string | null) => iban?.replace(/(\w{4})(?=\w)/g, "$1 ") ?? "Aucun IBAN";

/**
 * A link is shown as it is, since grouping would put spaces into it; an IBAN such as "FR761234"
 * reads "FR76 1234", and null reads "Aucun IBAN".
 */
const wish = ({ after, isLink }: PrintedIbanChange) => (isLink && after) || nameOf(after);

/** Answers may be sent with nothing chosen: then it says that it needs one. */
export function ibanQuestion(change: PrintedIbanChange, turn?: "again"): Question {
  const { before, text, isLink } = change;
  const question = isLink
    ? "Vos prochaines factures peuvent-elles porter cette adresse\u00a0?"
    : "Quel IBAN vos prochaines factures doivent-elles porter\u00a0?";
  return {
    question: turn ? `Vous n’avez rien choisi. ${question}` : question,
    options: [
      {
        label: isLink ? "Non" : nameOf(before),
        description: "Comme aujourd’hui. L’agent renonce à ce qu’il allait faire.",
      },
      {
        label: wish(change),
        description: text
          ? `L’agent veut y écrire : « ${text} ».`
          : "Changement demandé par l’agent.",
      },
    ],
  };
}

/**
 * An undefined answer never matches, because the wish is always a string.
 */
export const isNewIban = (change: PrintedIbanChange, answer: string | undefined) =>
  answer === wish(change);
