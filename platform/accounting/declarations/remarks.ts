/*
 * Turns the facts gathered around one tax return into the French sentences that tell its user what
 * to check before filing. remarksOn looks up a function by the form code and puts the remarks that
 * fit whatever form in front of that function's list. A remark is a sentence or false, so the
 * lists keep their false entries until remarksOn drops them at the end. Many questions need both a
 * cause in the facts and a cell that is still unknown, which makes them go away once answered.
 * Nothing here changes the facts or keeps state between calls, so order only decides what is read
 * first.
 */
import { formatDay } from "../records/days";
import { toEuros, total } from "../records/money";
import {
  asksExemptDividends,
  asksHoldings,
  asksReducedRate,
  missingTaxes,
  partialVat,
  refusesReducedRate,
  takesReducedRate,
  untaxedSales,
  untoldLosses,
  untoldPartners,
} from "./amounts-to-tell";
import { amountIn, isUnknown } from "./cells";
import { neverPaidRemark } from "./never-paid-remark";
import { euros, figure, inAll, namesOf, percent, type Remark, unpaidBefore } from "./remark";
import type { ReturnFacts } from "./return-facts";
import { exemptDividends, exemptDividendsPlace, exemptionText } from "./subsidiary-dividends";
import { vatInstalment, vatReturn, yearlyVatReturn } from "./vat-remarks";

/** By the code of a form: the others need no look. */
const remarksOf: Readonly<Record<string, (facts: ReturnFacts) => readonly Remark[]>> = {
  CA3: vatReturn,
  CA12: yearlyVatReturn,
  "3514": vatInstalment,
  "2571": taxInstalment,
  "2572": taxBalance,
  "2065": (facts) => [reducedRate(facts), dividends(facts), ...paidToPartners(facts)],
  "2065BIS": paidToPartners,
  LIASSE_RSI: annualReturn,
  LIASSE_RN: annualReturn,
};

/** What the user has to look at before filing: everything that the books can't know for sure. */
export function remarksOn(facts: ReturnFacts): string[] {
  // General remarks come first: books that start too late, then an earlier return still to file or
  // correct, since both may make the rest pointless for now. A form that remarksOf doesn't list
  // adds nothing of its own and keeps these two.
  const remarks = [
    facts.precedes_books &&
      (facts.form_code === "3514"
        ? "Les comptes tenus ici commencent après cette échéance\u00a0: cet acompte a sans doute été payé ailleurs. Notez alors simplement son dépôt."
        : "Les comptes tenus ici commencent après cette période\u00a0: cette déclaration a sans doute été faite ailleurs."),
    unfiledBefore(facts),
    ...(remarksOf[facts.form_code]?.(facts) ?? []),
  ];
  // Only the exact value false is dropped. A condition must therefore end in a real boolean, as
  // `gifts > 0` does: a bare number would leave its 0 in the list that is shown.
  return remarks.filter((remark) => remark !== false);
}

function taxInstalment(facts: ReturnFacts): readonly Remark[] {
  const { cells } = facts;
  const amount = (ref: string) => amountIn(facts.cells, ref);
  // Each year becomes "de 2023", so that joining with " et celui " reads "l’impôt de 2023 et celui
  // de 2024". The text is used only while the cell "acompte" is unknown.
  const taxes = missingTaxes(facts).map(({ year }) => `de ${year}`);
  // What this instalment asks beyond a plain quarter of the reference tax. With a rank of 2, a
  // reference of 8000 and an instalment of 2600, it is 2600 - 2000 = 600. The first one has none
  // before it to catch up with, so it stays at 0. The remark needs more than 1 euro, so that
  // rounding alone doesn't set it off.
  const caughtUp = amount("rang") > 1 ? amount("acompte") - amount("impot_reference") / 4 : 0;
  return [
    isUnknown(cells, "acompte") &&
      `L’acompte ne peut pas être calculé\u00a0: il manque l’impôt ${taxes.join(" et celui ")} (relevé de solde 2572, case 15).`,
    caughtUp > 1 &&
      "Cet acompte dépasse le quart de l’impôt\u00a0: il rattrape ce qui manquait aux précédents, calculés avant que cet impôt soit connu.",
    amount("03") > 0 &&
      "Si vous attendez un bénéfice nettement plus faible cette année, vous pouvez réduire cet acompte.",
  ];
}

function taxBalance(facts: ReturnFacts): readonly Remark[] {
  const { cells } = facts;
  const amount = (ref: string) => amountIn(facts.cells, ref);
  // The remarks on the reduced rate and on dividends are shared with other forms, and otherTax
  // with the annual return, which passes it figures from the facts instead of cells. The limit for
  // the social contribution is strict: a tax exactly equal to it brings no remark. The one on
  // rents stops as soon as case 04 is told, while the one on money paid in excess stops when case
  // 13 holds an amount.
  return [
    otherTax(amount("charge_695"), amount("119")),
    reducedRate(facts),
    dividends(facts),
    giftsToTakeOff(facts),
    amount("impot_25") > 0 &&
      `La case de l’impôt au taux normal de ${percent(facts, "corporate_tax")} n’a pas de code ici\u00a0: reportez la base et l’impôt sur la ligne de ce nom.`,
    amount("15") > figure(facts, "social_contribution_tax") &&
      `L’impôt dépasse ${euros(figure(facts, "social_contribution_tax"))}\u00a0: une contribution sociale de ${percent(facts, "social_contribution")} est due en plus.`,
    facts.untaxed_rents > 0 &&
      isUnknown(cells, "04") &&
      `Vos loyers sans TVA sont de ${euros(facts.untaxed_rents)}\u00a0: une contribution de ${percent(facts, "rents_contribution")} est due en plus sur ceux des immeubles achevés depuis plus de quinze ans. Indiquez-la case 04.`,
    taxAskedAgain(facts),
    unpaidInstalments(facts),
    amount("12") > 0 &&
      amount("13") === 0 &&
      `Vous avez versé ${euros(amount("12"))} de trop\u00a0: leur remboursement est demandé (case 14), sauf si vous les gardez pour le prochain acompte (case 13).`,
  ];
}

function annualReturn(facts: ReturnFacts): readonly Remark[] {
  const { form_code, cells } = facts;
  // Takes the form beside the box, because an annual return gathers the cells of several forms,
  // such as 2033A, 2033B and 2053.
  const amount = (ref: string, form: string) => amountIn(cells, ref, form);
  // Both annual returns share this function, but their boxes have other names. The same name
  // serves to test whether the cell is unknown and to tell the user where to write, so the two
  // can't drift apart.
  const excess = form_code === "LIASSE_RN" ? "WE" : "318";
  const losses = untoldLosses(facts);
  // A null income_category means a company that pays its tax itself, hence the tests before the
  // remarks on sole traders and the like. tax_due is compared with null and not with 0 on purpose:
  // a tax of 0 still has to be checked against the 500 euros that the books may hold.
  return [
    facts.income_category !== null && ownReturns[facts.income_category],
    facts.income_category !== null &&
      amount("380", "2033B") + amount("A2", "2053") > 0 &&
      "Cotisations de l’exploitant\u00a0: la part de CSG et de CRDS qui n’est pas déductible (l’URSSAF l’indique) est à réintégrer.",
    facts.income_category === "BIC" &&
      !facts.has_partners &&
      facts.mileage > 0 &&
      `Vos ${euros(facts.mileage)} d’indemnités kilométriques suivent le barème officiel, prévu pour les salariés et les professions libérales\u00a0: un commerçant ou un artisan déduit en principe ses frais réels. Voyez-le avec votre service des impôts.`,
    facts.tax_due !== null && otherTax(facts.tax_booked, facts.tax_due),
    facts.unplaced_accounts.length > 0 &&
      `Aucune ligne du bilan ni du résultat ne compte ${accountNames(facts.unplaced_accounts)}\u00a0: passez leur solde à un compte plus précis, puis préparez à nouveau la liasse.`,
    losses !== undefined &&
      `Restait-il des pertes des années précédentes à déduire\u00a0? Elles ne sont pas connues ici (formulaire ${losses.form_code}, case ${losses.cell_ref}).`,
    dividends(facts),
    facts.waiting_capital > 0 &&
      `Le capital du bilan ne compte pas encore les ${euros(facts.waiting_capital)} versés par les associés\u00a0: saisissez-les avant de déposer («\u00a0Passer les apports au capital\u00a0», dans «\u00a0À faire\u00a0»).`,
    facts.untold_capital > 0 &&
      `Le bilan ne montre rien des ${euros(facts.untold_capital)} de capital inscrits dans les statuts\u00a0: si leur versement est noté comme un apport en compte courant, corrigez-le en «\u00a0Apport d’associé\u00a0»\u00a0; sinon, saisissez le capital au compte 101.`,
    vatOfYear(facts),
    facts.has_cars &&
      isUnknown(cells, excess) &&
      `Voitures de tourisme\u00a0: la part d’amortissement au-delà du plafond fiscal est à réintégrer case ${excess} (selon le prix et le taux de CO2).`,
    privateDrives(facts),
    facts.leased_cars > 0 &&
      "Voitures de tourisme en crédit-bail\u00a0: une part des loyers n’est pas déductible. Demandez-la au loueur, et ajoutez-la aux autres charges non déductibles.",
    amount("184", "2033A") !== 0 &&
      "Vous avez vendu une immobilisation\u00a0: le cadre III du formulaire 2033-C (plus et moins-values) n’est pas rempli ici, complétez-le.",
    chargedMachines(facts),
    neverPaidRemark(facts),
    ...notDeducted(facts),
    ...yearEnd(facts),
    untoldPartners(facts).length > 0 &&
      "Qui sont les associés, et combien de parts chacun détient-il\u00a0? Le tableau 2033-F le demande.",
    asksHoldings(facts) &&
      "L’entreprise détient-elle au moins 10\u00a0% d’une autre société\u00a0? Le tableau 2033-G le demande.",
    form_code === "LIASSE_RN" &&
      "Les tableaux 2054 à 2057, 2058-B, 2058-C et 2059 ne sont pas préparés ici\u00a0: remplissez-les sur le site de dépôt.",
  ];
}

/** Told in the annual return; the others follow from it. */
function dividends(facts: ReturnFacts): Remark {
  const { law, end_date, form_code, untold_dividends: received } = facts;
  // Worked out from the dividends received, under the law and the last day of the period, which
  // exemptionText gets as well: the amount and its explanation rest on the same figures. It is
  // computed even when asksExemptDividends then says that there is nothing to ask.
  const exempt = euros(exemptDividends(received, law, end_date));
  // Both annual returns have a code that starts with LIASSE, and they hold the box to fill in. On
  // the other forms the user is sent back to the annual return, so that the amount is told in one
  // place.
  const place = /^LIASSE/.test(form_code)
    ? `indiquez alors ${exempt} case ${exemptDividendsPlace(form_code).box}, sinon 0`
    : "indiquez-le d’abord dans la liasse fiscale, qui vous le demande";
  return asksExemptDividends(facts) && `${exemptionText(received, law, end_date)}\u00a0: ${place}.`;
}

/** The result counts the months before the books, which the balances told. */
function vatOfYear(facts: ReturnFacts): Remark {
  const { vat_before_balances: before, cells } = facts;
  // One piece of text for each box that partialVat names, with what the return counted since the
  // starting balances. The user adds the earlier months to it, and so has to see the amount that
  // is already there.
  const boxes = partialVat(facts).map(
    ({ cell_ref, what }) =>
      `${euros(amountIn(cells, cell_ref, "2033D"))} de ${what} (case ${cell_ref})`,
  );
  // Needs both a day when the balances were taken over and at least one box to complete. Two boxes
  // are joined by " et " and ask for "les totaux", a single one for "le total".
  return (
    before !== undefined &&
    boxes.length > 0 &&
    `Tableau 2033-D\u00a0: la TVA d’avant le ${formatDay(before.since)} y manque, car les soldes de départ ne la disent pas. Depuis, il compte ${boxes.join(" et ")}\u00a0: ajoutez-y celle de vos déclarations d’avant, et indiquez ${boxes.length > 1 ? "les totaux" : "le total"}.`
  );
}

/** A company's car is a benefit of who drives it: of a sole trader's only the work's share is a cost. */
function privateDrives(facts: ReturnFacts): Remark {
  const { has_cars, leased_cars, has_partners, income_category, form_code } = facts;
  // The box for various additions to the profit depends on the annual return. It goes unused for
  // BNC, whose users are told to add the private share to the result itself.
  const box = form_code === "LIASSE_RN" ? "WQ" : "330";
  return (
    !has_partners &&
    (has_cars || leased_cars > 0) &&
    `Votre voiture sert-elle aussi en privé\u00a0? La part privée de tous ses frais (carburant, assurance, entretien, amortissement ou loyers) n’est pas déductible\u00a0: ajoutez-la ${income_category === "BNC" ? "au résultat" : `aux réintégrations diverses (case ${box})`}.`
  );
}

/** Many small things may stand in one line of a bill: nobody is asked about each. */
function chargedMachines({ charged_equipment: charged }: ReturnFacts): Remark {
  // Summed before the length is tested; with an empty list the result is simply not shown.
  const sum = inAll(charged.map(({ amount }) => amount));
  return (
    charged.length > 0 &&
    `${sum} de petit matériel sont comptés en charge (${namesOf(charged)}). Un appareil à ce prix qui sert plus d’un an est une immobilisation\u00a0: ajoutez-la à sa facture.`
  );
}

/** A bill that a former accountant awaited counts twice, and what was paid ahead doesn't count at all. */
function notTakenBack({ carried, income_category }: ReturnFacts): Remark {
  // The amounts held on one account are added up first, and only the total loses its sign: 300 and
  // -100 give 200, not 400. The sentence speaks of what was left over, whichever side of the
  // account it stands on.
  const told = carried.map(
    ({ account, held }) =>
      `${euros(Math.abs(toEuros(total(held.map(({ amount }) => amount)))))} sur le compte ${account}`,
  );
  // BNC is left out because it counts what was paid in its year, so nothing is set aside to be
  // taken back. ListFormat puts commas and a last "et" between the accounts.
  return (
    told.length > 0 &&
    income_category !== "BNC" &&
    `L’exercice précédent a laissé ${new Intl.ListFormat("fr").format(told)}, et rien ne le reprend\u00a0: le résultat en est faussé, sauf si cela concerne une autre année. Voyez «\u00a0Reprendre les régularisations de l’exercice précédent\u00a0», dans «\u00a0À faire\u00a0», avant de déposer.`
  );
}

/** What belongs to the year though its papers came later, or never will. */
function yearEnd(facts: ReturnFacts): Remark[] {
  const { cells, later_credit_notes, billed_anew_later, sales_across: across } = facts;
  const untaxed = untaxedSales(facts);
  // Each pair ties a box to its form. One box above 0 is enough.
  const isAny = (...boxes: readonly (readonly [ref: string, form: string])[]) =>
    boxes.some(([ref, form]) => amountIn(cells, ref, form) > 0);
  // Stock is asked about only while nobody has counted it, and only if one of these boxes shows an
  // amount. Pairs from 2033B and 2052 stand side by side so that the same test serves either set
  // of forms.
  const asksStock =
    !facts.stock_counted &&
    isAny(["234", "2033B"], ["238", "2033B"], ["FS", "2052"], ["FU", "2052"]);
  // What was paid counts in its year: nothing is set aside for another one.
  const countsPayments = facts.income_category === "BNC";
  // Starts with a space because it is glued to the last word of the sentence on sales. Without
  // credit notes it is empty, and the full stop follows that word directly.
  const since =
    later_credit_notes > 0
      ? ` (des avoirs de ${euros(later_credit_notes)} hors taxes datent des trois mois suivants)`
      : "";
  // One of the two texts that start with "Vérifiez" is always in this list, so an annual return
  // has at least one remark. The shorter one is for BNC, which also skips the check of unbilled
  // work and of sales billed ahead.
  return [
    notTakenBack(facts),
    facts.lacks_first_stock &&
      "Le stock que vous aviez déjà le premier jour de l’exercice manque, et le bénéfice est trop élevé d’autant\u00a0: saisissez-le par une opération diverse «\u00a0Stock du premier jour\u00a0».",
    across !== undefined &&
      untaxed !== undefined &&
      `Des ventes facturées avant le ${formatDay(across.since)} n’étaient pas encore payées ce jour-là\u00a0: ${euros(across.never_taxed)} hors taxes. Le régime micro ne les a pas comptées, ce résultat non plus\u00a0: ajoutez-les aux réintégrations diverses (case ${untaxed.form_code === "2058A" ? "WQ" : "330"}).`,
    countsPayments
      ? "Vérifiez les dons, les dépenses personnelles et une exonération (zone aidée)\u00a0: la comptabilité ne connaît pas tout."
      : `Vérifiez ${asksStock ? "ce qui restait en stock le dernier jour, " : ""}les charges payées d’avance, les factures à recevoir, ${facts.pays_staff ? "les congés payés dus aux salariés, " : ""}les dons, les dépenses personnelles, une exonération (zone aidée, jeune entreprise) et les sommes dues à plus d’un an\u00a0: la comptabilité ne connaît pas tout.`,
    !countsPayments &&
      `Vérifiez aussi vos ventes\u00a0: le travail fait et pas encore facturé, ce qui est déjà facturé pour l’année suivante, et les avoirs à faire sur les ventes de cet exercice${since}.`,
    billed_anew_later > 0 &&
      `Des ventes de cet exercice ont été refacturées après sa fin, pour ${euros(billed_anew_later)} hors taxes : il y manque. Ajoutez-les par une opération diverse « Produit à recevoir ».`,
  ];
}

/** What the books show a reason for, and the tax office may see otherwise. */
function notDeducted(facts: ReturnFacts): Remark[] {
  const { cells, form_code, provisions, partners_interest, income_category, last_return } = facts;
  // The order has to be the same in both lists: provisions, partners' interest, the loss, then the
  // loss carried back. The first name may carry its form in brackets, which is meant for the
  // reader.
  const [provided, interest, loss, carriedBack] =
    form_code === "LIASSE_RSI"
      ? (["780 (2033-D)", "247", "354", "356"] as const)
      : (["WI", "XZ", "XJ", "ZL"] as const);
  // Cuts the name at its first space before looking for the cell: "780 (2033-D)" becomes "780",
  // while "WI" stays as it is. Without this, the name with brackets would be looked up as if it
  // were the box.
  const isOpen = (box: string) => isUnknown(cells, box.replace(/ .*/, ""));
  // The first two questions need an amount in the books and a box still unknown. The last one is
  // only for companies that pay their own tax, and needs a loss in this return as well as an
  // earlier return to carry it back to.
  return [
    provisions > 0 &&
      isOpen(provided) &&
      `Vous avez constitué ${euros(provisions)} de provisions\u00a0: sont-elles déductibles de l’impôt\u00a0? Sinon, indiquez-les case ${provided}.`,
    partners_interest > 0 &&
      isOpen(interest) &&
      `À quel taux les comptes courants des associés sont-ils rémunérés\u00a0? Des ${euros(partners_interest)} d’intérêts, la part au-delà du taux admis est à réintégrer case ${interest}.`,
    income_category === null &&
      last_return !== undefined &&
      amountIn(cells, loss) > 0 &&
      isOpen(carriedBack) &&
      `Voulez-vous déduire cette perte du bénéfice de l’année précédente\u00a0? Indiquez-la case ${carriedBack}\u00a0; sinon elle est reportée.`,
  ];
}

/** Gifts are added to the profit, and a part of them comes off the tax instead. */
function giftsToTakeOff(facts: ReturnFacts): Remark {
  const { cells, gifts } = facts;
  const most = figure(facts, "donations_limit");
  const limit =
    gifts > most ? `, dans la limite de ${euros(most)} ou de 0,5\u00a0% des ventes` : "";
  // The rate is a percentage, hence the division by 100, and the result is in whole euros: at 60,
  // gifts of 333 give 199.8, shown as 200. The limit doesn't lower this figure; it is told beside
  // it when the gifts exceed the fixed amount.
  const back = Math.round((gifts * figure(facts, "donations")) / 100);
  return (
    gifts > 0 &&
    isUnknown(cells, "35") &&
    `Avez-vous fait un don à une association\u00a0? ${euros(gifts)} de dons sont comptés ici\u00a0: s’ils y ouvrent droit, ajoutez-les au bénéfice dans la liasse et indiquez ${percent(facts, "donations")} de leur montant (${euros(back)}${limit}) case 35.`
  );
}

/**
 * Serves 2065BIS alone and is spread into the list of 2065. Each question rests on its own cell,
 * so answering one leaves the other in place.
 */
function paidToPartners(facts: ReturnFacts): Remark[] {
  const { cells, partners_interest, pays_managers } = facts;
  return [
    partners_interest > 0 &&
      isUnknown(cells, "interets_comptes_courants") &&
      `Annexe 2065 bis\u00a0: quels intérêts les associés ont-ils reçus pour leurs comptes courants\u00a0? ${euros(partners_interest)} sont comptabilisés.`,
    pays_managers &&
      isUnknown(cells, "remunerations") &&
      "Annexe 2065 bis\u00a0: quelles rémunérations nettes les gérants et associés ont-ils reçues\u00a0?",
  ];
}

/** What people are taxed by has its own return, by the kind of their income. */
const ownReturns: Readonly<Record<NonNullable<ReturnFacts["income_category"]>, string>> = {
  BIC: "Cette liasse accompagne la déclaration 2031, qui n’est pas préparée ici.",
  BNC: "Une activité libérale déclare son résultat par le formulaire 2035 à la place de ceux-ci\u00a0: il n’est pas préparé ici.",
  BA: "Une activité agricole a ses propres formulaires à la place de ceux-ci\u00a0: ils ne sont pas préparés ici.",
  SCI: "Une société immobilière déclare ses loyers par le formulaire 2072 à la place de ceux-ci\u00a0: il n’est pas préparé ici.",
};

/**
 * The only caller checks first that there are codes, so an empty list isn't provided for. One code
 * gives "le compte 471", two give "les comptes 471, 580".
 */
const accountNames = (codes: readonly string[]) =>
  `${codes.length > 1 ? "les comptes" : "le compte"} ${codes.join(", ")}`;

function reducedRate(facts: ReturnFacts): Remark {
  const { cells, unpaid_capital: unpaid, reduced_rate_told } = facts;
  const rate = `Le taux réduit de ${percent(facts, "reduced_corporate_tax")}`;
  const hasProfit = amountIn(cells, "benefice_25") + amountIn(cells, "base_25") > 0;
  // Unpaid capital is looked at before the user's answer, since it speaks against the rate
  // whatever was said. If the rate is applied all the same, the remark is always shown. If it
  // isn't, it is shown only when there is a profit to tax and the user hasn't answered yet;
  // otherwise the cases below decide.
  if (unpaid > 0 && (takesReducedRate(facts) || (hasProfit && !reduced_rate_told))) {
    const outcome = takesReducedRate(facts)
      ? "Indiquez que vous n’y avez pas droit."
      : "Il n’est donc pas appliqué.";
    return `${rate} demande un capital entièrement versé\u00a0: d’après vos comptes, ${euros(unpaid)} ne l’étaient pas à la fin de l’exercice. ${outcome}`;
  }
  // Must come before the question below: once the user has refused the rate, the remark confirms
  // that answer instead of asking again.
  if (refusesReducedRate(facts)) return `${rate} n’est pas appliqué, d’après votre réponse.`;
  return asksReducedRate(facts) && `${rate} est supposé\u00a0: y avez-vous droit\u00a0?`;
}

export function unfiledBefore({ last_return }: ReturnFacts): Remark {
  // No remark without a known earlier return, nor for one that is filed. Of the two states left,
  // "missing" is still to be filed and "outdated" is to be corrected.
  if (!last_return || last_return.state === "filed") return false;
  const due = last_return.state === "missing" ? "déposer" : "corriger";
  return `La déclaration précédente (${last_return.label}) reste à ${due}\u00a0: commencez par elle, car ses montants peuvent compter dans celle-ci.`;
}

function taxAskedAgain(facts: ReturnFacts): Remark {
  // Gives the start of the sentence, or false when there is nothing to say. What the user has
  // already told in the cell "deja_verse" is passed along to be taken into account.
  const unpaid = unpaidBefore(facts, amountIn(facts.cells, "deja_verse"));
  return (
    unpaid &&
    `${unpaid}, et celle-ci les demande à nouveau\u00a0: s’ils le sont, indiquez-le avant de la déposer (ligne «\u00a0Versé avec la déclaration que celle-ci corrige\u00a0»).`
  );
}

/** Noted as filed, but never paid, or paid from an account whose statement is missing. */
function unpaidInstalments({ cells, instalments_filed: filed }: ReturnFacts): Remark {
  // Filed instalments less those that box 69 takes off: 3000 filed and 2000 in the box leave 1000
  // to explain. Less than one euro is ignored, and so is a negative difference.
  const unpaid = filed - amountIn(cells, "69");
  return (
    unpaid >= 1 &&
    `${euros(unpaid)} d’acomptes déposés ne sont pas payés d’après vos comptes, et ne se déduisent pas ici\u00a0: s’ils le sont, ajoutez le relevé qui les montre ou rapprochez-les avant de déposer.`
  );
}

/** Credits for gifts and research are taken off the charge too. */
function otherTax(booked: number, due: number): Remark {
  // Tested first, because with nothing booked there is no entry to correct: the tax has to be
  // calculated instead. A tax of up to 1 euro passes here and below without a remark.
  if (booked === 0 && due > 1) {
    return `L’impôt de ${euros(due)} n’est pas encore dans les comptes\u00a0: calculez-le avant de déposer («\u00a0Calculer l’impôt sur les sociétés\u00a0», dans «\u00a0À faire\u00a0»).`;
  }
  // Works in both directions, and lets a gap of 1 euro pass as rounding: 1000 booked for 1001 due
  // says nothing, 1002 does. A tax booked while 0 is due ends up here too.
  return (
    Math.abs(booked - due) > 1 &&
    `L’impôt calculé est de ${euros(due)}, celui des comptes (695) de ${euros(booked)}\u00a0: corrigez l’écriture avant de déposer (un exercice déjà clôturé se réouvre dans les paramètres).`
  );
}
