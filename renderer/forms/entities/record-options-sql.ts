import { sql } from "../../foundation/sql";

interface RecordOption {
  readonly value: string;
  readonly label: string;
}

/** Without those that an imported entries file only made up; their numbers tell two of one name apart. */
export const THIRD_PARTIES_SQL = sql<RecordOption>`SELECT id AS value,
  name || CASE WHEN count(*) OVER (PARTITION BY lower(name)) > 1
    THEN ' — ' || COALESCE(registration_number, vat_number, 'sans numéro') ELSE '' END AS label
  FROM third_party WHERE NOT (COALESCE(metadata->>'fec_generic', 'false') = 'true'
    OR COALESCE(metadata->>'identity_status', '') = 'generic_fec') ORDER BY label`;

/** Accounts of one bank often bear its name alone. */
export const BANK_ACCOUNTS_SQL = sql<RecordOption>`SELECT id AS value,
  label || CASE WHEN iban <> '' AND count(*) OVER (PARTITION BY label) > 1
    THEN ' — ' || left(iban, 4) || '•••' || right(iban, 4) ELSE '' END AS label
  FROM bank_account ORDER BY label`;
