import { writtenOffAccounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { isBought } from "../periods/unbooked-assets";
import { type AssetRules, equipmentOn, loadAssetRules } from "../pieces/assets";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { countedOf, recoverableVat } from "../pieces/qualification";
import type { Day } from "../records/days";
import { add, type Cents, noCents, share, subtract, toCents } from "../records/money";

/** Equipment that was bought in the franchise. */
export interface TaxedEquipment {
  readonly name: string;
  /** Years that are left of those over which its VAT is earned: 4 of 5. */
  readonly left: number;
  readonly years: number;
  /** None where no bill is known that tells it. */
  readonly vat: Cents | undefined;
}

/** VAT from before the first day with VAT that no entry has deducted yet. */
export interface VatToDeduct {
  readonly since: Day;
  /** Of goods that may have lain on the shelves: the account that it comes off. */
  readonly stockAccount: string | undefined;
  readonly equipment: readonly TaxedEquipment[];
}

/** What the plan calls these entries, and returns lead to. */
export const deductions = {
  stock: "Déduire la TVA des stocks",
  equipment: "Déduire la TVA du matériel",
} as const;

export const deductedOf = ({ vat = noCents, left, years }: TaxedEquipment): Cents =>
  share(vat, (100 * left) / years);

/** In SQL: an entry by hand has deducted VAT on an account since then. */
const isDeducted = (account: string) => `EXISTS (
  SELECT FROM document JOIN journal_entry_header header ON source_doc_id = document.id
  JOIN journal_entry_line line ON header_id = header.id
  WHERE document.metadata->>'type_od' = 'autre' AND doc_date >= tva_depuis AND counts(document)
    AND decision <> 'REJECTED' AND account_code LIKE '${account}%' AND debit > 0)`;

export async function vatToDeduct(tx: Reader): Promise<VatToDeduct | undefined> {
  const left = await tx.first<{ since: Day; stock: string | null; has_equipment: boolean }>(
    `SELECT tva_depuis AS since, NOT ${isDeducted("44562")} AS has_equipment,
       CASE WHEN ${isDeducted("44566")} OR NOT EXISTS (
           SELECT FROM (VALUES (tva_depuis - 1), (tva_depuis)) AS around (day), stock_held(day)
           WHERE amount > 0 OR bought > 0) THEN NULL
         -- Counted without VAT on that first day, the stock is what its owner brings, and so is this.
         WHEN start_date = tva_depuis AND (lacks_first_stock(period)
           OR period.metadata #> '{counted,stock_depart}' IS NOT NULL
           OR (SELECT regime_fiscal = 'MICRO' FROM settings_on(start_date - 1)))
         THEN CASE WHEN is_sole_trader(start_date) THEN '108' ELSE '110' END
         ELSE '6037' END AS stock
     FROM fiscal_settings, company, period
     WHERE assujetti_tva AND creation_date < tva_depuis AND type = 'EXERCICE' AND stage = 'open'
       AND NOT managed_externally AND tva_depuis BETWEEN start_date AND end_date`,
  );
  if (!left) return undefined;
  const { since, stock, has_equipment } = left;
  return {
    since,
    stockAccount: stock ?? undefined,
    equipment: has_equipment ? await taxedEquipment(tx, since) : [],
  };
}

interface Held extends Omit<TaxedEquipment, "vat"> {
  readonly piece: string | null;
  readonly price: number;
  /** Places of its lines on the bill. */
  readonly lines: readonly number[] | null;
}

/** Each calendar year that it was used in takes a fifth off, of buildings a twentieth. */
async function taxedEquipment(tx: Reader, since: Day): Promise<TaxedEquipment[]> {
  const held = await tx.all<Held>(
    `SELECT label AS name, source_doc_id AS piece, acquisition_amount AS price,
       metadata #> '{bill,lines}' AS lines, "left", years
     FROM fixed_asset asset
     CROSS JOIN LATERAL (SELECT CASE WHEN account_code LIKE '213%' THEN 20 ELSE 5 END AS years) AS whole
     CROSS JOIN LATERAL (SELECT (years - 1 - extract(year FROM $1::date - 1)
       + extract(year FROM acquisition_date))::int AS "left") AS rest
     WHERE acquisition_date < $1 AND "left" > 0 AND coalesce(disposal_date >= $1, true)
       AND account_code ~ $2 AND NOT charges_vat(acquisition_date) AND ${isBought}
     ORDER BY acquisition_date, id`,
    [since, writtenOffAccounts],
  );
  if (held.length === 0) return [];
  const rules = await loadAssetRules(tx);
  const bills = new Map(
    (
      await loadPieces(
        tx,
        held.flatMap(({ piece }) => piece ?? []),
        rules,
      )
    ).map((bill) => [bill.id, bill]),
  );
  return held
    .map(({ piece, price, lines, ...asset }) => ({
      ...asset,
      vat: vatOn(bills.get(piece ?? ""), lines ?? [], toCents(price), rules),
    }))
    .filter(({ vat }) => vat !== 0);
}

/** Of several machines on one line each has its part. */
function vatOn(
  bill: Piece | undefined,
  places: readonly number[],
  price: Cents,
  rules: AssetRules,
): Cents | undefined {
  if (!bill) return undefined;
  const { facts, qualification } = bill;
  const priceLess = (recoverable: (invoice: InvoiceFacts, category?: string) => number) =>
    add(
      ...equipmentOn(facts, rules, recoverable).flatMap((part) =>
        places.includes(part.place) ? part.price : [],
      ),
    );
  const whole = priceLess(() => 0);
  const net = priceLess(
    (invoice, category) =>
      (countedOf(qualification, category).rate *
        recoverableVat(invoice, qualification, category, true)) /
      100,
  );
  return whole > 0 ? share(subtract(whole, net), (100 * price) / whole) : undefined;
}
