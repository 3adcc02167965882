/*
 * Shows the deductibility rules in two searchable groups, the user's own and the regulatory ones,
 * and switches between this list, one rule and the form for a new one. The rules are read once
 * here, sorted by priority and then narrowed by the search; the pages and rows get the same
 * reading. Each row makes its own record for its rule, so switching a rule on or off needs no page
 * to be opened.
 */
import { createMemo, createSignal, For, Show } from "solid-js";
import type { DeductibilityRule } from "../../../../platform/accounting/records/qualification";
import { Select } from "../../../kit/select/select";
import { SettingsEmpty, SettingsFilter, SettingsSection } from "../../blocks/blocks";
import { SettingsOpenRow } from "../../blocks/open-row";
import { useCompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { ListTab } from "../record/list-tab";
import { createPart } from "../record/part";
import { CreateRule } from "./create-rule";
import { EditRule } from "./edit-rule";
import { byPriority, findRules, ruleSummary } from "./rule-list";
import { createRuleRecord, type RulesReading } from "./rule-record";

/** How much of which expense counts for the tax office. */
export function SettingsQualification() {
  const books = useCompanyBooks();
  const reading = createCompanyRead(books, "qualification/rules");
  const schema = createCompanyRead(books, "qualification/field-schema");
  // Holds which view is open: show(key) opens a rule and showList returns to the list.
  const part = createPart(books);
  const [search, setSearch] = createSignal("");

  // Until the reading has a value, byPriority falls back to an empty list.
  const rules = createMemo(() => byPriority(reading.value()));
  // Both groups draw on this one result, so the empty notice appears only when neither has a row.
  const found = createMemo(() => findRules(rules(), search()));
  const fields = () => schema.value() ?? [];

  // One group with its heading, which disappears together with its last matching rule.
  const Rules = (own: { title: string; source: DeductibilityRule["source"] }) => {
    /** By key: a row outlives the reading that it was made of. */
    const keys = () => found().flatMap(({ source, key }) => (source === own.source ? [key] : []));
    return (
      <Show when={keys().length > 0}>
        <SettingsSection title={own.title}>
          <For each={keys()}>
            {(key) => <RuleRow reading={reading} ruleKey={key} onOpen={() => part.show(key)} />}
          </For>
        </SettingsSection>
      </Show>
    );
  };

  // The ids and the form for a new rule get all rules, not just the found ones. A search therefore
  // can't hide an existing key from the check for duplicates. The empty notice tells a search
  // without results from a list without rules by whether there is search text.
  return (
    <ListTab
      title="Règles de déductibilité"
      description="Règles fiscales de déductibilité, à activer selon votre activité."
      addLabel="Nouvelle règle"
      reading={reading}
      part={part}
      ids={rules().map(({ key }) => key)}
      newRecord={() => (
        <CreateRule reading={reading} rules={rules()} fields={fields()} onBack={part.showList} />
      )}
      record={(key) => (
        <EditRule reading={reading} ruleKey={key()} fields={fields()} onBack={part.showList} />
      )}
    >
      <SettingsFilter label="Rechercher une règle..." value={search()} onChange={setSearch} />
      <Show when={found().length === 0}>
        <SettingsEmpty
          title={search() ? "Aucun résultat" : "Aucune règle configurée"}
          description={search() && `"${search()}"`}
        />
      </Show>
      <Rules title="Personnalisées" source="user" />
      <Rules title="Réglementaires" source="factory" />
    </ListTab>
  );
}

/**
 * The value is a real boolean here; the select gets it as a string through its `value` function.
 */
const STATES = [
  { value: true, label: "Activée" },
  { value: false, label: "Désactivée" },
];

function RuleRow(props: { reading: RulesReading; ruleKey: string; onOpen: () => void }) {
  // Built from the key just as on the rule's own page, so a switch here goes through the same save
  // logic.
  const record = createRuleRecord(props.reading, () => props.ruleKey);
  return (
    <Show when={record.value()}>
      {(rule) => (
        <SettingsOpenRow
          record={props.ruleKey}
          title={rule().title}
          description={ruleSummary(rule())}
          onOpen={props.onOpen}
        >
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
              // The select may report no option, and then the state stays as it is. A change of
              // `enabled` alone is what makes the record send TOGGLE_RULE.
              if (next) record.choose({ enabled: next.value });
            }}
          />
        </SettingsOpenRow>
      )}
    </Show>
  );
}
