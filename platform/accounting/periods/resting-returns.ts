/**
 * The newest version of each return that rests on a period, given by its id in $1: its own, and of an
 * exercise next year's instalments and balance of tax too.
 */
export const restingReturns = `
  SELECT DISTINCT ON (declaration.period_id, form_code) declaration.*
  FROM period base JOIN period ON period.id = base.id OR (
    base.type = 'EXERCICE' AND period.type IN ('IS_ACOMPTE', 'IS_SOLDE')
    AND period.end_date > base.end_date AND period.end_date <= base.end_date + interval '1 year')
  JOIN fiscal_declaration declaration ON declaration.period_id = period.id
  WHERE base.id = $1 AND state <> 'ARCHIVED'
  ORDER BY declaration.period_id, form_code, declaration.created_at DESC, declaration.id DESC`;
