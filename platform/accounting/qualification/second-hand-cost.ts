import type { Transaction } from "../core/database";
import { remember } from "../pieces/answers";
import { type Raised, raise } from "../pieces/blocking";
import { companyOn, loadCompany } from "../pieces/company-facts";
import { dataWithout } from "../pieces/data";
import type { AmountLine, InvoiceFacts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { add, type Cents, formatAmount, toEuros } from "../records/money";
import { partsOnMargin, secondHand } from "./second-hand";
import { untaxedLines } from "./tips";
import { withVatInside } from "./vat-inside";

const asked = ["untaxed_takings", "untaxed_sale", "booked_in_franchise"] as const;

/** The answer that says so, and not yet what the goods cost. */
const withoutCost = ({ answers }: Piece) =>
  asked.find((code) => answers[code]?.answer === secondHand && !answers[code].margin);

/** What these leave of an invoice follows from what is told here. */
const takenOffLast = ["advance_to_deduct", "deposit_invoiced", "invoices_counted"] as const;

const soldSecondHand = (
  facts: InvoiceFacts,
  code: (typeof asked)[number],
): readonly AmountLine[] =>
  code === "untaxed_takings" ? untaxedLines(facts) : facts.lines.filter(({ net }) => net > 0);

/** Of each paper anew: no two bikes cost the same. A deposit waits for the invoice, which knows the price. */
export function secondHandQuestions(piece: Piece, chargesVat: boolean): Raised[] {
  const { facts } = piece;
  const code = withoutCost(piece);
  if (!code || !chargesVat || facts.kind !== "invoice" || facts.variant === "advance") return [];
  // Of other papers it is the total, with the invoices that they count.
  const part =
    code === "untaxed_takings" &&
    `, vendus ${formatAmount(add(...untaxedLines(facts).map(({ net }) => net)))}`;
  return [
    raise(
      "second_hand_cost",
      `Combien aviez-vous payé ces biens d’occasion${part || ""}\u00a0? La TVA n’est due que sur votre marge.`,
      {
        resolution_schema: {
          layout: "fields",
          fields: { cost: { type: "number", label: "Leur prix d’achat", required: true } },
        },
      },
    ),
  ];
}

/** Joins the answer that asked for it: who takes that back takes both. Says what no screen shows afterwards. */
export async function tellCost(
  tx: Transaction,
  id: string,
  cost: Cents,
): Promise<string | undefined> {
  const [piece] = await loadPieces(tx, [id]);
  const code = piece && withoutCost(piece);
  const told = code && piece.answers[code];
  if (!told) return undefined;
  const own = await dataWithout(tx, piece, code, ...takenOffLast);
  const facts = readFacts(piece.nature, own);
  if (facts.kind !== "invoice") return undefined;
  const vatRate = companyOn(await loadCompany(tx), facts.date)?.standardVat ?? 20;
  const sold = soldSecondHand(facts, code);
  const price = add(...sold.map(({ net }) => net));
  const parts = partsOnMargin(price, cost, vatRate);
  await remember(tx, id, code, {
    ...told,
    margin: { cost: toEuros(cost), vatRate },
    data: withVatInside(facts, parts, sold),
  });
  return cost > price
    ? `Acheté ${formatAmount(cost)}, vendu ${formatAmount(price)}\u00a0: sans marge, aucune TVA n’est due.`
    : undefined;
}
