/*
 * Turns the open matters of one period, or those that belong to no period, into drafts of actions,
 * one for each kind of work. subjectOf assigns every matter a subject, the table of actions gives
 * that subject its stage and wording, and matterActions groups the matters and adds count, due
 * date, proposed entries and shared answers. The drafts refer to each other only through waitsFor,
 * which a caller asks about another draft. The subject names are also matched by regular
 * expressions further down, which the compiler doesn't check when a key is renamed.
 */
import type { PeriodRecord } from "../periods/load";
import { type BlockingCode, questionOf } from "../records/blockings";
import { linesEnding } from "../records/given-up";
import { groupBy } from "../records/group";
import { abs, formatAmount, total } from "../records/money";
import type { ProposedEntry, SharedAnswers } from "../records/workflow-actions";
import type { Draft } from "./draft";
import type { Matter, PeriodWork } from "./facts";
import { issuesOf } from "./issues";

/**
 * The picked fields go into the Draft as they are, though impact may be extended. The two texts
 * declared here don't: matterActions takes them out and builds the summary from them.
 */
interface MatterAction extends Pick<Draft, "family" | "stage" | "title" | "impact" | "watched"> {
  /**
   * Follows the number 1 and is followed by years, amounts and the full stop, so it has neither a
   * number nor a stop of its own.
   */
  readonly one: string;
  /**
   * The same for a count above 1, with verb and possessives in the plural.
   */
  readonly several: string;
}

/** What has to be done about pieces, movements and entries, in the order of the work. */
const actions = {
  "bank.import_statements": {
    family: "bank.import_statements",
    stage: "bank",
    title: "Importer les relevés bancaires",
    one: "relevé mensuel manque",
    several: "relevés mensuels manquent",
    impact:
      "Les relevés montrent ce qui a été payé, et ce dont la pièce manque encore. Après un mois sans mouvement, le relevé suivant suffit. Compte fermé\u00a0? Désactivez-le dans les paramètres.",
  },
  "statements.unjoined": {
    family: "workflow.resolve_documents",
    stage: "bank",
    title: "Vérifier la suite des relevés bancaires",
    one: "relevé ne commence pas au solde du précédent",
    several: "relevés ne commencent pas au solde du précédent",
    impact:
      "Ajoutez le relevé qui manque, ou corrigez le solde mal lu\u00a0: sinon, des mouvements manquent dans les comptes.",
  },
  "pieces.read": {
    family: "document.validate",
    stage: "documents",
    title: "Faire lire les pièces importées",
    one: "pièce n’a pas encore été lue",
    several: "pièces n’ont pas encore été lues",
    impact: "Des montants manquent encore dans les comptes.",
  },
  "pieces.complete": {
    family: "document.validate",
    stage: "documents",
    title: "Compléter les pièces",
    one: "pièce attend une précision",
    several: "pièces attendent une précision",
    impact: "Une pièce est comptabilisée dès que ses informations sont complètes.",
  },
  "documents.collect": {
    family: "document.collect",
    stage: "documents",
    title: "Retrouver les justificatifs manquants",
    one: "paiement n’a pas de justificatif",
    several: "paiements n’ont pas de justificatif",
    impact: "Sans justificatif, une dépense n’est pas déductible et sa TVA n’est pas récupérée.",
  },
  "deliveries.unbilled": {
    family: "document.collect",
    stage: "documents",
    title: "Suivre les livraisons à facturer",
    one: "livraison attend la facture du fournisseur",
    several: "livraisons attendent la facture du fournisseur",
    impact:
      "Elles comptent avec cette facture, qui permet aussi de récupérer la TVA\u00a0: si elle tarde, demandez-la. Si vous avez payé sans autre facture, rapprochez ce règlement de la pièce.",
    watched: true,
  },
  "takings.awaited": {
    family: "document.collect",
    stage: "documents",
    title: "Ajouter la suite des recettes",
    one: "facture comptera avec les recettes de son mois",
    several: "factures compteront avec les recettes de leur mois",
    impact:
      "Votre caisse ou votre service de paiement les compte aussi\u00a0: ajoutez la clôture ou le relevé de ces jours. S’il n’y en aura pas, ignorez ce point sur chaque facture\u00a0: elle compte alors seule.",
  },
  "payments.match": {
    family: "reconciliation.resolve",
    stage: "reconciliation",
    title: "Rapprocher les pièces arrivées après leur paiement",
    one: "paiement attendait une pièce, qui est arrivée",
    several: "paiements attendaient une pièce, qui est arrivée",
    impact: "La dépense compte alors, et sa TVA se récupère dans la prochaine déclaration.",
  },
  "payments.former": {
    family: "reconciliation.resolve",
    stage: "reconciliation",
    title: "Rapprocher les règlements des anciennes factures",
    one: "règlement a été noté «\u00a0Vente ou achat d’avant\u00a0» avant l’arrivée des anciens comptes",
    several:
      "règlements ont été notés «\u00a0Vente ou achat d’avant\u00a0» avant l’arrivée des anciens comptes",
    impact:
      "Leurs factures y restent dues, et leur TVA attend. Contrepassez l’écriture de chaque mouvement sur son relevé\u00a0: la facture est alors proposée.",
  },
  "loans.table": {
    family: "document.collect",
    stage: "documents",
    title: "Ajouter le tableau de l’emprunt",
    one: "échéance est comptée en entier comme du capital rendu",
    several: "échéances sont comptées en entier comme du capital rendu",
    impact:
      "Le tableau d’amortissement de la banque en sépare les intérêts et l’assurance, qui sont des charges.",
  },
  "pieces.qualify": {
    family: "workflow.resolve_documents",
    stage: "qualification",
    title: "Préciser la TVA et ce qui est déductible",
    one: "pièce attend votre réponse",
    several: "pièces attendent votre réponse",
    impact: "La réponse décide de la TVA, due ou récupérée, et de ce qui compte en charge.",
  },
  "movements.explain": {
    family: "reconciliation.resolve",
    stage: "reconciliation",
    title: "Expliquer les mouvements bancaires",
    one: "mouvement n’a pas encore d’explication",
    several: "mouvements n’ont pas encore d’explication",
    impact: "Chaque mouvement doit correspondre à une pièce ou à une opération connue.",
  },
  "movements.book": {
    family: "workflow.resolve_documents",
    stage: "entries",
    title: "Comptabiliser les paiements rapprochés",
    one: "paiement attend que sa pièce soit complétée",
    several: "paiements attendent que leur pièce soit complétée",
    impact: "Leur écriture suit celle de la pièce, avec la TVA qu’ils rendent exigible.",
  },
  "payments.tell": {
    family: "reconciliation.resolve",
    stage: "reconciliation",
    title: "Indiquer comment les dépenses ont été payées",
    one: "dépense est sans moyen de paiement",
    several: "dépenses sont sans moyen de paiement",
    impact:
      "Payée par la société ou par le dirigeant, une dépense ne se comptabilise pas de la même façon.",
  },
  "cash.explain": {
    family: "reconciliation.resolve",
    stage: "reconciliation",
    title: "Expliquer la caisse",
    one: "point de la caisse reste à expliquer",
    several: "points de la caisse restent à expliquer",
    impact:
      "La TVA des ventes payées en espèces manquerait. Rapprochez-les de la caisse\u00a0; ce que vous y avez mis ou pris se saisit parmi les opérations diverses. Pour celles que la banque va recevoir, choisissez «\u00a0Banque de la société\u00a0» comme canal de règlement.",
  },
  "sales.untaxed": {
    family: "workflow.resolve_documents",
    stage: "entries",
    title: "Compter la TVA des ventes comptabilisées en franchise",
    one: "vente est comptabilisée sans TVA",
    several: "ventes sont comptabilisées sans TVA",
    impact:
      "Elle est due, que le prix la comprenne ou qu’une autre facture remplace la première, sauf si la vente est exonérée.",
  },
  "sales.taxed": {
    family: "workflow.resolve_documents",
    stage: "entries",
    title: "Reprendre les ventes comptées avec TVA malgré la franchise",
    one: "vente d’avant la fin de la franchise est comptabilisée avec TVA",
    several: "ventes d’avant la fin de la franchise sont comptabilisées avec TVA",
    impact: "Cette TVA n’est due que si elle a été facturée au client.",
  },
  "purchases.untaxed": {
    family: "workflow.resolve_documents",
    stage: "entries",
    title: "Déduire la TVA des achats comptabilisés en franchise",
    one: "achat est comptabilisé sans déduire sa TVA",
    several: "achats sont comptabilisés sans déduire leur TVA",
    impact:
      "Elle se récupère dans la déclaration de TVA. Si la franchise a été juste jusqu’à un jour, indiquez d’abord ce jour dans les paramètres.",
  },
  "purchases.taxed": {
    family: "workflow.resolve_documents",
    stage: "entries",
    title: "Reprendre la TVA déduite malgré la franchise",
    one: "achat est comptabilisé en déduisant sa TVA",
    several: "achats sont comptabilisés en déduisant leur TVA",
    impact:
      "En franchise, elle ne se récupère pas\u00a0: elle fait partie de la dépense. Si la franchise n’a commencé qu’un jour plus tard, indiquez d’abord ce jour dans les paramètres.",
  },
  "pieces.unpaid": {
    family: "reconciliation.resolve",
    stage: "reconciliation",
    title: "Suivre les pièces non réglées",
    one: "pièce n’est pas entièrement réglée",
    several: "pièces ne sont pas entièrement réglées",
    impact:
      "Le règlement sera rapproché à son arrivée\u00a0: d’ici là, la somme reste due. Après un remboursement, c’est un avoir qui la solde\u00a0; la facture d’un acompte rendu se contrepasse.",
    watched: true,
  },
  "pieces.overpaid": {
    family: "reconciliation.resolve",
    stage: "reconciliation",
    title: "Suivre ce qui a été payé en trop",
    one: "pièce a été payée en trop, ou contrepassée après son règlement",
    several: "pièces ont été payées en trop, ou contrepassées après leur règlement",
    impact:
      "Un remboursement soldera ces montants. S’ils paient une autre facture du même tiers, ouvrez-la\u00a0: «\u00a0Rapprocher un règlement\u00a0» les propose.",
    watched: true,
  },
  "entries.unblock": {
    family: "workflow.resolve_documents",
    stage: "entries",
    title: "Débloquer les écritures en échec",
    one: "pièce n’a pas pu être comptabilisée",
    several: "pièces n’ont pas pu être comptabilisées",
    impact: "Des montants manquent encore dans les comptes.",
  },
  "entries.approve": {
    family: "workflow.resolve_documents",
    stage: "entries",
    title: "Valider les écritures proposées",
    one: "écriture attend votre validation",
    several: "écritures attendent votre validation",
    impact: "Seules les écritures validées comptent dans les déclarations.",
  },
} as const satisfies Record<string, MatterAction>;

/**
 * Because the table keeps its literal keys, subjectOf can't return a subject that has no wording:
 * a misspelt one doesn't compile.
 */
type Subject = keyof typeof actions;

/**
 * The first test that fits decides, so the order matters: two codes about the VAT franchise, then
 * the kind, then whether there is a question, then single codes, and last the section of the
 * question. Whatever fits nowhere ends as "pieces.complete", so no matter is lost, though a new
 * code lands there too until it gets a case.
 */
function subjectOf({ kind, code, question, amount, vat }: Matter): Subject {
  // The sign of the VAT tells purchase from sale: -20 is a purchase whose VAT wasn't deducted, 20
  // a sale that lacks its VAT. A vat of null becomes 0 and counts as a sale.
  if (code === "booked_in_franchise") {
    return Number(vat) < 0 ? "purchases.untaxed" : "sales.untaxed";
  }
  if (code === "taxed_in_franchise") return Number(vat) < 0 ? "purchases.taxed" : "sales.taxed";
  if (kind === "statement") return "bank.import_statements";
  if (kind === "entry") return "entries.approve";
  if (kind === "till") return "cash.explain";
  // Each path in this block returns, so a movement never reaches the test for an unread piece
  // below, although its question may be null too.
  if (kind === "movement") {
    if (code === "supporting_document_missing") {
      // loadFacts replaces the null with a text once the piece has arrived, and that alone moves
      // the payment from collecting to matching.
      return question === null ? "documents.collect" : "payments.match";
    }
    if (code === "loan_interest_missing") return "loans.table";
    if (code === "former_payment") return "payments.former";
    // The prefix covers unreconciled_inflow and unreconciled_outflow. A movement with some other
    // code is taken as matched, with its entry waiting for the piece.
    return code.startsWith("unreconciled") ? "movements.explain" : "movements.book";
  }
  // Null means that nothing could be asked yet, as for a contract that nobody has read. It has to
  // come before the tests on codes and sections, or such a contract would be sorted by its code
  // extraction_failed.
  if (question === null) return "pieces.read";
  if (code === "delivery_unbilled") return "deliveries.unbilled";
  if (code === "takings_awaited") return "takings.awaited";
  if (code === "statements_unjoined") return "statements.unjoined";
  // Nobody will pay it, and its VAT is declared.
  if (code === "debits_sent_back") return "pieces.complete";
  // It is about which money an invoice takes off, or what a till counts.
  if (/^(advance_to_deduct|deposit_\w+|\w+_counted)$/.test(code)) return "pieces.complete";
  // A code that questionOf doesn't know has no section and takes the default.
  switch (questionOf(code)?.section) {
    case "qualification":
    case "immobilisation":
      return "pieces.qualify";
    case "reconciliation":
      if (code === "payment_method_undetermined") return "payments.tell";
      // Both conditions are needed: partial_payment with -30.00 open was paid too much, with 30.00
      // it still waits for money. Any other code in this section counts as unpaid, whatever its
      // amount.
      return code === "partial_payment" && Number(amount) < 0 ? "pieces.overpaid" : "pieces.unpaid";
    case "accounting":
      // These three belong to accounting but can be answered on the piece; the others there mean
      // that its entry failed.
      return ["vat_penalty", "charge_counted_twice", "transfer_uneven"].includes(code)
        ? "pieces.complete"
        : "entries.unblock";
    default:
      return "pieces.complete";
  }
}

/** Of these, what one piece answers mostly holds for all; an invoice is replaced by one of its own. */
function sharedAnswers(subject: Subject, [first]: readonly Matter[]): SharedAnswers | undefined {
  // Only the four subjects on the franchise qualify. Without choices on the first piece there is
  // nothing to offer for the whole group, and each one is answered by itself.
  if (!/^(sales|purchases)\./.test(subject) || !first?.choices) return undefined;
  // Taken from the first piece only, leaving out the two values that can't be given for all at
  // once.
  const choices = first.choices.filter(({ value }) => !["keep", "replaced"].includes(value));
  // One code can speak for the whole group, since each of the four subjects is reached from a
  // single code in subjectOf. A further code leading to one of them would break that.
  return { code: first.code as BlockingCode, choices };
}

/** What no open period holds is told by its years. */
function yearsOf(matters: readonly Matter[]): string {
  // The first four characters of the day are the year, and years of four digits sort correctly as
  // text. Matters without a day add nothing.
  const years = matters.flatMap(({ first_day }) => first_day?.slice(0, 4) ?? []).sort();
  const [first, last] = [years[0], years.at(-1)];
  // None of them has a day, so the summary goes on without years.
  if (!first) return "";
  // First days in 2021 and 2023 give " (2021 à 2023)", even if nothing falls in 2022; two in 2021
  // give " (2021)". The leading space is needed because the text is appended directly to the
  // count.
  return first === last ? ` (${first})` : ` (${first} à ${last})`;
}

/** What they come to, of those that lack VAT. */
function vatText(matters: readonly Matter[]): string {
  // Matters without VAT, and those that a closed period holds up, add nothing to the sum.
  const vat = total(matters.flatMap((one) => (one.locked_by ? [] : (one.vat ?? []))));
  // Also the case when VAT on both sides cancels out: the amounts are then left unsaid.
  if (vat === 0) return "";
  const all = formatAmount(total(matters.map(({ amount }) => amount)));
  // The VAT of purchases is negative, and the sentence names only its size: -200 is told as 200.
  return `\u00a0: ${all}, dont ${formatAmount(abs(vat))} de TVA`;
}

/** The entries for what customers have owed for so long that they may never pay it. */
function lostSales(matters: readonly Matter[]): readonly ProposedEntry[] {
  // Only rows of unpaid invoices have the key, and it is null for those not overdue long enough,
  // hence both tests. Each remaining invoice gives a proposal of its own.
  return matters.flatMap((matter) => {
    if (!("lost" in matter) || !matter.lost) return [];
    const { id, name, amount, lost } = matter;
    // The open balance, not the invoice's full amount: what the customer has paid already is no
    // loss.
    const left = Number(amount);
    // isSale can be fixed, since the query fills lost only for customers. The entry is dated
    // lost.day, which may be the end of an earlier exercise instead of today.
    return {
      type_od: "creance_perdue",
      date_piece: lost.day,
      libelle: `Créance perdue ${name}`,
      justification: "Le client ne paiera plus",
      lignes: linesEnding({ invoice: id, isSale: true, left, vat: lost.vat, result: "654" }),
    };
  });
}

/** The table of a loan may be there already, unread. Of all unread pieces only contracts hold up no return. */
const hasContract = ({ matters = [] }: Draft) => matters.some(({ blocking }) => !blocking);

/**
 * Added to the impact when at least one invoice of the group was partly paid through a sales
 * source that keeps its fees; without it, the rest would look like a customer's debt.
 */
const settledByFees =
  "Ce qu’une plateforme ou un service de paiement a gardé de ses versements se solde par sa facture de frais\u00a0: ajoutez-la.";

/** One action for each kind of work that waits in a period, or belongs to none. */
export function matterActions(
  { period, matters }: Partial<PeriodWork>,
  periods: readonly PeriodRecord[] = [],
): Draft[] {
  // What comes after a period's own return holds up those of its year.
  const year = periods.find(({ id }) => id === period?.exercise_id);
  // The VAT of what comes after a return was filed goes into the next one.
  const [nextReturn] = periods
    .flatMap(({ type, due_date }) => (type === "TVA" && due_date) || [])
    .sort();
  // What a closed period holds up has an action of its own, and so have books to take over.
  const open = (matters ?? []).filter(
    ({ locked_by, kind }) => !locked_by && !/^(month|equipment)$/.test(kind),
  );
  // A group exists only because a matter fell into it, so alike has at least one element and the
  // count is at least 1.
  return [...groupBy(open, subjectOf)].map(([subject, alike]): Draft => {
    // Taking one and several out here keeps them from being spread into the Draft. The count that
    // follows goes by id for pieces and by object for everything else: one unpaid invoice listed
    // twice counts as 1, two movements as 2.
    const { one, several, ...action }: MatterAction = actions[subject];
    // An unpaid piece may have two movements to choose from as well.
    const count = new Set(alike.map((matter) => (matter.kind === "piece" ? matter.id : matter)))
      .size;
    const losses = lostSales(alike);
    const hasKept = alike.some((matter) => "is_kept" in matter && matter.is_kept);
    // A proposed line on an account starting with 4457 means that VAT had been declared on the
    // sale. One such line among all the losses decides the wording for the whole group.
    const isDeclared = losses.some(({ lignes }) =>
      lignes?.some(({ compte }) => compte.startsWith("4457")),
    );
    // One such question says it all: both balances, and what lies between.
    const told = subject === "statements.unjoined" && count === 1 && alike[0]?.question;
    // The base text that the proposal of a loss extends below, so both additions can appear
    // together.
    const impact = `${action.impact}${hasKept ? ` ${settledByFees}` : ""}`;
    // The spreads depend on their order: impact replaces the table's text, and the text about
    // losses replaces that. The due date is the period's own; failing that, the next VAT return
    // for payments to match or former ones; failing that, the return of the exercise. A period due
    // before the company existed gets none of them. The next return is the earliest due date among
    // the VAT periods passed in, so without periods only the period's own day is left. Matching
    // such payments is blocking even if none of its matters is.
    return {
      ...action,
      impact,
      ...(losses.length > 0 && {
        impact: `${impact} Un client ne paiera plus\u00a0? Saisissez la perte\u00a0: ${isDeclared ? "la TVA déjà déclarée vous revient une fois cette perte définitive, et le client averti" : "vous ne devez pas sa TVA"}.`,
        entryChoices: losses,
      }),
      subject,
      period,
      summary:
        told ||
        `${count} ${count > 1 ? several : one}${period ? "" : yearsOf(alike)}${vatText(alike)}.`,
      blocking: subject === "payments.match" || alike.some(({ blocking }) => blocking),
      // Until somebody says who files its return, no other day stands for that one.
      dueDate: period?.was_due_before_company
        ? undefined
        : (period?.due_date ??
          (/^payments\.(match|former)$/.test(subject) ? nextReturn : undefined) ??
          year?.due_date),
      // A function, so the issues are worked out only when somebody asks for them.
      issues: () => issuesOf(alike),
      matters: alike,
      answers: sharedAnswers(subject, alike),
      // Entries for matched payments wait for work on pieces in whatever period, since a piece and
      // its payment may lie in different ones. The till waits only for movements of the same
      // period, compared as an object, so both drafts need the very same record; two drafts
      // without a period match as well. The loan table waits for unread pieces only if one of them
      // is a contract.
      waitsFor: (other) =>
        (subject === "movements.book" && /^pieces\.(read|complete|qualify)$/.test(other.subject)) ||
        // What the bank received wasn't cash.
        (subject === "cash.explain" &&
          other.subject === "movements.explain" &&
          other.period === period) ||
        (subject === "loans.table" && other.subject === "pieces.read" && hasContract(other)),
    };
  });
}
