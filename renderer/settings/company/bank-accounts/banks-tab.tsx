/*
 * Shows the company's bank accounts as a list and switches to a view for adding one or editing
 * one. A single reading of "banks" is shared by the list, its rows and both views, and the part
 * decides which of them is on screen. Both views return to the list through part.showList.
 */
import { createMemo, Show } from "solid-js";
import { SettingsOpenRow } from "../../blocks/open-row";
import { useCompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { ListRows, ListTab } from "../record/list-tab";
import { createPart } from "../record/part";
import { type AccountsReading, createAccountRecord, describeAccount } from "./account-record";
import { CreateBankView } from "./create-account";
import { EditBankView } from "./edit-account";

/** The company's accounts at its banks. */
export function SettingsBanks() {
  const books = useCompanyBooks();
  const reading = createCompanyRead(books, "banks");
  const part = createPart(books);
  // Rows are keyed by id alone, and each one looks up its own account. The list is empty until the
  // reading has a value.
  const ids = createMemo(() => reading.value()?.map(({ id }) => id) ?? []);

  return (
    <ListTab
      title="Banques"
      description="Comptes bancaires utilisés pour le rapprochement et l'export FEC"
      addLabel="Ajouter"
      reading={reading}
      part={part}
      ids={ids()}
      newRecord={() => <CreateBankView reading={reading} onBack={part.showList} />}
      record={(id) => <EditBankView reading={reading} accountId={id()} onBack={part.showList} />}
    >
      <ListRows ids={ids()} empty="Aucun compte bancaire enregistré.">
        {(id) => <AccountRow reading={reading} id={id} onOpen={() => part.show(id)} />}
      </ListRows>
    </ListTab>
  );
}

/**
 * Renders nothing while its record has no value. A deactivated account stays listed, with the fact
 * added to its title.
 */
function AccountRow(props: { reading: AccountsReading; id: string; onOpen: () => void }) {
  const record = createAccountRecord(props.reading, () => props.id);
  return (
    <Show when={record.value()}>
      {(account) => (
        <SettingsOpenRow
          record={props.id}
          title={account().is_active ? account().label : `${account().label} — désactivé`}
          description={describeAccount(account())}
          onOpen={props.onOpen}
        />
      )}
    </Show>
  );
}
