import type { Reader } from "../core/database";

/**
 * What the invoice says already, else what this customer bought before, else what the company mostly sells;
 * at first nobody knows.
 */
export async function usualCategory(
  tx: Reader,
  buyer: string,
  known: string | undefined,
): Promise<string | undefined> {
  const usual = await tx.first<{ category: string }>(
    `SELECT document.metadata->>'accounting_category' AS category
     FROM document LEFT JOIN third_party party ON party.id = third_party_id
     WHERE (nature IN ('FACTURE_CLIENT', 'ACOMPTE_CLIENT') OR document.id = $2)
       AND document.metadata->>'accounting_category' IS NOT NULL
       -- Who bought a machine, or paid back what was spent for him, buys what others do the next time.
       AND (document.id = $2
         OR document.metadata->>'accounting_category' NOT IN ('debours_client', 'vente_immobilisation'))
     GROUP BY 1 ORDER BY coalesce(bool_or(document.id = $2), false) DESC,
       coalesce(bool_or(lower(party.name) = lower($1)), false) DESC, count(*) DESC
     LIMIT 1`,
    [buyer, known ?? null],
  );
  return usual?.category;
}

/** At which rate a tenant's rent was billed last; undefined for the first one. */
export const lastRentRate = async (
  tx: Reader,
  tenant: string | null,
): Promise<number | undefined> =>
  (await tx.first<{ rate: number }>("SELECT vat_rate::float8 AS rate FROM last_rent($1)", [tenant]))
    ?.rate;

/**
 * Of a line that tells none: as the invoice's other lines have it, or the tenant's last rent, else as this customer or
 * nearly all are billed.
 */
export async function usualVatRate(
  tx: Reader,
  known: string | undefined,
  { buyer, isRent }: { readonly buyer: string | null; readonly isRent: boolean },
): Promise<number> {
  const usual = await tx.first<{ rate: number }>(
    `SELECT coalesce((
       SELECT (line->>'tva')::float8
       FROM document JOIN source_file file ON file.id = source_file_id
       CROSS JOIN LATERAL jsonb_path_query(extract_json, '$.facture.lignes[*]') line
       WHERE document.id = $1 GROUP BY 1 ORDER BY count(*) DESC, 1 DESC LIMIT 1
     ), (SELECT vat_rate::float8 FROM last_rent($2) WHERE $3), usual_vat_rate($2)::float8) AS rate`,
    [known ?? null, buyer, isRent],
  );
  return usual?.rate ?? 20;
}
