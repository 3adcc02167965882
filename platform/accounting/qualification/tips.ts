import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { withCategories } from "../pieces/amount-lines";
import { answerSql } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { AmountLine, Data, InvoiceFacts, Piece } from "../pieces/facts";
import { add, formatAmount } from "../records/money";

/** Owed to the staff, in no box of a return. */
const tips = "salaires_net";

/** What a till took without VAT beside taxed sales, and as one of them. */
function untaxedLines(facts: InvoiceFacts): readonly AmountLine[] {
  const { side, variant, receiver, foreign, fiscalCategories } = facts;
  const isTill =
    side === "sale" &&
    variant === "invoice" &&
    !receiver?.registrationNumber &&
    !receiver?.vatNumber &&
    !foreign &&
    !fiscalCategories.some(({ type }) => type === "type_operation_tva") &&
    facts.lines.some(({ vat }) => vat > 0);
  return facts.lines.filter(
    ({ vatRate, net, category }) =>
      isTill && vatRate === 0 && net > 0 && category === facts.category,
  );
}

/** Tips bear no VAT, as some sales do. Whoever has told that it were sales is not asked at the next report. */
export async function tipsQuestions(
  tx: Reader,
  { facts, thirdPartyId, answers }: Piece,
  chargesVat: boolean,
): Promise<Raised[]> {
  // Somebody has told already which part bears none.
  if (answers.untaxed_sale ?? answers.booked_in_franchise) return [];
  const untaxed = facts.kind === "invoice" && chargesVat ? untaxedLines(facts) : [];
  if (untaxed.length === 0) return [];
  const told = await tx.first(
    `SELECT 1 FROM document
     WHERE third_party_id = $1 AND ${answerSql("document", "untaxed_takings")} = 'sale'`,
    [thirdPartyId],
  );
  if (told) return [];
  return [
    raise(
      "untaxed_takings",
      `${formatAmount(add(...untaxed.map(({ net }) => net)))} de cette recette sont sans TVA. S’agit-il de pourboires, qui reviennent au personnel\u00a0?`,
      choices(
        { value: "tips", label: "Oui, des pourboires" },
        { value: "sale", label: "Non, des ventes sans TVA" },
      ),
    ),
  ];
}

export const tipsTies: TiesOf = (changed) => [
  [
    changed
      .telling("document", "metadata")
      .rows.flatMap(({ metadata, third_party_id }) =>
        Object(metadata).answers?.untaxed_takings?.answer === "sale" ? third_party_id : [],
      ),
    `SELECT id FROM document
     WHERE third_party_id = ANY ($) AND nature = 'FACTURE_CLIENT' AND ${inWork}`,
  ],
];

/** The lines of a till report, with its tips as what they are. */
export function withTips(facts: InvoiceFacts): Data {
  const untaxed = untaxedLines(facts);
  return withCategories(
    facts,
    facts.lines.map((line) => (untaxed.includes(line) ? tips : line.category)),
  );
}
