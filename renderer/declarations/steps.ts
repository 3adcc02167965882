import {
  type FiscalDeclarationRow,
  isFormality,
  isInstalment,
} from "../../platform/accounting/records/declarations";
import { balanceOf } from "./badges";
import type { DeclarationRow } from "./rows";

/** What the user can do for a return; nothing leaves this machine by it. */
export type Step =
  | "choose"
  | "prepare"
  | "prepare_again"
  | "correct"
  | "submit"
  /** It was sent before the books changed. */
  | "submit_as_sent"
  /** Nothing is to be paid or sent: it is only noted. */
  | "file_away"
  /** A formality that was done elsewhere. */
  | "tell_filed"
  /** Nothing of its whole year is expected here. */
  | "kept_elsewhere";

type Prepared = Pick<FiscalDeclarationRow, "form_code" | "submitted_at" | "payable"> & {
  readonly state: string | undefined;
};

/** The steps that a prepared return allows, the usual one first. */
export function stepsWith({ form_code, state, submitted_at, payable }: Prepared): readonly Step[] {
  switch (state) {
    case "PREPARED":
      // What was missing for its amount may be known by now.
      return isInstalment(form_code) && payable === null ? ["prepare_again", "submit"] : ["submit"];
    case "NEEDS_REVISION":
      return submitted_at ? ["correct"] : ["prepare_again", "submit_as_sent"];
    case "SUBMITTED":
    case "RECTIFIED":
      // Also where nothing changed: it may have been noted by mistake.
      return submitted_at ? ["correct"] : [];
    default:
      return [];
  }
}

/** The steps that a row allows, the usual one first. */
export function stepsFor(row: DeclarationRow): readonly Step[] {
  const { code, standing, declaration, obligation } = row;
  switch (standing) {
    case "to_choose":
      return ["choose"];
    case "to_prepare":
      return isFormality(code) ? ["prepare", "tell_filed"] : ["prepare"];
    case "unplanned":
      return ["prepare", "kept_elsewhere"];
    case "not_due":
      return declaration?.state === "PREPARED" && obligation?.status !== "EXEMPT"
        ? ["file_away"]
        : [];
    case "to_revise":
    case "to_file":
    case "filed":
      return declaration ? stepsWith(declaration) : [];
    default:
      return [];
  }
}

/** What comes next for a row: nothing once it is filed. */
export const nextStep = (row: DeclarationRow): Step | undefined =>
  row.standing === "filed" ? undefined : stepsFor(row)[0];

const labels: Readonly<Record<Step, string>> = {
  choose: "Confirmer le régime",
  prepare: "Préparer",
  prepare_again: "Préparer à nouveau",
  correct: "Préparer la rectificative",
  submit: "Déposer",
  submit_as_sent: "Déjà déposée",
  file_away: "Classer",
  tell_filed: "J'ai déposé",
  kept_elsewhere: "Géré hors Tolvo",
};

export function stepLabel(
  step: Step,
  { code, declaration }: Pick<DeclarationRow, "code" | "declaration">,
): string {
  if (step === "submit_as_sent") {
    const { direction, amount } = balanceOf({ standing: "to_file", declaration }) ?? {};
    if (!amount || !declaration?.payable) return labels[step];
    return `${labels[step]}\u00a0: ${amount}${direction === "À payer" ? "" : " à recevoir"}`;
  }
  if (step !== "prepare" || !isFormality(code)) return labels[step];
  return code === "DEPOT_COMPTES" ? "Préparer le dossier" : "Générer la preuve";
}

/** What a notice says once it is done. */
export const stepDone: Readonly<Record<Step, string>> = {
  choose: "Régime confirmé",
  prepare: "Déclaration préparée",
  prepare_again: "Déclaration préparée",
  correct: "Rectificative préparée",
  submit: "Déclaration déposée",
  submit_as_sent: "Déclaration déposée",
  file_away: "Déclaration classée",
  tell_filed: "Dépôt enregistré",
  kept_elsewhere: "Géré hors Tolvo",
};
