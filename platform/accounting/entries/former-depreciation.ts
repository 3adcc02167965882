import type { Reader } from "../core/database";
import { type Day, formatDay } from "../records/days";
import { formatAmount, toCents } from "../records/money";
import { writeOffAccount } from "./asset-exits";

interface Compared {
  readonly day: Day;
  readonly price: number;
  readonly told: number;
  readonly planned: number;
}

/**
 * What equipment had lost before the books began, by its record and by the opening balances: who mistypes its
 * first day or its years would write off more than its price, or never all of it. They are compared once all
 * equipment of an account is recorded, and before any of it was written off here.
 */
export async function remarksOnFormerDepreciation(tx: Reader, account: string): Promise<string[]> {
  // Many books keep one account (2818) for what all of 218 lost.
  const family = account.slice(0, 3);
  const lost = writeOffAccount(family);
  const found = await tx.first<Compared>(
    `WITH beginning AS (SELECT books_begin() AS day),
     asset AS (
       SELECT fixed_asset.* FROM fixed_asset, beginning
       WHERE starts_with(account_code, $1) AND acquisition_date < day
         AND coalesce(disposal_date >= day, true)),
     part AS (
       SELECT amount - depreciation_left(part) AS lost, posted_header_id
       FROM depreciation_schedule part JOIN asset ON asset.id = fixed_asset_id, beginning
       WHERE period_start < day)
     SELECT day, balance_before(exercise.id, $1) AS price,
       -balance_before(exercise.id, $2) AS told, coalesce((SELECT sum(lost) FROM part), 0) AS planned
     FROM beginning JOIN period exercise ON type = 'EXERCICE' AND day BETWEEN start_date AND end_date
     WHERE balance_before(exercise.id, $1) = (SELECT sum(acquisition_amount) FROM asset)
       AND NOT EXISTS (SELECT FROM part WHERE posted_header_id IS NOT NULL)`,
    [family, lost],
  );
  // Some programs count days, others months of thirty.
  if (!found || Math.abs(found.told - found.planned) <= found.price / 100) return [];
  const [told, planned] = [found.told, found.planned].map((sum) => formatAmount(toCents(sum)));
  return [
    `Au ${formatDay(found.day)}, les soldes de départ comptent ${told} d’amortissements au compte ${lost}, et le registre ${planned}\u00a0: vérifiez la date d’achat, la durée et le mode d’amortissement.`,
  ];
}
