/*
 * Draws the text fields of a bank account from one table of rows, for a new account as well as a
 * stored one. It keeps no state: each keystroke goes up through onType, and the owner hands the
 * changed account back as a prop. Children are placed after the fields, inside the same section.
 */
import { For, type ParentProps } from "solid-js";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { TolvoTextInput } from "../../../kit/text-field/tolvo-text-input";
import { isWindowLeft } from "../../../kit/text-field/window-left";
import { SettingsSection } from "../../blocks/blocks";
import type { AccountFields } from "./account-record";
import "./account-form.css";

/**
 * The order here is the order on screen. Each field is a key of AccountFields and serves both to
 * read the value and to name the change.
 */
const rows: readonly {
  readonly field: keyof AccountFields;
  readonly title: string;
  readonly description: string;
  readonly placeholder: string;
}[] = [
  {
    field: "label",
    title: "Libellé",
    description: "Ex\u00a0: Compte courant pro, Livret",
    placeholder: "Compte courant",
  },
  {
    field: "bank_name",
    title: "Banque",
    description: "Nom de l'établissement",
    placeholder: "BNP Paribas",
  },
  {
    field: "iban",
    title: "IBAN",
    description: "Format international (sans espaces)",
    placeholder: "FR76…",
  },
  {
    field: "bic",
    title: "BIC",
    description: "Code SWIFT (optionnel)",
    placeholder: "BNPAFRPP",
  },
  {
    field: "fec_account",
    title: "Compte FEC",
    description: "Compte comptable rattaché (5121, 5122…)",
    placeholder: "5121",
  },
];

export function AccountForm(
  props: ParentProps<{
    account: AccountFields;
    /** Texts that can't be saved as they are. */
    refused?: Partial<AccountFields>;
    isNew?: boolean;
    /**
     * Gets a single field at a time, such as { bic: "BNPA" }, so the owner has to merge it.
     */
    onType: (change: Partial<AccountFields>) => void;
    /** The text is complete. */
    onLeave?: () => void;
  }>,
) {
  // Only a stored account's label gets the other description and loses its placeholder.
  const isName = (field: keyof AccountFields) => field === "label" && !props.isNew;
  return (
    <SettingsSection class="bank-account-form">
      <For each={rows}>
        {(row) => (
          <SettingsRow
            title={row.title}
            description={isName(row.field) ? "Nom affiché dans l'interface" : row.description}
          >
            <TolvoTextInput
              aria-label={row.title}
              placeholder={isName(row.field) ? undefined : row.placeholder}
              value={props.refused?.[row.field] ?? props.account[row.field] ?? ""}
              data-invalid={props.refused?.[row.field] ? "true" : undefined}
              onInput={(event) => props.onType({ [row.field]: event.currentTarget.value })}
              onBlur={(event) => isWindowLeft(event) || props.onLeave?.()}
            />
          </SettingsRow>
        )}
      </For>
      {props.children}
    </SettingsSection>
  );
}
