import { createStore } from "solid-js/store";
import { tellFailure } from "../../../forms/failure";
import { createTask } from "../../../forms/task";
import { tellChange } from "../../../forms/tell-change";
import { filledFields } from "../../../foundation/values";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { SettingsHeader, SettingsPage } from "../../blocks/blocks";
import { AccountForm } from "./account-form";
import {
  type AccountFields,
  type AccountsReading,
  FEC_ACCOUNT_REFUSED,
  fromSettings,
  isFecAccount,
  isIban,
  tidyAccount,
} from "./account-record";

const nothingYet: AccountFields = {
  label: "",
  bank_name: null,
  iban: null,
  bic: null,
  fec_account: null,
};

export function CreateBankView(props: { reading: AccountsReading; onBack: () => void }) {
  const [account, setAccount] = createStore<AccountFields>({ ...nothingYet });
  const task = createTask();

  const create = () =>
    task.start(async () => {
      const tidy = tidyAccount(account);
      if (!isIban(tidy)) {
        tellFailure("IBAN invalide (ex : FR7630006000011234567890189).");
        return;
      }
      if (!isFecAccount(tidy)) {
        tellFailure(FEC_ACCOUNT_REFUSED);
        return;
      }
      const answer = await tellChange(props.reading.books(), ({ mcpCall }) =>
        mcpCall("entity_action", {
          action: "CREATE",
          entity: "bank_account",
          params: { ...filledFields(tidy), label: tidy.label },
          context: fromSettings("Créer un compte bancaire"),
        }),
      );
      if (!answer) return;
      // The list that comes next has it.
      await props.reading.arrived();
      props.onBack();
    });

  return (
    <SettingsPage onSubmit={() => void create()}>
      <SettingsHeader
        title="Nouveau compte"
        description="Ajoutez un compte bancaire pour le rapprochement et l'export FEC."
        onBack={props.onBack}
        actions={
          <TolvoButton type="submit" disabled={task.running() || !account.label.trim()}>
            {task.running() ? "Enregistrement..." : "Créer"}
          </TolvoButton>
        }
      />
      <AccountForm isNew account={account} onType={setAccount} />
    </SettingsPage>
  );
}
