/*
 * Puts into words what the screens tell of declarations and periods: badges, the text where a
 * document is missing, the balance and the notices on figures. A row's badge starts from its
 * standing; `labelOf` may replace the words and lateness the tone. `returnBadges` and
 * `summaryBadges` gather single badges into lists and leave out those with nothing to say. Nothing
 * is kept between calls: each result follows from the arguments.
 */
import { isFormality, isInstalment } from "../../platform/accounting/records/declarations";
import type { PeriodStatus } from "../data/workflow/snapshot";
import { formatDate } from "../forms/document-values";
import { counted } from "../foundation/plural";
import type { Tone } from "../kit/tone";
import { formatAmount } from "../tables/amount";
import { formatDisplay } from "../tables/date-field/days";
import { partOfPeriod } from "./full-name";
import type { DeclarationRow, Standing } from "./rows";

export interface Badge {
  readonly label: string;
  /** None for what asks for nothing: it stands without a ground. */
  readonly tone?: Tone;
}

/**
 * The `Record` type demands an entry for each standing, so a new one doesn't compile until it has
 * a label and a tone. `to_prepare` and `unplanned` share their words and differ in tone alone.
 */
const standings: Readonly<Record<Standing, Required<Badge>>> = {
  not_due: { label: "Non dû", tone: "success" },
  filed: { label: "Déposé", tone: "success" },
  to_revise: { label: "À réviser", tone: "critical" },
  to_file: { label: "À déposer", tone: "warning" },
  to_prepare: { label: "À préparer", tone: "planned" },
  unplanned: { label: "À préparer", tone: "neutral" },
  to_choose: { label: "À confirmer", tone: "planned" },
  after_returns: { label: "En attente des déclarations", tone: "neutral" },
  later: { label: "En attente", tone: "neutral" },
};

/**
 * `DEPOT_COMPTES` is kept out, so its badge reads "À préparer" where that of a proof reads "À
 * générer".
 */
const isProof = (code: string) => isFormality(code) && code !== "DEPOT_COMPTES";

export function statusBadge(row: DeclarationRow): Required<Badge> {
  const { label, tone } = standings[row.standing];
  // Lateness leaves the words as they are: a late `to_file` row still says "À déposer" but turns
  // critical.
  return { label: labelOf(row) ?? label, tone: row.isLate ? "critical" : tone };
}

/**
 * Undefined leaves the label of the standing in place.
 */
function labelOf({ code, standing, obligation, obstacles }: DeclarationRow) {
  if (standing === "to_prepare") return isProof(code) ? "À générer" : undefined;
  if (standing !== "to_file") return undefined;
  // Obstacles outrank the label that came with the obligation. `||` turns an empty label into
  // undefined too, where `??` would show a badge without words.
  return obstacles ? "Incomplète" : obligation?.declaration_status_label || undefined;
}

/** What stands for a row's document as long as there is none to open. */
export function missingDocument({ code, standing }: DeclarationRow): string {
  // Asked before the kind of row, so a filed formality reads the same as a filed return.
  if (standing === "filed") return "Hors Tolvo";
  if (!isFormality(code)) return standing === "not_due" ? "Calculé vide" : "Aucun document";
  switch (standing) {
    case "not_due":
      return "Non requis";
    case "after_returns":
      return "Après déclarations";
    case "later":
      return "En attente";
    default:
      return isProof(code) ? "À générer" : "À préparer";
  }
}

/**
 * What the company pays or gets back with a return; of a correction, less what was paid before. Once the books say
 * something else, it has none until it is prepared again.
 */
export function balanceOf({
  standing,
  declaration,
}: Pick<DeclarationRow, "standing" | "declaration">) {
  // A row without a declaration gets null for all three, and so no balance.
  const { payable = null, carried = null, left_to_pay = null } = declaration ?? {};
  if (payable === null || standing === "not_due" || standing === "to_revise") return undefined;
  // The no-break space keeps the euro sign on the line of its amount.
  const told = (amount: number) => `${formatAmount(amount)}\u00a0€`;
  // With nothing to pay but 120 carried, the balance is a credit of 120, whatever `left_to_pay`
  // says.
  if (payable === 0 && carried) return { direction: "Crédit", amount: told(carried) };
  // `??` keeps a zero: 500 payable with 0 left is "Solde nul", not 500 to pay.
  const left = left_to_pay ?? payable;
  const direction = left > 0 ? "À payer" : left < 0 ? "À recevoir" : "Solde nul";
  // The direction tells the sign, so -80 shows as "À recevoir" with 80.
  return { direction, amount: told(Math.abs(left)) };
}

function periodBadge(
  { periodState, phase, declarable }: PeriodStatus,
  rows: readonly DeclarationRow[],
): Badge {
  if (periodState === "closed") return { label: "Clôturée", tone: "neutral" };
  if (phase === "managed_externally") return { label: "Gérée hors Tolvo", tone: "neutral" };
  // One filed row is enough, even if others are left, and it outranks `declarable`.
  if (rows.some(({ standing }) => standing === "filed")) {
    return { label: "Déclarée", tone: "success" };
  }
  if (declarable) return { label: "Déclarable", tone: "success" };
  const tone = phase === "prerequisites_pending" ? "warning" : "neutral";
  return { label: "Non déclarable", tone };
}

/** What stands beside the name of a return; its period where that isn't told otherwise. */
export const returnBadges = (row: DeclarationRow, period: string | undefined): Badge[] => [
  ...(period ? [{ label: partOfPeriod(row.label, period) ?? period }] : []),
  ...(row.dueDate ? [{ label: `Échéance ${formatDisplay(row.dueDate)}` }] : []),
  statusBadge(row),
];

/** What its figures don't say themselves: that they are others than in the PDF, or that one lacks. */
export function figuresNotice(
  { code, declaration, standing }: Pick<DeclarationRow, "code" | "declaration" | "standing">,
  waiting: number,
): string | undefined {
  if (!declaration) {
    // Begins with a space because it is joined to the sentence below. `counted` gets both forms of
    // "écriture attend", but the second verb must agree by hand: 1 "compte", 2 "comptent".
    const left =
      waiting > 0
        ? ` ${counted(waiting, "écriture attend", "écritures attendent")} votre validation et n’y ${waiting > 1 ? "comptent" : "compte"} pas.`
        : "";
    return `Aperçu des comptes d’aujourd’hui\u00a0: la déclaration n’est pas encore préparée.${left}`;
  }
  // Only a payable of null means that the amount isn't known; an instalment of 0 gets no such
  // notice.
  if (declaration.state === "PREPARED" && isInstalment(code) && declaration.payable === null) {
    return "Le montant à payer se calcule dès que vous indiquez ce qui manque. La question est fermée\u00a0? Préparez à nouveau la déclaration.";
  }
  if (declaration.state !== "NEEDS_REVISION" || standing === "filed") return undefined;
  // Once submitted, the PDF holds the figures that were filed; before that, only those of the last
  // preparation.
  const [since, kept] = declaration.submitted_at
    ? ["le dépôt", "ceux que vous avez déposés"]
    : ["la préparation", "les anciens"];
  return `Les comptes ont changé depuis ${since}\u00a0: voici leurs chiffres d’aujourd’hui. Le PDF garde ${kept}.`;
}

/** Of the whole company only how much there is. */
export function summaryBadges(
  end: string | null,
  status: PeriodStatus | null,
  rows: readonly DeclarationRow[],
): Badge[] {
  const count = rows.length;
  // With neither end nor status, only the count is left; without rows either, the list is empty.
  return [
    ...(end ? [{ label: `Période au ${formatDate(end)}` }] : []),
    ...(status ? [periodBadge(status, rows)] : []),
    ...(status?.closable ? [{ label: "Clôturable", tone: "success" } as const] : []),
    ...(count > 0 ? [{ label: counted(count, "élément") }] : []),
  ];
}
