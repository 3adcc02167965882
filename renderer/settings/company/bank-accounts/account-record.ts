import type { BankAccountRecord } from "../../../../platform/accounting/records/bank";
import type { McpToolResult } from "../../../data/calls/answers";
import { entityActionArgs, mcpActionArgs } from "../../../data/calls/arguments";
import type { Fields } from "../../../foundation/values";
import {
  FEC_ACCOUNT_PATTERN,
  IBAN_PATTERN,
  isBankIdentityPatch,
  normalizeIban,
} from "../../tables/banks";
import type { SettingsMcp } from "../../tool-caller";
import type { CompanyReading } from "../record/company-read";
import { createKeptRecord } from "../record/kept-record";

export type AccountsReading = CompanyReading<readonly Fields[]>;
export type AccountFields = Omit<BankAccountRecord, "id" | "is_active">;

export const accountsIn = (rows: readonly Fields[]) =>
  rows as unknown as readonly BankAccountRecord[];

export const fromSettings = (reason: string) => ({
  reason: `${reason} depuis les paramètres Banque.`,
  basis: { kind: "ui_click", ref: "settings.banks" } as const,
});

const isEmptyOr = (pattern: RegExp, text: string | null) => !text || pattern.test(text);
export const isIban = ({ iban }: AccountFields) => isEmptyOr(IBAN_PATTERN, iban);
export const isFecAccount = ({ fec_account }: AccountFields) =>
  isEmptyOr(FEC_ACCOUNT_PATTERN, fec_account);

export const FEC_ACCOUNT_REFUSED = "Le compte FEC doit commencer par 512 (ex : 5121).";

/** Typed texts as the books keep them. */
export function tidyAccount<Account extends AccountFields>(typed: Account): Account {
  const textOf = (text: string | null) => text?.trim() || null;
  return {
    ...typed,
    label: typed.label.trim(),
    bank_name: textOf(typed.bank_name),
    iban: normalizeIban(typed.iban ?? "") || null,
    bic: textOf(typed.bic)?.toUpperCase() ?? null,
    fec_account: textOf(typed.fec_account),
  };
}

export const describeAccount = ({ bank_name, iban, fec_account }: AccountFields) =>
  [bank_name ?? "—", ...(iban ? [iban] : []), ...(fec_account ? [`FEC ${fec_account}`] : [])].join(
    " — ",
  );

/** What tells the account at its bank has a way of its own into the books. */
async function saveAccount(
  id: string,
  changed: Partial<BankAccountRecord>,
  { mcpCall }: SettingsMcp,
): Promise<McpToolResult> {
  const fields = Object.entries(changed);
  const identity = fields.filter(([field]) => isBankIdentityPatch({ [field]: null }));
  const others = fields.filter(([field]) => !isBankIdentityPatch({ [field]: null }));
  let answer: McpToolResult = { status: "OK" };
  if (identity.length > 0) {
    const params = { bank_account_id: id, ...Object.fromEntries(identity) };
    const context = fromSettings("Modifier l'identité bancaire");
    answer = await mcpCall(
      "bank_action",
      mcpActionArgs("SET_BANK_ACCOUNT_IDENTITY", params, context),
    );
  }
  if (others.length === 0 || answer.status !== "OK") return answer;
  const params = { id, patch: Object.fromEntries(others) };
  const context = fromSettings("Modifier un compte bancaire");
  return mcpCall("entity_action", entityActionArgs("PATCH", "bank_account", params, context));
}

export const storedAccount = (reading: AccountsReading, id: string) =>
  accountsIn(reading.value() ?? []).find((account) => account.id === id);

/** One account that saves itself; an impossible IBAN or ledger account never leaves its field. */
export const createAccountRecord = (reading: AccountsReading, id: () => string) =>
  createKeptRecord<BankAccountRecord>({
    reading,
    id,
    stored: () => storedAccount(reading, id()),
    save: (account, changed, company) => saveAccount(account.id, changed, company),
    undoes: ["is_active"],
    tidy(entered, stored) {
      const tidy = tidyAccount(entered);
      return {
        ...tidy,
        label: tidy.label || stored.label,
        iban: isIban(tidy) ? tidy.iban : stored.iban,
        fec_account: isFecAccount(tidy) ? tidy.fec_account : stored.fec_account,
      };
    },
  });
