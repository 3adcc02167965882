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

/** Answers may be sent with nothing chosen: then it says that it needs one. */
export function printedQuestion(changes: readonly PrintedChange[], turn?: "again"): Question {
  const lasting = changes.filter((change) => !change.is_single);
  const [question, ...options] =
    lasting.length > 0
      ? ([
          "Que doivent porter vos prochaines factures\u00a0?",
          {
            label: linesOf(lasting, "before"),
            description: "Comme aujourd’hui. L’agent renonce à ce qu’il allait faire.",
          },
          { label: linesOf(changes, "after"), description: "Changement demandé par l’agent." },
        ] as const)
      : ([
          "L’agent met sur cette facture des mots qui ne sont pas de vous. Conviennent-ils\u00a0?",
          { label: "Non", description: "La facture reste comme elle était, ou n’est pas écrite." },
          { label: linesOf(changes, "after"), description: "Oui, la facture peut le dire." },
        ] as const);
  return { question: turn ? `Vous n’avez rien choisi. ${question}` : question, options };
}

export const isAgreed = (changes: readonly PrintedChange[], answer: string | undefined) =>
  answer === linesOf(changes, "after");
