import { accounts, ownerAccount } from "../core/accounts";
import { json, type Reader, type Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import { companyOn, loadCompany } from "../pieces/company-facts";
import { type Day, formatDay } from "../records/days";
import { abs, type Cents, negate, toEuros } from "../records/money";
import { type CountedStock, compareStock, differenceText, type HeldStock } from "../records/stock";

export interface StockAccounts extends HeldStock {
  /** Which holds it, and which tells its changes. */
  readonly account: string;
  readonly change: string;
}

export const stockOn = (tx: Reader, day: Day, without?: string): Promise<StockAccounts[]> =>
  tx.all("SELECT * FROM stock_held($1, $2)", [day, without ?? null]);

interface Count {
  readonly type_od: string;
  readonly date_piece: Day;
  readonly stock: readonly CountedStock[];
}

/** The entry that brings the books to what was counted; `known` is the piece that is written anew. */
export async function countStock(tx: Reader, count: Count, known: string | undefined) {
  const { type_od, date_piece, stock } = count;
  const held = await stockOn(tx, date_piece, known);
  const stranger = stock.findIndex(
    ({ compte }) => !held.some(({ kind }) => compte.startsWith(kind)),
  );
  if (stranger >= 0) {
    const kinds = held.map(({ kind, name }) => `${kind} (${name})`).join(", ");
    throw new Refusal(`Indiquez un compte de stock ligne ${stranger + 1}\u00a0: ${kinds}.`, {
      validation_errors: [{ loc: ["stock", stranger, "compte"], msg: "Compte de stock attendu" }],
    });
  }
  const begun = type_od === "stock_depart" ? await equityAccount(tx, date_piece) : undefined;
  const compared = compareStock(stock, held);
  return {
    told: compared.map((one) => differenceText(one, one.difference)),
    lignes: compared.flatMap(({ account, change, difference }) =>
      difference === 0
        ? []
        : [lineOf(account, difference), lineOf(begun ?? change, negate(difference))],
    ),
  };
}

const lineOf = (compte: string, amount: Cents) => ({
  compte,
  debit: amount > 0 ? toEuros(amount) : undefined,
  credit: amount < 0 ? toEuros(abs(amount)) : undefined,
});

/** Goods that were there before the first day are no profit of the year: they belong to its owners. */
async function equityAccount(tx: Reader, day: Day): Promise<string> {
  const exercise = await tx.first<{ start: Day; founded: boolean | null }>(
    `SELECT start_date AS start, (SELECT creation_date >= start_date FROM company) AS founded
     FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date`,
    [day],
  );
  if (exercise && exercise.start !== day) {
    throw new Refusal(
      `Ce stock se date du premier jour de l’exercice, le ${formatDay(exercise.start)}.`,
      { validation_errors: [{ loc: ["date_piece"], msg: "Premier jour de l’exercice attendu" }] },
    );
  }
  const company = companyOn(await loadCompany(tx), day);
  // Partners who bring goods into a new company lend them to it.
  return company?.soleTrader || exercise?.founded ? ownerAccount(company) : accounts.carriedProfit;
}

/**
 * The exercise remembers what was counted on its first or its last day: the plan asks for it until then, and again
 * when the books hold something else since.
 */
export async function noteCount(tx: Transaction, { type_od, date_piece, stock }: Count) {
  await tx.run(
    `UPDATE period SET metadata = metadata || jsonb_build_object('counted',
       coalesce(metadata->'counted', '{}') || jsonb_build_object($2::text, $3::jsonb))
     WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date
       -- A count in the middle of the year is no inventory.
       AND ($2 = 'stock_depart' OR $1 > end_date - 31)`,
    [date_piece, type_od, json(stock)],
  );
}
