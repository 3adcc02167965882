import type { Reader } from "../core/database";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { amountDue } from "../reconciliation/settlement";
import { counted } from "../records/counted";
import { add, formatAmount, noCents } from "../records/money";
import type { SourceKind } from "../records/sales-sources";
import { findToldTwice } from "../takings/told-twice";

const places: Readonly<Partial<Record<SourceKind, string>>> = {
  shop: "dans ceux de votre boutique en ligne",
  receipts: "dans votre liste d’encaissements",
};

/**
 * Two papers tell of the same days, and no sum can say whether these are the same sales: who knows his programs says so
 * once for all. Also of a paper that was approved.
 */
export async function toldTwiceQuestions(
  tx: Reader,
  piece: Piece,
  isBooked = false,
): Promise<Raised[]> {
  const found = await findToldTwice(tx, piece);
  if (!found) return [];
  // What was sent back comes off an approved closing only by somebody's word.
  const isHeldUp = found.pieces.some((one) => one.sentBack && one.is_approved);
  if (found.is === "same" && !isBooked && !isHeldUp) return [];
  const about = `sources: ${found.own} ${found.holder.id}`;
  const { own, holder, pieces, isLikely } = found;
  const [first, ...others] = pieces;
  const sum = formatAmount(amountDue(piece.facts));
  // One week's closing alone would be judged by its own sum.
  const more = others.length > 0 ? ` et ${counted(others.length, "autre", "autres")}` : "";
  const named = first ? ` («\u00a0${first.name}\u00a0»${more})` : "";
  const where = own === holder.id ? "dans ses autres relevés" : places[holder.kind];
  const sentBack = formatAmount(add(...pieces.map((one) => one.sentBack ?? noCents)));
  const todo = isBooked
    ? "Contrepasser cette pièce"
    : `Déduire de cette caisse, déjà validée, les ${sentBack} que des banques ont rejetés`;
  const text =
    found.is === "same"
      ? `D’après vos réponses, ces ventes de ${sum} sont déjà comptées${named}. ${todo}\u00a0?`
      : `Les ventes de ce relevé (${sum}) sont-elles aussi ${where ?? "dans votre caisse"}${named}\u00a0? Votre réponse vaudra pour tous les relevés de ce service.`;
  const same = {
    value: "same",
    label: `Oui, ce sont les mêmes ventes${isBooked ? "\u00a0: contrepasser cette pièce" : ""}`,
  };
  const other = { value: "other", label: "Non, ce sont d’autres ventes" };
  return [
    raise("sales_told_twice", text, {
      about: [about],
      details: {
        context: {
          source_id: own,
          holder_id: holder.id,
          other_document_id: first?.id,
          listed_document_ids: pieces.map(({ id }) => id),
        },
      },
      // Sums put the likelier answer first, and decide nothing.
      ...choices(...(isLikely || found.is === "same" ? [same, other] : [other, same])),
    }),
  ];
}
