import { z } from "zod";
import { choice, clearable, optional, text } from "../core/fields";
import { entityKind, refuseUsed, unknownRecord } from "./kind";

const address = z.object({
  line1: optional(text),
  line2: optional(text),
  postal_code: optional(text),
  city: optional(text),
});
const role = choice(["CLIENT", "SUPPLIER", "BOTH"]);
const number = text.transform((value) => value.replace(/\s/g, ""));
const country = text.transform((value) => value.toUpperCase());

export const thirdParty = entityKind({
  createFields: z.object({
    name: text,
    role,
    registration_number: optional(number),
    vat_number: optional(number),
    address: optional(address),
    country_code: optional(country),
    email: optional(text),
    phone: optional(text),
  }),
  patchFields: z.object({
    name: text.optional(),
    role: role.optional(),
    registration_number: clearable(number),
    vat_number: clearable(number),
    address: clearable(address),
    country_code: clearable(country),
    email: clearable(text),
    phone: clearable(text),
  }),
  create: (fields, { tx }) => tx.insert("third_party", fields),
  patch: async (id, { address: place, country_code, ...fields }, { tx }) => {
    const found = await tx.update("third_party", id, {
      ...fields,
      address: place === null ? {} : place,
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
