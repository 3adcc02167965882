import type { Transaction } from "../core/database";
import { loadPiecesOf } from "../pieces/load";
import { services } from "../records/bank-texts";
import type { SourceAnswer } from "../records/sales-sources";
import { nameSources, tellSource } from "./sales-source";

const serviceWords = services.source.replaceAll("\\b", "\\y");

/** In SQL: by which of its answers a paper went, where several shared "Clients de passage". */
const formerName = `CASE WHEN party.name ~* '^client(s|[eè]le)?( de passage| divers)?$' THEN
  CASE WHEN closing_says(document) ~ '\\y(lecteur|terminal|tpe|cartes?|cb|en ligne)\\y|${serviceWords}'
    AND closing_says(document) !~ '\\y(z\\d*|caisse|recettes?)\\y'
  THEN coalesce(substring(closing_says(document) FROM '${serviceWords}'), 'carte') ELSE 'caisse' END END`;

const ofTill = `document JOIN third_party party ON party.id = third_party_id AND is_of_till(party.name)
  AND document.nature = 'FACTURE_CLIENT'`;

/** Former versions kept them with third parties, and of statements that they put aside only there. */
const formerAnswers = `
  SELECT DISTINCT document.sales_source_id AS id, 'invoices' AS about, told->>'which' AS answer, told->>'since' AS since
  FROM ${ofTill} CROSS JOIN jsonb_array_elements(party.metadata->'counts_invoices') AS told
  WHERE told->>'says' IS NOT DISTINCT FROM ${formerName}
  UNION ALL
  SELECT DISTINCT document.sales_source_id, holder.id, CASE told->>'answer' WHEN 'keep' THEN 'other' ELSE 'same' END, told->>'since'
  FROM ${ofTill} CROSS JOIN jsonb_array_elements(party.metadata->'in_till') AS told
  JOIN sales_source holder ON holder.kind IN ('till', 'receipts') AND holder.id <> document.sales_source_id
  WHERE told->>'says' = closing_says(document)
  UNION ALL
  SELECT DISTINCT document.sales_source_id, holder.sales_source_id, 'same', NULL
  FROM ${ofTill} CROSS JOIN jsonb_array_elements_text(document.metadata #> '{answers,payment_counted,about}') AS about
  JOIN document holder ON holder.id = about AND holder.sales_source_id IS NOT NULL
  WHERE document.stage IN ('rejected', 'reversed') AND NOT party.metadata ? 'in_till'
    -- One that was told apart may have been taken back since.
    AND document.metadata #>> '{answers,payment_counted,answer}' IS DISTINCT FROM 'keep'
  ORDER BY since NULLS FIRST`;

/** Books of former versions had no till to keep this with: nobody is asked again. */
export async function nameFormerSources(tx: Transaction): Promise<void> {
  const papers = await tx.all<{ readonly id: string }>(
    `SELECT document.id FROM ${ofTill}
     WHERE sales_source_id IS NULL AND source_file_id IS NOT NULL AND NOT document.metadata ? 'sequence'`,
  );
  if (papers.length === 0) return;
  await nameSources(tx, await loadPiecesOf(tx, papers));
  // The server knows of none with a source, and would read all of them for each piece.
  await tx.run("ANALYZE document");
  const answers = await tx.all<
    SourceAnswer & { readonly id: string; readonly since: string | null }
  >(formerAnswers);
  for (const { id, about, answer, since } of answers) {
    await tellSource(tx, id, { about, answer, since: since ?? undefined });
  }
  await tx.run(
    "UPDATE third_party SET metadata = metadata - '{counts_invoices,in_till}'::text[] WHERE metadata ?| '{counts_invoices,in_till}'",
  );
}
