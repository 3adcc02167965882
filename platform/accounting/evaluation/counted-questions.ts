import type { Reader } from "../core/database";
import { isVatDeclared } from "../periods/locks";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { formatDay } from "../records/days";
import {
  type Counted,
  findCounted,
  isFirstToAsk,
  type Source,
  type Takings,
} from "../takings/counted-by-source";

const quoted = (name: string | undefined) => `«\u00a0${name}\u00a0»`;

/** Who knows his programs says once for all invoices whether they are in a till, a card service or a shop too. */
async function sourceQuestion(tx: Reader, piece: Piece, counted: Counted): Promise<Raised[]> {
  if (!(await isFirstToAsk(tx, piece.id, counted.source))) return [];
  const { id, says, is_of_cards, papers } = counted.source;
  const { date = "" } = piece.facts;
  const own = papers.find((paper) => paper.date >= date) ?? papers.at(-1);
  const source = `${is_of_cards ? "Ce relevé" : "Votre caisse"} (${quoted(own?.name)})`;
  const all = { value: "all", label: "Oui, toutes, même payées plus tard par virement" };
  const paid = {
    value: "paid",
    label: is_of_cards
      ? "Oui, celles que vos clients ont payées par carte"
      : "Oui, celles que vos clients ont payées sur place",
  };
  return [
    raise(
      "invoices_counted",
      `${source} additionne vos ventes. Y trouve-t-on aussi celles pour lesquelles vous faites une facture, comme celle-ci\u00a0? Votre réponse vaudra pour toutes vos factures.`,
      {
        about: [`source: ${id} ${says ?? ""}`],
        details: { context: { source_id: id, ...(says && { says }) } },
        ...choices(...(is_of_cards ? [paid, all] : [all, paid]), {
          value: "none",
          label: "Non, jamais\u00a0: ce sont d’autres ventes",
        }),
      },
    ),
  ];
}

/** Of customers' invoices a source may count those alone that were paid there: some don't say how they were. */
function howPaidQuestion(
  { source, papers }: { readonly source: Source; readonly papers: readonly Takings[] },
  isBooked: boolean,
): Raised[] {
  const [paper] = papers;
  if (!paper) return [];
  const [where, other] = source.is_of_cards
    ? ["par carte", "autrement"]
    : ["sur place", "plus tard"];
  const takenBack = isBooked ? "\u00a0: contrepasser cette facture" : "";
  return [
    raise(
      "sold_at_till",
      `Cette facture ne dit pas comment elle est payée. Si c’est ${where}, ${quoted(paper.name)} du ${formatDay(paper.date)} la compte déjà. Qu’en est-il\u00a0?`,
      {
        about: [paper.id],
        details: {
          context: { source_id: source.id, listed_document_ids: papers.map(({ id }) => id) },
        },
        ...choices(
          { value: "reject", label: `Payée ${where}${takenBack}` },
          { value: "keep", label: `Payée ${other}` },
        ),
      },
    ),
  ];
}

/** Approved before the paper that counts it came: in a return that was filed that one gives way. */
async function countedTwiceQuestion(
  tx: Reader,
  { nature, facts, answers }: Piece,
  { source, papers }: { readonly source: Source; readonly papers: readonly Takings[] },
): Promise<Raised[]> {
  const [paper] = papers;
  if (!paper || answers.invoices_counted?.answer === "deposit") return [];
  if (!papers.some((one) => one.is_approved) && (await isVatDeclared(tx, facts.date ?? ""))) {
    return [];
  }
  const isCredit = nature === "AVOIR_CLIENT";
  const [told, taken] = isCredit
    ? ["tient déjà compte de ce remboursement", "Contrepasser cet avoir"]
    : ["compte déjà cette vente", "Contrepasser cette facture"];
  return [
    raise(
      "sold_at_till",
      `D’après vos réponses, ${quoted(paper.name)} du ${formatDay(paper.date)} ${told}. ${taken}\u00a0?`,
      {
        about: [paper.id],
        details: {
          context: { source_id: source.id, listed_document_ids: papers.map(({ id }) => id) },
        },
        ...choices(
          { value: "reject", label: "Oui, pour ne compter cette somme qu’une fois" },
          { value: "keep", label: isCredit ? "Non, il n’y est pas" : "Non, elle n’y est pas" },
        ),
      },
    ),
  ];
}

/** What a customer's invoice asks because of what adds up sales. */
export async function countedQuestions(
  tx: Reader,
  piece: Piece,
  isBooked = false,
): Promise<Raised[]> {
  const counted = await findCounted(tx, piece);
  if (counted?.is === "unknown") return sourceQuestion(tx, piece, counted);
  if (counted?.is === "counted" && isBooked) return countedTwiceQuestion(tx, piece, counted);
  return counted?.is === "unsaid" ? howPaidQuestion(counted, isBooked) : [];
}

/** It is in the till, whose paper is still to come: counted now, it would count twice then. */
export async function awaitedTakingsQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const counted = await findCounted(tx, piece);
  if (counted?.is !== "awaited") return [];
  return [
    raise(
      "takings_awaited",
      `${piece.nature === "AVOIR_CLIENT" ? "Cet avoir" : "Cette vente"} comptera avec la suite de ${quoted(counted.source.papers.at(-1)?.name)}\u00a0: ajoutez-la aux pièces.`,
      { skip_consequence: "La facture comptera dès maintenant, en plus des recettes." },
    ),
  ];
}
