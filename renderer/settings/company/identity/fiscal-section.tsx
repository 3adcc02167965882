import { Show } from "solid-js";
import { createStore } from "solid-js/store";
import { createTask } from "../../../forms/task";
import { announce } from "../../../foundation/window-events";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { showToast } from "../../../kit/toast/toast";
import { SettingsEmpty, SettingsSection } from "../../blocks/blocks";
import type { SettingsMcp } from "../../tool-caller";
import { type FiscalConfig, FiscalConfigForm } from "../fiscal-config-form";
import { changeCompany } from "../record/change-company";
import type { KeptRecord } from "../record/kept-record";
import { fiscalArgs, plannedAnew, usualFiscalConfig } from "./books";

/** A new regime plans the company's periods and obligations anew, which other screens show. */
export async function saveFiscalConfig(config: FiscalConfig, company: SettingsMcp) {
  const args = fiscalArgs(company.currentSiren() ?? "", config);
  const answer = await company.mcpCall("init_fiscal_config", args);
  if (answer.status === "OK") {
    const description = plannedAnew(answer);
    if (description) showToast({ title: "Obligations mises à jour", description });
    announce("tolvo-db-changed", { source: "settings" });
  }
  return answer;
}

export function FiscalSection(props: { caller: SettingsMcp; record: KeptRecord<FiscalConfig> }) {
  return (
    <SettingsSection title="Paramètres fiscaux">
      <Show when={props.record.value()} fallback={<FirstFiscalConfig caller={props.caller} />}>
        {(config) => <FiscalConfigForm value={config()} onChange={props.record.choose} />}
      </Show>
    </SettingsSection>
  );
}

/** For books without a tax regime: nothing is planned before all of it was looked at. */
function FirstFiscalConfig(props: { caller: SettingsMcp }) {
  const [config, setConfig] = createStore<FiscalConfig>({ ...usualFiscalConfig });
  const task = createTask();

  const initialize = () =>
    task.start(() =>
      changeCompany(props.caller, "company", (company) => saveFiscalConfig({ ...config }, company)),
    );
  return (
    <>
      <FiscalConfigForm value={config} disabled={task.running()} onChange={setConfig} />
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
