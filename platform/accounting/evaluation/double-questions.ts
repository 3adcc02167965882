/*
 * Words, in French, the questions a piece asks when something in the books may already count the
 * same sum: a twin, a list of bills, fees, payouts or payments told by category. Nothing is read
 * from the database here: callers pass in what they found, and an empty finding gives no question.
 * Each question carries the papers or movements it rests on in its "about", together with the
 * answers on offer. Where one answer is likelier by the facts, the order of the choices follows
 * that.
 */
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Facts, Piece } from "../pieces/facts";
import type { CategoryPayment } from "../reconciliation/category-payments";
import { amountDue } from "../reconciliation/settlement";
import { meansOf } from "../records/bank-texts";
import { counted } from "../records/counted";
import { type Day, formatDay } from "../records/days";
import { abs, add, formatAmount, total } from "../records/money";
import type { BilledPayouts } from "../takings/billed-payouts";
import type { Kept, KeptFees } from "../takings/kept-fees";
import type { MisplacedPayout } from "../takings/misplaced-payouts";
import type { BookedList } from "./listed-bills";
import { isBankToTell } from "./paid-apart";
import type { Twin } from "./twins";

const keep = { value: "keep", label: "Garder les deux" };
const reject = { value: "reject", label: "Écarter celle-ci" };
/**
 * Offered instead of putting this piece aside where the twin is the one that gives way.
 */
const replace = { value: "replace", label: "Compter celle-ci à sa place, avec sa TVA" };

/** What the bank pays apart comes back once its statement is there; nothing would tell so of other payments. */
function isLikelySame(facts: Facts, { date, namedAs, isBill, quote }: Twin): boolean {
  // A quote and its invoice are likely one purchase, whatever their dates and numbers.
  if (quote) return true;
  // Tax notices are likely doubles even on different days, as a reminder bears a later date. Other
  // papers that are no invoices must share the day.
  if (facts.kind !== "invoice") return facts.kind === "tax_notice" || facts.date === date;
  // A card receipt beside a ticket is likely its double, unless the ticket goes by another name.
  if (isBill) return !namedAs;
  // Without another name, a number or a bank that will tell, two equal purchases may well be real,
  // and keeping both comes first.
  return namedAs != null || facts.number !== undefined || isBankToTell(facts);
}

/**
 * The first twin alone decides the wording and the order of answers, so the order of the twins
 * matters. The others only join "about". For a receipt with twins A and B of its own nature and an
 * invoice C, none put aside, "about" holds A and B if A comes first, but C alone if C does.
 */
export function duplicateQuestion({ nature, facts }: Piece, twins: readonly Twin[]): Raised[] {
  const [twin] = twins;
  if (!twin) return [];
  // A twin without a date isn't treated as another kind, because that wording prints its day.
  const isOtherKind = twin.nature !== nature && twin.date !== null;
  const isLikely = isOtherKind || isLikelySame(facts, twin);
  // The paper for which the twin was itself put aside as a double. It joins "about" as well, and
  // its wording goes before the others.
  const { aside } = twin;
  const same = twin.givesWay ? replace : reject;
  // Who bought the same several times in a day says so once.
  const together = twins.filter((one) =>
    aside || twin.nature === nature
      ? one.aside === aside && one.nature === twin.nature
      : one === twin,
  );
  const told = isOtherKind ? besideReceipt(facts, twin) : likeness(facts, twin);
  const text = aside ? besideAside(twin) : told;
  return [
    raise("duplicate_suspect", twin.isMaybePaid ? `${text} ${maybePaid}` : text, {
      about: [
        ...together.map(({ id }) => id),
        ...(aside ? [aside] : []),
        // Who called it a double didn't know of this.
        ...(twin.isMaybePaid ? ["paid: apart"] : []),
      ],
      details: { context: { other_document_id: twin.id } },
      ...(isLikely && !twin.isMaybePaid ? choices(same, keep) : choices(keep, same)),
    }),
  ];
}

/**
 * Added to any of the wordings. Two payments speak for two purchases, so keeping both then comes
 * first, however alike the papers are.
 */
const maybePaid = "La banque montre deux paiements de ce montant.";

const besideAside = ({ date }: Twin) =>
  `Une pièce du ${formatDay(date ?? "")}, du même montant, a déjà été écartée comme doublon. Celle-ci en est-elle un aussi\u00a0?`;

/**
 * The nature is that of the twin, which counts already, and the kind that of the piece which asks.
 * A fine that meets a receipt is asked whether the receipt is the fine's; a receipt that meets a
 * notice or an invoice is asked whether it belongs to that one.
 */
function besideReceipt({ kind }: Facts, { nature, date, namedAs }: Twin): string {
  const name = namedAs ? ` de «\u00a0${namedAs}\u00a0»` : "";
  const [other, question] =
    nature === "FRAIS"
      ? ["Un reçu", `Est-ce celui de cette ${kind === "tax_notice" ? "amende" : "facture"}`]
      : nature === "AVIS_FISCAL"
        ? ["Un avis", "Ce reçu est-il celui de la même amende"]
        : ["Une facture", "Ce reçu est-il celui du même achat"];
  return `${other}${name} du ${formatDay(date ?? "")}, du même montant, compte déjà. ${question}\u00a0?`;
}

/**
 * The order of the cases matters: a quote or a card receipt is told as such before the general
 * wording for invoices can apply.
 */
function likeness({ kind, date }: Facts, { namedAs, isBill, quote, date: other }: Twin): string {
  if (quote) {
    // "other" means that the twin is the quote; otherwise this piece is.
    return quote === "other"
      ? `Un devis du ${formatDay(other ?? "")}, du même montant, compte déjà comme une facture. Est-ce celui de cette facture\u00a0?`
      : `La facture du ${formatDay(other ?? "")}, du même montant, compte déjà. Cette pièce en est-elle le devis\u00a0?`;
  }
  if (isBill) {
    const name = namedAs ? ` de «\u00a0${namedAs}\u00a0»` : "";
    return `Un ticket${name} du même jour, du même montant, compte déjà avec sa TVA. Celui-ci est-il le reçu de la carte\u00a0?`;
  }
  if (kind === "payslip") return "Le salaire de ce mois est déjà dans les comptes.";
  if (kind === "tax_notice") {
    // With different days it was the reference that matched, which makes the later notice a
    // possible reminder.
    return other === date
      ? "Un autre avis du même impôt porte la même date et le même montant."
      : `L’avis du ${formatDay(other ?? "")}, avec la même référence, compte déjà. Celui-ci en est-il le rappel\u00a0?`;
  }
  // Under another name, number, date and amount must all agree. For the same third party the
  // amount and one of the other two are enough.
  return namedAs
    ? `Une autre pièce, au nom de «\u00a0${namedAs}\u00a0», porte le même numéro, la même date et le même montant.`
    : "Une autre pièce du même tiers porte le même montant, avec le même numéro ou la même date.";
}

/**
 * Another amount speaks against a double, so keeping both is offered first.
 */
export function otherTotalQuestion(other: string | undefined): Raised[] {
  if (!other) return [];
  return [
    raise(
      "number_used_twice",
      "Une autre pièce du même tiers porte le même numéro, pour un autre montant.",
      {
        about: [other],
        details: { context: { other_document_id: other } },
        ...choices(keep, reject),
      },
    ),
  ];
}

const isSale = ({ facts }: Piece) => facts.kind === "invoice" && facts.side === "sale";

/** A list of bills is no bill: booked as one, it would count them twice. So would the month of a till. */
export function listQuestion(piece: Piece, bills: readonly string[]): Raised[] {
  // The bills found become the "about" of the answer. The delivery rules look there, under this
  // same code, for what a rejected list contained, and let those deliveries count by themselves.
  // Changing the code or what "about" holds would break that.
  if (bills.length === 0) return [];
  const [listed, others] = isSale(piece)
    ? ["clôtures de la caisse", "ce sont d’autres ventes"]
    : ["pièces de ce fournisseur", "c’est une autre facture"];
  return [
    raise(
      "bills_listed",
      `Ce total est celui de ${bills.length} ${listed}, déjà dans les comptes. Celle-ci les récapitule-t-elle\u00a0?`,
      {
        about: bills,
        details: { context: { listed_document_ids: bills } },
        ...choices(
          { value: "reject", label: "Oui, l’écarter" },
          { value: "keep", label: `Non, ${others}` },
        ),
      },
    ),
  ];
}

/**
 * Joins names the French way: "A, B et C".
 */
const listed = new Intl.ListFormat("fr");

/** Both would stay open for good: the bill, and what was kept for it. */
export function feesQuestion(found: KeptFees | undefined): Raised[] {
  if (!found) return [];
  const { kept, billed, month, isShare, keeper } = found;
  const sumOf = (all: readonly Kept[]) => formatAmount(total(all.map(({ amount }) => amount)));
  // What has a closing is a sum still missing on it; what has none was already booked as fees.
  const rests = kept.filter(({ closing }) => closing);
  const fees = kept.filter(({ closing }) => !closing);
  // A closing with several open sums is named once.
  const names = new Set(rests.map(({ closing }) => `«\u00a0${closing}\u00a0»`));
  const told = fees.length > 0 ? `, et ${sumOf(fees)} comptent déjà en frais` : "";
  // A known keeper goes first, then a share withheld from the month's payouts, then open sums,
  // then fees alone. With 30 open on one closing and 12 in fees, the text gives 30 as still owed
  // and adds that 12 count already. Only that case mentions both.
  const text = keeper
    ? keeper === "manager"
      ? `${sumOf(rests)} de loyers restent dus sur ${listed.format(names)}. Ont-ils servi à payer cette facture\u00a0?`
      : `${sumOf(rests)} manquent au paiement de ${listed.format(names)}. Votre client les a-t-il gardés pour cette facture\u00a0?`
    : isShare
      ? `Les versements de ce mois sont inférieurs aux ventes. Cette facture de ${formatAmount(billed)} a-t-elle été retenue sur eux\u00a0?`
      : rests.length > 0
        ? `${sumOf(rests)} restent dus sur ${listed.format(names)}${told}. S’agit-il des frais de cette facture\u00a0?`
        : `${sumOf(fees)} de frais, retenus sur ${payoutsOf(fees)}, comptent déjà. S’agit-il de ceux de cette facture\u00a0?`;
  // Without open sums the answer is tied to the month, so further fees of that month leave it
  // standing.
  return [
    raise("fees_withheld", text, {
      about: rests.length > 0 ? rests.map(({ id }) => id) : [month],
      ...choices(
        { value: "paid", label: "Oui, ils la règlent" },
        { value: "keep", label: "Non, elle reste à payer" },
      ),
    }),
  ];
}

function payoutsOf(fees: readonly Kept[]): string {
  // The payer is named only if no second name turns up among the fees.
  const [payer, another] = new Set(fees.map((fee) => fee.payer));
  const named = payer && !another ? ` «\u00a0${payer.toUpperCase()}\u00a0»` : "";
  const days = fees.map(({ day }) => day);
  return `${counted(fees.length, "encaissement")}${named} ${daysOf(days, "du")}`;
}

/** Beside its bills, a list that was approved as one counts them twice. */
export function bookedListQuestion(piece: Piece, list: BookedList | undefined): Raised[] {
  if (!list) return [];
  // Unlike the question above, this one is about another piece: the list, which is already booked.
  // Answering yes reverses that one and not the piece that asks.
  const [whose, others] = isSale(piece)
    ? ["de la caisse. Était-ce leur récapitulatif", "c’étaient d’autres ventes"]
    : ["du même fournisseur. Était-ce leur relevé", "c’était une autre facture"];
  // The bills include the piece that asks, hence the one less in the text: three bills read as
  // this one and "2 autres", two as this one and "une autre".
  const { id, name, date, bills } = list;
  return [
    raise(
      "list_booked",
      `La pièce «\u00a0${name}\u00a0» du ${formatDay(date)}, déjà comptabilisée, a le total de celle-ci et ${bills.length > 2 ? `de ${bills.length - 1} autres` : "d’une autre"} ${whose}\u00a0?`,
      {
        about: [id, ...bills],
        details: { context: { list_document_id: id, listed_document_ids: bills } },
        ...choices(
          { value: "reverse_list", label: "Oui, la contrepasser" },
          { value: "keep", label: `Non, ${others}` },
        ),
      },
    ),
  ];
}

/** Sales that a till or a platform counts would bear their VAT twice on an invoice. */
export function billedPayoutQuestion(
  billed: BilledPayouts | undefined,
  isBooked = false,
): Raised[] {
  if (!billed) return [];
  const { payouts, closings } = billed;
  const sum = formatAmount(total(payouts.map(({ amount }) => amount)));
  // A single payout from an insurer is enough to change the wording for all of them.
  const sales = payouts.some(({ label }) => meansOf(label) === "insurer")
    ? "ventes que paie une caisse ou une mutuelle"
    : "ventes par carte ou d’une plateforme";
  const paid = `Les ${sum} versés ${daysOf(payouts.map(({ date }) => date))} semblent venir de ${sales}`;
  // Payouts and closings both belong here, so that an answer given before a closing came differs
  // from one given with it.
  const about = [...payouts, ...closings].map(({ id }) => id);
  const [closing, ...others] = closings;
  // With no closing there is nothing to compare with. The text asks for the summary, and keeping
  // the invoice is the only answer.
  if (!closing) {
    return [
      raise(
        "payout_billed",
        `${paid}, moins des frais. Ajoutez leur récapitulatif aux pièces\u00a0: il dit leur prix entier.`,
        // Asked again once there is a closing: this says nothing of who paid.
        { about, ...choices({ value: "alone", label: "Garder cette facture" }) },
      ),
    ];
  }
  const more = others.length > 0 ? ` et ${counted(others.length, "autre pièce")}` : "";
  return [
    raise(
      "payout_billed",
      `${paid}. Sont-elles déjà comptées par «\u00a0${closing.name}\u00a0»${more}\u00a0?`,
      {
        about,
        details: { context: { other_document_id: closing.id } },
        ...choices(
          // What was approved is taken back for good.
          {
            value: "once",
            label: isBooked ? "Oui, contrepasser cette facture" : "Oui, les compter une fois",
          },
          { value: "keep", label: "Non, un client a payé cette facture" },
        ),
      },
    ),
  ];
}

/** "le 07/12/2026", "du 07/12/2026 au 14/12/2026" */
function daysOf(days: readonly Day[], single: "le" | "du" = "le"): string {
  // Takes the first and the last day as they stand, without sorting, so callers must pass them in
  // order. Several payouts of one day read as a single date, for which alone the chosen article is
  // used.
  const [from, to] = [days[0], days.at(-1)].map((day) => formatDay(day ?? ""));
  return from === to ? `${single} ${from}` : `du ${from} au ${to}`;
}

/** A till's closing took off what a credit note gives back. */
export function netRefundQuestion(
  { facts, stage }: Piece,
  closing: { readonly id: string; readonly name: string } | undefined,
): Raised[] {
  if (!closing) return [];
  // What is due on a credit note may be negative, while the text speaks of a refund as a plain
  // sum.
  const sum = formatAmount(abs(amountDue(facts)));
  // A piece that is already booked can't just be left out, so the label warns that this answer
  // reverses it.
  const takenBack = stage === "done" ? "\u00a0: contrepasser cette pièce" : "";
  return [
    raise(
      "payment_counted",
      `Un remboursement de ${sum} est déjà déduit de «\u00a0${closing.name}\u00a0». Qu’en est-il\u00a0?`,
      {
        about: [closing.id],
        details: { context: { other_document_id: closing.id } },
        ...choices(
          { value: "same", label: `C’est le même remboursement${takenBack}` },
          { value: "keep", label: "C’en est un autre" },
        ),
      },
    ),
  ];
}

/** Its payouts were told to another closing before it came. */
export const misplacedQuestion = (piece: Piece, payouts: readonly MisplacedPayout[]): Raised[] =>
  categoryPaymentQuestion(piece, payouts).map((asked) => ({
    ...asked,
    about: [...new Set(payouts.map((one) => one.closing))],
    ...choices({ value: "paid", label: "Oui" }, { value: "keep", label: "Non" }),
  }));

/** Its payouts were told as other income before it came. */
export const toldPayoutQuestion = (piece: Piece, payouts: readonly CategoryPayment[]): Raised[] =>
  categoryPaymentQuestion(piece, payouts, true);

/** Booked beside payments that tell the same by their category, a piece would count twice. */
export function categoryPaymentQuestion(
  { facts }: Piece,
  told: readonly CategoryPayment[],
  isOfSales = false,
): Raised[] {
  // Both ends are needed for the dates in the text, which takes for granted that the payments come
  // in order of date.
  const [first] = told;
  const last = told.at(-1);
  if (!first || !last) return [];
  const sum = add(...told.map(({ amount }) => abs(amount)));
  // Signs are dropped on both sides, so money in and money out compare alike. For a piece of 120,
  // payments of 70 and 50 are the whole, and 70 alone is a part.
  const isWhole = sum === Math.abs(amountDue(facts));
  // A movement split over two categories appears twice here but is one movement, and the text must
  // then speak of one.
  const movements = new Set(told.map(({ id }) => id)).size;
  // One category is named alone and two are joined by "et". From three on, the first is named and
  // the rest counted: "A et 2 autres".
  const [as, ...others] = [...new Set(told.map(({ toldAs }) => `«\u00a0${toldAs}\u00a0»`))];
  const toldAs =
    others.length > 1 ? `${as} et ${others.length} autres` : [as, ...others].join(" et ");
  const label = `«\u00a0${first.label}\u00a0»`;
  // For payments of sales the question is where the money comes from; for any other piece it is
  // whether they settle it, wholly or in part.
  const [ofOne, ofSeveral] = isOfSales
    ? ["Vient-il de ces ventes", "Viennent-ils de ces ventes"]
    : [
        "Règle-t-il une partie de cette pièce",
        `Règlent-ils ${isWhole ? "" : "une partie de "}cette pièce`,
      ];
  const text =
    movements > 1
      ? `${movements} mouvements ${label}, du ${formatDay(first.date)} au ${formatDay(last.date)} (${formatAmount(sum)}), comptent déjà comme ${toldAs}. ${ofSeveral}\u00a0?`
      : isWhole
        ? `Le mouvement ${label} du ${formatDay(first.date)}, du même montant, compte déjà comme ${toldAs}. Est-ce le règlement de cette pièce\u00a0?`
        : `Le mouvement ${label} du ${formatDay(first.date)} compte déjà ${formatAmount(sum)} comme ${toldAs}. ${ofOne}\u00a0?`;
  // Refusing says that the piece stays to be paid only where the payments would have covered all
  // of it. The question on misplaced payouts reuses this one, but replaces "about" with the
  // closings and words its own answers.
  return [
    raise("payment_counted", text, {
      about: told.map(({ id }) => id),
      details: {
        context: {
          movement_ids: told.map(({ id }) => id),
          statement_ids: [...new Set(told.map(({ statement }) => statement))],
        },
      },
      ...choices(
        { value: "paid", label: "Oui" },
        { value: "keep", label: isWhole ? "Non, elle reste à payer" : "Non" },
      ),
    }),
  ];
}
