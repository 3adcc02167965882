import { createMemo, createSignal, For, Match, Show, Switch } from "solid-js";
import type {
  ConditionField,
  DeductibilityRule,
} from "../../../../platform/accounting/records/qualification";
import { IconButton } from "../../../kit/button/icon-button";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { Select } from "../../../kit/select/select";
import {
  SettingsEmpty,
  SettingsFilter,
  SettingsHeader,
  SettingsPage,
  SettingsSection,
} from "../../blocks/blocks";
import { useSettingsMcp } from "../../tool-caller";
import { createCompanyRead } from "../record/company-read";
import { WhenRead } from "../record/read-state";
import { CreateRule } from "./create-rule";
import { EditRule } from "./edit-rule";
import { findRules, ruleSummary, rulesIn } from "./rule-list";
import { createRuleRecord, type RulesReading } from "./rule-record";
import "./rules-tab.css";

type View = { readonly kind: "list" | "create" } | { readonly kind: "edit"; readonly key: string };

/** How much of which expense counts for the tax office. */
export function SettingsQualification() {
  const caller = useSettingsMcp();
  const reading = createCompanyRead(caller, "qualification/rules");
  const schema = createCompanyRead(caller, "qualification/field-schema");
  const [view, setView] = createSignal<View>({ kind: "list" });
  const [search, setSearch] = createSignal("");

  const rules = createMemo(() => rulesIn(reading.value() ?? {}));
  const fields = createMemo(() => {
    const known = schema.value()?.fields;
    return Array.isArray(known) ? (known as ConditionField[]) : [];
  });
  const showList = () => setView({ kind: "list" });
  /** A rule that is gone leads back to the list. */
  const edited = () => {
    const now = view();
    return now.kind === "edit" ? rules().find(({ key }) => key === now.key)?.key : undefined;
  };

  return (
    <Switch
      fallback={
        <SettingsPage>
          <SettingsHeader
            title="Règles de déductibilité"
            description="Règles fiscales de déductibilité, à activer selon votre activité."
            actions={
              <TolvoButton variant="secondary" onClick={() => setView({ kind: "create" })}>
                Nouvelle règle
              </TolvoButton>
            }
          />
          <SettingsFilter label="Rechercher une règle..." value={search()} onChange={setSearch} />
          <WhenRead reading={reading}>
            {() => (
              <RuleList
                reading={reading}
                rules={rules()}
                search={search()}
                onOpen={(key) => setView({ kind: "edit", key })}
              />
            )}
          </WhenRead>
        </SettingsPage>
      }
    >
      <Match when={view().kind === "create"}>
        <SettingsPage>
          <CreateRule reading={reading} rules={rules()} fields={fields()} onBack={showList} />
        </SettingsPage>
      </Match>
      <Match when={edited()}>
        {(key) => (
          <SettingsPage>
            <EditRule reading={reading} ruleKey={key()} fields={fields()} onBack={showList} />
          </SettingsPage>
        )}
      </Match>
    </Switch>
  );
}

function RuleList(props: {
  reading: RulesReading;
  rules: readonly DeductibilityRule[];
  search: string;
  onOpen: (key: string) => void;
}) {
  const found = createMemo(() => findRules(props.rules, props.search));
  /** By key: a row outlives the reading that it was made of. */
  const keysOf = (source: DeductibilityRule["source"]) =>
    found().flatMap((rule) => (rule.source === source ? [rule.key] : []));

  const Section = (own: { title: string; keys: string[] }) => (
    <Show when={own.keys.length > 0}>
      <SettingsSection title={own.title}>
        <For each={own.keys}>
          {(key) => (
            <RuleRow reading={props.reading} ruleKey={key} onOpen={() => props.onOpen(key)} />
          )}
        </For>
      </SettingsSection>
    </Show>
  );
  return (
    <>
      <Show when={found().length === 0}>
        <SettingsEmpty
          title={props.search ? "Aucun résultat" : "Aucune règle configurée"}
          description={props.search && `"${props.search}"`}
        />
      </Show>
      <Section title="Personnalisées" keys={keysOf("user")} />
      <Section title="Réglementaires" keys={keysOf("factory")} />
    </>
  );
}

const STATES = [
  { value: true, label: "Activée" },
  { value: false, label: "Désactivée" },
];

function RuleRow(props: { reading: RulesReading; ruleKey: string; onOpen: () => void }) {
  const record = createRuleRecord(props.reading, () => props.ruleKey);
  return (
    <Show when={record.value()}>
      {(rule) => (
        <div class="tolvo-canon-fieldrow">
          <button
            type="button"
            class="tolvo-canon-fieldrow-text rule-opener"
            onClick={() => props.onOpen()}
          >
            <span class="tolvo-canon-fieldrow-label">{rule().title}</span>
            <span class="tolvo-canon-fieldrow-desc">{ruleSummary(rule())}</span>
          </button>
          <div class="tolvo-canon-fieldrow-control">
            <Select
              options={STATES}
              current={STATES.find(({ value }) => value === rule().enabled)}
              value={({ value }) => String(value)}
              label={({ label }) => label}
              size="small"
              variant="secondary"
              triggerVariant="settings"
              triggerProps={{ "aria-label": `État de la règle ${rule().title}` }}
              onSelect={(next) => {
                if (next) record.choose({ enabled: next.value });
              }}
            />
            <IconButton
              icon="chevron-right"
              variant="ghost"
              aria-label="Détail"
              tabIndex={-1}
              onClick={() => props.onOpen()}
            />
          </div>
        </div>
      )}
    </Show>
  );
}
