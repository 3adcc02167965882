/*
 * Creates, changes and deletes the bank accounts of the company. Creation and change first refuse
 * an IBAN or account number that another account has, then arrange a notice about the IBAN printed
 * on invoices, and write last. That notice is worked out at the end of the call, since it looks
 * the new account up in the table. Deletion is refused while movements or entry lines rest on the
 * account.
 */
import { z } from "zod";
import type { Reader } from "../core/database";
import { boolean, clearable, day, optional, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { inGroups, isIban } from "../records/check-digits";
import { todayIso } from "../records/days";
import { entityKind, refuseUsed, unknownRecord } from "./kind";

/**
 * Spaces go and letters become capitals before the check, so "fr76 3000 …" and "FR763000…" are one
 * value when accounts are compared.
 */
export const iban = text
  .transform((value) => value.replace(/\s/g, "").toUpperCase())
  .refine(isIban, "IBAN incorrect");

/**
 * "512" and "512001" pass; "411" and a number of more than eight digits don't.
 */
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
    open_since: clearable(day).describe(
      "Its first day: no statement from before is asked for. Null where nobody said.",
    ),
    off_since: clearable(day).describe(
      "First day without the account, today unless told otherwise: its statements are asked for until then. Null where none are.",
    ),
  }),
  create: async (fields, call) => {
    await refuseKnown(call.tx, fields, null);
    tellPrinted(call, fields);
    return call.tx.insert("bank_account", fields);
  },
  patch: async (id, fields, call) => {
    const { tx } = call;
    // The own id is passed so that an account isn't found to clash with itself.
    await refuseKnown(tx, fields, id);
    tellPrinted(call, fields);
    const { is_active, off_since } = fields;
    // Switching an account sets its last day too: today when it goes off, none when it comes back.
    // An off_since in the same patch wins, even when it is null.
    const switches = is_active !== undefined && off_since === undefined;
    const since = switches ? { off_since: is_active ? null : todayIso() } : {};
    if (!(await tx.update("bank_account", id, { ...fields, ...since }))) throw unknownRecord();
  },
  remove: async (id, { tx }) => {
    // Each count comes with the French word by which a refusal can name what still uses the
    // account.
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

/** Who tells of a new account mostly means his customers to pay there, and invoices bear the oldest open one. */
function tellPrinted({ tx, tellAtEnd }: ChangeCall, { iban }: Known): void {
  if (!iban) return;
  tellAtEnd(async () => {
    // Nothing is found, and nothing told, when the account just given is inactive or is itself the
    // printed one.
    const printed = await tx.first<{ name: string; iban: string }>(
      `SELECT account_name(printed) AS name, printed.iban
       FROM bank_account printed JOIN bank_account told ON told.iban = $1 AND told.is_active
       WHERE printed.id = printed_account() AND printed.id <> told.id`,
      [iban],
    );
    if (!printed) return {};
    const account = `«\u00a0${printed.name}\u00a0»`;
    return {
      to_check: [
        `Vos factures portent toujours l’IBAN de ${account}, ${inGroups(printed.iban)}. Elles porteront le nouveau dès que ${account} sera désactivé.`,
      ],
    };
  });
}

interface Known {
  readonly iban?: string | null | undefined;
  readonly fec_account?: string | null | undefined;
}

/** Two accounts with one IBAN would share their statements, and with one number their entries. */
async function refuseKnown(
  tx: Reader,
  { iban, fec_account }: Known,
  own: string | null,
): Promise<void> {
  // Zeros at the end don't tell numbers apart: "512001" and "51200100" both come down to "512001".
  // A number that the account already has isn't compared again, but its IBAN is. A null matches
  // nothing in SQL, so fields that were not given raise no clash.
  const other = await tx.first<{ label: string; has_iban: boolean }>(
    // Former versions let two accounts have one number, and forms send what stays as it is too.
    `SELECT other.label, coalesce(other.iban = $1, false) AS has_iban
     FROM bank_account other LEFT JOIN bank_account mine ON mine.id = $3
     WHERE other.id IS DISTINCT FROM $3 AND (other.iban = $1
       OR rtrim(other.fec_account, '0') = rtrim($2, '0') AND mine.fec_account IS DISTINCT FROM $2)
     ORDER BY has_iban DESC LIMIT 1`,
    [iban ?? null, fec_account ?? null, own],
  );
  if (!other) return;
  // The query puts a shared IBAN first, so that is the field blamed when both clash.
  const [field, name] = other.has_iban ? ["iban", "cet IBAN"] : ["fec_account", "ce numéro"];
  throw new Refusal(`Le compte «\u00a0${other.label}\u00a0» a déjà ${name}.`, {
    validation_errors: [{ loc: [field], msg: "Déjà utilisé" }],
  });
}
