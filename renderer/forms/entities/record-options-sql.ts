import { sql } from "../../foundation/sql";

interface RecordOption {
  readonly value: string;
  readonly label: string;
}

/** Without those that an imported entries file only made up. */
export const THIRD_PARTIES_SQL = sql<RecordOption>`SELECT id AS value, name AS label
  FROM third_party WHERE NOT (COALESCE(metadata->>'fec_generic', 'false') = 'true'
    OR COALESCE(metadata->>'identity_status', '') = 'generic_fec') ORDER BY name`;

export const BANK_ACCOUNTS_SQL = sql<RecordOption>`SELECT id AS value, label FROM bank_account
  ORDER BY label`;
