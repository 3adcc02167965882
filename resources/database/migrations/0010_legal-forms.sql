-- Invoices name the seller's legal form. It came as a long text or as a bare code of the public register, and
-- for each SASU as another form: that one is asked for again, as are forms that have no name here.
UPDATE company SET legal_form = CASE
    WHEN legal_form ~ '^SARL \(' OR legal_form = '5499' THEN 'SARL'
    WHEN legal_form ~ '^SA à conseil' THEN 'SA'
    WHEN legal_form ~ '^SAS - ' THEN 'SAS'
    WHEN legal_form = 'Association déclarée' THEN 'Association'
    WHEN legal_form = '5498' THEN 'EURL'
    WHEN legal_form = '5202' THEN 'SNC'
    WHEN legal_form = '5485' THEN 'SELARL'
    WHEN legal_form = '5785' THEN 'SELAS'
    WHEN legal_form = '6540' THEN 'SCI'
  END
WHERE legal_form ~ '^(\d{4}|SARL \(.*|SA à .*|SAS - .*|Association déclarée)$';
