/*
 * Turns sales that match a piece only in part into a question with two answers for a person to
 * settle. One function gets its match from the caller and asks in every case; the other looks up
 * its own and returns an empty list when there is none. Both put the ids of the papers concerned
 * into the question.
 */
import type { Reader } from "../core/database";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { amountDue } from "../reconciliation/settlement";
import { counted } from "../records/counted";
import { add, formatAmount } from "../records/money";
import type { SameSales } from "../takings/same-sales";
import { findSentBack } from "../takings/sent-back";

/**
 * Joins names the French way: three come out as "A, B et C".
 */
const listed = new Intl.ListFormat("fr");

/** What two papers tell of the same sales needn't come to one sum: one of them tells more. */
export function partlyToldQuestion(
  { facts }: Piece,
  { pieces, isOnlySum }: SameSales,
  isBooked: boolean,
): Raised[] {
  const about = pieces.map(({ id }) => id);
  // Needs at least one piece, as a single closing is called by its name and several only by their
  // count.
  const [first] = pieces;
  const name = `«\u00a0${first?.name}\u00a0»`;
  // Pieces without a part drop out of the sum.
  const told = add(...pieces.flatMap(({ part }) => part ?? []));
  const sentBack = add(...pieces.flatMap((one) => one.sentBack ?? []));
  // Rejects are added back first: 900 € told and 100 € sent back read as 1000 € unpaid, less 100 €
  // of rejects.
  const text = `Sur ${pieces.length > 1 ? counted(pieces.length, "clôture") : name}, ${formatAmount(add(told, sentBack))} ne sont payés ni en carte, ni en espèces, ni en titres ou chèques. Ce relevé compte ${formatAmount(amountDue(facts))} de prélèvements\u00a0: s’agit-il des mêmes, moins ${formatAmount(sentBack)} de rejets\u00a0?`;
  const yes = `Oui, ce sont les mêmes ventes${isBooked ? "\u00a0: contrepasser cette pièce" : ""}`;
  const same = { value: "same", label: yes };
  const apart = { value: "keep", label: "Non, ce sont d’autres ventes" };
  // isOnlySum changes just which answer comes first.
  return [
    raise("payment_counted", text, {
      about,
      details: { context: { listed_document_ids: about } },
      ...choices(...(isOnlySum ? [apart, same] : [same, apart])),
    }),
  ];
}

/** The same of a till that doesn't tell its cards: what was sent back shows when all others have paid. */
export async function sentBackQuestion(tx: Reader, piece: Piece): Promise<Raised[]> {
  const sentBack = await findSentBack(tx, piece);
  if (!sentBack) return [];
  const { sum, parts } = sentBack;
  const about = parts.map(({ id }) => id);
  const closings = listed.format(parts.map(({ name }) => `«\u00a0${name}\u00a0»`));
  const count = parts.length > 1 ? "comptent" : "compte";
  // The sum stands in about beside the ids, so another amount left makes another list even for the
  // same closings.
  return [
    raise(
      "debits_sent_back",
      `Il manque ${formatAmount(sum)} au paiement de ${closings}, qui ${count} aussi des prélèvements. Les banques de vos clients les ont-elles rejetés\u00a0?`,
      {
        about: [...about, `left: ${sum}`],
        details: { context: { listed_document_ids: about } },
        ...choices(
          { value: "sent_back", label: "Oui, les déduire des ventes" },
          { value: "keep", label: "Non, cette somme est encore due" },
        ),
      },
    ),
  ];
}
