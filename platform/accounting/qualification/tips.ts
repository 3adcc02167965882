import type { Reader, Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { disbursedCategory, giftCards, withCategories } from "../pieces/amount-lines";
import { answerSql, remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { AmountLine, Data, InvoiceFacts, Piece } from "../pieces/facts";
import { isRent } from "../records/invoice-mentions";
import { add, formatAmount, share, subtract, toCents } from "../records/money";
import { isOfTill } from "../records/settling";
import { unknownPayer } from "../records/takings";
import { seriesFor } from "../records/till-reports";
import { exported, withOperation } from "./known-treatment";
import { secondHand, secondHandChoice } from "./second-hand";

/** Paid by customers without being a sale, and in no box of a return: owed to others, or spent for them before. */
const passedOn = {
  tips: "salaires_net",
  gift_cards: giftCards,
  tourist_tax: "taxe_sejour",
  disbursed: disbursedCategory,
} as const;

const ofTill = [
  { value: "tips", label: "Pourboires, qui reviennent au personnel" },
  { value: "gift_cards", label: "Cartes cadeaux vendues, ou avoirs remis à des clients" },
] as const;
const ofCustomer = [
  { value: "tourist_tax", label: "Taxe de séjour" },
  { value: "disbursed", label: "Dépense avancée pour le client (débours)" },
] as const;

/** What a till took without VAT beside taxed sales, and as one of them. A manager's rents are those of a flat. */
export function untaxedLines(facts: InvoiceFacts): readonly AmountLine[] {
  const { side, variant, receiver, foreign, fiscalCategories } = facts;
  const isTill =
    side === "sale" &&
    variant === "invoice" &&
    !isRent(facts.category) &&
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

/** Some tills print the VAT on second-hand goods among the other: rounding adds less to what their rates give. */
const bearsMore = ({ lines }: InvoiceFacts) =>
  add(...lines.map(({ net, vat, vatRate }) => subtract(vat, share(net, vatRate)))) > toCents(1);

const paysForCustomers = async (tx: Reader): Promise<boolean> =>
  (await tx.first(
    `SELECT 1 FROM document JOIN source_file file ON file.id = source_file_id
     WHERE nature IN ('FACTURE_FOURNISSEUR', 'FRAIS') AND counts(document)
       AND extract_json->>'accounting_category' = $1`,
    [disbursedCategory],
  )) !== undefined;

/**
 * Tips bear no VAT, as some sales do. Whoever has told that it were sales is not asked at the next report, unless he
 * sells second-hand goods too.
 */
export async function tipsQuestions(
  tx: Reader,
  { facts, thirdPartyId, answers }: Piece,
  chargesVat: boolean,
): Promise<Raised[]> {
  // Somebody has told already which part bears none.
  if (answers.untaxed_sale ?? answers.booked_in_franchise) return [];
  if (facts.kind !== "invoice" || !chargesVat) return [];
  const untaxed = untaxedLines(facts);
  if (untaxed.length === 0) return [];
  const answer = answerSql("document", "untaxed_takings");
  const told = await tx.first(
    `SELECT 1 FROM document WHERE third_party_id = $1
     HAVING bool_or(${answer} = 'sale') AND bool_or(${answer} = '${secondHand}') IS NOT TRUE`,
    [thirdPartyId],
  );
  if (told) return [];
  const [tax, disbursed] = ofCustomer;
  // Whoever lets rooms seldom pays anything for his guests.
  const byLikelihood = (await paysForCustomers(tx)) ? [disbursed, tax] : ofCustomer;
  return [
    raise(
      "untaxed_takings",
      `${formatAmount(add(...untaxed.map(({ net }) => net)))} de cette recette sont sans TVA. De quoi s’agit-il\u00a0?`,
      choices(
        ...(isOfTill(facts.receiver?.name)
          ? [...ofTill, ...byLikelihood]
          : [...byLikelihood, ...ofTill]),
        ...(bearsMore(facts) ? [] : await secondHandChoice(tx, untaxed)),
        { value: "export", label: "Ventes expédiées hors de l’Union européenne" },
        { value: "sale", label: "Autres ventes sans TVA" },
      ),
    ),
  ];
}

/**
 * A web shop sends parcels abroad each month: who has told so of its last report isn't asked again. The till beside it
 * has the same customers, and tips.
 */
export async function exportAsBefore(
  tx: Transaction,
  { id, facts, read, data, thirdPartyId, answers }: Piece,
): Promise<boolean> {
  if (facts.kind !== "invoice" || answers.untaxed_takings) return false;
  if (untaxedLines(facts).length === 0) return false;
  const told = await tx.all<{ answer: string; says: string; own: string }>(
    `SELECT ${answerSql("document", "untaxed_takings")} AS answer, closing_says(document) AS says,
       closing_says(mine) AS own
     FROM document JOIN document mine ON mine.id = $2
     WHERE document.third_party_id = $1 AND document.id <> mine.id
       AND ${answerSql("document", "untaxed_takings")} IS NOT NULL AND counts(document)
     ORDER BY document.doc_date DESC, document.created_at DESC`,
    [thirdPartyId, id],
  );
  const last = told.find(
    ({ says, own }) => seriesFor("", unknownPayer, [{ says }, { says: own }]).length === 1,
  );
  if (last?.answer !== "export") return false;
  const about = subjectOf("untaxed_takings", read);
  await remember(tx, id, "untaxed_takings", {
    answer: "export",
    about,
    data: withOperation(data, exported),
  });
  return true;
}

export const tipsTies: TiesOf = (changed) => [
  [
    changed
      .telling("document", "metadata")
      .rows.flatMap(({ metadata, third_party_id }) =>
        ["sale", secondHand].includes(Object(metadata).answers?.untaxed_takings?.answer)
          ? third_party_id
          : [],
      ),
    `SELECT id FROM document
     WHERE third_party_id = ANY ($) AND nature = 'FACTURE_CLIENT' AND ${inWork}`,
  ],
];

/** The lines of a sale, with what is passed on as what it is. */
export function withPassedOn(facts: InvoiceFacts, told: keyof typeof passedOn): Data {
  const untaxed = untaxedLines(facts);
  return withCategories(
    facts,
    facts.lines.map((line) => (untaxed.includes(line) ? passedOn[told] : line.category)),
  );
}
