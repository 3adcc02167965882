import type { Reader } from "../core/database";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { amountDue } from "../reconciliation/settlement";
import { saysPaidByCard } from "../records/bank-texts";
import { formatDay } from "../records/days";
import { toEuros } from "../records/money";
import { isDesk, type SourceKind } from "../records/sales-sources";
import { findCounted } from "../takings/counted-by-source";
import { staysAsFiled } from "../takings/filed-invoices";
import { findHanging, type Hanging } from "../takings/hanging-sales";
import {
  cashTold,
  isOfMonth,
  type Source,
  sourcesAround,
  type Takings,
} from "../takings/sources-around";
import { findAwaitedHolder } from "../takings/told-twice";

const quoted = (name: string | undefined) => `«\u00a0${name}\u00a0»`;

interface Asked {
  /** Who counts sales there. */
  readonly who: string;
  /** How customers paid whose invoices it may count too, and how all others did. */
  readonly there: string;
  readonly otherwise: string;
}
const ofDesk = { who: "Votre caisse", there: "payées sur place", otherwise: "plus tard" };
const ofCards = { there: "payées par carte", otherwise: "autrement" };
const asked: Readonly<Record<SourceKind, Asked>> = {
  till: ofDesk,
  receipts: { ...ofDesk, who: "Votre liste d’encaissements" },
  shop: { ...ofCards, who: "Votre boutique en ligne" },
  platform: { who: "Votre plateforme", there: "payées sur la plateforme", otherwise: "autrement" },
  cards: { ...ofCards, who: "Votre terminal de cartes" },
  online: { ...ofCards, who: "Votre service de paiement en ligne" },
  debits: { ...ofCards, who: "Votre service de prélèvement", there: "payées par prélèvement" },
};

/** A closing whose customers have all paid, by what it prints, holds nothing that is still owed. */
const isPaidWhole = (tx: Reader, paper: string) =>
  tx.first(
    `SELECT FROM document JOIN source_file file ON file.id = source_file_id CROSS JOIN closing_means(document) AS means
     WHERE document.id = $1 AND means->>'later' IS NULL AND amount <= (
       SELECT sum(value::numeric) FROM jsonb_each_text(means - 'payouts'))
       + coalesce(${cashTold}, 0)`,
    [paper],
  );

/** Who knows his programs says once for all invoices whether they are in a till, a card service or a shop too. */
async function invoicesQuestion(
  tx: Reader,
  paper: string,
  { source: { id, kind, name, papers }, invoice, name: invoiced }: Hanging,
): Promise<Raised> {
  const { date = "" } = invoice.facts;
  const { who, there } = asked[kind];
  const all = { value: "all", label: "Oui, toutes, même payées plus tard par virement" };
  const paid = { value: "paid", label: `Oui, celles que vos clients ont ${there}` };
  // What is more than any day's sales was paid later.
  const isAbove = papers.every(({ amount }) => amount < toEuros(amountDue(invoice.facts)));
  const isToCome = (invoice.facts.dueDate ?? "") > date;
  const isLikely = isDesk(kind) && !isAbove && !(isToCome && (await isPaidWhole(tx, paper)));
  return raise(
    "invoices_counted",
    `${who}${name && ` (${name})`} additionne vos ventes. Y trouve-t-on aussi celles pour lesquelles vous faites une facture, comme ${quoted(invoiced)}\u00a0? Votre réponse vaudra pour toutes vos factures.`,
    {
      about: [`source: ${id}`],
      details: { context: { source_id: id, other_document_id: invoice.id, sold_on: date } },
      skip_consequence: "Ce qui s’y trouve aussi comptera deux fois, avec sa TVA.",
      ...choices(...(isLikely ? [all, paid] : [paid, all]), {
        value: "none",
        label: "Non, jamais\u00a0: ce sont d’autres ventes",
      }),
    },
  );
}

/** Deposits at a shop's desk are in its till on the day they are paid, those of hotels never: that is asked once too. */
function depositsQuestion({ source: { id, kind }, invoice, name }: Hanging): Raised {
  const { label = "", date = "" } = invoice.facts;
  const counted = { value: "counted", label: "Oui, le jour de leur paiement" };
  const apart = { value: "apart", label: "Non, ils ne passent pas par elle" };
  return raise(
    "deposits_counted",
    `${asked[kind].who} compte-t-elle aussi les acomptes que vos clients paient sur place, comme celui de ${quoted(name)}\u00a0? Votre réponse vaudra pour tous vos acomptes.`,
    {
      about: [`deposits: ${id}`],
      details: { context: { source_id: id, other_document_id: invoice.id, sold_on: date } },
      skip_consequence: "Ceux qui s’y trouvent aussi compteront deux fois, avec leur TVA.",
      ...choices(...(saysPaidByCard(label) ? [counted, apart] : [apart, counted])),
    },
  );
}

/** What a paper that adds up sales asks as long as an invoice or a deposit of its days hangs on the answer. */
export async function hangingQuestions(tx: Reader, { id }: Piece): Promise<Raised[]> {
  const found = await findHanging(tx, id);
  if (!found) return [];
  return [found.is === "unknown" ? await invoicesQuestion(tx, id, found) : depositsQuestion(found)];
}

/** What counts a sale, or may do so. */
interface Held {
  readonly source: Source;
  readonly papers: readonly Takings[];
}

/** Whether the first of these papers has a sale. */
function heldQuestion(
  { source, papers }: Held,
  question: (paper: string) => string,
  labels: { readonly reject: string; readonly keep: string },
): Raised[] {
  const [paper] = papers;
  if (!paper) return [];
  return [
    raise("sold_at_till", question(`${quoted(paper.name)} du ${formatDay(paper.date)}`), {
      about: [paper.id],
      details: {
        context: {
          source_id: source.id,
          other_document_id: paper.id,
          listed_document_ids: papers.map(({ id }) => id),
        },
      },
      ...choices({ value: "reject", label: labels.reject }, { value: "keep", label: labels.keep }),
    }),
  ];
}

/** Of customers' invoices a source may count those alone that were paid there: some don't say how they were. */
function howPaidQuestion(held: Held, isTakenBack: boolean): Raised[] {
  const { there, otherwise } = asked[held.source.kind];
  const where = there.replace(/^\S+ /, "");
  const takenBack = isTakenBack ? "\u00a0: contrepasser cette facture" : "";
  return heldQuestion(
    held,
    (paper) =>
      `Cette facture ne dit pas comment elle est payée. Si c’est ${where}, ${paper} la compte déjà. Qu’en est-il\u00a0?`,
    { reject: `Payée ${where}${takenBack}`, keep: `Payée ${otherwise}` },
  );
}

/** Approved before the paper that counts it came: in a return that was filed that one gives way. */
async function countedTwiceQuestion(tx: Reader, piece: Piece, held: Held): Promise<Raised[]> {
  const { nature, answers } = piece;
  if (answers.invoices_counted?.answer === "deposit") return [];
  if (await staysAsFiled(tx, piece, held.papers)) return [];
  const [told, taken, keep] =
    nature === "AVOIR_CLIENT"
      ? ["tient déjà compte de ce remboursement", "Contrepasser cet avoir", "Non, il n’y est pas"]
      : ["compte déjà cette vente", "Contrepasser cette facture", "Non, elle n’y est pas"];
  return heldQuestion(held, (paper) => `D’après vos réponses, ${paper} ${told}. ${taken}\u00a0?`, {
    reject: "Oui, pour ne compter cette somme qu’une fois",
    keep,
  });
}

/** What a customer's invoice asks because of what adds up sales. */
export async function countedQuestions(
  tx: Reader,
  piece: Piece,
  isBooked = false,
): Promise<Raised[]> {
  const counted = await findCounted(tx, piece);
  if (counted?.is === "counted" && isBooked) return countedTwiceQuestion(tx, piece, counted);
  if (counted?.is !== "unsaid") return [];
  return howPaidQuestion(counted, isBooked && !(await staysAsFiled(tx, piece, counted.papers)));
}

/** A till that its paper calls quite otherwise this month was taken for a second one, of which nobody said anything. */
async function maybeItsPaper(tx: Reader, { id, facts }: Piece, source: Source): Promise<string> {
  const date = facts.kind === "invoice" ? facts.date : undefined;
  const others = (await sourcesAround(tx, id)).filter(
    ({ id: other, kind, which }) => other !== source.id && kind === source.kind && !which,
  );
  const paper = date && others.flatMap(({ papers }) => papers).find((one) => isOfMonth(one, date));
  return paper && isDesk(source.kind)
    ? ` Est-ce ${quoted(paper.name)}\u00a0? Dites alors que c’est la même caisse (paramètres, «\u00a0Informations\u00a0», «\u00a0Caisse et encaissements\u00a0»).`
    : "";
}

/** It is in the till, whose paper is still to come: counted now, it would count twice then. */
export async function awaitedTakingsQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const counted = await findCounted(tx, piece);
  const isAwaited = counted?.is === "awaited";
  const last = isAwaited ? counted.source.papers.at(-1) : await findAwaitedHolder(tx, piece);
  if (!last) return [];
  const maybe = isAwaited ? await maybeItsPaper(tx, piece, counted.source) : "";
  const [what, it] = isAwaited
    ? [
        piece.nature === "AVOIR_CLIENT" ? "Cet avoir comptera" : "Cette vente comptera",
        "La facture",
      ]
    : ["Ces ventes compteront", "Ce relevé"];
  return [
    raise(
      "takings_awaited",
      `${what} avec la suite de ${quoted(last.name)}\u00a0: ajoutez-la aux pièces.${maybe}`,
      { skip_consequence: `${it} comptera dès maintenant, en plus des recettes.` },
    ),
  ];
}
