import { unbilledAccounts } from "../core/accounts";
import type { Reader } from "../core/database";
import type { Row } from "../core/recorded";
import { isReversed } from "../core/reversed";
import { endsOrReturns, inWork, type TiesOf } from "../core/ties";
import { subjectOf, toldApart } from "../pieces/answers";
import type { Facts, InvoiceFacts, Piece } from "../pieces/facts";
import { namedBy } from "../records/bank-texts";
import { type Day, endOfMonth } from "../records/days";
import { isFine } from "../records/fines";
import type { Nature } from "../records/labels";
import { toEuros } from "../records/money";
import { isOfFormerBooks } from "../records/pieces";
import { arePaidApart, doublesOf, isBankToTell } from "./paid-apart";
import type { Aside } from "./put-aside";

/** A piece that may tell of the same as another one. */
export interface Twin {
  readonly id: string;
  readonly nature: Nature;
  readonly date: Day | null;
  /** Set where the paper names somebody else. */
  readonly namedAs?: string | null;
  /** It tells the VAT of what a card's slip paid. */
  readonly isBill?: boolean;
  /** It is a quote, a closing without its VAT, or a card's slip that was approved before its bill came: that one counts in its place. */
  readonly givesWay?: boolean;
  /** Which of the two is the quote of the other one. */
  readonly quote?: "own" | "other" | null;
  /** It counts for this one, which says the same and was put aside. */
  readonly aside?: string;
  readonly isSameNumber?: boolean;
  /** The bank seems to show a payment for each, which a paper that isn't here yet may need. */
  readonly isMaybePaid?: true;
}

/** A purchase may come with its invoice and with a receipt. */
const ofPurchases: readonly Nature[] = ["FACTURE_FOURNISSEUR", "FRAIS"];

/** Receipts and invoices of one purchase lie less apart than two bills of a subscription. */
const daysApart = 15;

/** A fine comes with its notice, and with a receipt once it was paid. */
const ofFines: readonly Nature[] = ["AVIS_FISCAL", "FRAIS"];

/** In SQL: two papers in dollars may have come with two rates. */
const hasSameAmount = (one: string, other: string) => `(${one}.amount = ${other}.amount
  OR (${one}.original_amount, ${one}.original_currency)
    = (${other}.original_amount, ${other}.original_currency))`;

/** In SQL: one is the notice of a fine, and the other its receipt; most are due within 45 days. */
const isFineOf = (amount: string) => `other.amount = ${amount}
  AND (mine.nature, other.nature) IN (('FRAIS', 'AVIS_FISCAL'), ('AVIS_FISCAL', 'FRAIS'))
  AND abs(other.doc_date - mine.doc_date) <= 45
  AND (other.metadata->>'accounting_category' = 'amende' OR other.label ~* 'amende|contravention')`;

/** In SQL: whether VAT was read from its paper. */
const bearsVat = (piece: string) => `EXISTS (SELECT FROM source_file
  WHERE id = ${piece}.source_file_id AND extract_json #>> '{montants,has_taxes}' = 'true')`;

/**
 * In SQL: a card's slip tells no VAT, which its bill does. It is of the same day as a ticket, and comes when an invoice
 * is due, at the latest 45 days after its month, unless that one was paid on another day.
 */
const isSlipOf = (slip: string, bill: string) => `(is_slip(${slip}) AND ${bearsVat(bill)}
  AND ${slip}.doc_date - ${bill}.doc_date
    BETWEEN 0 AND CASE ${bill}.nature WHEN 'FACTURE_FOURNISSEUR' THEN 76 WHEN 'FRAIS' THEN 0 END
  AND NOT EXISTS (
    SELECT FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
    JOIN bank_transaction txn ON txn.id = txn_id
    WHERE doc_id = ${bill}.id AND value_date NOT BETWEEN ${slip}.doc_date - 3 AND ${slip}.doc_date + 10))`;

const isBookedSlip = `(other.stage = 'done' AND is_slip(other) AND ${bearsVat("mine")}
  AND charges_vat(mine.doc_date))`;

/** Natures of the pieces that may tell of the same. */
function comparable({ nature, facts }: Piece): readonly Nature[] {
  const own = ofPurchases.includes(nature) ? ofPurchases : [nature];
  const isOfFine =
    facts.kind === "tax_notice"
      ? isFine(facts.tax)
      : facts.kind === "invoice" && facts.category === "amende";
  return isOfFine ? [...own, ...ofFines] : own;
}

/** In SQL: a piece's number without what varies from one reading to the next. */
function plainNumber(number: string): string {
  return `regexp_replace(lower(${number}), '[^a-z0-9]', '', 'g')`;
}

/** In SQL: the same, but for a short name that only tells the day or the month: others of them may share it. */
const ownNumber = (number: string, day: string) => `CASE
  WHEN regexp_replace(${number}, '\\D', '', 'g') IN (
    to_char(${day}, 'YYYY'), to_char(${day}, 'MMYYYY'), to_char(${day}, 'DDMMYYYY')) THEN ''
  ELSE ${plainNumber(number)} END`;

const numberOf = (piece: string) =>
  `nullif(${ownNumber(`${piece}.metadata->>'invoice_number'`, `${piece}.doc_date`)}, '')`;

const bearsSameNumber = `(other.third_party_id = mine.third_party_id
  AND ${numberOf("other")} = ${numberOf("mine")}) IS TRUE`;

const saysQuote = (
  piece: string,
) => `(${piece}.metadata->>'invoice_number' ~* '^(devis|pro.?forma|(dev?|pf)[-_/ ]?\\d)'
  OR ${piece}.label ~* '^(devis|pro.?forma)') IS TRUE`;

/** In SQL: a quote that was read as a bill says so itself, or its bill names it ("selon devis n° 2026-014"). */
const isQuoteOf = (quote: string, bill: string) => `(
  ${quote}.nature = ${bill}.nature AND ${bill}.nature IN ('FACTURE_FOURNISSEUR', 'FACTURE_CLIENT')
  AND ${bill}.doc_date - ${quote}.doc_date BETWEEN 0 AND 180
  AND (${saysQuote(quote)} AND NOT ${saysQuote(bill)} OR length(${numberOf(quote)}) >= 3 AND EXISTS (
    SELECT FROM source_file WHERE id = ${bill}.source_file_id
      AND ${plainNumber("(extract_json - 'numero_facture')::text")}
        ~ ('(devis|proforma)(n|no|num|numero)?' || ${numberOf(quote)}))))`;

/** In SQL: a till closes once with one sum, whatever was read as its closing's number. */
const isSameClosing = `(other.sales_source_id, other.sold_until) = (mine.sales_source_id, mine.sold_until)`;

/** In SQL: a photograph of its closing may have no more than the total, and the till's own paper the VAT. */
const isBarerClosing = `(${isSameClosing} AND ${bearsVat("mine")} AND NOT ${bearsVat("other")}) IS TRUE`;

/** In SQL: on one day, "N° F-118" is "F-118" with a word more that was read before it. */
const isWithin = (one: string, other: string, shortest = 3) =>
  `(least(length(${one}), length(${other})) >= ${shortest}
    AND right(${one}, length(${other})) = right(${other}, length(${one})))`;

/** In SQL: a reminder repeats the notice's reference, often with a penalty, and from another office. */
const isReminder = `EXISTS (
  SELECT 1 FROM source_file theirs JOIN source_file own ON own.id = mine.source_file_id
  WHERE theirs.id = other.source_file_id
    AND ${plainNumber("theirs.extract_json->>'reference_avis'")}
      = nullif(${plainNumber("own.extract_json->>'reference_avis'")}, '')
    AND lower(theirs.extract_json->>'periode_imposition')
      IS NOT DISTINCT FROM lower(own.extract_json->>'periode_imposition'))`;

/**
 * What the books hold that says the same, the likeliest first, less what somebody told apart from it. A piece that
 * was put aside stays so while what it was put aside for is among them.
 */
export async function findTwins(tx: Reader, piece: Piece): Promise<readonly Twin[]> {
  const apart = toldApart(piece, "duplicate_suspect");
  const alike = (await findAlike(tx, piece)).filter(({ id }) => !apart.includes(id));
  if (alike.length === 0) return [];
  const paid = await arePaidApart(tx, [piece.id, ...alike.map(({ id }) => id)]);
  const twins = paid ? maybePaid(paid === "surely" ? likelyOne(alike, piece.facts) : alike) : alike;
  const { answer, about } = piece.answers.duplicate_suspect ?? {};
  const same = answer === "reject" ? twins.filter(({ id }) => about?.includes(id)) : [];
  return same.length > 0 ? same : twins;
}

const maybePaid = (twins: readonly Twin[]): readonly Twin[] =>
  twins.map((one) => ({ ...one, isMaybePaid: true }));

/**
 * What says so itself, whatever the bank shows: a bill and the card's slip of its day, or two papers with one number. That
 * of a customer or a contract comes each month, or on more of them.
 */
function likelyOne(alike: readonly Twin[], { date: own }: Facts): readonly Twin[] {
  const slips = alike.filter((one) => (one.isBill || one.givesWay) && one.date === own);
  const same = alike.filter(({ isSameNumber }) => isSameNumber);
  const [date, another] = new Set(same.map((one) => one.date));
  const isOfSeries =
    another !== undefined || (date !== own && placeInMonth(date) === placeInMonth(own));
  return slips.length > 0 || isOfSeries ? slips : same;
}

const placeInMonth = (day: Day | null | undefined) =>
  day && (day === endOfMonth(day) ? "last" : day.slice(-2));

/**
 * The invoice that a card's slip paid. Had it paid another purchase, the bank's movement would ask for that one's paper.
 */
export async function invoiceOf(tx: Reader, piece: Piece): Promise<Aside | undefined> {
  const { id, facts, read } = piece;
  if (facts.kind !== "invoice" || facts.variant !== "expense" || !facts.total) return undefined;
  if (facts.settlementChannel !== "bank") return undefined;
  const paid = await tx.first<{ id: string }>(
    `SELECT other.id FROM document mine JOIN document other USING (third_party_id)
     WHERE mine.id = $1 AND ${isSlipOf("mine", "other")} AND ${hasSameAmount("other", "mine")}
       AND counts(other) AND stands_before(other, mine) AND other.id <> ALL ($2)
       AND NOT EXISTS (SELECT FROM reconciliation_item WHERE doc_id = mine.id)
     ORDER BY other.doc_date LIMIT 1`,
    [id, toldApart(piece, "duplicate_suspect")],
  );
  if (!paid || (await arePaidApart(tx, [id, paid.id]))) return undefined;
  const code = "duplicate_suspect";
  return { code, about: [...subjectOf(code, read), paid.id], reason: "Doublon" };
}

/**
 * Of one party and amount it has the same number or day: two numbers that differ tell two pieces of a kind apart, but
 * tills number their receipts in their own way. Of an employee it is the payslip of the same month.
 */
async function findAlike(tx: Reader, piece: Piece): Promise<readonly Twin[]> {
  const { thirdPartyId, facts } = piece;
  switch (facts.kind) {
    case "invoice":
      return findAlikeInvoices(tx, piece, facts);
    case "payslip": {
      if (!thirdPartyId || !facts.date) return [];
      const month = facts.date.slice(0, 7);
      const isOfMonth = `${isOfParty} AND to_char(other.doc_date, 'YYYY-MM') = $4`;
      const twins = await findBeside(tx, piece, isOfMonth, [month]);
      if (twins.length > 0 || facts.gross === 0) return twins;
      return tx.all<Twin>(inFormerWages, [month, toEuros(facts.gross)]);
    }
    case "tax_notice":
      return findBeside(
        tx,
        piece,
        `${isOfParty} AND other.amount = $4 AND other.doc_date = $5 AND lower(other.label) = lower($6)
           OR ${isReminder} OR ${isFineOf("$4")}`,
        [toEuros(facts.amount), facts.date ?? null, facts.tax ?? ""],
      );
    default:
      return [];
  }
}

const isOfParty = "other.third_party_id IS NOT DISTINCT FROM $3";

/** Pieces that count before this one, by a condition whose own values begin with $4. */
const findBeside = (
  tx: Reader,
  piece: Piece,
  condition: string,
  values: readonly unknown[],
): Promise<readonly Twin[]> =>
  tx.all(
    `SELECT other.id, other.nature, other.doc_date AS date, ${isSlipOf("mine", "other")} AS "isBill",
       ${isBookedSlip} OR ${isQuoteOf("other", "mine")} OR ${isBarerClosing} AS "givesWay", ${bearsSameNumber} AS "isSameNumber",
       CASE WHEN ${isQuoteOf("other", "mine")} THEN 'other' WHEN ${isQuoteOf("mine", "other")} THEN 'own' END AS quote,
       CASE WHEN other.third_party_id <> $3 THEN party.name END AS "namedAs"
     FROM document other JOIN document mine ON mine.id = $1
     LEFT JOIN third_party party ON party.id = other.third_party_id
     WHERE other.id <> mine.id AND other.nature = ANY ($2) AND (${condition})
       AND counts(other) AND stands_before(other, mine)
     ORDER BY other.third_party_id IS DISTINCT FROM $3, abs(other.doc_date - mine.doc_date),
       other.created_at`,
    [piece.id, comparable(piece), piece.thirdPartyId, ...values],
  );

async function findAlikeInvoices(
  tx: Reader,
  piece: Piece,
  facts: InvoiceFacts,
): Promise<readonly Twin[]> {
  const { id, thirdPartyId } = piece;
  if (!facts.total) return [];
  const named = "other.metadata->>'invoice_number'";
  const [theirs, mine] = [ownNumber(named, "other.doc_date"), ownNumber("$5", "$6::date")];
  // Who pays by himself often asks for the invoice at the end of the month, and no movement will tell.
  const isOfMonth = isBankToTell(facts)
    ? "false"
    : "date_trunc('month', other.doc_date) = date_trunc('month', $6::date)";
  const price = toEuros(facts.total);
  const told = [facts.number ?? "", facts.date ?? null];
  const twins = await findBeside(
    tx,
    piece,
    // For the indexes, which the server leaves aside among so many other conditions: the next one says it too.
    `(other.amount = (SELECT amount FROM document WHERE id = $1)
       OR other.original_amount = (SELECT original_amount FROM document WHERE id = $1))
     AND ${hasSameAmount("other", "mine")} AND (
       other.third_party_id = $3 AND (${theirs} = nullif(${mine}, '')
         OR other.doc_date = $6 AND (
           ${theirs} = '' OR ${mine} = '' OR ${theirs} IS NULL OR ${isWithin(theirs, mine)})
         OR other.nature <> mine.nature
           AND (abs(other.doc_date - $6::date) <= ${daysApart} OR ${isOfMonth})
         OR ${isSlipOf("mine", "other")} OR ${isSlipOf("other", "mine")}
         OR ${isQuoteOf("mine", "other")} OR ${isQuoteOf("other", "mine")})
       OR ${isSameClosing}
       -- Shops have a name over their door, and another one in the register.
       OR mine.nature = other.nature AND ${isSlipOf("mine", "other")}
       OR other.doc_date = $6 AND ${isWithin(plainNumber(named), plainNumber("$5"), 4)}
       OR ${isFineOf("$4")})`,
    [price, ...told],
  );
  if (!thirdPartyId) return twins;
  const signed = await tx.all<Twin & { readonly own: string; readonly namedAs: string }>(
    otherNames,
    [id, ofPurchases],
  );
  const standing = await tx.all<Twin>(countedFor, [id, ofPurchases, thirdPartyId, ...told]);
  return [
    ...twins,
    ...standing.filter((one) => !twins.some((twin) => twin.id === one.id)),
    ...signed.filter(({ own, namedAs }) => namedBy(own, { thirdParty: namedAs })),
    ...(await tx.all<Twin>(inFormerBooks, [thirdPartyId, price, ...told])),
  ];
}

/**
 * A bill that its receipts count for, or that came twice, was put aside: its reminder says the same as they do. Of
 * two pieces of a kind their own numbers and days tell more than such a third one.
 */
const countedFor = `
  SELECT counted.id, counted.nature, other.doc_date AS date, other.id AS aside
  FROM document other JOIN document mine ON mine.id = $1
  CROSS JOIN jsonb_each(other.metadata->'answers') AS told (code, answer)
  JOIN document counted ON counted.id IN (SELECT jsonb_array_elements_text(answer->'about'))
  WHERE other.third_party_id = $3 AND ${hasSameAmount("other", "mine")} AND other.nature = ANY ($2)
    AND other.stage = 'rejected' AND answer->>'answer' = 'reject'
    AND counts(counted) AND mine.id NOT IN (other.id, counted.id)
    AND (${plainNumber("other.metadata->>'invoice_number'")} = nullif(${plainNumber("$4")}, '')
      OR other.nature <> mine.nature AND counted.nature <> mine.nature
        AND abs(other.doc_date - $5::date) <= ${daysApart})
    AND (stands_before(counted, mine) OR stands_before(other, mine))
  ORDER BY abs(other.doc_date - $5::date), counted.created_at`;

/** "Maison Outillo" on the receipt is "OUTILLO DISTRIBUTION SAS" on its invoice: names are compared by their words. */
const otherNames = `
  SELECT other.id, other.nature, other.doc_date AS date, party.name AS "namedAs", own.name AS own,
    ${isBookedSlip} AS "givesWay"
  FROM document mine JOIN third_party own ON own.id = mine.third_party_id
  JOIN document other ON ${hasSameAmount("other", "mine")} AND other.nature <> mine.nature
    AND other.nature = ANY ($2) AND abs(other.doc_date - mine.doc_date) <= ${daysApart}
  JOIN third_party party ON party.id = other.third_party_id AND party.id <> own.id
    -- With a number of its own each, they are two companies of one brand.
    AND (party.registration_number IS NULL OR own.registration_number IS NULL)
  WHERE mine.id = $1 AND mine.nature = ANY ($2) AND counts(other) AND stands_before(other, mine)
  ORDER BY abs(other.doc_date - mine.doc_date), other.created_at`;

/**
 * An older invoice of the same party, year and number with another total: one of them was misread, or the
 * supplier corrected it. Tills begin anew with their numbers each day.
 */
export async function findOtherTotal(tx: Reader, piece: Piece): Promise<string | undefined> {
  const { id, nature, thirdPartyId, facts } = piece;
  if (facts.kind !== "invoice" || facts.variant === "expense" || !thirdPartyId) return undefined;
  const found = await tx.first<{ id: string }>(
    `SELECT other.id FROM document other JOIN document mine ON mine.id = $1
     WHERE other.third_party_id = $2 AND other.nature = $3 AND other.amount <> mine.amount
       -- For the index: the next line says it too.
       AND ${plainNumber("other.metadata->>'invoice_number'")} = ${plainNumber("$4")}
       AND ${ownNumber("other.metadata->>'invoice_number'", "other.doc_date")}
         = nullif(${ownNumber("$4", "mine.doc_date")}, '')
       AND date_trunc('year', other.doc_date) = date_trunc('year', mine.doc_date)
       -- Statements of two services are named after one month.
       AND other.sales_source_id IS NOT DISTINCT FROM mine.sales_source_id
       AND counts(other)
       AND stands_before(other, mine) AND other.id <> ALL ($5)
     ORDER BY other.created_at LIMIT 1`,
    [id, thirdPartyId, nature, facts.number ?? "", toldApart(piece, "number_used_twice")],
  );
  return found?.id;
}

/** Another program's entries hold bills without their papers, which may be brought later. */
const inFormerBooks = `
  SELECT id, 'FEC_IMPORT_MANIFEST' AS nature, NULL AS date FROM former_file() AS id
  WHERE id IS NOT NULL AND EXISTS (
    SELECT 1 FROM journal_entry_line owed JOIN journal_entry_header header ON header.id = header_id
    -- What they only awaited (408, 418) has no bill there.
    WHERE third_party_id = $1 AND account_code ~ '^4[01]' AND account_code !~ '${unbilledAccounts}' AND debit + credit = $2::numeric
      AND source_doc_id IS NULL AND source_txn_id IS NULL AND journal_code <> 'AN'
      AND NOT ${isReversed("header.id")}
      AND (${plainNumber("piece_ref")} = nullif(${plainNumber("$3")}, '')
        OR coalesce(piece_date, entry_date) = $4::date)
      -- A payment has no charge or income beside it.
      AND EXISTS (SELECT 1 FROM journal_entry_line WHERE header_id = header.id
        AND account_code ~ '^[267]'))`;

/** They hold the wages of a month (641) in one sum, whoever earned them. */
const inFormerWages = `
  SELECT id, 'FEC_IMPORT_MANIFEST' AS nature, NULL AS date FROM former_file() AS id
  WHERE id IS NOT NULL AND $2 <= (
    SELECT sum(debit - credit)
    FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
    WHERE account_code LIKE '641%' AND to_char(entry_date, 'YYYY-MM') = $1
      AND source_doc_id IS NULL AND source_txn_id IS NULL AND decision = 'APPROVED')`;

/** Amount and number: a piece that shares one of these may be a double. */
function doubleKeys({ extract_json }: Row): string[] {
  const data = Object(extract_json);
  const amount = Number(data.montants?.ttc ?? data.net_a_payer ?? data.montant_a_payer);
  if (!Number.isFinite(amount)) return [];
  const numbers = [data.numero_facture, data.numero_ticket].flatMap((one) => one ?? []);
  return [
    Math.abs(amount).toFixed(2),
    ...numbers
      .map((one) =>
        String(one)
          .toLowerCase()
          .replace(/[^a-z0-9]/g, ""),
      )
      .filter(Boolean),
  ];
}

export const twinTies: TiesOf = (changed) => [
  // Their double may be gone, or may have come.
  [
    [...changed.in("document").ids, ...changed.values("document_id", "source_doc_id")],
    doublesOf("$::text[]"),
  ],
  [
    changed.in("source_file").ids,
    doublesOf("ARRAY(SELECT id FROM document WHERE source_file_id = ANY ($))"),
  ],
  [
    changed.in("source_file").rows.flatMap(doubleKeys),
    `SELECT id FROM document WHERE ${inWork} AND (amount::text = ANY ($) OR original_amount::text = ANY ($)
       OR ${plainNumber("metadata->>'invoice_number'")} = ANY ($))`,
  ],
  // What was put aside may come back after its double was read, or lead to what counts for it.
  [
    changed.in("document").where(endsOrReturns).ids,
    `SELECT document.id FROM document JOIN document former ON ${hasSameAmount("document", "former")}
     WHERE former.id = ANY ($) AND ${inWork}`,
  ],
  // The books of another program may bring what was read here before.
  [
    changed.in("document").values("nature").filter(isOfFormerBooks),
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND ${inWork}
       AND (nature = 'BULLETIN_PAIE' OR amount IN (
         SELECT debit + credit
         FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE account_code ~ '^4[01]' AND source_doc_id IS NULL AND source_txn_id IS NULL))`,
  ],
];
