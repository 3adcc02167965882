import type { Reader, Transaction } from "../core/database";
import { inWork } from "../core/ties";
import { withCategories } from "../pieces/amount-lines";
import { forget, remember } from "../pieces/answers";
import { type AssetRules, buysEquipment, loadAssetRules } from "../pieces/assets";
import { loadCompany } from "../pieces/company-facts";
import type { Data } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { add, toCents } from "../records/money";
import { equipmentOf } from "./purchased-equipment";

interface Added {
  readonly account: string;
  readonly price: number;
}

type Categories = readonly (string | undefined)[];

/**
 * Who adds equipment to a bill that was read as a charge has said what it bought, and takes that back with the
 * equipment. What has its price nowhere on the bill is asked about (`outdated-equipment.ts`).
 */
export async function followAddedEquipment(
  tx: Transaction,
  pieces: readonly (string | null | undefined)[],
): Promise<void> {
  const bills = await tx.all<{ id: string }>(
    `SELECT id FROM document WHERE id = ANY ($1) AND ${inWork}`,
    [pieces],
  );
  for (const { id } of bills) await tellBought(tx, id, false);
}

/** Books a bill on the accounts of its equipment; `isSure` also where the prices differ. */
export async function tellBought(tx: Transaction, bill: string, isSure: boolean): Promise<void> {
  await forget(tx, bill, "equipment_added");
  const added = await tx.all<Added>(
    `SELECT account_code AS account, acquisition_amount AS price FROM fixed_asset
     WHERE source_doc_id = $1 ORDER BY created_at, id`,
    [bill],
  );
  const rules = await loadAssetRules(tx);
  const [{ facts, qualification, data } = {}] = await loadPieces(tx, [bill], rules);
  if (facts?.kind !== "invoice" || facts.side !== "purchase") return;
  if (/^(advance|credit_note)$/.test(facts.variant) || buysEquipment(facts, rules)) return;

  const company = await loadCompany(tx);
  const read: Categories = facts.lines.map(({ category }) => category);
  const told = added.reduce((categories, { account, price }) => {
    const category = categoryOn(account, rules);
    const bought = { ...facts, lines: facts.lines.map((line) => ({ ...line, category })) };
    const prices = equipmentOf({ facts: bought, qualification }, rules, company).map(
      (one) => one.price,
    );
    const isPrice = (one: number) => one === toCents(price);
    const place = prices.findIndex((one, at) => isPrice(one) && categories[at] === read[at]);
    if (isPrice(add(...prices)) || (isSure && place < 0)) return read.map(() => category);
    return categories.map((one, at) => (at === place ? category : one));
  }, read);
  if (told.every((category, at) => category === read[at])) return;
  const isOneKind = new Set(told).size === 1 && !hasOwnCategories(data);
  await remember(tx, bill, "equipment_added", {
    answer: "told",
    // The kind of the whole bill holds whatever its amounts are put right to.
    data: isOneKind ? { accounting_category: told[0] } : withCategories(facts, told),
  });
}

function hasOwnCategories(data: Data | null | undefined): boolean {
  const lines = data?.lignes_economiques;
  return Array.isArray(lines) && lines.some((line) => Object(line).accounting_category);
}

/** What was approved as a charge stays one until it is reversed. */
export async function remarksOnCharged(tx: Reader, bill: string | undefined): Promise<string[]> {
  const charged = await tx.first(
    `SELECT 1 FROM standing_entries() header
     WHERE source_doc_id = $1 AND journal_code = 'AC' AND decision = 'APPROVED' AND NOT EXISTS (
         SELECT 1 FROM journal_entry_line WHERE header_id = header.id AND account_code LIKE '2%')`,
    [bill],
  );
  return charged
    ? [
        "Cette pièce est validée en charge\u00a0: contrepassez-la et comptabilisez-la à nouveau, sinon son prix compte deux fois.",
      ]
    : [];
}

/** Several kinds of equipment are on one account: the plainest is meant. */
export function categoryOn(account: string, { accounts }: AssetRules): string | undefined {
  const alike = [...accounts].flatMap(([code, own]) => (own === account ? code : [])).sort();
  return alike.find((code) => /^immo_(in)?corporelle_/.test(code)) ?? alike[0];
}
