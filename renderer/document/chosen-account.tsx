/*
 * Warns that a statement was filed under an account although it carries no valid IBAN, and lets
 * the user choose again. The button reopens the skipped question about the IBAN, and the parent
 * learns of it through `onSaved`.
 */
import { Show } from "solid-js";
import { isIban } from "../../platform/accounting/records/check-digits";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { isMcpError, mcpErrorText } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { Alert } from "../forms/alert";
import { tellFailure } from "../forms/failure";
import { createTask } from "../forms/task";
import { textOf } from "../foundation/values";

/** The account of a statement that prints no IBAN was chosen, or guessed by its name: it may be another one. */
export function ChosenAccount(props: {
  readonly detail: DocumentDetail;
  readonly onSaved: () => void;
}) {
  const database = useDatabase();
  const task = createTask();
  // Spaces and case don't count: "fr76 30" becomes "FR7630". A missing IBAN gives an empty text,
  // which selects the wording "sans IBAN".
  const printed = () =>
    textOf(props.detail.source_file?.extract_json?.iban).replace(/\s/g, "").toUpperCase();
  // A valid IBAN hides the notice, and so does a statement without an account.
  const account = () => (isIban(printed()) ? undefined : props.detail.bank_account);
  const askAgain = () =>
    task.start(async () => {
      const { id } = props.detail.document;
      const answer = await database.unskipBlocking("document", id, "iban_missing");
      // A failed call ends here, so `onSaved` runs only after the question was reopened.
      if (isMcpError(answer)) return tellFailure(mcpErrorText(answer));
      props.onSaved();
    });
  return (
    <Show when={account()}>
      {(known) => (
        <Alert icon="landmark">
          <p>
            {printed() ? "Relevé dont l’IBAN est inexact" : "Relevé sans IBAN"}, rangé dans «&nbsp;
            {known().label}&nbsp;».
          </p>
          <button
            type="button"
            class="tolvo-canon-alert-link"
            disabled={task.running()}
            onClick={() => void askAgain()}
          >
            Choisir un autre compte
          </button>
        </Alert>
      )}
    </Show>
  );
}
