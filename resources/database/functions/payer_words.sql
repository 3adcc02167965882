-- Whose money it was and what for, as the bank words it: without numbers and months, and without what it writes of any
-- payment. "TVA FEVRIER" comes after "TVA JANVIER"; cheques, "PRLV SEPA" and "CB PAYPAL" tell nothing of the next one.
-- "DGFIP TVA1-072026-3310CA3", "PASDSN082026": one office takes all taxes, and only its reference tells which.
-- Several short patterns: a long one takes ten times as long as all of these.
CREATE FUNCTION payer_words(label text) RETURNS text LANGUAGE sql IMMUTABLE AS $$
  SELECT nullif(btrim(regexp_replace(
    regexp_replace(regexp_replace(regexp_replace(regexp_replace(regexp_replace(regexp_replace(
      regexp_replace(lower(label), '\m(tva|is|pas|pasdsn|cfe)-?\d\S*', '\1', 'g'),
      '\m(rem(ise)?s?\M.{0,6}\mch(eque|q)|(relev[eé]|contestation) carte|cheque de banque).*', '', 'g'),
      '\m(cb|carte|prlv|prelevement) (sepa )?paypal\M(?! *\*).*|\mcb\d\d(?=[[:alpha:]]{3})', '', 'g'),
      -- Behind "MOTIF" stands the purpose, among words of each single payment.
      '\S*\d\S*|\m(motif|lib|rnf)\M[ :/]*((?!(loyers?|salaires?|apport|capital|frais|remb\w*|tva|cfe)\M)[[:alpha:]]+([^[:alpha:]/]+|$))*', ' ', 'g'),
      '\m(vir|virements?|sepa|re[cç]u|[eé]mis|inst|instantan[eé]|en votre faveur|prlv|pr[eé]l[eè]vements?|tip|ch[eè]ques?|chqs?|n|de|du)\M', ' ', 'g'),
      '\m(compens[eé]|impay[eé]|verst|versements?|encaissements?|paiements?|b[eé]n[eé]ficiaires?|clients?|factures?( cartes?)?|fact|acompte|devis|solde|ref)\M', ' ', 'g'),
      '\m(janv(ier)?|f[eé]v(r(ier)?)?|mars|avr(il)?|mai|juin|juil(let)?|ao[uû]t|sept(embre)?|oct(obre)?|nov(embre)?|d[eé]c(embre)?)\M', ' ', 'g'),
    '[^[:alpha:]]+', ' ', 'g')), '')
$$;
