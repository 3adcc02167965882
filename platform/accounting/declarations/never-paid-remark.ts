/*
 * Words the French remark on pieces without a known payment: a sum and the names for each kind,
 * then hints that depend on the pieces at hand.
 */
import type { NeverPaid } from "./never-paid";
import { inAll, namesOf, type Remark } from "./remark";
import type { ReturnFacts } from "./return-facts";
import { inSettings } from "./wrong-answers-remark";

/**
 * The order here is the order in the sentence, and a new kind without a word fails to compile.
 */
const kinds = {
  sale: "ventes",
  purchase: "achats",
  fees: "frais",
  credit: "avoirs",
  pay: "paies",
  tax: "impôts ou amendes",
} as const satisfies Record<NeverPaid["kind"], string>;

/** What is paid in a way that nobody told comes first: often the unpaid paper is the better one of two. */
export function neverPaidRemark({
  never_paid: pieces,
  wrong_answer,
  form_code,
}: ReturnFacts): Remark {
  const sums = Object.entries(kinds).flatMap(([kind, what]) => {
    const own = pieces.filter((piece) => piece.kind === kind);
    const sum = inAll(own.map(({ amount }) => amount));
    // French elides before a vowel: “d’achats”, but “de ventes”. Kinds without pieces add nothing.
    return own.length > 0
      ? `${sum} ${/^[ai]/.test(what) ? "d’" : "de "}${what} (${namesOf(own)})`
      : [];
  });
  const isKept = pieces.some(({ kind }) => kind === "fees");
  const kept = isKept
    ? "\u00a0; si des frais ont été retenus sur un versement, ajoutez leur facture à son rapprochement"
    : "";
  const isPaidOut = pieces.some(({ says_paid }) => says_paid);
  const together = isPaidOut
    ? "\u00a0; si leur argent est venu avec celui d’autres ventes, contrepassez l’écriture de ce versement sur son relevé, puis ajoutez-les à son rapprochement"
    : "";
  // Left out beside a wrong answer, even if a piece lies next to the till.
  const isMaybeInTill = !wrong_answer && pieces.some(({ is_beside_till }) => is_beside_till);
  const inTill = isMaybeInTill
    ? `\u00a0; si la caisse les compte aussi, dites-le (${inSettings})`
    : "";
  // The same doubt has another effect on each form: VAT on the CA forms, the result on others.
  const twice = form_code.startsWith("CA")
    ? "leur TVA compte deux fois"
    : "ils comptent deux fois dans le résultat";
  // Without pieces this is false instead of a text.
  return (
    pieces.length > 0 &&
    `Aucun paiement n’est connu pour ${new Intl.ListFormat("fr").format(sums)}. S’ils ont été payés autrement, indiquez-le sur leur pièce${kept}${together}${inTill}\u00a0; si une autre pièce les compte déjà, ${twice}\u00a0: n’en gardez qu’une. S’ils sont vraiment encore dus, il n’y a rien à faire.`
  );
}
