/*
 * Asks on which day a return was filed and hands that day back as a promise. The hook at the end
 * opens the dialog; confirming resolves with the day, and the dialog's other way out resolves with
 * undefined, which the desk takes as a reason to stop. The dialog files nothing itself: it reads
 * the amount left to pay and the remarks on the return, and holds the confirm button back until
 * the day is acceptable and the remarks are no longer awaited.
 */
import { createSignal, createUniqueId, For, Show } from "solid-js";
import { isDay, todayIso } from "../../platform/accounting/records/days";
import { useDatabase } from "../data/context";
import { TolvoButton } from "../kit/button/tolvo-button";
import { useDialog } from "../kit/dialog/stack";
import {
  TolvoDialog,
  TolvoDialogActions,
  TolvoDialogBody,
  TolvoDialogQuestion,
} from "../kit/dialog/tolvo-dialog";
import { SettingsRow } from "../kit/settings-row/settings-row";
import { formatAmount } from "../tables/amount";
import { TolvoDateInput } from "../tables/date-field/date-input";
import { leftToPaySql } from "./filing-sql";
import { fullName } from "./full-name";
import { Remark } from "./remark";
import { createRemarks } from "./remarks";
import "./summary.css";

/** A return that somebody is about to note as filed. */
interface ToFile {
  readonly label: string;
  readonly periodId: string | null | undefined;
  /**
   * Used twice: to read the amount left to pay, and to find the remarks unless the return was
   * already sent.
   */
  readonly declarationId: string;
  /** As it was when the question came up. */
  readonly payable: number | null;
  /** Before the books changed: only its day is asked. */
  readonly isSent?: boolean;
}

interface FilingDialogProps extends ToFile {
  readonly onCancel: () => void;
  /**
   * Called by the confirm button alone, so the day has passed isDay and isn't later than today.
   */
  readonly onFiled: (day: string) => void;
}

function FilingDialog(props: FilingDialogProps) {
  const titleId = createUniqueId();
  const database = useDatabase();
  // Both callbacks of the date input write here, so it may hold text that is no day. That is why
  // the button checks it with isDay before comparing it with today; the comparison is one of plain
  // strings.
  const [day, setDay] = createSignal(todayIso());
  const stored = database.rows(leftToPaySql(props.declarationId));
  // The stored amount wins as soon as it is there, even when it is 0; until then, or when it is
  // null, the amount passed in stands. If 200 was passed and 150 is stored, the sentence changes
  // from 200 to 150. At 0 the part about paying is left out.
  const payable = () => stored.value()?.[0]?.left_to_pay ?? props.payable ?? 0;
  // Who sent it before the books changed has read others.
  const remarks = createRemarks(database, () => (props.isSent ? undefined : props.declarationId), {
    isToBeFiled: true,
  });
  return (
    <TolvoDialog
      lang="fr"
      title={fullName(database, props.label, props.periodId)}
      variant="form"
      fit
    >
      <TolvoDialogQuestion>
        <Show
          when={props.isSent}
          fallback={
            <p>
              Tolvo n’envoie rien à l’administration&nbsp;: transmettez d’abord vous-même cette
              déclaration
              {payable() > 0 ? `, payez ${formatAmount(payable())}\u00a0€,` : ""} puis notez ici son
              dépôt. Il ne s’annule plus ensuite.
            </p>
          }
        >
          <p>
            Les comptes ont changé depuis sa préparation. Elle est notée avec les chiffres envoyés
            {payable() > 0 ? `, ${formatAmount(payable())}\u00a0€ à payer` : ""}&nbsp;: ce qui a été
            validé depuis ira dans la déclaration suivante, ou dans une rectificative. Le dépôt ne
            s’annule plus ensuite.
          </p>
        </Show>
        <Show when={remarks.toCheck().length > 0}>
          <div class="tolvo-canon-alert declaration-incomplete" data-tone="warning">
            <div class="tolvo-canon-alert-body tolvo-canon-alert-text">
              <For each={remarks.toCheck()}>
                {(note) => (
                  <Remark
                    text={note}
                    named={remarks.value()?.named}
                    onOpen={() => props.onCancel()}
                  />
                )}
              </For>
            </div>
          </div>
        </Show>
      </TolvoDialogQuestion>
      <TolvoDialogBody>
        <SettingsRow title="Déposée le" titleId={titleId}>
          <TolvoDateInput
            aria-labelledby={titleId}
            value={day()}
            max={todayIso()}
            onValueChange={setDay}
            onUnread={setDay}
          />
        </SettingsRow>
      </TolvoDialogBody>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" autofocus onClick={() => props.onCancel()}>
          Pas encore
        </TolvoButton>
        <TolvoButton
          variant="primary"
          disabled={!isDay(day()) || day() > todayIso() || remarks.isWaiting()}
          onClick={() => props.onFiled(day())}
        >
          Noter le dépôt
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}

/** Asks for the day on which a return was filed; nothing when it wasn't yet. */
export function useFilingQuestion() {
  const dialog = useDialog();
  // Each call opens a dialog with a promise of its own, so one hook serves any number of returns.
  return (filed: ToFile) =>
    new Promise<string | undefined>((resolve) => {
      // The day is resolved before the dialog closes. A promise keeps its first result, so an
      // undefined that follows from closing changes nothing; in the other order it could come
      // first and the day would be lost.
      const onFiled = (day: string) => {
        resolve(day);
        dialog.close();
      };
      // Resolves nothing itself: the undefined comes from the second callback given to show.
      const close = () => dialog.close();
      void dialog.show(
        () => <FilingDialog {...filed} onCancel={close} onFiled={onFiled} />,
        () => resolve(undefined),
      );
    });
}

export type AskFiling = ReturnType<typeof useFilingQuestion>;
