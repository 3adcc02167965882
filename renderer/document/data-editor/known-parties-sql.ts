import { sql } from "../../foundation/sql";
import type { Fields } from "../../foundation/values";

/** The field that names the other party of a piece. */
export type PartyField = "sender.nom" | "receiver.nom" | "emetteur";

/** Third parties with what stands beside their name, by the names of these fields; the likeliest first. */
export const knownPartiesSql = (field: PartyField) =>
  sql<Fields>`SELECT name AS ${field.split(".").at(-1) ?? field}, address->>'city' AS hint,
    registration_number, ${field === "emetteur" ? "" : "vat_number AS tax_id,"} country_code
  FROM third_party party WHERE NOT (coalesce(metadata->>'fec_generic', 'false') = 'true'
    OR coalesce(metadata->>'identity_status', '') = 'generic_fec')
  ORDER BY role NOT IN ('${field === "receiver.nom" ? "CLIENT" : "SUPPLIER"}', 'BOTH'),
    (SELECT count(*) FROM document WHERE third_party_id = party.id) DESC, name`;
