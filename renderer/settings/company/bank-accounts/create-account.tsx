/*
 * Collects the fields of a new bank account and creates it when the form is submitted. Typed texts
 * are held as unsaved fields, then tidied and checked on submit, and only the tidied ones are
 * sent.
 */
import { filledFields } from "../../../foundation/values";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import { createNewRecord } from "../record/new-record";
import { createNewFields } from "../record/unsaved";
import { AccountForm } from "./account-form";
import {
  type AccountFields,
  type AccountsReading,
  FEC_ACCOUNT_REFUSED,
  fromSettings,
  isFecAccount,
  isIbanRight,
  tidyAccount,
} from "./account-record";

/**
 * The starting point of an empty form: label is a string because tidying trims it directly, the
 * others may be null.
 */
const nothingYet: AccountFields = {
  label: "",
  bank_name: null,
  iban: null,
  bic: null,
  fec_account: null,
};

export function CreateBankView(props: { reading: AccountsReading; onBack: () => void }) {
  const [account, setAccount, isEntered] = createNewFields(
    props.reading,
    "bank_account",
    nothingYet,
  );
  // Returns either a text that says why the account can't be created, or the function that makes
  // the call. Checks run on the tidied copy, so an IBAN typed with spaces isn't refused for them.
  const record = createNewRecord(props, () => {
    const tidy = tidyAccount(account);
    if (!isIbanRight(tidy)) return "IBAN invalide (ex\u00a0: FR7630006000011234567890189).";
    if (!isFecAccount(tidy)) return FEC_ACCOUNT_REFUSED;
    return ({ mcpCall }) =>
      mcpCall("entity_action", {
        action: "CREATE",
        entity: "bank_account",
        params: { ...filledFields(tidy), label: tidy.label },
        context: fromSettings("Créer un compte bancaire"),
      });
  });

  return (
    <SettingsPage onSubmit={record.create} isEntered={isEntered()}>
      <SettingsHeader
        title="Nouveau compte"
        description="Ajoutez un compte bancaire pour le rapprochement et l'export FEC."
        onBack={props.onBack}
        actions={
          <TolvoButton type="submit" disabled={record.isRunning() || !account.label.trim()}>
            {record.isRunning() ? "Enregistrement..." : "Créer"}
          </TolvoButton>
        }
      />
      <AccountForm isNew account={account} onType={setAccount} />
    </SettingsPage>
  );
}
