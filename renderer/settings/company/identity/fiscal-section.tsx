/*
 * Shows the tax settings of a company in one of two states. If the record has a value, each change
 * in the form goes straight to the record. If it has none, a first configuration is held locally
 * and sent as a whole by its button. `saveFiscalConfig` does the sending for that button and tells
 * what was planned anew.
 */
import { Show } from "solid-js";
import { createStore } from "solid-js/store";
import type { OpenBooks } from "../../../data/open-books";
import type { KeptRecord } from "../../../forms/kept-record";
import { createTask } from "../../../forms/task";
import { tellChange } from "../../../forms/tell-change";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { showToast } from "../../../kit/toast/toast";
import { SettingsEmpty, SettingsSection } from "../../blocks/blocks";
import { type CompanyBooks, sirenOf } from "../../company-books";
import { type FiscalConfig, FiscalConfigForm } from "../fiscal-config-form";
import { fiscalArgs, plannedAnew, usualFiscalConfig } from "./books";

/** A new regime plans the company's periods and obligations anew. */
export async function saveFiscalConfig(config: Partial<FiscalConfig>, company: OpenBooks) {
  // The company's number comes from its books and not from the form. The config may be partial, so
  // a single changed field can be sent too.
  const args = fiscalArgs(sirenOf(company), config);
  const answer = await company.mcpCall("init_fiscal_config", args);
  if (answer.status === "OK") {
    const description = plannedAnew(answer);
    if (description) showToast({ title: "Obligations mises à jour", description });
  }
  // The answer goes back whatever its status, so that the caller can deal with a refusal. The
  // notice above needs both an OK and something to tell.
  return answer;
}

export function FiscalSection(props: {
  books: CompanyBooks;
  legalForm: string;
  record: KeptRecord<FiscalConfig>;
}) {
  return (
    <SettingsSection title="Paramètres fiscaux">
      <Show
        when={props.record.value()}
        fallback={<FirstFiscalConfig books={props.books} legalForm={props.legalForm} />}
      >
        {(config) => (
          <FiscalConfigForm
            value={config()}
            legalForm={props.legalForm}
            onChange={props.record.choose}
          />
        )}
      </Show>
    </SettingsSection>
  );
}

/** For books without a tax regime: nothing is planned before all of it was looked at. */
function FirstFiscalConfig(props: { books: CompanyBooks; legalForm: string }) {
  // The copy is needed because a Solid store writes into the object it was given: without it,
  // changes in this form would alter the shared `usualFiscalConfig`.
  const [config, setConfig] = createStore<FiscalConfig>({ ...usualFiscalConfig });
  const task = createTask();

  // Sends the whole configuration, usual values included, even if the user changed nothing. The
  // spread hands over plain values as they are at the click, not the live store.
  const initialize = () =>
    task.start(() =>
      tellChange(props.books(), (company) => saveFiscalConfig({ ...config }, company)),
    );
  return (
    <>
      <FiscalConfigForm
        value={config}
        legalForm={props.legalForm}
        disabled={task.running()}
        onChange={setConfig}
      />
      <SettingsEmpty
        title="Paramètres fiscaux non configurés."
        action={
          <TolvoButton
            variant="primary"
            disabled={task.running()}
            onClick={() => void initialize()}
          >
            {task.running() ? "Initialisation..." : "Initialiser"}
          </TolvoButton>
        }
      />
    </>
  );
}
