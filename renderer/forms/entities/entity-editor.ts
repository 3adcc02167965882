import { createEffect, createMemo, createSignal } from "solid-js";
import { usualLife } from "../../../platform/accounting/records/fixed-assets";
import type { ToolRefusal, ValidationError } from "../../../platform/accounting/records/refusals";
import { remarksOf } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { Database } from "../../data/database";
import { type Fields, isSame, listOf, recordOf, textOf } from "../../foundation/values";
import type { CompanySearchResult } from "../company-search/search";
import { buildChangedTopLevelPatch } from "../schema/changed-fields";
import { chosenInvoice, endingInstead } from "./ended-invoice";
import type { EntityConfig, EntityFieldConfig } from "./entity-config";
import {
  buildInitialValues,
  collectData,
  formatEntityFieldValue,
  hasEntityFieldValue,
  isFieldVisible,
  meansSame,
  mergeLines,
  nestData,
  proposedLines,
  thirdPartyFields,
  typedText,
  validateFields,
} from "./form-values";
import {
  beginWith,
  cameWith,
  chooseRecord,
  copyRecord,
  type Entered,
  heldValues,
  knownValues,
  typeIn,
} from "./held-values";
import { billTenant, typeLines } from "./typed-invoice";

export type SaveResult =
  | {
      readonly ok: true;
      readonly id?: string | undefined;
      readonly remarks?: string | undefined;
    }
  | {
      readonly ok: false;
      readonly error: string;
      readonly code?: ToolRefusal["code"];
      readonly validationErrors?: readonly ValidationError[] | undefined;
    };

/** Why a record wasn't taken, also by the key of its fields. */
export interface Refused {
  readonly error: string;
  readonly fields: ReadonlyMap<string, readonly string[]>;
}

export const refusedBy = (error: string, problems: readonly ValidationError[] = []): Refused => ({
  error,
  fields: new Map(problems.map(({ loc, msg }) => [loc.join("."), [msg]])),
});

/** The tool checks what the compiler can't: fields that a configuration names. */
type AnyEntity = never;

/** A record as the form knows it. */
interface KnownRecord {
  readonly id: string;
  readonly data: Fields;
  /** The last change of the books before it was read: the tools take none that came later for granted. */
  readonly as_of: number;
}

/** Brings what a form holds to the books; a record that is there gets what changed alone. */
export async function saveEntity(
  database: Database,
  config: EntityConfig,
  data: Fields,
  known?: KnownRecord,
): Promise<SaveResult> {
  const { entityType, action, method } = config;
  if (action) {
    const answer = await database.runMutation({
      key: ["mutation", "action", action],
      run: () =>
        database.mcpAction(
          action,
          (known ? "UPDATE" : method) as AnyEntity,
          (known ? { ...data, id: known.id } : data) as AnyEntity,
          known && { as_of: known.as_of },
        ) as Promise<{ readonly ok: true } | ({ readonly ok: false } & Partial<ToolRefusal>)>,
    });
    if (answer.ok) {
      const { id } = recordOf(answer);
      return { ok: true, id: textOf(id) || undefined, remarks: remarksOf(answer) };
    }
    const { error = "Échec", code, validation_errors: validationErrors } = answer;
    return { ok: false, error, ...(code && { code }), validationErrors };
  }
  if (!entityType) return { ok: false, error: "Échec" };
  if (!known) return database.createEntity(entityType, data);
  const patch = buildChangedTopLevelPatch(data, known.data);
  const { id, as_of } = known;
  return patch ? database.patchEntity(entityType, id, patch, { as_of }) : { ok: true };
}

/** "Notes", or "Notes (Payable en deux fois)" where the form shows what was entered instead. */
function tellNews(field: EntityFieldConfig, hidden: Fields | undefined): string {
  const { key, label, type } = field;
  // Of another record there is only the id.
  if (!hidden || type === "select-dynamic") return label;
  const value =
    type === "lines" ? typedText([field], hidden) : formatEntityFieldValue(field, hidden[key]);
  return `${label} (${value})`;
}

/** A field that others changed too: what the form then shows of it, and what of theirs that hides. */
function joinField(
  field: EntityFieldConfig,
  known: Fields,
  entered: Fields,
  now: Fields,
): { readonly shown: unknown; readonly hidden?: Fields } {
  const [before, own, others] = [known, entered, now].map((record) => record[field.key]);
  if (meansSame(field, own, before)) return { shown: others };
  // Whoever corrects one line has nothing against the others.
  const shown = field.type === "lines" && mergeLines(field, before, own, others);
  if (!shown) return { shown: own, hidden: now };
  const isHidden = (line: Fields, place: number) => !meansSame(field, [line], [shown[place]]);
  const hidden = mergeLines(field, before, others, own)?.filter(isHidden) ?? [];
  return { shown, ...(hidden.length > 0 && { hidden: { [field.key]: hidden } }) };
}

/** What a type of entry brings besides its accounts. */
function broughtBy({ label, needs_reversal = false, ...more }: Fields): Fields {
  const own = ["date_piece", "justification", "stock"].filter((key) => key in more);
  const rest = Object.fromEntries(own.map((key) => [key, more[key]]));
  return { libelle: label, needs_reversal, ...rest };
}

/** The words of a proposed entry are about its type too. */
const proposedWith = ({ libelle, justification, needs_reversal }: Fields): Fields => ({
  libelle,
  justification,
  needs_reversal,
});

export interface EditorSource {
  readonly config: EntityConfig;
  readonly initialValues?: Fields | undefined;
  /** A new record begins with the company's habits. */
  readonly isNew: boolean;
}

/** What is typed in the form of one record, and all that fills it besides the user. */
export function createEntityEditor({ config, initialValues = {}, isNew }: EditorSource) {
  const database = useDatabase();
  const [held, setHeld] = createSignal(
    beginWith(config.fields, buildInitialValues(config.fields, initialValues)),
  );
  const known = createMemo(() => knownValues(held()));
  const values = createMemo(() => {
    const now = heldValues(held());
    return config.preview === "invoice" ? billTenant(now) : now;
  });
  const type = (more: Fields) => setHeld((now) => typeIn(now, more));
  /** What a new record begins with is known better by now. */
  const learn = (begun: Fields) =>
    setHeld((now) => ({ ...now, begun: { ...now.begun, ...begun } }));
  const visible = (of = values()) => config.fields.filter((field) => isFieldVisible(field, of));
  const isEntered = (field: EntityFieldConfig) =>
    !meansSame(field, values()[field.key], known()[field.key]);
  const dataOf = (record: Fields) => {
    const flat = collectData(visible(record), record);
    return config.action ? flat : nestData(flat);
  };
  // They change while the form waits: its link to the settings leads to the first vehicle.
  const habits = database.rows(() => (isNew ? config.defaultsQuery : undefined));
  // The life of a building follows from its account, which may be chosen in this very form.
  const account = createMemo(() => textOf(values().account_code));
  createEffect(() => {
    const usual = recordOf(habits.value()?.[0]);
    const life = Number(usual.useful_life_months);
    const useful_life_months = life && String(usualLife(account(), life));
    setHeld((now) => ({ ...now, usual: life ? { ...usual, useful_life_months } : usual }));
  });

  const candidates = database.rows(() => (isNew ? config.searchExisting?.source : undefined));

  /** Where an entry has its accounts. */
  const entryLines = config.fields.find(({ fields }) =>
    fields?.some(({ key }) => key === "debit"),
  )?.key;

  async function proposalFor({ suggest: rule, key }: EntityFieldConfig, value: unknown) {
    if (!rule || !hasEntityFieldValue(value)) return {};
    const params = { [rule.paramKey ?? key]: value };
    const answer: Fields = recordOf(
      await database.mcpAction(rule.action, rule.method as AnyEntity, params as AnyEntity),
    );
    return recordOf(answer.defaults);
  }

  /** What the form held before another proposal was asked for, until that is there. */
  let former: Fields | undefined;

  async function suggest(field: EntityFieldConfig, value: unknown) {
    const { key } = field;
    const { [key]: kind, libelle: name } = former ?? {};
    const [before = {}, next = {}] = await Promise.all(
      [kind, value].map((one) => proposalFor(field, one)),
    );
    // Another one was chosen meanwhile.
    if (!isSame(values()[key], value)) return;
    former = undefined;
    setHeld((now) => cameWith(now, key, isNew ? proposedWith(now.begun) : broughtBy(before)));
    setHeld((now) => chooseRecord(now, key, { [key]: value, ...broughtBy(next) }));
    if (!entryLines) return;
    const own = listOf<Fields>(values()[entryLines]);
    const renamed = { ...next, label: values().libelle };
    type({ [entryLines]: proposedLines(own, { ...before, label: name }, renamed) });
  }

  /** An invoice that nobody pays takes its VAT with it: the lines that are proposed know only two accounts. */
  async function endInvoice({ key, fields = [] }: EntityFieldConfig, before: unknown) {
    const column = fields.find(({ suggest }) => suggest);
    const rows = listOf<Fields>(values()[key]);
    const chosen = column?.suggest && chosenInvoice(column.key, before, rows);
    if (!chosen) return;
    const { action, method } = column.suggest;
    const params = { type_od: values().type_od, ...chosen };
    const answer: Fields = recordOf(
      await database.mcpAction(action, method as AnyEntity, params as AnyEntity),
    );
    const ending = endingInstead(rows, listOf<Fields>(answer.lignes), values().libelle);
    if (ending && isSame(values()[key], rows)) type({ [key]: ending });
  }

  /** Lines that have the name of their entry, as proposed ones do, bear its new one. */
  function renameLines(former: unknown, libelle: unknown) {
    if (!entryLines || !hasEntityFieldValue(former)) return;
    const renamed = listOf<Fields>(values()[entryLines]).map((line) =>
      line.libelle === former ? { ...line, libelle } : line,
    );
    type({ [entryLines]: renamed });
  }

  function setValue(key: string, value: unknown) {
    const before = values();
    if (key === "libelle") renameLines(before.libelle, value);
    const isBilled = config.preview === "invoice" && key === "lines";
    type(isBilled ? typeLines(before, value) : { [key]: value });
    const field = config.fields.find((one) => one.key === key);
    if (field && key === entryLines) void endInvoice(field, before[key]);
    if (!field?.suggest) return;
    former ??= before;
    if (hasEntityFieldValue(value)) void suggest(field, value);
  }

  return {
    config,
    values,
    setValue,
    learn,
    /** All that `resume` needs to go on with what was entered, another time. */
    left(): Entered | undefined {
      const { companions, copied, typed } = held();
      return visible().some(isEntered) ? { companions, copied, typed } : undefined;
    },
    resume: ({ companions, copied, typed }: Entered) =>
      setHeld((now) => ({ ...now, companions, copied, typed: { ...typed, ...now.typed } })),
    /** Takes what is known of the record that a field names. */
    choose(by: string, row: Fields) {
      // Also what the lines go by: a tenant's VAT.
      const keys = config.fields.flatMap(({ key, fields = [] }) => [
        key,
        ...fields.flatMap(({ usual }) => usual ?? []),
      ]);
      const own = [...keys, "rent_rate"].filter((key) => key in row);
      const columns = Object.fromEntries(own.map((key) => [key, row[key]]));
      setHeld((now) => chooseRecord(now, by, columns));
    },
    entered: (): Fields =>
      Object.fromEntries(
        visible()
          .filter(isEntered)
          .map(({ key }) => [key, values()[key]]),
      ),
    /** What keeps it from being sent. */
    problem: () => validateFields(visible(), values()),
    data: () => dataOf(values()),
    /** What it would send had nobody entered anything. */
    knownData: () => dataOf(known()),
    /**
     * Takes over what others made of the record since, but for what was entered here. Refuses to be sent
     * before the user has seen that.
     */
    follow(record: Fields): SaveResult | undefined {
      const now = buildInitialValues(config.fields, record);
      const isNews = (field: EntityFieldConfig) =>
        [known(), values()].every((one) => !meansSame(field, one[field.key], now[field.key]));
      const news = config.fields.filter(isNews);
      const joint = news.map((field) => ({ field, ...joinField(field, known(), values(), now) }));
      const told = joint.map(({ field, hidden }) => tellNews(field, hidden));
      learn(Object.fromEntries(config.fields.map(({ key }) => [key, now[key]])));
      const other = joint.filter(
        ({ field, shown }) => !meansSame(field, values()[field.key], shown),
      );
      type(Object.fromEntries(other.map(({ field, shown }) => [field.key, shown])));
      if (news.length === 0) return undefined;
      return {
        ok: false,
        code: "outdated",
        error: `Modifié entre-temps\u00a0: ${told.join(", ")}. Vérifiez avant d’enregistrer.`,
        validationErrors: news.map(({ key }) => ({ loc: [key], msg: "" })),
      };
    },
    selectCompany(found: CompanySearchResult) {
      setHeld((now) => copyRecord(now, thirdPartyFields(found), "name"));
    },
    existing: {
      /** Its place is kept while they are read. */
      isOffered: () => candidates.isWaiting() || (candidates.value() ?? []).length > 0,
      options: () =>
        (candidates.value() ?? []).map(recordOf).map((row) => {
          const { displayColumn = "label", descriptionColumn = "" } = config.searchExisting ?? {};
          const { options } = config.fields.find(({ key }) => key === descriptionColumn) ?? {};
          const description = row[descriptionColumn];
          const told = options?.find(({ value }) => value === description)?.label ?? description;
          const parts = [row[displayColumn], told].filter(hasEntityFieldValue);
          return { value: textOf(row.id), label: parts.join(" — ") };
        }),
      /** Copies a record's answers; what is made of them is a new one. */
      take(id: string) {
        const row = recordOf((candidates.value() ?? []).find((one) => recordOf(one).id === id));
        const own = config.fields.filter(({ key, type }) => type !== "lines" && key in row);
        setHeld((now) =>
          copyRecord(now, Object.fromEntries(own.map(({ key }) => [key, row[key]]))),
        );
      },
    },
  };
}

export type EntityEditor = ReturnType<typeof createEntityEditor>;
