/*
 * Holds the rules for bank account fields and the record through which a stored account saves
 * itself. Typed texts are tidied first and then checked, since the checks expect an IBAN without
 * spaces and empty texts as null. On saving, the changed fields are split between two calls, one
 * for the bank identity and one for the rest.
 */
import type { BankAccountRecord } from "../../../../platform/accounting/records/bank";
import { inGroups, isIban } from "../../../../platform/accounting/records/check-digits";
import type { McpToolResult } from "../../../data/calls/answers";
import type { OpenBooks } from "../../../data/open-books";
import { createKeptRecord } from "../../../forms/kept-record";
import type { CompanyReading } from "../../company-reads";

export type AccountsReading = CompanyReading<readonly BankAccountRecord[]>;
export type AccountFields = Omit<
  BankAccountRecord,
  "id" | "is_active" | "open_since" | "off_since" | "is_printed"
>;

/**
 * Gives each change its context: a French reason ending in the place it was made, and a fixed
 * basis.
 */
export const fromSettings = (reason: string) => ({
  reason: `${reason} depuis les paramètres Banque.`,
  basis: { kind: "ui_click", ref: "settings.banks" } as const,
});

/** Own invoices print it: with a mistyped one no payment arrives. */
export const isIbanRight = ({ iban }: AccountFields) => !iban || isIban(iban);
/** The bank's account in the books. */
export const isFecAccount = ({ fec_account }: AccountFields) =>
  !fec_account || /^512\d{0,5}$/.test(fec_account);

export const FEC_ACCOUNT_REFUSED = "Le compte FEC doit commencer par 512 (ex\u00a0: 5121).";

/** Typed texts as the books keep them. */
export function tidyAccount<Account extends AccountFields>(typed: Account): Account {
  // Blank text becomes null, so " " and an untouched field are stored alike.
  const textOf = (text: string | null) => text?.trim() || null;
  return {
    ...typed,
    label: typed.label.trim(),
    bank_name: textOf(typed.bank_name),
    iban: typed.iban?.replace(/\s/g, "").toUpperCase() || null,
    bic: textOf(typed.bic)?.toUpperCase() ?? null,
    fec_account: textOf(typed.fec_account),
  };
}

/**
 * Absent parts are left out, except the bank's name, which becomes a dash. An account with only a
 * ledger account of 5121 reads "— — FEC 5121".
 */
export const describeAccount = ({ bank_name, iban, fec_account, is_printed }: BankAccountRecord) =>
  [
    bank_name ?? "—",
    ...(iban ? [inGroups(iban).replaceAll(" ", "\u00a0")] : []),
    ...(fec_account ? [`FEC ${fec_account}`] : []),
    ...(is_printed ? ["imprimé sur vos factures"] : []),
  ].join(" — ");

/** What tells the account at its bank has a way of its own into the books. */
const isIdentity = ([field]: readonly [string, unknown]) =>
  ["bank_name", "iban", "bic"].includes(field);

/**
 * A change of both iban and label makes two calls: the iban goes with SET_BANK_ACCOUNT_IDENTITY,
 * the label with PATCH.
 */
async function saveAccount(
  id: string,
  changed: Partial<BankAccountRecord>,
  { mcpCall }: OpenBooks,
): Promise<McpToolResult> {
  const fields = Object.entries(changed);
  const identity = fields.filter(isIdentity);
  const others = fields.filter((field) => !isIdentity(field));
  // This answer stands when no identity field changed, and lets the patch below go ahead.
  let answer: McpToolResult = { status: "OK" };
  if (identity.length > 0) {
    answer = await mcpCall("bank_action", {
      action: "SET_BANK_ACCOUNT_IDENTITY",
      params: { bank_account_id: id, ...Object.fromEntries(identity) },
      context: fromSettings("Modifier l'identité bancaire"),
    });
  }
  // A failed identity call ends the save here, so its answer reaches the caller and the other
  // fields aren't sent.
  if (others.length === 0 || answer.status !== "OK") return answer;
  return mcpCall("entity_action", {
    action: "PATCH",
    entity: "bank_account",
    params: { id, patch: Object.fromEntries(others) },
    context: fromSettings("Modifier un compte bancaire"),
  });
}

export const storedAccount = (reading: AccountsReading, id: string) =>
  reading.value()?.find((account) => account.id === id);

/** One account that saves itself; an impossible IBAN or ledger account never leaves its field. */
export const createAccountRecord = (reading: AccountsReading, id: () => string) =>
  createKeptRecord<BankAccountRecord>({
    reading,
    id,
    stored: () => storedAccount(reading, id()),
    save: (account, changed, company) => saveAccount(account.id, changed, company),
    undoes: ["is_active"],
    // Each field falls back on its own: with "5121" stored, an entered "411" gives "5121" again
    // while a new label beside it is kept. An emptied label also returns to the stored one.
    tidy(entered, stored) {
      const tidy = tidyAccount(entered);
      return {
        ...tidy,
        label: tidy.label || stored.label,
        iban: isIbanRight(tidy) ? tidy.iban : stored.iban,
        fec_account: isFecAccount(tidy) ? tidy.fec_account : stored.fec_account,
      };
    },
  });
