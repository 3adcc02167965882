/*
 * Writes what a user is told before filing a VAT return, from facts gathered beforehand.
 * vatReturn, yearlyVatReturn and vatInstalment each build the list for one kind of form, and the
 * first two share ofAnyPeriod, to which they give the lines of their form. A rule that has nothing
 * to say gives false in place of a text, so the lists hold such entries and whoever shows them has
 * to skip them.
 */
import { formatDay, yearBefore } from "../records/days";
import { monthLabel } from "../records/months";
import { asksImports, asksVehicleTax, vehicleTaxLines } from "./amounts-to-tell";
import { amountIn, isUnknown } from "./cells";
import { entersFranchise, givenBackOn } from "./franchise";
import { neverPaidRemark } from "./never-paid-remark";
import { oddVatRemarks } from "./odd-vat-remarks";
import { paidAfterAllRemark, paidBeyondRemark } from "./paid-beyond-remark";
import { euros, figure, inAll, namesOf, type Remark, unpaidBefore } from "./remark";
import type { ReturnFacts } from "./return-facts";
import { shareCells } from "./vat-share";
import { deductions } from "./vat-to-deduct";
import { inSettings, wrongAnswerRemark } from "./wrong-answers-remark";

export function vatReturn(facts: ReturnFacts): readonly Remark[] {
  const amount = (ref: string) => amountIn(facts.cells, ref);
  return [
    untoldCredit(facts, "22"),
    ...franchise(facts, givenBackOn.CA3),
    imports(facts, amount("A4_BASE_HT")),
    otherCredit(facts, "22"),
    ...vatTakenOver(facts),
    facts.sold_to_union &&
      "Biens et services vendus à des entreprises de l’Union européenne\u00a0: un état récapitulatif se dépose à part, dans les dix jours ouvrables après chaque mois.",
    amount("E3_BASE_HT") !== 0 &&
      "Ventes à distance (ligne E3)\u00a0: leur TVA se déclare et se paie à part, au guichet unique, avant la fin du mois qui suit le trimestre.",
    ...ofAnyPeriod(facts, { credit: "25", refund: "26", due: "32" }),
  ];
}

/**
 * Whether to ask is up to asksImports; invoiced just picks the wording. With 1 200 on A4 that sum
 * is quoted, with 0 the text speaks of goods billed earlier that may have arrived since.
 */
function imports(facts: ReturnFacts, invoiced: number): Remark {
  const known =
    invoiced > 0
      ? `vos factures en donnent ${euros(invoiced)}, mais ce que le site des impôts a déjà rempli (lignes I1 à I6) fait foi`
      : "des marchandises facturées avant cette période ont pu arriver depuis. Le site des impôts a alors déjà rempli les lignes I1 à I6";
  return (
    asksImports(facts) &&
    `Importations\u00a0: ${known}. Recopiez-en les bases, ou 0 si elles y sont vides\u00a0: la TVA due et celle à déduire (lignes 20 et 24) en découlent.`
  );
}

export function yearlyVatReturn(facts: ReturnFacts): readonly Remark[] {
  return [
    facts.foreign_goods &&
      "Vous avez acheté des biens dans l’Union européenne ou en avez importé\u00a0: la déclaration annuelle n’a pas de ligne pour eux, et leur TVA n’y est pas comptée. Une déclaration CA3 est due à la place\u00a0; voyez-le avec votre service des impôts avant de reporter ces montants.",
    untoldCredit(facts, "24"),
    ...franchise(facts, givenBackOn.CA12),
    otherCredit(facts, "24"),
    ...vatTakenOver(facts),
    !facts.instalments_declared && "S’il vous reste un acompte à payer, ajoutez-le à la ligne 30.",
    ...facts.late_vat.map(
      ({ label, day }) =>
        `«\u00a0${label}\u00a0» du ${formatDay(day)} comprend-il une pénalité de retard\u00a0? Indiquez-la sur le relevé bancaire\u00a0: elle ne compte pas à la ligne 30.`,
    ),
    facts.end_date >= facts.simplified_vat_ends &&
      `Le régime simplifié de TVA prend fin avec l’année ${yearBefore(facts.simplified_vat_ends)}\u00a0: demandez à votre service des impôts si des déclarations trimestrielles sont dues depuis ${monthLabel(facts.simplified_vat_ends)}, à la place de celle-ci.`,
    ...ofAnyPeriod(facts, { credit: "49", refund: "50", due: "56" }),
  ];
}

/** The same for a month, a quarter and a year, but for the lines that hold it. */
function ofAnyPeriod(
  facts: ReturnFacts,
  lines: { readonly credit: string; readonly refund: string; readonly due: string },
): readonly Remark[] {
  const on = (line: string) => amountIn(facts.cells, `${line}_TAXE`);
  // The choice of claiming a credit back is offered while the refund line is 0. Once something
  // stands there, refundBeyond checks it against the credit instead.
  return [
    on(lines.refund) === 0 && creditToRefund(facts, on(lines.credit), lines.refund),
    refundBeyond(on(lines.credit), on(lines.refund), lines.refund),
    vatShare(facts),
    gapWithBooks(facts),
    unratedVat(facts),
    soldWithoutInvoice(facts),
    rentsInFranchise(facts),
    receivedByMistake(facts),
    paidBeyondRemark(facts),
    paidAfterAllRemark(facts),
    misplacedPayouts(facts),
    soldTwice(facts),
    declaredTwice(facts),
    ...oddVatRemarks(facts),
    // Papers that are put right by it are among those that nobody paid.
    wrongAnswerRemark(facts.wrong_answer),
    neverPaidRemark(facts),
    vehicleTax(facts),
    paidBefore(facts, on(lines.due)),
  ];
}

/** What comes with the first return after a franchise, and with the last one before. */
function franchise(
  {
    vat_to_deduct: left,
    booked_in_franchise: booked,
    received_of_replaced: replaced,
    vat_to_give_back: owed,
  }: ReturnFacts,
  returnedOn: string,
): readonly Remark[] {
  // Above zero, vat marks a sale, below zero a purchase, which is why the deductible sum is shown
  // with its sign turned. An entry with 0 is in neither list.
  const sales = booked.filter(({ vat }) => vat > 0);
  const purchases = booked.filter(({ vat }) => vat < 0);
  // For the VAT to give back, null and 0 differ: null says nothing, 0 still gives the remark but
  // without a sum, and 350 adds that it is about 350 €.
  return [
    sales.length > 0 &&
      `Ventes comptabilisées sans TVA, comme en franchise\u00a0: ${inAll(sales.map(({ amount }) => amount))} (${namesOf(sales)}), dont ${inAll(sales.map(({ vat }) => vat))} de TVA si leur prix la comprend. Elle manque ici\u00a0: ouvrez ces pièces pour dire ce qu’il en est.`,
    replaced.length > 0 &&
      `Ventes à facturer de nouveau avec la TVA\u00a0: ${inAll(replaced.map(({ amount }) => amount))} déjà reçus (${namesOf(replaced)}). Leur TVA manque ici\u00a0: établissez les factures qui les remplacent, puis rapprochez-en ces règlements.`,
    purchases.length > 0 &&
      `Achats comptabilisés sans déduire de TVA, comme en franchise (${namesOf(purchases)})\u00a0: ${inAll(purchases.map(({ vat }) => -vat))} peuvent se déduire. Ouvrez ces pièces pour le faire.`,
    left?.stockAccount !== undefined && toDeduct("la TVA de vos stocks", deductions.stock),
    left !== undefined &&
      left.equipment.length > 0 &&
      toDeduct("une part de la TVA de votre matériel", deductions.equipment),
    owed !== null &&
      `${entersFranchise}\u00a0: la TVA déduite sur vos stocks et une part de celle de votre matériel${owed > 0 ? ` (environ ${euros(owed)})` : ""} sont à reverser ligne ${returnedOn}. Elles ne sont pas comptées ici.`,
  ];
}

const toDeduct = (what: string, action: string) =>
  `Vous êtes sorti de la franchise dans cette période\u00a0: ${what} se déduit, mais n’est pas encore comptée ici. Saisissez-la avant de déposer («\u00a0${action}\u00a0», parmi les choses à faire).`;

export function vatInstalment(facts: ReturnFacts): readonly Remark[] {
  const { cells } = facts;
  return [
    isUnknown(cells, "a_payer") &&
      !facts.precedes_books &&
      (facts.history_unknown
        ? "La dernière déclaration annuelle de TVA n’est pas connue ici\u00a0: indiquez sa ligne 57."
        : "La première année, vous fixez vous-même cet acompte\u00a0: au moins 80\u00a0% de la TVA réellement due pour le semestre. Indiquez le montant à payer."),
  ];
}

/**
 * The line is looked up by form, so vehicleTaxLines needs an entry for each form where
 * asksVehicleTax says yes; without it the text would read "undefined".
 */
function vehicleTax(facts: ReturnFacts): Remark {
  return (
    asksVehicleTax(facts) &&
    `Devez-vous une taxe annexe, par exemple sur les véhicules de l’entreprise\u00a0? Elle s’ajoute ligne ${vehicleTaxLines[facts.form_code]}.`
  );
}

/**
 * An amount on the line answers the question, so it is asked just while that cell is 0.
 */
function untoldCredit({ history_unknown, cells }: ReturnFacts, line: string): Remark {
  return (
    history_unknown &&
    amountIn(cells, `${line}_TAXE`) === 0 &&
    `Votre dernière déclaration de TVA laissait-elle un crédit à reporter\u00a0? Si oui, il manque ligne ${line}.`
  );
}

/**
 * The account lacks the credit of a return that nobody has filed yet. Nobody corrects a return for one euro: a late
 * bill may leave as much between the two.
 */
function otherCredit({ cells, last_return, credit_in_books }: ReturnFacts, line: string): Remark {
  // A gap counts from 3 on, in either direction: 1 200 carried over against 1 198 in the books is
  // let pass, against 1 197 it is told.
  const taken = amountIn(cells, `${line}_TAXE`);
  return (
    last_return?.state === "filed" &&
    Math.abs(taken - credit_in_books) >= 3 &&
    `Ligne ${line}\u00a0: le crédit repris est de ${euros(taken)}, mais le compte 44567 en gardait ${euros(credit_in_books)} au début de la période. Vérifiez lequel est juste.`
  );
}

function paidBefore(facts: ReturnFacts, due: number): Remark {
  const { asked_before, paid_before: paid } = facts;
  // Doubt whether the earlier sums were paid comes first, since the difference worked out below
  // means something only once they were.
  const unpaid = unpaidBefore(facts, paid);
  if (unpaid) return `${unpaid}\u00a0: s’ils le sont, déduisez-les de ce que vous payez.`;
  if (asked_before === null || paid <= 0 || paid === due) return false;
  // With 500 paid before and 800 due now, 300 are left to pay; with 300 due, 200 are owed to the
  // user. Equal sums have returned above.
  const rest = due > paid ? "restent à payer" : "vous sont dus";
  return `${euros(paid)} ont déjà été payés avec la déclaration que celle-ci corrige\u00a0: ${euros(Math.abs(due - paid))} ${rest}.`;
}

/** It lacks in each return until that entry is there. */
function vatTakenOver({ vat_taken_over }: ReturnFacts): Remark[] {
  const { owed = 0, deductible = 0, unpaid = [] } = vat_taken_over ?? {};
  const entry = (from: string, to: string) =>
    `passez cette TVA du ${from} au ${to} par une opération diverse, au dernier jour de la période`;
  // With CLIENT in unpaid, the VAT on old sales waits for their money and is entered for the part
  // that was paid; without it, all of it is due now. FOURNISSEUR does the same for purchases,
  // which go to 44566 instead of 44571. When nothing was taken over, both sums are 0 and neither
  // remark appears.
  return [
    owed >= 1 &&
      `${euros(owed)} de TVA sur des ventes d’avant la reprise des comptes ${unpaid.includes("CLIENT") ? "attendent leur règlement. Pour ce qui en a été payé," : "sont dus, car plus aucun client d’alors ne vous doit rien\u00a0:"} ${entry("4458", "44571")}.`,
    deductible >= 1 &&
      `${euros(deductible)} de TVA sur des achats d’avant la reprise des comptes ${unpaid.includes("FOURNISSEUR") ? "attendent leur règlement. Pour ce que vous en avez payé," : "peuvent se déduire, car vous ne devez plus rien d’alors\u00a0:"} ${entry("4458", "44566")}.`,
  ];
}

/** Credits may be paid back from a sum on, which is lower at the end of the year. */
function creditToRefund(facts: ReturnFacts, credit: number, line: string): Remark {
  // The month is cut out of the day, "12" from 2026-12-31, so December and a quarter that ends
  // with it both count as the year's end. A CA12 does so whatever month it ends in.
  const isYearEnd = facts.form_code === "CA12" || facts.end_date.slice(5, 7) === "12";
  return (
    credit >= figure(facts, isYearEnd ? "vat_refund_at_end" : "vat_refund") &&
    `Vous avez un crédit de TVA de ${euros(credit)}\u00a0: il est reporté, sauf si vous en demandez le remboursement (ligne ${line}).`
  );
}

/** Mistyped, or asked for before late invoices took some of the credit. */
function refundBeyond(credit: number, asked: number, line: string): Remark {
  // Claiming the whole credit passes: 900 asked of 900 stays silent, 901 is told.
  return (
    asked > credit &&
    `Le remboursement demandé (ligne ${line}) est de ${euros(asked)}, mais le crédit de TVA n’est que de ${euros(credit)}\u00a0: corrigez cette ligne avant de déposer.`
  );
}

function unratedVat({ unrated_vat: vat }: ReturnFacts): Remark {
  // A sum below zero is told as well, without its sign; less than one euro either way isn't.
  return (
    Math.abs(vat) >= 1 &&
    `${euros(Math.abs(vat))} de TVA collectée viennent d’écritures qui ne disent pas leur taux\u00a0: ils sont comptés à 20\u00a0%. Vérifiez le montant des ventes et leur répartition par taux avant de déposer.`
  );
}

/** Whoever deducted VAT when he bought it owes some on its price. */
function soldWithoutInvoice({ sold_without_invoice: price }: ReturnFacts): Remark {
  return (
    price > 0 &&
    `Équipement vendu sans facture pour ${euros(price)}\u00a0: aucune TVA n’est comptée. Si vous aviez déduit celle de son achat, établissez sa facture et rapprochez-la du paiement avant de déposer.`
  );
}

/** Dwellings are let without VAT, premises with it where their lease says so. */
function rentsInFranchise({ rents_in_franchise: rents }: ReturnFacts): Remark {
  return (
    rents > 0 &&
    `Loyers comptabilisés sans facture ni TVA, comme en franchise\u00a0: ${euros(rents)}. C’est juste pour un logement. Si le bail d’un local prévoit la TVA, elle manque ici\u00a0: contrepassez ces loyers sur leur relevé, puis établissez leurs factures avant de déposer.`
  );
}

/** Billed as they were paid out, sales may stand in a till's closing as well. */
function soldTwice({ billed_payouts: billed }: ReturnFacts): Remark {
  const sum = inAll(billed.map(({ amount }) => amount));
  return (
    billed.length > 0 &&
    `Ventes facturées d’après des versements par carte ou d’une plateforme\u00a0: ${sum} (${namesOf(billed)}). Si un récapitulatif les compte aussi, leur TVA serait payée deux fois\u00a0: ouvrez ces factures pour dire ce qu’il en est.`
  );
}

/**
 * Several months come out as one French list, with commas and a last "et", and the VAT of all of
 * them is told together.
 */
function declaredTwice({ declared_twice: told }: ReturnFacts): Remark {
  const months = new Intl.ListFormat("fr").format(told.map(({ month }) => monthLabel(month)));
  return (
    told.length > 0 &&
    `Ventes déclarées deux fois, avec leur facture et avec les recettes qui les comptent aussi (${months})\u00a0: cette déclaration vous rend leur TVA, ${inAll(told.map(({ vat }) => vat))}.`
  );
}

function receivedByMistake({ received_by_mistake: waiting }: ReturnFacts): Remark {
  return (
    waiting > 0 &&
    `${euros(waiting)} reçus par erreur ne sont pas rendus\u00a0: s’il s’agit de ventes, établissez leurs factures avant de déposer.`
  );
}

/** A till prints all that it sold: more than that belongs to another day's closing. */
function misplacedPayouts({ paid_beyond, wrong_answer }: ReturnFacts): Remark {
  const beyond = paid_beyond.filter(({ is_till, is_ahead }) => is_till && !is_ahead);
  const sum = inAll(beyond.map(({ amount }) => amount));
  // When an answer in the settings is wrong, wrongAnswerRemark speaks of it in the same list, so
  // the hint at invoices the till may lack is left out here. A payout without maybe_apart adds
  // nothing.
  const apart = wrong_answer ? [] : beyond.flatMap(({ maybe_apart }) => maybe_apart ?? []);
  const ofInvoices =
    apart.length > 0
      ? ` C’est aussi le montant de factures que la caisse est censée compter (${namesOf(apart)})\u00a0: si elle ne les a pas, leur TVA manque ici, dites-le (${inSettings}).`
      : "";
  return (
    beyond.length > 0 &&
    `Des versements dépassent de ${sum} les ventes de leur clôture (${namesOf(beyond)})\u00a0: ce sont des pourboires, un remboursement que la banque reprend ensuite, les ventes d’une plateforme que la caisse n’a pas, ou les versements d’un autre jour. Pour une plateforme, ajoutez son relevé puis corrigez le rapprochement\u00a0; pour un autre jour, vérifiez-le.${ofInvoices}`
  );
}

/** Told with the first return of a year; until then the share of the year before goes on. */
function vatShare({ form_code, cells, end_date, asks_vat_share }: ReturnFacts): Remark {
  const cell = shareCells[form_code] ?? "";
  // What goes on until the user answers: with no share known the VAT is deducted in full, with 80
  // in the cell it stays at 80 %.
  const meanwhile = isUnknown(cells, cell)
    ? "elle est déduite en entier"
    : `${amountIn(cells, cell)}\u00a0% sont déduits, comme avant`;
  return (
    asks_vat_share &&
    `Une partie de vos ventes est exonérée de TVA\u00a0: quelle part de la TVA de vos dépenses communes déduisez-vous en ${end_date.slice(0, 4)}\u00a0? C’est en général celle des ventes soumises à TVA, ou faites à l’étranger, dans toutes vos ventes, hors taxes. Sans réponse, ${meanwhile}. La part que vous indiquez (ligne ${cell}) s’applique à toutes les dépenses de l’année.`
  );
}

/** Boxes are rounded one by one; more than that means that a line of the books has no box. */
function gapWithBooks({ form_code, cells, vat_in_books, foreign_goods }: ReturnFacts): Remark {
  // The yearly return has no line for these.
  if (form_code !== "CA3" && foreign_goods) return false;
  // With 80 in that cell the return deducts less than the books do, and a gap would show though
  // both are right. A share of 100, or none, lets the comparison go on.
  const share = shareCells[form_code] ?? "";
  // The books hold all of what is deducted in part.
  if (!isUnknown(cells, share) && amountIn(cells, share) < 100) return false;
  const at = (...lines: string[]) =>
    lines.reduce((sum, line) => sum + amountIn(cells, `${line}_TAXE`), 0);
  const declared =
    form_code === "CA3"
      ? at("16") - at("5B") - at("19", "20", "21")
      : at("16", "18") - at("22", "23", "25") + at("21");
  const gap = declared - vat_in_books;
  // A gap of exactly 8 still passes as rounding, 9 is told, whichever of the two is higher.
  return (
    Math.abs(gap) > 8 &&
    `La TVA des comptes et celle de la déclaration diffèrent de ${euros(Math.abs(gap))}\u00a0: vérifiez le taux et la nature des opérations avant de déposer.`
  );
}
