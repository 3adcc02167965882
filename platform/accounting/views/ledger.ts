/*
 * Builds three accounting views over journal entries: sums per account, approved lines one by one,
 * and lines not yet approved. Each takes the dates of its scope as `$1` and `$2`, and `inScope`
 * chooses by them between a period and the whole company. The two views of approved figures also
 * carry a `waiting` query on the same condition and values, so what they show and what they leave
 * out cover the same span.
 */
import { z } from "zod";
import { asList, savedView } from "./saved-view";
import { waitingEntries } from "./waiting-entries";

/** Over several exercises the balances that one hands on to the next would count twice. */
const inScope = `CASE WHEN $1::date IS NOT NULL THEN entry_date BETWEEN $1 AND $2
  ELSE header_id NOT IN (SELECT repeated_balances()) END`;

/**
 * A line without document or third party still shows, with nulls, thanks to the left joins. The
 * line's own third party goes before that of the document.
 */
const entries = `journal_entry_line line
  JOIN journal_entry_header header ON header.id = line.header_id
  JOIN ref_account account ON account.code = line.account_code
  LEFT JOIN document ON document.id = header.source_doc_id
  LEFT JOIN third_party party ON party.id = coalesce(line.third_party_id, document.third_party_id)`;

/**
 * An empty `piece_ref` would be kept, since coalesce passes over nulls only; the wording below
 * turns an empty label into null first, so that the header's label takes over.
 */
const piece = "coalesce(header.piece_ref, document.metadata->>'invoice_number') AS piece";
const wording = "coalesce(nullif(line.label, ''), header.label) AS libelle";

export const balance = savedView({
  name: "balance",
  label: "Balance générale",
  file: "views/balance.mdx",
  scoped: true,
  params: z.object({}),
  // The balance is positive when debits prevail: 240 debited and 70 credited give 170.
  statement: (_, { from, to }) => ({
    sql: `SELECT account_code AS code, account_label AS libelle, sum(debit) AS debit,
            sum(credit) AS credit, sum(debit - credit) AS solde
          FROM v_ecritures WHERE decision = 'APPROVED' AND ${inScope}
          GROUP BY account_code, account_label`,
    waiting: waitingEntries(inScope),
    order: "account_code",
    values: [from, to],
  }),
});

export const generalLedger = savedView({
  name: "grand_livre",
  label: "Grand livre",
  file: "views/grand-livre.mdx",
  scoped: true,
  params: z.object({}),
  statement: (_, { from, to }) => ({
    sql: `SELECT line.account_code, account.label AS account_label, entry_date AS date,
            journal_code AS journal, party.name AS tiers, document.nature AS piece_nature, ${piece},
            ${wording}, debit, credit
          FROM ${entries} WHERE decision = 'APPROVED' AND ${inScope}`,
    waiting: waitingEntries(inScope),
    order: "line.account_code, entry_date, header.id, line_no",
    values: [from, to],
  }),
});

export const draftEntries = savedView({
  name: "brouillard-comptable",
  label: "Brouillard comptable",
  file: "views/brouillard-comptable.mdx",
  scoped: true,
  place: asList,
  params: z.object({}),
  // Each CASE without a match is null and concat_ws skips nulls, so a 471 line without document
  // reads "Compte d’attente, Sans pièce" with no stray comma.
  statement: (_, { from, to }) => ({
    sql: `SELECT header_id, entry_date AS date, journal_code AS journal, decision, ecriture_num,
            ${piece}, party.name AS tiers, line.account_code AS compte,
            account.label AS libelle_compte, ${wording}, debit, credit,
            concat_ws(', ',
              CASE WHEN line.account_code LIKE '47%' THEN 'Compte d’attente' END,
              CASE WHEN line.account_code ~ '^4[01]' AND party.id IS NULL THEN 'Tiers absent' END,
              CASE WHEN header.source_doc_id IS NULL THEN 'Sans pièce' END,
              CASE WHEN jsonb_path_exists(document.blocking_reasons,
                '$[*] ? (@.code != "accounting_validation_pending")') THEN 'Pièce à compléter' END
            ) AS risk_labels
          FROM ${entries} WHERE decision <> 'APPROVED' AND ${inScope}`,
    order: "entry_date, header_id, line_no",
    values: [from, to],
  }),
});
