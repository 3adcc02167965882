import { saysItReplaces } from "../../platform/accounting/records/invoice-mentions";
import { sql } from "../foundation/sql";

/** The invoice that stands for one that was taken back. */
export const replacementSql = (id: string) => sql<{ readonly id: string }>`SELECT other.id
  FROM document own JOIN source_file own_file ON own_file.id = own.source_file_id
  JOIN document other ON other.nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') AND counts(other)
  JOIN source_file file ON file.id = other.source_file_id
  WHERE own.id = '${id}' AND ${saysItReplaces("file", "own_file")}
  ORDER BY other.created_at DESC LIMIT 1`;
