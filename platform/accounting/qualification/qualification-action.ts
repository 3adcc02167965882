/*
 * Lists and changes the deductibility rules and the rates remembered under them, and sets the rate
 * of a single piece. Reads of the rules go through `loadRules`, whose result is a function to call
 * for the rules and patterns; changes go straight to the two tables by SQL, within the transaction
 * of the call. An action that names an unknown key or pattern throws rather than passing in
 * silence. Saving a rule is the long path: `saveRule` merges the call into the stored rule, holds
 * factory rules to their text, then writes only the columns that differ.
 */
import { z } from "zod";
import { json, type Transaction } from "../core/database";
import {
  amount,
  boolean,
  choice,
  clearable,
  optional,
  parse,
  percentage,
  text,
  whole,
} from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import { type ActionTool, changes, reads } from "../core/tool";
import { bookAnew, refuseLocked } from "../pieces/data";
import { usualRule } from "../records/qualification";
import { chooseRate, chosenRate } from "./choose-rate";
import { conditionFields } from "./fields";
import { loadRules, type Rule } from "./rules";

/**
 * A condition may leave out its field and operator: `sameRule` reads that as "eq" on
 * `expense_category`, so a bare value is a test on the category.
 */
const condition = z.object({
  field: optional(text),
  op: optional(choice(["eq", "any", "gt", "gte", "lt", "lte", "is_null"])),
  value: z.unknown().optional(),
});

/**
 * Only the key is required, so that a call may change a single field of a known rule. The title is
 * demanded later, in `saveRule`, once stored values have filled the gaps.
 */
const rule = z.object({
  key: text,
  title: text.optional(),
  description: clearable(text),
  enabled: optional(boolean),
  priority: optional(whole),
  deduction_mode: optional(choice(["rate", "bracket"])),
  default_rate: optional(percentage),
  bracket_floor: clearable(amount),
  bracket_ceiling: clearable(amount),
  tva_deductible: optional(boolean),
  requires_validation: optional(boolean),
  default_memo: optional(boolean),
  conditions: optional(z.array(condition)),
});

const unknownRule = () => notFound("Cette règle n’existe pas.");
const unknownPattern = () => notFound("Ce taux mémorisé n’existe pas.");

export const qualificationAction = {
  name: "qualification_action",
  description: "Rules on how much of an expense is deductible, and the rate of a single piece.",
  domain: "fiscal",
  actions: {
    FIELD_SCHEMA: reads({
      label: "Champs des règles de déductibilité",
      params: z.object({}),
      run: async (_, { tx }) => ({ fields: await conditionFields(tx) }),
    }),
    LIST_RULES: reads({
      label: "Règles de déductibilité",
      params: z.object({}),
      run: async (_, { tx }) => {
        const { rules, patterns } = (await loadRules(tx))();
        // `vat_share` is left out of what is shown, and `rule` has no such field to set it by.
        // Each rule carries its own remembered rates, matched by key.
        return {
          rules: rules.map(({ vat_share: _share, ...shown }) => ({
            ...shown,
            patterns: patterns.filter(({ rule_key }) => rule_key === shown.key),
          })),
        };
      },
    }),
    UPSERT_RULE: changes({
      label: "Règle de déductibilité enregistrée",
      params: rule,
      run: (given, { tx }) => saveRule(tx, given),
    }),
    TOGGLE_RULE: changes({
      label: "Règle de déductibilité modifiée",
      params: z.object({ key: text, enabled: boolean }),
      run: async ({ key, enabled }, { tx, detail }) => {
        const sql = "UPDATE qualification_rule SET enabled = $2 WHERE key = $1";
        // A falsy result means that no row bears this key, and the throw comes before any detail
        // is told.
        if (!(await tx.run(sql, [key, enabled]))) throw unknownRule();
        detail(enabled ? "Activée" : "Désactivée");
      },
    }),
    DELETE_RULE: changes({
      label: "Règle de déductibilité supprimée",
      params: z.object({ key: text }),
      run: async ({ key }, { tx }) => {
        // Read before deleting, both to refuse an unknown key and to learn the source; the DELETE
        // itself then needs no check of its result.
        const { source } = await findRule(tx, key);
        if (source === "factory") {
          throw new Refusal("Une règle réglementaire ne se supprime pas\u00a0: désactivez-la.");
        }
        await tx.run("DELETE FROM qualification_rule WHERE key = $1", [key]);
      },
    }),
    UPDATE_PATTERN: changes({
      label: "Taux mémorisé modifié",
      params: z.object({ pattern_id: text, rate: percentage }),
      run: async ({ pattern_id, rate: next }, { tx }) => {
        const sql = "UPDATE qualification_pattern SET rate = $2 WHERE pattern_id = $1";
        if (!(await tx.run(sql, [pattern_id, next]))) throw unknownPattern();
      },
    }),
    DELETE_PATTERN: changes({
      label: "Taux mémorisé supprimé",
      params: z.object({ pattern_id: text }),
      run: async ({ pattern_id }, { tx }) => {
        const sql = "DELETE FROM qualification_pattern WHERE pattern_id = $1";
        if (!(await tx.run(sql, [pattern_id]))) throw unknownPattern();
      },
    }),
    SET_RATE: changes({
      label: "Qualification validée",
      params: chosenRate.extend({ doc_id: text }),
      run: async ({ doc_id, ...choice }, call) => {
        // The lock is checked ahead of the two calls that act on the piece; keep it first.
        await refuseLocked(call.tx, doc_id);
        await bookAnew(call.tx, [doc_id]);
        await chooseRate(call, doc_id, choice);
      },
    }),
  },
} as const satisfies ActionTool;

async function findRule(tx: Transaction, key: string): Promise<Rule> {
  const found = (await loadRules(tx))().rules.find((one) => one.key === key);
  if (!found) throw unknownRule();
  return found;
}

/** What is left out of a known rule stays: without its conditions it would fit every expense. */
async function saveRule(tx: Transaction, changed: z.output<typeof rule>): Promise<void> {
  // Undefined for a new key, in which case `usualRule` supplies what the call leaves out.
  const stored = (await loadRules(tx))().rules.find(({ key }) => key === changed.key);
  // A key present with the value undefined would overwrite the stored value in the spread below.
  // Null passes through, which lets a call empty a description or a bracket bound.
  const present = Object.entries(changed).filter(([, value]) => value !== undefined);
  const given = { ...(stored ?? usualRule), ...Object.fromEntries(present) } as typeof changed;
  const { key } = changed;
  const { title } = parse(z.object({ title: text }), given);
  const { conditions = [] } = given;
  const description = given.description ?? "";
  // Sending a factory rule back whole is allowed as long as these three are unchanged, so its
  // rate, priority or mode can still be set.
  if (stored?.source === "factory" && !sameRule(stored, { title, description, conditions })) {
    throw new Refusal(
      "Le texte et les conditions d’une règle réglementaire ne changent pas. Créez plutôt votre propre règle.",
    );
  }
  // The two modes exclude each other in storage: a bracket is saved with a rate of 100, a plain
  // rate with both bounds null. Going from a bracket of 5.45 to 21.10 over to "rate" therefore
  // drops both bounds.
  const bracket = given.deduction_mode === "bracket";
  const columns = {
    title,
    description,
    enabled: given.enabled,
    priority: given.priority,
    deduction_mode: given.deduction_mode,
    default_rate: bracket ? 100 : given.default_rate,
    bracket_floor: bracket ? (given.bracket_floor ?? null) : null,
    bracket_ceiling: bracket ? (given.bracket_ceiling ?? null) : null,
    tva_deductible: given.tva_deductible,
    requires_validation: given.requires_validation,
    default_memo: given.default_memo,
    conditions: json(conditions),
  };
  // These names are written into the SQL text, so they must come from the literal above and not
  // from the call; the values travel as parameters.
  const names = Object.keys(columns);
  // What stays as it was goes on following the law.
  const texts = stored?.source === "factory" ? ["title", "description", "conditions"] : [];
  const known: Readonly<Record<string, unknown>> = { ...stored };
  // Only columns that differ from the stored rule are updated. If a call changes nothing but
  // `enabled` on a factory rule, the list is just `enabled = excluded.enabled`.
  const chosen = Object.entries(columns).flatMap(([name, value]) =>
    texts.includes(name) || value === known[name] ? [] : `${name} = excluded.${name}`,
  );
  // The key takes $1, hence columns count from $2. The source 'user' applies to a new row only:
  // the update never sets it, so a factory rule stays one. With no column to change, DO NOTHING
  // stands in, as an empty SET is not valid SQL.
  await tx.run(
    `INSERT INTO qualification_rule (key, source, ${names.join(", ")})
     VALUES ($1, 'user', ${names.map((_, index) => `$${index + 2}`).join(", ")})
     ON CONFLICT (key) DO ${chosen.length > 0 ? `UPDATE SET ${chosen.join(", ")}` : "NOTHING"}`,
    [key, ...Object.values(columns)],
  );
}

type Text = Pick<Rule, "title" | "description"> & {
  readonly conditions: readonly { field?: unknown; op?: unknown; value?: unknown }[];
};

/**
 * Compares as JSON after filling in the default field and operator, so `{ value: "loyer" }` equals
 * the same condition written out with "eq" on `expense_category`. The order of conditions counts,
 * and a missing value equals null, since JSON writes both alike within an array.
 */
function sameRule(stored: Text, given: Text): boolean {
  const plain = ({ title, description, conditions }: Text) =>
    JSON.stringify([
      title,
      description,
      conditions.map(({ field = "expense_category", op = "eq", value }) => [field, op, value]),
    ]);
  return plain(stored) === plain(given);
}
