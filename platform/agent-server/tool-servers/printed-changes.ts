import { inGroups, isIban } from "../../accounting/records/check-digits";
import {
  OTHER_ACCOUNT,
  type PrintedChange,
  STATEMENT_ACCOUNT,
} from "../../accounting/records/refusals";
import { isRecord } from "../../unknown";
import type { Question } from "../client/records";
import type { AccountingAnswer } from "./accounting";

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

interface Wording {
  readonly question: string;
  /** The answer that leaves all as it was, and what it leads to. */
  readonly refusal: string;
  readonly unchanged: string;
  /** What the agent's answer means. */
  readonly changed: string;
}

/** Who has only just begun doesn't think of invoices, and would refuse the statement with the IBAN. */
const isFirstAccount = ([first, ...others]: readonly PrintedChange[]) =>
  others.length === 0 && first?.what === "IBAN" && first.before === null;

const isOther = (changes: readonly PrintedChange[]) =>
  changes.every(({ what }) => what === OTHER_ACCOUNT);

const isOfStatement = (changes: readonly PrintedChange[]) =>
  changes.every(({ what }) => what === STATEMENT_ACCOUNT);

function wording(changes: readonly PrintedChange[], isReading: boolean): Wording {
  const lasting = changes.filter((change) => !change.is_single);
  const [first] = lasting;
  if (!first) {
    return {
      question:
        "L’agent met sur cette facture des mots qui ne sont pas de vous. Conviennent-ils\u00a0?",
      refusal: "Non",
      unchanged: "La facture reste comme elle était, ou n’est pas écrite.",
      changed: "Oui, la facture peut le dire.",
    };
  }
  if (isFirstAccount(lasting)) {
    return {
      question:
        "Est-ce bien le compte de votre société\u00a0? Vos prochaines factures porteront son IBAN.",
      refusal: "Non",
      unchanged: `Il ne sera pas enregistré${isReading ? ", ni le relevé d’où il vient" : ""}.`,
      changed: "Oui, c’est le compte de la société.",
    };
  }
  if (isOfStatement(lasting)) {
    return {
      question:
        "Est-ce un compte de votre société\u00a0? L’agent lit un relevé d’un compte qu’elle n’a pas encore.",
      refusal: "Non",
      unchanged:
        "Ce relevé ne sera pas enregistré. Pour un achat payé de votre poche, donnez son ticket.",
      changed: "Oui, c’est un compte de la société.",
    };
  }
  if (isOther(lasting)) {
    return {
      question:
        "Est-ce un compte de votre société\u00a0? Vos factures porteront son IBAN si l’autre compte ferme.",
      refusal: "Non",
      unchanged: "Ce compte reste comme il était, ou n’est pas enregistré.",
      changed: "Oui, c’est un compte de la société.",
    };
  }
  return {
    question: "Que doivent porter vos prochaines factures\u00a0?",
    refusal: linesOf(lasting, "before"),
    unchanged: "Comme aujourd’hui. L’agent renonce à ce qu’il allait faire.",
    changed: "Changement demandé par l’agent.",
  };
}

interface Asked {
  /** A statement is being read, and goes with its account. */
  readonly isReading: boolean;
  /** Answers may be sent with nothing chosen: then it says that it needs one. */
  readonly isAgain?: boolean;
}

export function printedQuestion(
  changes: readonly PrintedChange[],
  { isReading, isAgain }: Asked,
): Question {
  const { question, refusal, unchanged, changed } = wording(changes, isReading);
  return {
    question: isAgain ? `Vous n’avez rien choisi. ${question}` : question,
    options: [
      { label: refusal, description: unchanged },
      { label: linesOf(changes, "after"), description: changed },
    ],
  };
}

export const isAgreed = (changes: readonly PrintedChange[], answer: string | undefined) =>
  answer === linesOf(changes, "after");

/** The statement that is being read, when it goes with the account that the user has refused. */
export function refusedStatement(
  changes: readonly PrintedChange[],
  { action, params }: Readonly<Record<string, unknown>>,
): string | undefined {
  const isAsked = isFirstAccount(changes) || isOfStatement(changes);
  const id = action === "ANNOTATE" && isRecord(params) ? params.document_id : undefined;
  return isAsked && typeof id === "string" ? id : undefined;
}

/** What the agent hears when the user didn't agree. */
export function whatIsKept(choice: string | undefined, statement: string | undefined): string {
  if (!choice) {
    return "L’utilisateur a laissé la question de côté. Rien n’a été modifié ; elle lui sera reposée au prochain essai.";
  }
  const refused = statement
    ? "Ce compte n’est pas celui de la société : son relevé ne s’importe pas, et n’est plus parmi les pièces. Pour un achat payé de la poche du dirigeant, demande le ticket."
    : "L’utilisateur ne veut pas changer ainsi ce que portent ses factures. Rien n’a été modifié.";
  return `${refused} Sa réponse : « ${choice} »`;
}
