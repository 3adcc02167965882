import type { PeriodRecord } from "../periods/load";
import { isSettled, type ObligationState } from "../periods/status";
import {
  type FiscalDeclarationRow,
  type FiscalObligationRow,
  isInstalment,
  type ObligationDeclarationStatus,
} from "../records/declarations";
import type { WorkFacts } from "./facts";

/** The version of a return that counts. */
export function newestDeclaration(
  declarations: readonly FiscalDeclarationRow[],
  periodId: string,
  formCode: string,
): FiscalDeclarationRow | undefined {
  return declarations.findLast(
    ({ period_id, form_code, state }) =>
      period_id === periodId && form_code === formCode && state !== "ARCHIVED",
  );
}

/** None while a return has to be corrected: its own state tells that. */
export function declarationStatus(
  obligation: ObligationState,
  declaration: FiscalDeclarationRow | undefined,
): ObligationDeclarationStatus | null {
  // An instalment of nothing is neither paid nor filed; a VAT return is filed all the same.
  const isNothing = isInstalment(obligation.form_code) && declaration?.payable === 0;
  if (isSettled(obligation)) {
    return obligation.status === "EXEMPT" || isNothing ? "exempt" : "filed";
  }
  switch (declaration?.state) {
    case undefined:
      return "not_computed";
    case "NEEDS_REVISION":
      return null;
    case "PREPARED":
      if (isNothing) return "not_due";
      return declaration.entry_count === 0 && declaration.payable === 0
        ? "file_zero"
        : "ready_to_submit";
    default:
      return "filed";
  }
}

const statusLabels: Readonly<Record<ObligationDeclarationStatus, string>> = {
  not_due: "Non dû",
  exempt: "Non dû",
  not_computed: "À préparer",
  ready_to_submit: "À déposer",
  file_zero: "À déposer à néant",
  filed: "Déposé",
};

/** What a period has to file, as the screens list it. */
export function obligationRows(period: PeriodRecord, facts: WorkFacts): FiscalObligationRow[] {
  return obligationsOf(period, facts).map((obligation): FiscalObligationRow => {
    const { form_code, due_date, status } = obligation;
    const declaration = newestDeclaration(facts.declarations, period.id, form_code);
    const declared = declarationStatus(obligation, declaration);
    return {
      form_code,
      form_label: facts.forms.get(form_code)?.label ?? form_code,
      due_date,
      period_id: period.id,
      status: isSettled(obligation) ? (status as "FILED" | "EXEMPT") : "PENDING",
      declaration_status: declared,
      declaration_status_label: declared && statusLabels[declared],
    };
  });
}

/** Before the kind of annual return is chosen, both stand there to choose from. */
function obligationsOf(
  { id, obligations }: PeriodRecord,
  { questions }: WorkFacts,
): readonly ObligationState[] {
  const undecided = questions.some(
    ({ period_id, code }) => period_id === id && code === "liasse_regime_choice",
  );
  const dated = obligations.find(({ form_code }) => form_code === "DAS2");
  if (!undecided || !dated) return obligations;
  const choices = ["LIASSE_RN", "LIASSE_RSI"].map(
    (form_code): ObligationState => ({ ...dated, form_code, status: "PENDING" }),
  );
  return [...obligations, ...choices];
}
