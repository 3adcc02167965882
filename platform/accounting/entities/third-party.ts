/*
 * Creates, changes and removes the parties that pieces, entry lines and commitments refer to. Two
 * parties may share a name only if their SIREN or VAT numbers differ, which is checked on creation
 * and when a name really changes. A new name is also carried into remembered rates and into
 * entries written by hand. Removal is refused while something still refers to the party.
 */
import { z } from "zod";
import type { Reader, Transaction } from "../core/database";
import { choice, clearable, email, optional, stays, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { countryCode } from "../records/country";
import { sirenIn, withoutAccents } from "../records/names";
import { entityKind, refuseUsed, unknownRecord } from "./kind";

const address = z.object({
  line1: optional(text),
  line2: optional(text),
  postal_code: optional(text),
  city: optional(text),
});
const changedAddress = z.object({
  line1: clearable(text),
  line2: clearable(text),
  postal_code: clearable(text),
  city: clearable(text),
});
const role = choice(["CLIENT", "SUPPLIER", "BOTH"]);
const number = text.transform((value) => value.replace(/\s/g, ""));
const country = text.transform(countryCode);
export const thirdParty = entityKind({
  createFields: z.object({
    name: text,
    role,
    registration_number: optional(number),
    vat_number: optional(number),
    address: optional(address),
    country_code: optional(country),
    email: optional(email),
    phone: optional(text),
  }),
  patchFields: z.object({
    name: text.optional(),
    role: role.optional(),
    registration_number: clearable(number),
    vat_number: clearable(number),
    address: clearable(changedAddress),
    country_code: clearable(country),
    email: clearable(email),
    phone: clearable(text),
  }),
  create: async (fields, { tx }) => {
    await refuseSameName(tx, fields);
    return tx.insert("third_party", fields);
  },
  patch: async (id, { address: place, country_code, ...fields }, call) => {
    const { tx } = call;
    if (fields.name) {
      // The order matters: the name is refused before anything is renamed, and the renaming comes
      // before the update below, because its queries find the old name in the party's own row.
      await refuseRenaming(tx, id, { ...fields, name: fields.name });
      await renameWhereNamed(tx, id, fields.name);
    }
    // A cleared address is passed on as an empty record and a cleared country as FR, not as null.
    const found = await tx.update("third_party", id, {
      ...fields,
      address: place ? await addressAfter(call, id, place) : place === null ? {} : undefined,
      country_code: country_code === null ? "FR" : country_code,
    });
    if (!found) throw unknownRecord();
  },
  remove: async (id, { tx }) => {
    await refuseUsed(
      tx,
      `SELECT 'pièces' AS what, count(*)::int AS count FROM document WHERE third_party_id = $1
       UNION ALL SELECT 'lignes d’écriture', count(*)::int FROM journal_entry_line
         WHERE third_party_id = $1
       UNION ALL SELECT 'engagements', count(*)::int FROM commitment WHERE third_party_id = $1`,
      id,
    );
    if (!(await tx.run("DELETE FROM third_party WHERE id = $1", [id]))) throw unknownRecord();
  },
});

/** Forms send the whole address. The agent tells what changes: a floor goes with its street, a code with its town. */
async function addressAfter(
  { tx, caller }: Pick<ChangeCall, "tx" | "caller">,
  id: string,
  given: z.output<typeof changedAddress>,
) {
  // Stored parts are read for the agent alone. For other callers the former values are undefined,
  // so a part they leave out has nothing to fall back on.
  const party =
    caller.actor === "LLM"
      ? await tx.first<{ address: z.output<typeof address> }>(
          "SELECT address FROM third_party WHERE id = $1",
          [id],
        )
      : undefined;
  const { line1, line2, postal_code, city } = party?.address ?? {};
  // Take a stored 3 quai Sud, 29200 Brest. If the agent gives only the city Lorient, isElsewhere
  // is true and the code 29200 is no longer offered as the former value, while the street still
  // is.
  const isMoved = given.line1 !== undefined && given.line1 !== line1;
  const isElsewhere = given.city !== undefined && given.city !== city;
  return {
    line1: stays(given.line1, line1),
    line2: stays(given.line2, isMoved ? undefined : line2),
    postal_code: stays(given.postal_code, isElsewhere ? undefined : postal_code),
    city: stays(given.city, city),
  };
}

interface Named {
  readonly name: string;
  readonly registration_number?: string | null | undefined;
  readonly vat_number?: string | null | undefined;
}

/**
 * Case and spacing don't make another name: "Quai  NORD " is compared as "quai nord".
 */
const spoken = (name: string) => withoutAccents(name).replace(/\s+/g, " ").trim().toLowerCase();

/** Numbers tell apart only where both have one. */
function areApart(one: Named, other: Named): boolean {
  const differ = (a: string | null | undefined, b: string | null | undefined) =>
    Boolean(a && b && a.toUpperCase() !== b.toUpperCase());
  // A party that gave only its VAT number can still be compared by SIREN with one that gave its
  // registration number.
  const sirenOf = ({ registration_number, vat_number }: Named) =>
    sirenIn(registration_number) ?? sirenIn(vat_number);
  return differ(sirenOf(one), sirenOf(other)) || differ(one.vat_number, other.vat_number);
}

/** Each invoice of that name would have to be told which of both it means. */
async function refuseSameName(tx: Reader, given: Named, id?: string): Promise<void> {
  // On creation the parameter is null, and every id is distinct from null, so all parties are
  // compared. A renaming leaves out the party itself.
  const others = await tx.all<Named>(
    `SELECT name, registration_number, vat_number FROM third_party
     WHERE id IS DISTINCT FROM $1 ORDER BY created_at, id`,
    [id ?? null],
  );
  const twin = others.find(
    (other) => spoken(other.name) === spoken(given.name) && !areApart(other, given),
  );
  if (!twin) return;
  throw new Refusal(
    `Un autre tiers s’appelle déjà «\u00a0${twin.name}\u00a0». S’ils sont différents, indiquez le SIREN ou le numéro de TVA de chacun.`,
    { validation_errors: [{ loc: ["name"], msg: "Nom déjà pris" }] },
  );
}

/** Whoever only writes its name otherwise, or leaves it, isn't asked about others that are there already. */
async function refuseRenaming(tx: Reader, id: string, next: Named): Promise<void> {
  const stored = await tx.first<Named>(
    "SELECT name, registration_number, vat_number FROM third_party WHERE id = $1",
    [id],
  );
  // An unknown id passes too; the update in patch then finds no row and refuses it.
  if (!stored || spoken(stored.name) === spoken(next.name)) return;
  // A number that the patch doesn't mention is taken from the stored row. One cleared with null
  // stays null, so it can't tell the two parties apart any more.
  const { registration_number = stored.registration_number, vat_number = stored.vat_number } = next;
  await refuseSameName(tx, { name: next.name, registration_number, vat_number }, id);
}

/**
 * Rates are remembered by the supplier's name, and entries written by hand name their parties: what
 * is paid of them would miss its party, or bring the old name back.
 */
async function renameWhereNamed(tx: Transaction, id: string, name: string): Promise<void> {
  // Where the new name already has a pattern for the same rule_key and category, the old one keeps
  // its name instead of becoming a second one.
  await tx.run(
    `UPDATE qualification_pattern pattern SET supplier = $2
     FROM third_party party WHERE party.id = $1 AND supplier = party.name AND NOT EXISTS (
       SELECT 1 FROM qualification_pattern other WHERE other.supplier = $2
         AND other.rule_key = pattern.rule_key AND other.category = pattern.category)`,
    [id, name],
  );
  // The lines are rebuilt in their old order. Those with the former name get the new one; the
  // others are joined with an empty record and stay as they were. Only files whose entries already
  // have a line of this party are touched.
  await tx.run(
    `UPDATE source_file file SET extract_json = jsonb_set(extract_json, '{lignes}', (
       SELECT jsonb_agg(line || CASE WHEN line->>'tiers_name' = party.name
         THEN jsonb_build_object('tiers_name', $2::text) ELSE '{}' END ORDER BY place)
       FROM jsonb_array_elements(extract_json->'lignes') WITH ORDINALITY AS told (line, place)))
     FROM third_party party
     WHERE party.id = $1 AND party.name <> $2
       AND extract_json->'lignes' @> jsonb_build_array(jsonb_build_object('tiers_name', party.name))
       AND file.id IN (
         SELECT source_file_id FROM journal_entry_line line
         JOIN journal_entry_header header ON header.id = header_id
         JOIN document ON document.id = source_doc_id WHERE line.third_party_id = $1)`,
    [id, name],
  );
}
