/*
 * Shows how a purchase is split into a deductible and a non-deductible part, and lets the user
 * choose the rule, the rate and whether to remember them. Choices lie in one signal over the
 * stored qualification, and the fields and the shares are derived from both. While the question is
 * open, choices wait for the button; on a settled piece each committed change is saved at once.
 * Both ways end in send, which reads the choices, reports a refusal, or else reads the rules again
 * and calls onSaved.
 */
import { createEffect, createMemo, createResource, createSignal, on, Show } from "solid-js";
import type { DocumentRecord } from "../../../platform/accounting/records/pieces";
import type {
  DeductibilityRule,
  Qualification,
  QualificationSource,
} from "../../../platform/accounting/records/qualification";
import { answerOrThrow, isMcpError, mcpErrorText } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { EntityFieldConfig } from "../../forms/entities/entity-config";
import { ReadOnlyRow } from "../../forms/entities/entity-rows";
import { FieldRow } from "../../forms/entities/field-row";
import { tellFailure } from "../../forms/failure";
import { createTask } from "../../forms/task";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { SettingsRow } from "../../kit/settings-row/settings-row";
import { TolvoTag } from "../../kit/tag/tag";
import { showToast } from "../../kit/toast/toast";
import type { Tone } from "../../kit/tone";
import { formatAmount, parseTypedNumber } from "../../tables/amount";
import { percentOf, shares } from "./shares";

interface QualificationSectionProps {
  readonly document: DocumentRecord;
  readonly qualification: Qualification;
  readonly isEditable: boolean;
  /** Somebody has to choose: nothing is saved before. */
  readonly isPending: boolean;
  readonly onSaved: () => void;
}

const rate: EntityFieldConfig = { key: "rate", label: "Taux pro", type: "number", unit: "%" };
const withComma = (percent: number) => String(percent).replace(".", ",");
const BRACKET = "Tranche (pas de taux)";
/**
 * Label and tag colour for each source. The satisfies clause makes a source without an entry a
 * type error.
 */
const sources = {
  auto_rule: ["Règle auto", "success"],
  auto_no_rule: ["Auto (défaut)", "neutral"],
  pattern: ["Pattern", "info"],
  proposal: ["Proposition", "warning"],
  manual: ["Manuel", "warning"],
  agent: ["Agent", "info"],
} as const satisfies Readonly<Record<QualificationSource, readonly [string, Tone]>>;
const memo: EntityFieldConfig = {
  key: "memo",
  label: "Mémoriser pour ce fournisseur et cette catégorie",
  type: "boolean",
};

/** How much of a purchase counts as a charge, and by which rule. */
export function QualificationSection(props: QualificationSectionProps) {
  const database = useDatabase();
  const task = createTask();
  const known = () => props.qualification;
  // A false source keeps the resource from fetching, so a read-only section asks for no rules and
  // lives on the record's own labels.
  const [rules, { refetch }] = createResource(
    () => props.isEditable,
    async () =>
      answerOrThrow(await database.mcpCall("qualification_action", { action: "LIST_RULES" })).rules,
  );
  // Holds only what the user touched. A key left out falls back to the record or the rule, so an
  // empty object shows the stored state.
  const [chosen, choose] = createSignal<{
    readonly rule?: string;
    readonly rate?: string;
    readonly keep?: boolean;
  }>({});
  // What was chosen for an open question would read as the books' answer once it is settled.
  const isPending = createMemo(() => props.isPending);
  // The memo lets this run only when the flag flips: a record read again in the same state doesn't
  // wipe what is being typed. Deferring skips the first run.
  createEffect(on(isPending, () => choose({}), { defer: true }));

  // The error is checked first because reading a failed resource throws. During a refetch, latest
  // still gives the former list.
  const listed = () => (rules.error ? [] : (rules.latest ?? []));
  const ruleKey = () => chosen().rule ?? known().rule_key ?? known().suggested_rule_key ?? "";
  const rule = (): DeductibilityRule | undefined => listed().find(({ key }) => key === ruleKey());
  // The listed rule decides over the record, so choosing another rule switches the rate field on
  // or off before anything is saved.
  const isBracket = () => (rule()?.deduction_mode ?? known().deduction_mode) === "bracket";
  const storedRate = () => {
    // A newly chosen rule sets the record's rate aside and brings its own default. That default is
    // used as it stands, while a rate from the record goes through percentOf first.
    const told = chosen().rule ? null : (known().rate ?? known().suggested_rate);
    return told === null ? (rule()?.default_rate ?? 0) : percentOf(told);
  };
  const typedRate = () => chosen().rate ?? withComma(storedRate());
  const isRemembered = () => {
    const { supplier, category } = known();
    // Supplier and category must match within the same pattern.
    const isOwn = (one: DeductibilityRule["patterns"][number]) =>
      one.supplier === supplier && one.category === category;
    // Undefined means unknown, as opposed to false: with no rules listed, nobody can tell whether
    // a pattern exists.
    return listed().length > 0 ? listed().some(({ patterns }) => patterns.some(isOwn)) : undefined;
  };
  /**
   * A rule tells whether its answers are worth remembering; a correction replaces what is remembered. Nothing
   * while the rules can't be read: the books keep what they remember, and would delete it for a "no".
   */
  const isKept = () =>
    chosen().keep ??
    (props.isPending ? ((chosen().rule ? rule() : known())?.default_memo ?? true) : isRemembered());
  const ruleField = (): EntityFieldConfig => {
    const offered = listed().filter(({ enabled }) => enabled);
    const fits = (key: string) => known().applicable_rules.includes(key);
    // Rules that apply to this purchase come first: if only b fits, the difference is 1 - 0 = 1
    // and b moves ahead of a. Equal ones are sorted by their French title.
    const sorted = offered.toSorted(
      (a, b) => Number(fits(b.key)) - Number(fits(a.key)) || a.title.localeCompare(b.title, "fr"),
    );
    const options = sorted.map(({ key, title }) => ({ value: key, label: title }));
    const value = ruleKey();
    // One that was switched off since, or while they are read.
    if (value && !options.some((option) => option.value === value)) {
      // The record's label serves here, or the bare key where it has none, so that the current
      // value still has an option.
      const label = known().rule_label ?? known().suggested_rule_label ?? value;
      options.unshift({ value, label });
    }
    return {
      key: "rule",
      label: "Règle",
      type: "select" as const,
      required: true,
      options,
      placeholder: "Choisir une règle",
    };
  };
  // Of a rule that doesn't fit the next bill nothing would come back.
  const canKeep = () =>
    known().supplier &&
    known().category &&
    (props.isPending || (!isBracket() && known().applicable_rules.includes(ruleKey())));
  // Takes the text as typed, so the amounts below follow each keystroke before a save. A bracket
  // has no rate to pass.
  const parts = () => shares(props.document, known(), isBracket() ? undefined : typedRate());

  /** Sends what is chosen: as the answer to the open question, or as a correction. */
  async function send() {
    // An emptied field counts as 0; text that can't be read gives undefined.
    const percent = parseTypedNumber(typedRate() || "0");
    const isWrong = !isBracket() && percent === undefined;
    // An open question stops here with nothing sent, and the choices stay for another try. On a
    // settled piece the wrong rate goes on into the mutation, which answers with an error.
    if (isWrong && props.isPending) return tellFailure("Taux invalide");
    // Three outcomes: true or false is sent as memo, while undefined leaves the key out of the
    // choice altogether.
    const memo = canKeep() ? isKept() : false;
    const choice = {
      rule_key: ruleKey(),
      ...(isBracket() ? { deduction_mode: "bracket" as const } : { rate: percent }),
      ...(memo !== undefined && { memo }),
    };
    const { id } = props.document;
    const answer = props.isPending
      ? await database.resolveBlocking("document", id, "qualification_pending", choice)
      : await database.runMutation({
          key: ["mutation", "qualification", id],
          // A refused change like any other: entries don't become final over it.
          run: async () =>
            isWrong
              ? ({ status: "ERROR", error: "Taux invalide" } as const)
              : database.callAction("qualification_action", "SET_RATE", { doc_id: id, ...choice }),
        });
    // Leaves before the rules are read again and before onSaved. The choices of an open question
    // survive a refusal.
    if (isMcpError(answer)) return tellFailure(mcpErrorText(answer));
    if (props.isPending) showToast({ variant: "success", title: "Qualification validée" });
    // A save may change what is remembered, and isRemembered reads that from the patterns of the
    // rules.
    void refetch();
    choose({});
    props.onSaved();
  }
  const save = () =>
    task.start(async () => {
      // The finally clause also covers a send that returns early or throws.
      try {
        await send();
      } finally {
        // Of a settled piece one sees what the books hold, not what they refused.
        if (!props.isPending) choose({});
      }
    });
  // Merges into the earlier choices, so a typed rate keeps the chosen rule. Picking a rule calls
  // choose directly instead: an earlier rate and keep are dropped and the new rule's defaults
  // show.
  const change = (next: ReturnType<typeof chosen>) => {
    choose((now) => ({ ...now, ...next }));
  };
  function leaveRate() {
    // Undefined when the field is left untouched: then there is nothing to save.
    const typed = chosen().rate;
    if (typed === undefined) return;
    // Keeps the rate within 0 to 100: 150 becomes 100, an empty field 0. Unreadable text turns
    // into NaN, which passes through min and max unchanged.
    const percent = Math.min(Math.max(parseTypedNumber(typed || "0") ?? Number.NaN, 0), 100);
    // Written back before save, because send reads the rate from the choices. Unreadable text
    // stays as typed and is left for send to refuse.
    if (!Number.isNaN(percent)) change({ rate: withComma(percent) });
    if (props.isPending) return;
    // The same rate again is no choice: a chosen one holds against all later rules.
    if (percent === storedRate()) choose({});
    else void save();
  }
  // An unknown amount shows as a dash, a zero as an amount; neither gets a tone.
  const share = (title: string, tone: Tone, value: number | null) => (
    <SettingsRow title={title}>
      <span class="piece-share" data-tone={value ? tone : undefined}>
        {value === null ? "—" : `${formatAmount(value)}\u00a0€`}
      </span>
    </SettingsRow>
  );
  return (
    <>
      <Show when={known().reason}>{(reason) => <p class="piece-reason">{reason()}</p>}</Show>
      <div class="tolvo-canon-fieldrows" data-readonly={props.isEditable ? undefined : "true"}>
        <SettingsRow title="Source">
          <TolvoTag variant={sources[known().source][1]}>{sources[known().source][0]}</TolvoTag>
        </SettingsRow>
        <Show
          when={props.isEditable}
          fallback={
            <>
              <ReadOnlyRow
                field={{ key: "rule", label: "Règle", type: "text" }}
                value={known().rule_label ?? known().suggested_rule_label}
              />
              <ReadOnlyRow
                field={{ ...rate, type: "text" }}
                value={isBracket() ? BRACKET : `${typedRate()}\u00a0%`}
              />
            </>
          }
        >
          <FieldRow
            field={ruleField()}
            value={ruleKey()}
            disabled={task.running() || rules.loading}
            onChange={(key) => choose({ rule: String(key) })}
            onCommit={() => void (props.isPending || save())}
          />
          <Show
            when={!isBracket()}
            fallback={<ReadOnlyRow field={{ ...rate, type: "text" }} value={BRACKET} />}
          >
            <FieldRow
              field={rate}
              value={typedRate()}
              disabled={task.running()}
              onChange={(text) => change({ rate: String(text) })}
              onCommit={leaveRate}
            />
          </Show>
          <Show when={canKeep()}>
            <FieldRow
              field={memo}
              value={isKept() ?? false}
              disabled={task.running()}
              onChange={(next) => {
                // Stored first, since send learns of it only through isKept.
                change({ keep: Boolean(next) });
                if (!props.isPending) void save();
              }}
            />
          </Show>
        </Show>
        {share("Déductible", "success", parts().deductible)}
        {share("Non déductible", "critical", parts().rest)}
      </div>
      <Show when={props.isPending && props.isEditable}>
        <div class="entity-form-actions">
          <TolvoButton
            variant="primary"
            size="small"
            disabled={task.running() || !ruleKey()}
            onClick={() => void save()}
          >
            Valider la qualification
          </TolvoButton>
        </div>
      </Show>
    </>
  );
}
