import { Show } from "solid-js";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { toldOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import { listOf } from "../../foundation/values";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { showToast } from "../../kit/toast/toast";
import { formatAmount } from "../../tables/amount";
import { counterpartKinds, counterpartLines, type Known } from "./counterparts";
import { explain } from "./explain";
import { OPEN_MOVEMENTS_SQL, payablePiecesSql, usualCategorySql } from "./reconciliation-sql";
import { createSettling } from "./settle-once";
import { SettlementForm } from "./settlement-form";
import { restOf, type SettlementLine } from "./settlement-lines";
import { suggestionsFor } from "./suggestions";

/** Says what a movement of a statement was for, or says it anew. */
export function MovementDialog(props: {
  readonly statementId: string;
  readonly movement: BankTransactionRecord;
  readonly group?: ReconciliationGroup | undefined;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  const { movement, group } = props;
  const pieces = database.rows(payablePiecesSql(movement));
  const movements = database.rows(OPEN_MOVEMENTS_SQL);
  const categories = database.reading(
    "categories without piece",
    async () =>
      toldOrThrow(await database.callAction("reconciliation_action", "LIST_DIRECT_CATEGORIES", {}))
        .categories,
  );
  const usual = database.rows(usualCategorySql(movement.id));
  const known = (): Known => ({
    pieces: pieces.value(),
    movements: movements.value(),
    categories: categories.value(),
    usual: usual.value(),
  });
  const kinds = () => counterpartKinds(known(), movement, group);
  /** Where the books put what the lines leave open. */
  const Remark = (lines: readonly SettlementLine[]) => {
    const told = lines.filter(({ choice }) => choice);
    const isOpen = told.length > 0 && restOf(kinds(), lines, Math.abs(movement.amount)) !== 0;
    const place = told.some(({ kind }) => kind === "PIECE")
      ? "au compte du tiers"
      : "sur le compte d'attente 471";
    return <Show when={isOpen}>{<small>L'écart restera ouvert {place}.</small>}</Show>;
  };
  /** All at once, or the likeliest would come last and push the others away. */
  const suggestions = () =>
    group || Object.values(known()).includes(undefined) ? [] : suggestionsFor(known(), movement);

  const settle = createSettling({
    docId: props.statementId,
    isAbout: ({ txn_id }) => txn_id === movement.id,
    leave: dialog.close,
  });
  async function submit(lines: readonly SettlementLine[], typed: string) {
    const reason = `${group ? "Modifié" : "Confirmé"} depuis le relevé bancaire`;
    const told = { movement, group, pieces: pieces.value() ?? [], lines };
    const answer = await settle((books) => explain(books, told, typed || reason));
    if (!answer) return;
    const changed = lines.length > 0 ? "Contreparties mises à jour" : "Rapprochement supprimé";
    showToast({
      variant: "success",
      title: group ? changed : "Opération rapprochée",
      description: "to_check" in answer ? listOf<string>(answer.to_check).join("\n") : undefined,
    });
    dialog.close();
  }
  return (
    <TolvoDialog
      title={group ? "Gérer le rapprochement" : "Rapprocher l'opération"}
      description={`${movement.label} · ${formatAmount(movement.amount)}`}
      variant="form"
      size="large"
      focus="dialog"
    >
      <TolvoDialogBody>
        <SettlementForm
          kinds={kinds()}
          initialLines={
            group ? counterpartLines(group) : [{ kind: "PIECE", choice: "", amount: "" }]
          }
          isStored={group !== undefined}
          expected={Math.abs(movement.amount)}
          expectedLabel="Mouvement"
          suggestions={suggestions()}
          remark={Remark}
          onSubmit={submit}
          onBack={dialog.close}
        />
      </TolvoDialogBody>
    </TolvoDialog>
  );
}
