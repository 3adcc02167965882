/*
 * Edits one stored bank account, saving as the user goes, and can delete it. Text goes into the
 * kept record while typing and is settled when a field is left; the switch and the dates are
 * chosen at once. An IBAN or ledger account that can't be saved is held apart in a signal, so its
 * field goes on showing what was typed while the record returns to the stored value.
 */
import { createSignal, createUniqueId, Show } from "solid-js";
import { todayIso } from "../../../../platform/accounting/records/days";
import { DeleteButton } from "../../../forms/delete-button";
import { createRefusals } from "../../../forms/refusals";
import { SaveMark } from "../../../forms/save-mark";
import { tellChange } from "../../../forms/tell-change";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { Switch } from "../../../kit/switch/switch";
import { TolvoDateInput } from "../../../tables/date-field/date-input";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import { AccountForm } from "./account-form";
import {
  type AccountFields,
  type AccountsReading,
  createAccountRecord,
  FEC_ACCOUNT_REFUSED,
  fromSettings,
  isFecAccount,
  isIbanRight,
  storedAccount,
  tidyAccount,
} from "./account-record";

export function EditBankView(props: {
  reading: AccountsReading;
  accountId: string;
  onBack: () => void;
}) {
  // The id is passed as a function, so the record reads the current accountId each time.
  const record = createAccountRecord(props.reading, () => props.accountId);
  const refusals = createRefusals();
  const openId = createUniqueId();
  const sinceId = createUniqueId();

  /** Stays in its field: whoever put a digit right in the former IBAN took it for the new one. */
  const [refused, setRefused] = createSignal<Partial<AccountFields>>({});

  /** Saves what was typed, and tells what can't be. */
  function settle() {
    // Has to be read before record.settle() below, because the record's tidying puts the stored
    // value in place of a wrong one and the typed text would be lost.
    const account = record.value();
    if (account) {
      const typed = tidyAccount(account);
      const stored = storedAccount(props.reading, props.accountId);
      // Only a changed IBAN is judged: one that already stands in the books doesn't raise a
      // refusal when another field is left. The tidied text is compared, so adding spaces to the
      // stored IBAN is no change.
      const isWrongIban = typed.iban !== stored?.iban && !isIbanRight(typed);
      // With "5121" stored, "411" differs and fails the 512 rule, so it is refused; an emptied
      // field gives null and is accepted.
      const isWrongLedger = typed.fec_account !== stored?.fec_account && !isFecAccount(typed);
      refusals.set([
        ...(isWrongIban ? ["IBAN invalide."] : []),
        ...(isWrongLedger ? [FEC_ACCOUNT_REFUSED] : []),
      ]);
      // The record itself has its former value again: only typing there ends what was refused before.
      setRefused((others) => ({
        ...others,
        ...(isWrongIban && { iban: account.iban }),
        ...(isWrongLedger && { fec_account: account.fec_account }),
      }));
    }
    // Runs even after a refusal, so that valid changes in the other fields are still saved.
    void record.settle();
  }

  function type(change: Partial<AccountFields>) {
    // Drops the refused text of the field being typed in and keeps the others: with iban and
    // fec_account both refused, typing an IBAN leaves only fec_account. Without this the form
    // would go on showing the refused text, which it prefers to the record's value.
    setRefused((others) =>
      Object.fromEntries(Object.entries(others).filter(([field]) => !(field in change))),
    );
    record.type(change);
  }

  async function remove(): Promise<boolean> {
    // Waits for pending edits to be settled before the account is deleted, so that the two don't
    // overlap.
    await record.settle();
    const answer = await tellChange(
      props.reading.books(),
      ({ mcpCall }) =>
        mcpCall("entity_action", {
          action: "DELETE",
          entity: "bank_account",
          params: { id: props.accountId },
          context: fromSettings("Supprimer un compte bancaire"),
        }),
      "Suppression impossible",
    );
    // An undefined answer means the deletion didn't go through: the view stays open and the button
    // is told false.
    if (answer) props.onBack();
    return answer !== undefined;
  }

  // The switch and the dates skip type and settle, since they deliver complete values. An emptied
  // date is stored as null, and the closing date is only asked for while the account is inactive.
  return (
    <Show when={record.value()}>
      {(account) => (
        <SettingsPage>
          <SettingsHeader
            title={account().label}
            description="Compte bancaire, identité bancaire et rattachement comptable."
            onBack={props.onBack}
            actions={
              <>
                <SaveMark of={[record]} />
                <DeleteButton startsOver remove={remove} />
              </>
            }
          />
          <AccountForm account={account()} refused={refused()} onType={type} onLeave={settle}>
            <SettingsRow
              title="Compte actif"
              description="Désactivez plutôt que supprimer (les écritures rapprochées y restent rattachées)"
            >
              <Switch
                hideLabel
                checked={account().is_active}
                onChange={(is_active) => record.choose({ is_active })}
              >
                Compte actif
              </Switch>
            </SettingsRow>
            <SettingsRow
              title="Ouvert le"
              description="Aucun relevé n'est attendu d'avant ce jour. Vide si le compte est ancien."
              titleId={openId}
            >
              <TolvoDateInput
                aria-labelledby={openId}
                value={account().open_since ?? ""}
                max={todayIso()}
                onCommit={(day) => record.choose({ open_since: day || null })}
              />
            </SettingsRow>
            <Show when={!account().is_active}>
              <SettingsRow
                title="Désactivé depuis le"
                description="Ses relevés sont attendus jusque-là. Vide s'il n'en manque aucun."
                titleId={sinceId}
              >
                <TolvoDateInput
                  aria-labelledby={sinceId}
                  value={account().off_since ?? ""}
                  max={todayIso()}
                  onCommit={(day) => record.choose({ off_since: day || null })}
                />
              </SettingsRow>
            </Show>
          </AccountForm>
        </SettingsPage>
      )}
    </Show>
  );
}
