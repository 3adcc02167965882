import type { Reader, Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { withCategories } from "../pieces/amount-lines";
import { answerSql, remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { AmountLine, Data, InvoiceFacts, Piece } from "../pieces/facts";
import { add, formatAmount } from "../records/money";
import { exported, withOperation } from "./known-treatment";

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
        { value: "export", label: "Non, des ventes expédiées hors de l’Union européenne" },
        { value: "sale", label: "Non, d’autres ventes sans TVA" },
      ),
    ),
  ];
}

/** A web shop sends parcels abroad each month: who has told so of its last report isn't asked again. */
export async function exportAsBefore(
  tx: Transaction,
  { id, facts, read, data, thirdPartyId, answers }: Piece,
): Promise<boolean> {
  if (facts.kind !== "invoice" || answers.untaxed_takings) return false;
  if (untaxedLines(facts).length === 0) return false;
  const last = await tx.first<{ answer: string }>(
    `SELECT ${answerSql("document", "untaxed_takings")} AS answer FROM document
     WHERE third_party_id = $1 AND id <> $2 AND ${answerSql("document", "untaxed_takings")} IS NOT NULL
       AND counts(document)
     ORDER BY doc_date DESC, created_at DESC LIMIT 1`,
    [thirdPartyId, id],
  );
  if (last?.answer !== "export") return false;
  const about = subjectOf("untaxed_takings", read);
  const told = withOperation(data, exported);
  await remember(tx, id, "untaxed_takings", { answer: "export", about, data: told });
  return true;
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
