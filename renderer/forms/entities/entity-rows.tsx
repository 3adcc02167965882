/*
 * Shows a record as rows and sends each change to the books on its own. What is typed lies in a
 * map over the stored record, and a row shows the typed value until a save has settled it. Leaving
 * a field checks the value, puts it in a queue and compares it with the books when its turn comes,
 * so a change made by others is shown before it is replaced. Choosing a company goes through the
 * same queue, but as one change of several fields.
 */
import { createSignal, For, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import { told } from "../../foundation/plural";
import { type Fields, isSame } from "../../foundation/values";
import { showToast } from "../../kit/toast/toast";
import type { CompanySearchResult } from "../company-search/search";
import { DeleteButton } from "../delete-button";
import { tellFailure } from "../failure";
import { CompanySelector } from "./company-selector";
import type { EntityFieldConfig, RecordConfig } from "./entity-config";
import { FieldRow } from "./field-row";
import {
  choiceAfter,
  flattenInitial,
  formatEntityFieldValue,
  hasEntityFieldValue,
  isFieldVisible,
  nestData,
  sentValue,
  thirdPartyFields,
  unreadable,
} from "./form-values";
import { findSelectOption } from "./select-option";

interface EntityFieldRowsProps {
  readonly config: RecordConfig;
  readonly entityId: string;
  /**
   * Read anew at each use, so a record that the parent has refreshed shows at once in the fields
   * nobody is typing in.
   */
  readonly record: Fields;
  readonly title?: string | undefined;
  readonly showDelete?: boolean | undefined;
  /**
   * Also hides the fields that have no value, besides making the others plain text.
   */
  readonly readOnly?: boolean | undefined;
  /** Fields that can't be changed here though the others can. */
  readonly fixed?: readonly string[] | undefined;
  /** Brings the record as the books have it now. */
  readonly read: () => Promise<unknown>;
  readonly onSaved?: (() => void) | undefined;
  readonly onDeleted?: (() => void) | undefined;
}

/** What was changed in a field and isn't saved yet. */
interface TypedField {
  readonly value: unknown;
  /** What the books held when the change began: others may have changed it since. */
  readonly before: unknown;
}

/** One record of the books, of which each field saves itself when it is left. */
export function EntityFieldRows(props: EntityFieldRowsProps) {
  const database = useDatabase();
  // Each change makes a new Map, since a signal tells nobody about a map altered in place.
  const [typed, setTyped] = createSignal<ReadonlyMap<string, TypedField>>(new Map());
  // An empty string stands for no problem; the row filters it out.
  const [problems, setProblems] = createSignal<ReadonlyMap<string, string>>(new Map());
  const stored = () => flattenInitial(props.record);
  const values = (): Fields => ({
    ...stored(),
    ...Object.fromEntries([...typed()].map(([key, { value }]) => [key, value])),
  });
  const tell = (key: string, problem = "") => setProblems((now) => new Map(now).set(key, problem));

  function type(key: string, value: unknown) {
    // The first keystroke fixes `before`: with "A" in the books, typing "B" and then "C" still
    // leaves "A" here, which is what a later save compares with.
    const before = typed().has(key) ? typed().get(key)?.before : stored()[key];
    setTyped((now) => new Map(now).set(key, { value, before }));
    tell(key);
  }

  /** Each save builds on what the one before it left in the books. */
  let last: Promise<unknown> = Promise.resolve();
  function enter(changed: Fields, work: () => Promise<unknown>) {
    // Typed first and at once, so the row keeps showing the value while its save waits for the
    // earlier ones.
    for (const [key, value] of Object.entries(changed)) type(key, value);
    last = last.then(work);
  }

  /**
   * All fields in one change: one line of the history, one reading of the piece. False when somebody else's
   * change, which isn't on screen yet, would be written over.
   */
  async function save(changed: Fields, isSeen = true): Promise<boolean> {
    const before = stored();
    // Undefined and null count as the same, so a missing value that stays missing isn't sent.
    const news = Object.entries(changed).filter(
      ([key, value]) => !isSame(value ?? null, before[key] ?? null),
    );
    // Drops the entries that were saved as they stand. If "B" was sent and "C" typed meanwhile,
    // "C" stays, and its `before` becomes what the record holds now; otherwise one's own "B" would
    // look like somebody else's change.
    const settle = () => {
      const there = stored();
      const left = [...typed()].filter(
        ([key, { value }]) => !(key in changed && isSame(value, changed[key])),
      );
      // What was typed since corrects one's own change, not somebody else's.
      const since = ([key, field]: readonly [string, TypedField]) =>
        [key, key in changed ? { ...field, before: there[key] } : field] as const;
      setTyped(new Map(left.map(since)));
    };
    // Nothing differs from the books: no call is made and `onSaved` stays silent, but the entry is
    // still cleared.
    if (news.length === 0) {
      settle();
      return true;
    }
    // Has the whole record with the changes in it, because `patchOf` needs the unchanged members
    // of a group too.
    const next = { ...before, ...Object.fromEntries(news) };
    const patch = Object.fromEntries(news.map(([key]) => patchOf(key, next)));
    const { entityType, fields } = props.config;
    // A patch replaces a whole group, so every field of that group counts: changing `address.city`
    // also brings in `address.zip`.
    const replaced = fields.filter(({ key }) => key.split(".", 1).some((group) => group in patch));
    const shown = Object.fromEntries(replaced.map(({ key }) => [key, before[key] ?? null]));
    // Only an unseen change carries the values it expects to replace, with null for a missing one.
    const known = isSeen ? undefined : nestData(shown);
    const result = await database.patchEntity(entityType, props.entityId, patch, { known });
    // The typed entries stay as they are, so the caller can read the record and try again.
    if (!result.ok && result.code === "outdated") return false;
    // A refusal of a single field is told under its row; one of several fields belongs to no row
    // and is told apart from them.
    const [[only] = [""], ...others] = news;
    if (result.ok) {
      settle();
      props.onSaved?.();
    } else if (others.length === 0) tell(only, result.error);
    else tellFailure(result.error);
    // True means that no foreign change stood in the way, not that the save succeeded: a refusal
    // told to the user ends here too.
    return true;
  }
  function leave(field: EntityFieldConfig, value: unknown) {
    const { key } = field;
    const reason = unreadable(field, value);
    // An unreadable value never enters the queue; it stays in its row beside the reason.
    if (reason) return tell(key, `${field.label}\u00a0: ${reason}`);
    const read = sentValue(field, value);
    const changed = { [key]: read };
    async function bring(isSeen: boolean): Promise<void> {
      // Read when the turn comes, not when the field was left, as earlier saves may have changed
      // the record.
      const there = stored()[key];
      const own = typed().get(key);
      // The save before this one may have brought it already.
      if (!own) return;
      // Held back once, so that nobody's correction is written over unseen.
      if (!isSame(own.before, there) && !isSame(read, there)) {
        // With the books' value as the new `before`, leaving the field again passes the check and
        // sends it.
        setTyped((now) => new Map(now).set(key, { ...own, before: there }));
        tell(key, `Modifié entre-temps\u00a0: ${formatEntityFieldValue(field, there)}`);
      } else if (!(await save(changed, isSeen)) && !isSeen) {
        // The second pass compares with `props.record` again. It passes true, so it can't start a
        // third.
        await props.read();
        await bring(true);
      }
    }
    enter(changed, () => bring(false));
  }
  // The fields of the company chosen last, which `choiceAfter` gets beside the new ones and the
  // current values.
  let registered: Fields = {};
  function choose(company: CompanySearchResult) {
    const chosen = thirdPartyFields(company);
    const changed = choiceAfter(registered, chosen, values());
    registered = chosen;
    enter(changed, () => save(changed));
  }

  async function remove() {
    const result = await database.deleteEntity(props.config.entityType, props.entityId);
    if (result.ok) {
      showToast({ variant: "success", title: told(props.config.label, "supprimé") });
      props.onDeleted?.();
    } else tellFailure(result.error);
    return result.ok;
  }
  // Goes by typed values too, so an entry can show or hide other rows before it is saved. Fields
  // of type "lines" have no row here.
  const shown = () =>
    props.config.fields.filter(
      (field) =>
        field.type !== "lines" &&
        isFieldVisible(field, values()) &&
        (!props.readOnly || hasEntityFieldValue(values()[field.key])),
    );
  return (
    <>
      <Show when={props.title || (props.showDelete && !props.readOnly)}>
        <header class="entity-rows-head">
          <span class="tolvo-canon-section-title">{props.title ?? props.config.label}</span>
          <Show when={props.showDelete && !props.readOnly}>
            <DeleteButton remove={remove} startsOver size="small" />
          </Show>
        </header>
      </Show>
      <div class="tolvo-canon-fieldrows" data-readonly={props.readOnly ? "true" : undefined}>
        <Show when={props.config.searchCompany && !props.readOnly && !props.fixed?.length}>
          <CompanySelector onSelect={choose} />
        </Show>
        <For each={shown()}>
          {(field) => (
            <Show
              when={!props.readOnly && !props.fixed?.includes(field.key)}
              fallback={<StoredRow field={field} value={values()[field.key]} />}
            >
              <FieldRow
                field={field}
                value={values()[field.key]}
                messages={[problems().get(field.key) ?? ""].filter(Boolean)}
                onChange={(value) => type(field.key, value)}
                onCommit={(value) => leave(field, value)}
              />
            </Show>
          )}
        </For>
      </div>
    </>
  );
}

/** A value of the books; of another record one reads its name. */
function StoredRow(props: { readonly field: EntityFieldConfig; readonly value: unknown }) {
  const known = useDatabase().rows(() => props.field.source);
  // A field with a source has no text until its rows are there and one of them matches.
  const shown = () =>
    props.field.source ? findSelectOption(known.value() ?? [], props.value)?.label : props.value;
  return <ReadOnlyRow field={props.field} value={shown()} />;
}

/** A nested record travels whole: its other members would be lost. */
function patchOf(key: string, values: Fields): [string, unknown] {
  // A key without a dot is sent alone. For `address.city` the result is `address` with all its
  // filled members, say `{ city: "Lyon", zip: "69001" }`; an emptied member is left out of the
  // group, which clears it.
  const [group = key, member] = key.split(".");
  if (!member) return [key, values[key]];
  const members = Object.entries(values).filter(
    ([name, value]) => name.startsWith(`${group}.`) && hasEntityFieldValue(value),
  );
  return [
    group,
    Object.fromEntries(members.map(([name, value]) => [name.slice(group.length + 1), value])),
  ];
}

export const ReadOnlyRow = (props: {
  readonly field: EntityFieldConfig;
  readonly value: unknown;
}) => {
  // The dash is compared after formatting, so the mark for an empty row follows what is displayed
  // rather than the raw value.
  const text = () => formatEntityFieldValue(props.field, props.value);
  return (
    <div class="tolvo-canon-fieldrow">
      <span class="tolvo-canon-fieldrow-label">{props.field.label}</span>
      <span
        class="tolvo-canon-fieldrow-value"
        data-mono={props.field.mono ? "true" : undefined}
        data-empty={text() === "—" ? "true" : undefined}
      >
        {text()}
      </span>
    </div>
  );
};
