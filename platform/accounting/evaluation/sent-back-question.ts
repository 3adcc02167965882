/*
 * Turns what `findSentBack` finds for one piece into at most one blocking question. The missing
 * sum goes formatted into the text and raw into `about`, beside the ids of the closings, so a
 * different sum or another set of closings makes a different `about`. When nothing is found the
 * list is empty.
 */
import type { Reader } from "../core/database";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { formatAmount } from "../records/money";
import { findSentBack } from "../takings/sent-back";

const listed = new Intl.ListFormat("fr");

/** Of a till that doesn't tell its cards, what members' banks sent back shows when all others have paid. */
export async function sentBackQuestion(tx: Reader, piece: Piece): Promise<Raised[]> {
  const sentBack = await findSentBack(tx, piece);
  if (!sentBack) return [];
  const { sum, parts } = sentBack;
  const about = parts.map(({ id }) => id);
  const closings = listed.format(parts.map(({ name }) => `«\u00a0${name}\u00a0»`));
  // The verb agrees with the closings: one takes the singular, two or more the plural.
  const count = parts.length > 1 ? "comptent" : "compte";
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
