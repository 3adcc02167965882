import { services } from "../records/bank-texts";

const serviceWords = services.source.replaceAll("\\b", "\\y");

/**
 * In SQL: sales of passers-by on the paper of a card service, as far as it says so. Others aren't compared: the round
 * prices of a market add up to anything. Who types his cash into a reader has it for a till.
 */
export const isCardStatement = (piece: string) =>
  `(${piece}.nature = 'FACTURE_CLIENT' AND NOT ${piece}.metadata ? 'sequence'
    AND NOT EXISTS (SELECT FROM source_file till WHERE till.id = ${piece}.source_file_id
      AND till.extract_json->>'settlement_channel' = 'company_cash_530')
    AND closing_says(${piece}) !~ '\\y(z\\d*|caisse)\\y'
    AND closing_says(${piece}) ~ '\\y(lecteur|terminal|tpe|cartes?|cb|relev[eé]s?|rapports?|r[eé]cap(itulatif)?s?|pr[eé]l[eè]vements?)\\y|${serviceWords}')`;

/** In SQL: the month that a statement tells of; some bear the day on which they were written. */
export const monthOf = (statement: string) =>
  `date_trunc('month', ${statement}.doc_date - 3)::date`;
