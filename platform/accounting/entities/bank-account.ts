import { z } from "zod";
import type { Reader } from "../core/database";
import { boolean, clearable, optional, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { isIban } from "../records/check-digits";
import { entityKind, refuseUsed, unknownRecord } from "./kind";

export const iban = text
  .transform((value) => value.replace(/\s/g, "").toUpperCase())
  .refine(isIban, "IBAN incorrect");

const fecAccount = text.refine(
  (value) => /^512[0-9]{0,5}$/.test(value),
  "Compte 512, suivi de 5 chiffres au plus",
);

export const bankAccount = entityKind({
  createFields: z.object({
    label: text,
    bank_name: optional(text),
    iban: optional(iban),
    bic: optional(text),
    fec_account: optional(fecAccount),
    is_active: optional(boolean),
  }),
  patchFields: z.object({
    label: text.optional(),
    bank_name: clearable(text),
    iban: clearable(iban),
    bic: clearable(text),
    fec_account: clearable(fecAccount),
    is_active: boolean.optional(),
  }),
  create: async (fields, { tx }) => {
    await refuseKnownIban(tx, fields.iban, null);
    return tx.insert("bank_account", fields);
  },
  patch: async (id, fields, { tx }) => {
    await refuseKnownIban(tx, fields.iban, id);
    if (!(await tx.update("bank_account", id, fields))) throw unknownRecord();
  },
  remove: async (id, { tx }) => {
    await refuseUsed(
      tx,
      `SELECT 'mouvements' AS what, count(*)::int AS count FROM bank_transaction
         WHERE bank_account_id = $1
       UNION ALL SELECT 'lignes d’écriture', count(*)::int FROM journal_entry_line
         WHERE bank_account_id = $1`,
      id,
    );
    if (!(await tx.run("DELETE FROM bank_account WHERE id = $1", [id]))) throw unknownRecord();
  },
});

/** Two accounts with one IBAN would share their statements. */
async function refuseKnownIban(
  tx: Reader,
  value: string | null | undefined,
  own: string | null,
): Promise<void> {
  if (!value) return;
  const other = await tx.first<{ label: string }>(
    "SELECT label FROM bank_account WHERE iban = $1 AND id IS DISTINCT FROM $2",
    [value, own],
  );
  if (!other) return;
  throw new Refusal(`Le compte «\u00a0${other.label}\u00a0» a déjà cet IBAN.`, {
    validation_errors: [{ loc: ["iban"], msg: "IBAN déjà utilisé" }],
  });
}
