import type { Reader } from "../core/database";
import { toldApart } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { type Day, formatDay } from "../records/days";
import { formatAmount, toCents } from "../records/money";
import { isBankToTell } from "./paid-apart";

interface Paper {
  readonly name: string;
  readonly amount: number;
}

interface Beside extends Paper {
  readonly number: string;
  readonly own_number: string;
  readonly own_amount: number;
  readonly is_slip: boolean;
  readonly is_own_slip: boolean;
  readonly is_by_hand: boolean;
}

interface Sheet extends Paper {
  readonly date: Day;
  readonly tickets: number;
}

/** In SQL: bought with the owner's or an employee's own money, or from the till. */
const isPaidByHand = (piece: string) => `EXISTS (SELECT FROM source_file
  WHERE id = ${piece}.source_file_id
    AND extract_json->>'settlement_channel' IN ('manager_personal_455', 'company_cash_530'))`;

/** A tip is on the card's slip alone, and one digit of a number may be misread. */
function isAlike(one: Beside, isByHand: boolean): boolean {
  const { number, own_number, amount, own_amount } = one;
  if (one.is_slip !== one.is_own_slip) {
    const [slip, bill] = one.is_slip ? [amount, own_amount] : [own_amount, amount];
    return slip > bill && slip <= 1.2 * bill;
  }
  if (!isByHand || !one.is_by_hand) return false;
  const others = [...number].filter((sign, place) => sign !== own_number[place]);
  return amount === own_amount && number.length === own_number.length && others.length === 1;
}

const ofThatDay = `
  SELECT party.name, other.amount, mine.amount AS own_amount, is_slip(other), is_slip(mine) AS is_own_slip,
    ${isPaidByHand("other")} AS is_by_hand,
    coalesce(other.metadata->>'invoice_number', '') AS number,
    coalesce(mine.metadata->>'invoice_number', '') AS own_number
  FROM document mine JOIN document other USING (third_party_id, doc_date)
  JOIN third_party party ON party.id = third_party_id
  WHERE mine.id = $1 AND other.id <> mine.id AND other.id <> ALL ($2) AND counts(other)
    AND other.nature IN ('FACTURE_FOURNISSEUR', 'FRAIS')`;

/** Expenses of a month are often added up in the first days of the next one. */
const addedUp = `
  SELECT coalesce(party.name, '') AS name, sheet.amount, sheet.doc_date AS date, cardinality(ids) AS tickets
  FROM document mine JOIN document sheet ON sheet.amount >= mine.amount AND counts(sheet)
    AND sheet.doc_date BETWEEN mine.doc_date AND mine.doc_date + 45 AND is_slip(sheet)
  LEFT JOIN third_party party ON party.id = sheet.third_party_id
  CROSS JOIN LATERAL (
    SELECT array_agg(id) AS ids, sum(amount) AS total FROM document ticket
    WHERE nature = 'FRAIS' AND id <> sheet.id AND counts(ticket) AND ${isPaidByHand("ticket")}
      AND doc_date >= date_trunc('month', sheet.doc_date - 15)
      AND doc_date < date_trunc('month', sheet.doc_date - 15) + interval '1 month') AS month
  WHERE mine.id = $1 AND total = sheet.amount AND cardinality(ids) > 1
    AND mine.id = ANY (ids || sheet.id)`;

/**
 * What no movement of the bank will ever tell apart: two papers of one purchase, and a sheet of expenses beside its
 * tickets. They may be two purchases as well, so that whoever has just read the paper is told to look at it.
 */
export async function doublesToCheck(tx: Reader, piece: Piece): Promise<string[]> {
  const { id, facts } = piece;
  if (facts.kind !== "invoice" || facts.side === "sale") return [];
  const isByHand = !isBankToTell(facts);
  const mayBeListed =
    facts.variant === "expense" && (isByHand || !facts.lines.some(({ vat }) => vat));
  const apart = toldApart(piece, "duplicate_suspect");
  const beside = await tx.all<Beside>(ofThatDay, [id, apart]);
  const sheets = mayBeListed ? await tx.all<Sheet>(addedUp, [id]) : [];
  return [
    ...beside
      .filter((other) => isAlike(other, isByHand))
      .map(
        ({ name, amount }) =>
          `Une pièce de «\u00a0${name}\u00a0» du même jour, de ${formatAmount(toCents(amount))}, compte déjà\u00a0: vérifiez que ce n’est pas le même achat.`,
      ),
    ...sheets.map(
      ({ name, amount, date, tickets }) =>
        `«\u00a0${name}\u00a0» du ${formatDay(date)} (${formatAmount(toCents(amount))}) est le total des ${tickets} autres tickets du mois\u00a0: si c’est leur note de frais, elle les compte une seconde fois.`,
    ),
  ];
}
