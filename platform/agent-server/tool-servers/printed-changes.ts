import { inGroups, isIban } from "../../accounting/records/check-digits";
import type { PrintedChange } from "../../accounting/records/refusals";
import type { Question } from "../client/records";
import type { AccountingAnswer } from "./accounting";
import { isRecord } from "./answer";

/** What a call that waits for the user's consent would do to their next invoice. */
export function wantedChanges(answer: AccountingAnswer): readonly PrintedChange[] {
  const wanted = answer.kind === "answered" ? answer.record.printed_changes : undefined;
  if (!Array.isArray(wanted)) return [];
  return wanted.filter(isRecord).map(({ what, before, after, is_single }) => ({
    what: String(what),
    before: textOf(before),
    after: textOf(after),
    is_single: is_single === true,
  }));
}

const textOf = (value: unknown) => (typeof value === "string" ? value : null);

/** One line each, whatever the text itself holds: it may want to pass for lines of the question. */
function linesOf(changes: readonly PrintedChange[], side: "before" | "after"): string {
  const lines = changes.map(({ what, [side]: value }) => {
    if (value === null) return `Sans ${what}`;
    const text = isIban(value) ? inGroups(value) : value;
    const name = what.charAt(0).toUpperCase() + what.slice(1);
    return `${name}\u00a0: ${text.replace(/[\s\p{C}]+/gu, " ").trim()}`;
  });
  return [...new Set(lines)].join("\n");
}

/** The question with its two answers: what goes on as it was, and what the agent wants. */
function wording(changes: readonly PrintedChange[]): readonly [string, string, string, string] {
  const lasting = changes.filter((change) => !change.is_single);
  const [first] = lasting;
  if (!first) {
    return [
      "L’agent met sur cette facture des mots qui ne sont pas de vous. Conviennent-ils\u00a0?",
      "Non",
      "La facture reste comme elle était, ou n’est pas écrite.",
      "Oui, la facture peut le dire.",
    ];
  }
  // Who has only just begun doesn't think of invoices, and would refuse the statement with the IBAN.
  if (lasting.length === 1 && first.what === "IBAN" && first.before === null) {
    return [
      "Est-ce bien le compte de votre société\u00a0? Vos prochaines factures porteront son IBAN.",
      "Non",
      "Il ne sera pas enregistré, ni le relevé d’où il vient.",
      "Oui, c’est le compte de la société.",
    ];
  }
  return [
    "Que doivent porter vos prochaines factures\u00a0?",
    linesOf(lasting, "before"),
    "Comme aujourd’hui. L’agent renonce à ce qu’il allait faire.",
    "Changement demandé par l’agent.",
  ];
}

/** Answers may be sent with nothing chosen: then it says that it needs one. */
export function printedQuestion(changes: readonly PrintedChange[], turn?: "again"): Question {
  const [question, old, unchanged, changed] = wording(changes);
  return {
    question: turn ? `Vous n’avez rien choisi. ${question}` : question,
    options: [
      { label: old, description: unchanged },
      { label: linesOf(changes, "after"), description: changed },
    ],
  };
}

export const isAgreed = (changes: readonly PrintedChange[], answer: string | undefined) =>
  answer === linesOf(changes, "after");
