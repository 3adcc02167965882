/*
 * Opens the form in which a bank movement is matched, or its match is changed. The group seen in
 * the statement decides which: with one, its lines fill the form and nothing is proposed; without
 * one, proposals are worked out from the known facts and shared out between the form and the
 * remarks below it. Submitted lines pass through `settle` to `explain`, which picks the change to
 * the books, and the dialog closes once an answer is there.
 */
import { createMemo } from "solid-js";
import { closingsBeside } from "../../../platform/accounting/proposals/paid-out";
import { isDoubtful } from "../../../platform/accounting/proposals/proposal";
import { proposalsFor } from "../../../platform/accounting/proposals/proposals";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import { remarksOf } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import { tellUndoable } from "../../forms/tell-answered";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { showToast } from "../../kit/toast/toast";
import { formatAmount } from "../../tables/amount";
import { isWaitingForPiece } from "../records/statement";
import { counterpartLines } from "./counterpart-lines";
import { counterpartKinds } from "./counterparts";
import { explain } from "./explain";
import { createKnown } from "./known";
import { MovementRemarks } from "./movement-remarks";
import { createSeen, createSettling } from "./settle-once";
import { SettlementForm } from "./settlement-form";
import type { SettlementLine } from "./settlement-lines";
import { type Suggestion, suggestionOf } from "./suggestion";

/**
 * Ends each reason that the dialog writes by itself and also serves to recognise it later. With
 * another wording, reasons stored before would show up as if the user had typed them.
 */
const FROM_HERE = "depuis le relevé bancaire";

/** Says what a movement of a statement was for, or says it anew. */
export function MovementDialog(props: {
  readonly statementId: string;
  readonly movement: BankTransactionRecord;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  // Taken once, so the dialog stays with the movement that it was opened for.
  const { movement } = props;
  // A group that still waits for its piece is passed over, so such a movement opens like one
  // without a match.
  const [seen, look] = createSeen(() => ({
    group: database
      .documentDetail(props.statementId)
      ?.reconciliation_groups?.find((one) => one.txn_id === movement.id && !isWaitingForPiece(one)),
  }));
  const group = () => seen()?.group;
  const known = createKnown(movement);
  const pieces = () => known.choosable().pieces;
  const kinds = createMemo(() => counterpartKinds(known.choosable(), movement, group()));
  // A reason such as "Confirmé depuis le relevé bancaire" is not given back to the form. The field
  // stays empty, and the next submit writes "Modifié" instead of keeping the old word.
  const justification = () => {
    const stored = group()?.metadata.justification;
    return stored?.endsWith(FROM_HERE) ? undefined : stored;
  };
  // Without a group, the form starts with one empty line for a piece.
  const initialLines = createMemo(() => {
    const stored = group();
    return stored ? counterpartLines(stored) : [{ kind: "PIECE", choice: "", amount: "" }];
  });
  // Undefined has two causes: facts still being read, or a group that already explains the
  // movement. Everything derived below inherits this.
  const proposals = createMemo(() => {
    const all = known.all();
    return all && !group() ? proposalsFor(all, movement) : undefined;
  });
  const suggestions = createMemo(() => proposals()?.map(suggestionOf));
  // "above" is passed on as it is, since it says that the closings are already among the
  // proposals. Only a list is turned into suggestions.
  const closings = createMemo(() => {
    const [all, proposed] = [known.all(), proposals()];
    const found = all && proposed && closingsBeside(all, movement, proposed);
    return found === "above" ? found : found?.map(suggestionOf);
  });
  // No proposals at all also counts as unexplained, as `every` holds for an empty list. While
  // proposals are undefined it is false, so the question doesn't appear too early.
  const isUnexplained = () => suggestions()?.every(isDoubtful) ?? false;
  const isWaiting = () =>
    known.choosable().movements?.some(({ id, waits }) => id === movement.id && waits) ?? false;
  const isFormerAbove = () =>
    suggestions()?.some(({ lines }) => lines.some(({ choice }) => choice === "avant_reprise"));
  // Splits the suggestions in two: these go to the remarks as `paidBefore`, the others to the
  // form. As soon as one proposal isn't doubtful, the last ones stay in the form too.
  const isBelow = ({ state }: Suggestion) => state === "last" && isUnexplained();

  // When the books have changed since they were seen, the group and the known pieces must both be
  // looked at again; one without the other would mix two states.
  const settle = createSettling({
    onOutdated() {
      look();
      known.lookAgain();
    },
    leave: dialog.close,
  });
  async function submit(lines: readonly SettlementLine[], typed: string, insured?: number) {
    const reason = `${group() ? "Modifié" : "Confirmé"} ${FROM_HERE}`;
    // Fixed before the call, so the title of the toast below goes by the group that was there at
    // submit, even if the view changes meanwhile.
    const told = { movement, group: group(), pieces: pieces() ?? [], lines, insured };
    const answer = await settle((books) => explain(books, told, typed || reason));
    // Without an answer nothing is announced and the dialog isn't closed from here.
    if (!answer) return;
    const remarks = remarksOf(answer);
    // Submitting no lines is told as a removal, with a way to undo it.
    if (lines.length === 0) tellUndoable(database, answer, "Rapprochement supprimé");
    else
      showToast({
        variant: "success",
        title: told.group ? "Contreparties mises à jour" : "Opération rapprochée",
        description: remarks,
        // Long enough to read them.
        ...(remarks && { duration: 12_000 }),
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
          readings={known.readings}
          remark={(lines, take, sendBy) => (
            <MovementRemarks
              movement={movement}
              lines={lines}
              kinds={kinds()}
              pieces={pieces()}
              group={group()}
              isUnexplained={isUnexplained()}
              isWaiting={isWaiting()}
              isFormerAbove={isFormerAbove()}
              payer={known.all()?.payer}
              netClosing={known.all()?.netClosing}
              closings={closings()}
              paidBefore={suggestions()?.filter(isBelow) ?? []}
              onTake={take}
              onInsured={(rest) => sendBy((told, typed) => submit(told, typed, rest))}
            />
          )}
          onSubmit={(lines, typed) => submit(lines, typed)}
          onBack={dialog.close}
        />
      </TolvoDialogBody>
    </TolvoDialog>
  );
}
