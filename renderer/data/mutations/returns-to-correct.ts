import type { ReturnToCorrect } from "../../../platform/accounting/records/changes";
import { listOf, recordOf } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { showToast } from "../../kit/toast/toast";

/** Whoever changes what a filed return rests on hears it at once, wherever it was done. */
export function tellReturnsToCorrect(answer: unknown) {
  const { effects } = recordOf(answer);
  const returns = listOf<ReturnToCorrect>(recordOf(effects).returns_to_correct);
  const [first] = returns;
  if (!first) return;
  const open = () =>
    announce("tolvo-open-declarations", { periodId: first.period_id, formCode: first.form_code });
  const names = [...new Set(returns.map(({ label }) => label))].join(", ");
  const several = returns.length > 1 ? "s" : "";
  showToast({
    icon: "warning",
    title: `Déclaration${several} à corriger`,
    // Whoever takes a piece back to put it right has it in his books again with the next click.
    description: `${names}\u00a0: déposée${several} sans ce changement. Finissez vos corrections\u00a0: «\u00a0À faire\u00a0» dit ensuite s’il faut une rectificative.`,
    duration: 12_000,
    actions: [{ label: several ? "Voir la première" : "Voir la déclaration", onClick: open }],
  });
}
