/*
 * Compares what an approved invoice takes off by its own data with what it would take off as its
 * deposits stand now, and asks whether to book it again if the two differ. The current lines
 * replace those remembered with the answer, both versions are reduced to amounts, and the
 * difference decides the wording.
 */
import { isDeepStrictEqual } from "node:util";
import type { Reader } from "../core/database";
import { advanceCategory } from "../pieces/amount-lines";
import { choices, type Raised, raise } from "../pieces/blocking";
import { dataWithout } from "../pieces/data";
import type { Data, Piece } from "../pieces/facts";
import { readFacts } from "../pieces/read-facts";
import type { Nature } from "../records/labels";
import { add, type Cents, formatAmount, negate, subtract } from "../records/money";
import { lessDeposits } from "./advances";
import { paidDepositQuestions } from "./invoiced";

/** Net amounts and VAT of the deposits that an invoice takes off by these data. */
function takenOff(nature: Nature, data: Data): readonly Cents[] {
  const facts = readFacts(nature, data);
  const lines = facts.kind === "invoice" ? facts.lines : [];
  // Net and VAT stay apart, so that a change of rate shows even where the price is the same.
  return lines
    .filter(({ category }) => category === advanceCategory)
    .flatMap(({ net, vat }) => [negate(net), negate(vat)]);
}

/** An approved invoice takes off what its deposits were: since then one may have been taken back, or put right. */
export async function changedDepositQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const { id, nature, answers, read, data } = piece;
  const told = answers.advance_to_deduct;
  if (!told) return paidDepositQuestions(tx, piece);
  const lines = await lessDeposits(tx, piece);
  // An answer of "keep" gives no lines and ends here; an empty object, for deposits that are all
  // gone, goes on.
  if (!lines || !data || read.kind !== "invoice" || !read.total) return [];
  // What a till counts of it is another question.
  const own = await dataWithout(tx, piece, "invoices_counted");
  // Only this copy gets the current lines: nothing is stored until somebody answers.
  const others = { ...answers, advance_to_deduct: { ...told, data: lines } };
  const renewed = await dataWithout(tx, { id, answers: others }, "invoices_counted");
  const [before, now] = [takenOff(nature, own), takenOff(nature, renewed)];
  if (isDeepStrictEqual(before, now)) return [];
  const [taken, sum] = [add(...before), add(...now)];
  // A total that was already "deducted" is itself what is left; otherwise 4,800 less 1,440 leaves
  // 3,360.
  const left = told.answer === "deducted" ? read.total : subtract(read.total, sum);
  return [
    raise(
      "deposit_changed",
      `${depositChange(taken, sum)} Comptabiliser la facture à nouveau\u00a0?`,
      {
        about: now.map(String),
        ...choices(
          { value: "again", label: `Oui, il restera ${formatAmount(left)} à payer` },
          { value: "keep", label: "Non, la laisser ainsi" },
        ),
      },
    ),
  ];
}

function depositChange(taken: Cents, now: Cents): string {
  if (now === 0) {
    return `L’acompte de ${formatAmount(taken)} que déduit cette facture n’est plus dans les comptes.`;
  }
  // Equal sums get here only if their parts differ, such as 1,200 + 240 against 1,309.09 + 130.91.
  if (now === taken) return "La TVA de l’acompte que déduit cette facture a changé.";
  return taken === 0
    ? `Cette facture ne déduit pas l’acompte de ${formatAmount(now)}, revenu dans les comptes.`
    : `L’acompte que déduit cette facture est passé de ${formatAmount(taken)} à ${formatAmount(now)}.`;
}
