import { createMemo } from "solid-js";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import { todayIso } from "../../../platform/accounting/records/days";
import { unknownPayer } from "../../../platform/accounting/records/takings";
import { answerOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import { listOf } from "../../foundation/values";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { showToast } from "../../kit/toast/toast";
import { formatAmount } from "../../tables/amount";
import { isWaitingForPiece } from "../records/statement";
import { counterpartLines } from "./counterpart-lines";
import { counterpartKinds, type Known } from "./counterparts";
import { explain } from "./explain";
import { MovementRemarks } from "./movement-remarks";
import {
  companySql,
  managersSql,
  OPEN_MOVEMENTS_SQL,
  payablePiecesSql,
  payerSql,
  taxDebtsSql,
  UNPAID_CAPITAL_SQL,
  usualCategorySql,
} from "./reconciliation-sql";
import { createSeen, createSettling } from "./settle-once";
import { SettlementForm } from "./settlement-form";
import type { SettlementLine } from "./settlement-lines";
import type { Suggestion } from "./suggestions/suggestion";
import { closingsBeside, suggestionsFor } from "./suggestions/suggestions";

const FROM_HERE = "depuis le relevé bancaire";

/** Says what a movement of a statement was for, or says it anew. */
export function MovementDialog(props: {
  readonly statementId: string;
  readonly movement: BankTransactionRecord;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  const { movement } = props;
  const [seen, look] = createSeen(() => ({
    group: database
      .documentDetail(props.statementId)
      ?.reconciliation_groups?.find((one) => one.txn_id === movement.id && !isWaitingForPiece(one)),
  }));
  const group = () => seen()?.group;
  const payable = database.rows(payablePiecesSql(movement));
  const open = database.rows(OPEN_MOVEMENTS_SQL);
  const [pieces, lookAtPieces] = createSeen(payable.value);
  const [movements, lookAtMovements] = createSeen(open.value);
  const categories = database.reading(
    "categories without piece",
    async () =>
      answerOrThrow(
        await database.callAction("reconciliation_action", "LIST_DIRECT_CATEGORIES", {}),
      ).categories,
  );
  const usual = database.rows(usualCategorySql(movement.id));
  const managers = database.rows(managersSql(movement.operation_date ?? todayIso()));
  const capital = database.rows(UNPAID_CAPITAL_SQL);
  const payers = database.rows(payerSql(movement.id));
  const taxes = database.rows(taxDebtsSql(movement));
  const company = database.rows(companySql(movement.operation_date ?? todayIso()));
  const known = (): Known => ({
    pieces: pieces(),
    movements: movements(),
    categories: categories.value(),
    usual: usual.value(),
    managers: managers.value(),
    unpaidCapital: capital.value() && (capital.value()?.[0]?.left ?? 0),
    payer: payers.value() && (payers.value()?.[0] ?? unknownPayer),
    taxes: taxes.value(),
    company: company.value() && (company.value()?.[0]?.name ?? ""),
    microYear: company.value() && (company.value()?.[0]?.micro_year ?? null),
    hasTill: company.value() && (company.value()?.[0]?.has_till ?? false),
    hasStaff: company.value() && (company.value()?.[0]?.has_staff ?? true),
  });
  const kinds = createMemo(() => counterpartKinds(known(), movement, group()));
  const justification = () => {
    const stored = group()?.metadata.justification;
    return stored?.endsWith(FROM_HERE) ? undefined : stored;
  };
  const initialLines = createMemo(() => {
    const stored = group();
    return stored ? counterpartLines(stored) : [{ kind: "PIECE", choice: "", amount: "" }];
  });
  /** All at once, or the likeliest would come last and push the others away. */
  const suggestions = () =>
    group() || Object.values(known()).includes(undefined)
      ? undefined
      : suggestionsFor(known(), movement);
  const closings = createMemo(
    () => suggestions() && closingsBeside(known(), movement, suggestions()),
  );

  const isUnexplained = () => suggestions()?.every(({ isDoubtful }) => isDoubtful) ?? false;
  const isBelow = ({ isLast }: Suggestion) => isLast && isUnexplained();

  const settle = createSettling({
    onOutdated() {
      look();
      lookAtPieces();
      lookAtMovements();
    },
    leave: dialog.close,
  });
  async function submit(lines: readonly SettlementLine[], typed: string) {
    const reason = `${group() ? "Modifié" : "Confirmé"} ${FROM_HERE}`;
    const told = { movement, group: group(), pieces: pieces() ?? [], lines };
    const answer = await settle((books) => explain(books, told, typed || reason));
    if (!answer) return;
    const changed = lines.length > 0 ? "Contreparties mises à jour" : "Rapprochement supprimé";
    showToast({
      variant: "success",
      title: told.group ? changed : "Opération rapprochée",
      description: "to_check" in answer ? listOf<string>(answer.to_check).join("\n") : undefined,
    });
    dialog.close();
  }
  return (
    <TolvoDialog
      lang="fr"
      title={group() ? "Gérer le rapprochement" : "Rapprocher l'opération"}
      description={`${movement.label} · ${formatAmount(movement.amount)}`}
      variant="form"
      size="large"
      focus="dialog"
    >
      <TolvoDialogBody>
        <SettlementForm
          subject={movement.id}
          kinds={kinds()}
          initialLines={initialLines()}
          isStored={group() !== undefined}
          justification={justification()}
          expected={Math.abs(movement.amount)}
          expectedLabel="Mouvement"
          isLimited
          suggestions={suggestions()?.filter((one) => !isBelow(one))}
          readings={[payable, open, categories]}
          remark={(lines, take) => (
            <MovementRemarks
              movement={movement}
              lines={lines}
              kinds={kinds()}
              pieces={pieces()}
              group={group()}
              isUnexplained={isUnexplained()}
              payer={known().payer}
              closings={closings()}
              paidBefore={suggestions()?.filter(isBelow) ?? []}
              onTake={take}
            />
          )}
          onSubmit={submit}
          onBack={dialog.close}
        />
      </TolvoDialogBody>
    </TolvoDialog>
  );
}
