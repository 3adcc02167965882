import { isGoodsSold } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import { type Changed, inWork, type TiesOf } from "../core/ties";
import { disbursedCategory, giftCards, takesOff, withCategories } from "../pieces/amount-lines";
import { answerSql, remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import { type CompanyFacts, companyOn, vatSince } from "../pieces/company-facts";
import type { Data, InvoiceFacts, Piece } from "../pieces/facts";
import { formatDay } from "../records/days";
import { isForBuilder, REPLACES } from "../records/invoice-mentions";
import { isOfTill } from "../records/settling";
import { countryOf } from "../records/third-parties";
import { owedByBuyer } from "./known-treatment";
import { secondHand, secondHandChoice } from "./second-hand";

/** Sold in France without any VAT, and nothing says why. A deposit that comes off may have borne some. */
export function isUntaxedSale(facts: InvoiceFacts): boolean {
  return (
    facts.side === "sale" &&
    facts.variant !== "credit_note" &&
    (!facts.receiver || countryOf(facts.receiver) === "FR") &&
    !facts.reverseCharge &&
    !facts.intraEu &&
    !facts.foreign &&
    (facts.total ?? 0) > 0 &&
    facts.lines.every((line) => line.vat === 0 || takesOff(line)) &&
    !facts.fiscalCategories.some(({ type }) => type === "type_operation_tva")
  );
}

/** A builder owes the VAT of what is done for him. */
const owedByCustomer = "owed_by_customer";

const included = (rate: number) => ({
  value: `included_${rate}`,
  label: `Son prix comprend la TVA à ${String(rate).replace(".", ",")}\u00a0%`,
});

/** What such a sale may be; the rate of its VAT is asked too, which no price tells. */
export async function waysToTax(
  tx: Reader,
  company: CompanyFacts,
  { receiver, lines }: InvoiceFacts,
  isReplaceable: boolean,
) {
  const rates = company.standardVat === 20 ? [20, 10, 5.5] : [company.standardVat, 2.1];
  return choices(
    ...rates.map(included),
    ...(isReplaceable
      ? [{ value: "replaced", label: "Une autre facture la remplace, avec la TVA" }]
      : []),
    ...(await secondHandChoice(tx, lines)),
    { value: "exempt", label: "Elle est exonérée de TVA" },
    ...(isOfTill(receiver?.name)
      ? []
      : [
          { value: owedByCustomer, label: "Votre client doit la TVA (autoliquidation)" },
          { value: "disbursed", label: "Dépense avancée pour le client (débours)" },
          { value: "gift_cards", label: "Cartes cadeaux vendues" },
        ]),
  );
}

/** Questions by which a sale is told to owe no VAT, before its approval or after. */
const untaxedBy = ["untaxed_sale", "booked_in_franchise"] as const;

/** Written while the company charged VAT: for a builder, who owes it, or with a reason in the notes, as the form asks. */
function tellsWhy({ sender, receiver, category }: InvoiceFacts, data: Data | null): boolean {
  const { notes } = Object(Object(data?.facture).metadata);
  const reason = String(notes ?? "").replace(new RegExp(`^${REPLACES}.*`, "m"), "");
  // It still owes some on its margin.
  if (/biens d.occasion|sur la marge|297 ?A/i.test(reason)) return false;
  return Boolean(
    sender?.vatNumber && (reason.trim() || isForBuilder(category, receiver?.registrationNumber)),
  );
}

/** Whether a sale may owe VAT that it doesn't bear: rents and what is told as exempt don't, care and lessons neither. */
export async function lacksVat(
  tx: Reader,
  { data, thirdPartyId, answers }: Piece,
  facts: InvoiceFacts,
  { sellsExempt }: CompanyFacts,
): Promise<boolean> {
  if (!isUntaxedSale(facts) || tellsWhy(facts, data)) return false;
  // Sold at a loss, or still to be told what they cost.
  if (untaxedBy.some((code) => answers[code]?.answer === secondHand)) return false;
  const found = await tx.first(
    `SELECT 1 FROM ref_fiscal_category
     WHERE category_type = 'accounting_category' AND code = ANY ($1)
       AND (counter_account_code LIKE '70%' OR coalesce(counter_account_code, account_code) ~ '^6[0-5]')
       -- What is exempt by its nature are services.
       AND (NOT $2 OR ${isGoodsSold("counter_account_code")})`,
    [facts.lines.map(({ category }) => category), sellsExempt],
  );
  const isTold = (answer: string) => isToldOf(tx, thirdPartyId, facts, answer);
  // Who sells what is exempt says so once for each customer, unless that one buys second-hand goods too.
  return found !== undefined && (!(await isTold("exempt")) || (await isTold(secondHand)));
}

/** In SQL, of a `document`. */
const isTold = (answer: string) =>
  `${answer} IN (${untaxedBy.map((code) => answerSql("document", code)).join()})`;
export const isToldOwedByCustomer = isTold(`'${owedByCustomer}'`);
export const isToldSecondHand = isTold(`'${secondHand}'`);

/** Whether somebody has told so of another sale to this customer, of the same kind. */
async function isToldOf(
  tx: Reader,
  customer: string | null,
  { category, lines }: InvoiceFacts,
  answer: string,
): Promise<boolean> {
  const told = await tx.first(
    `SELECT 1 FROM document JOIN source_file file ON file.id = source_file_id
     WHERE third_party_id = $1 AND extract_json->>'accounting_category' = $2
       AND ${isTold("$3")}`,
    [customer, category ?? lines.find((line) => line.category)?.category, answer],
  );
  return told !== undefined;
}

/** Who has told that a builder owes the VAT of a sale isn't asked at his next one. */
export async function owedAsBefore(
  tx: Transaction,
  { id, facts, read, thirdPartyId, answers }: Piece,
): Promise<boolean> {
  if (facts.kind !== "invoice" || answers.untaxed_sale || !isUntaxedSale(facts)) return false;
  if (!(await isToldOf(tx, thirdPartyId, facts, owedByCustomer))) return false;
  const about = subjectOf("untaxed_sale", read);
  await remember(tx, id, "untaxed_sale", { answer: owedByCustomer, about, data: owedByBuyer });
  return true;
}

/** Misread, wrong, or from before somebody knew that VAT is due: few sales bear none. */
export async function untaxedSaleQuestions(
  tx: Reader,
  piece: Piece,
  today: CompanyFacts | undefined,
  countsInvoices: () => Promise<boolean>,
): Promise<Raised[]> {
  const { facts, data } = piece;
  const company = companyOn(today, facts.date);
  if (!today || !company?.chargesVat || facts.kind !== "invoice") return [];
  if (!(await lacksVat(tx, piece, facts, company))) return [];
  const since = vatSince(today, facts.date);
  const isOwn = Boolean(data?.facture);
  const text = [
    since
      ? `Cette vente est sans TVA, alors que vous la devez depuis le ${formatDay(since)}. Qu’en est-il\u00a0?`
      : "Cette vente est sans TVA. Qu’en est-il\u00a0?",
    (await countsInvoices()) &&
      "Les factures qui y sont comprises gardent leur TVA\u00a0: dites celle du reste.",
    isOwn && "Pour y ajouter la TVA, modifiez la facture.",
    isOfTill(facts.receiver?.name) &&
      "À plusieurs taux, donnez plutôt le montant de chacun sous «\u00a0Montants\u00a0».",
    // The first day proposes monthly returns, and some leave it so. Who treats patients and sells creams owes VAT on these.
    !today.changedVat &&
      !company.sellsExempt &&
      "Si toutes vos ventes sont sans TVA, choisissez «\u00a0Franchise en base\u00a0» dans les paramètres de la société.",
    !company.sellsExempt &&
      "Pour des soins ou des cours, dites-le une fois dans les paramètres de la société\u00a0: «\u00a0Ventes exonérées de TVA\u00a0».",
  ];
  const ways = await waysToTax(tx, company, facts, !isOwn);
  return [raise("untaxed_sale", text.filter(Boolean).join(" "), ways)];
}

/** Whose other sales follow what was told of one. */
export const untaxedCustomers = (changed: Changed): unknown[] =>
  changed.telling("document", "metadata").rows.flatMap(({ metadata, third_party_id }) => {
    const { answers } = Object(metadata);
    return untaxedBy.some((code) =>
      ["exempt", owedByCustomer, secondHand].includes(answers?.[code]?.answer),
    )
      ? third_party_id
      : [];
  });

export const untaxedSaleTies: TiesOf = (changed) => [
  [
    untaxedCustomers(changed),
    `SELECT id FROM document
     WHERE third_party_id = ANY ($) AND nature LIKE '%\\_CLIENT' AND ${inWork}`,
  ],
];

/** Billed without being a sale. */
const unsold: Readonly<Record<string, string>> = {
  disbursed: disbursedCategory,
  gift_cards: giftCards,
};

/** What a sale without VAT says once somebody has told why it bears none. */
export function toldUntaxed(facts: InvoiceFacts, answer: string): Data | undefined {
  if (answer === owedByCustomer) return owedByBuyer;
  const category = unsold[answer];
  return category === undefined
    ? undefined
    : withCategories(
        facts,
        facts.lines.map(() => category),
      );
}
