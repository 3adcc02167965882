import { isDeepStrictEqual } from "node:util";
import type { Reader, Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import { inWork } from "../core/ties";
import { postAgain } from "../entries/depreciation-entries";
import {
  findAsset,
  planDepreciation,
  withdrawDepreciation,
  withdrawExit,
} from "../entries/depreciation-plan";
import { answerSql, covers } from "../pieces/answers";
import { type AssetRules, type Equipment, equipmentOn, loadAssetRules } from "../pieces/assets";
import { type CompanyFacts, chargedVatOn, loadCompany } from "../pieces/company-facts";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { recoverableVat } from "../pieces/qualification";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { add, formatAmount, subtract, toCents, toEuros } from "../records/money";

/** Condition in SQL: nobody has approved what the asset lost. */
export const isUnapproved = `NOT EXISTS (SELECT 1 FROM depreciation_schedule
  JOIN journal_entry_header header ON header.id = posted_header_id
  WHERE fixed_asset_id = fixed_asset.id AND decision = 'APPROVED')`;

/** In SQL: what credit notes took off the price of an asset since its bill (`credited-equipment.ts`). */
const credited = `coalesce((
  SELECT sum(value::numeric) FROM jsonb_each_text(fixed_asset.metadata->'credits')), 0)`;

/** In SQL: what the bill of an asset says. */
export const billedPrice = `(acquisition_amount + ${credited})`;

export interface Purchase {
  readonly day: Day;
  readonly amount: number;
  readonly account: string;
  readonly label: string;
}

/** What the bill of an asset said of it when both were last compared. */
interface Billed extends Purchase {
  /** The places of its lines, among so many. */
  readonly lines: readonly number[];
  readonly of: number;
  /** Below the price of equipment: somebody recorded it all the same. */
  readonly is_small: boolean;
}

export interface Recorded extends Purchase {
  readonly id: string;
  readonly piece: string;
  /** Absent where it was recorded by a former version. */
  readonly bill: Billed | null;
  /** Somebody approved what it lost. */
  readonly is_written_off: boolean;
}

export const findRecorded = (tx: Reader, which: string, values: readonly unknown[]) =>
  tx.all<Recorded>(
    `SELECT id, source_doc_id AS piece, label, acquisition_date AS day, ${billedPrice} AS amount,
       account_code AS account, metadata->'bill' AS bill, NOT ${isUnapproved} AS is_written_off
     FROM fixed_asset WHERE source_doc_id IS NOT NULL AND ${which} ORDER BY created_at, id`,
    values,
  );

/** The equipment on a purchase, at the price that its VAT leaves. */
export function equipmentOf(
  { facts, qualification }: Pick<Piece, "facts" | "qualification">,
  rules: AssetRules,
  company: CompanyFacts | undefined,
): Equipment[] {
  return equipmentOn(facts, rules, (invoice, category) =>
    recoverableVat(invoice, qualification, category, chargedVatOn(company, facts.date)),
  );
}

const priceOf = (parts: readonly Equipment[]) => add(...parts.map(({ price }) => price));

/** The lines that an asset is, where nothing names them: by their price, alone or together, else by their account. */
function likeliest({ amount, account }: Purchase, free: readonly Equipment[]): Equipment[] {
  const price = toCents(amount);
  const alike = free.filter((part) => part.account === account);
  const one = [...alike, ...free].find((part) => part.price === price);
  if (one) return [one];
  const together = [alike, free].find((parts) => priceOf(parts) === price);
  return [...(together ?? (alike.length > 0 ? alike : free).slice(0, 1))];
}

/** What a piece says now of each asset that was recorded from it; no line where it buys none of that kind any more. */
export function comparedWith(
  piece: Piece,
  recorded: readonly Recorded[],
  rules: AssetRules,
  company: CompanyFacts | undefined,
): readonly (readonly [Recorded, Billed])[] {
  const { facts } = piece;
  const of = facts.kind === "invoice" ? facts.lines.length : 0;
  const bought = equipmentOf(piece, rules, company);
  const named = recorded.map(({ bill }) => (bill?.of === of ? bill.lines : []));
  const taken = new Set(named.flat());
  return recorded.map((asset, index) => {
    const own = bought.filter(({ place }) => named[index]?.includes(place));
    const free = bought.filter(({ place }) => !taken.has(place));
    // Two may be recorded from one line: "2 ordinateurs".
    const lines = asset.bill?.lines ?? [];
    const isShared =
      lines.length === 0 ||
      recorded.some(
        (other) => other !== asset && other.bill?.lines.some((line) => lines.includes(line)),
      );
    const known = asset.bill ?? asset;
    const meant =
      named[index]?.length && asset.bill
        ? own
        : likeliest(known, free.length > 0 || !isShared ? free : bought);
    for (const { place } of meant) taken.add(place);
    const [first] = meant;
    return [
      asset,
      {
        lines: meant.map(({ place }) => place),
        of,
        day: facts.date ?? asset.day,
        amount: first ? toEuros(priceOf(meant)) : asset.amount,
        account: first?.account ?? asset.account,
        label: first?.label ?? asset.label,
        is_small: add(...meant.map(({ net }) => net)) <= rules.threshold(facts.date),
      },
    ];
  });
}

/**
 * What a bill sold once is recorded once, whoever has it open twice. Several may be recorded from one line, and lines
 * may have the same price.
 */
export async function refuseRecorded(tx: Reader, bill: string, amount: number): Promise<void> {
  const recorded = await findRecorded(tx, "source_doc_id = $1", [bill]);
  const same = recorded.find((one) => one.amount === amount);
  if (!same) return;
  const [rules, company] = [await loadAssetRules(tx), await loadCompany(tx)];
  const [piece] = await loadPieces(tx, [bill], rules);
  if (piece?.facts.kind !== "invoice") return;
  const price = toCents(amount);
  const linesOf = ({ bill: told }: Recorded) => told?.lines ?? [];
  const bought = equipmentOf(piece, rules, company);
  const taken = new Set(recorded.flatMap(linesOf));
  if (bought.some((part) => !taken.has(part.place) && part.price === price)) return;

  const own = linesOf(same);
  const isOwn = (place: number) => own.includes(place);
  // A bill that was approved as a charge names no equipment.
  const cost =
    own.length > 0
      ? priceOf(bought.filter(({ place }) => isOwn(place)))
      : add(...piece.facts.lines.flatMap(({ net, vat }) => [net, vat]));
  const alike = recorded.filter((one) => own.length === 0 || linesOf(one).some(isOwn));
  const left = subtract(cost, add(...alike.map((one) => toCents(one.amount))));
  // The parts of a price needn't add up to its last cent.
  if (2 * left >= price) return;
  throw new Refusal(
    `Cette pièce a déjà son immobilisation de ${formatAmount(price)} («\u00a0${same.label}\u00a0»). Si elle en achète une autre au même prix, corrigez d’abord ses lignes.`,
  );
}

const keepBilled = (tx: Transaction, id: string, bill: Billed) =>
  tx.run(
    "UPDATE fixed_asset SET metadata = metadata || jsonb_build_object('bill', $2::jsonb) WHERE id = $1",
    [id, bill],
  );

/**
 * An asset names the lines of its bill from the day on which it was recorded. Those of former versions come to it
 * when their company is opened.
 */
export async function nameLines(tx: Transaction, bills?: readonly string[]): Promise<void> {
  const unnamed = await findRecorded(
    tx,
    "NOT metadata ? 'bill' AND ($1::text[] IS NULL OR source_doc_id = ANY ($1))",
    [bills ?? null],
  );
  if (unnamed.length === 0) return;
  const [rules, company] = [await loadAssetRules(tx), await loadCompany(tx)];
  const ids = [...new Set(unnamed.map(({ piece }) => piece))];
  const recorded = groupBy(
    await findRecorded(tx, "source_doc_id = ANY ($1)", [ids]),
    ({ piece }) => piece,
  );
  for (const piece of await loadPieces(tx, ids, rules)) {
    for (const [{ id, bill }, now] of comparedWith(
      piece,
      recorded.get(piece.id) ?? [],
      rules,
      company,
    )) {
      if (!bill) await keepBilled(tx, id, now);
    }
  }
}

/** What the register says otherwise than a bill that somebody put right since. */
export interface Doubt {
  readonly asset: Recorded;
  /** What it has to say; undefined where the piece buys no such equipment. */
  readonly told: Purchase | undefined;
  readonly about: readonly string[];
}

/** What someone typed otherwise than the bill when it was recorded is nobody's mistake. */
export function doubtOn(asset: Recorded, now: Billed): Doubt | undefined {
  const { id, bill: before, label, day, amount, account } = asset;
  const about = [id, label, day, String(amount), account];
  const isGone = now.lines.length === 0 || (now.is_small && before?.is_small === false);
  if (isGone) return { asset, told: undefined, about };
  if (!before?.lines.length) return undefined;
  const told = {
    day: day === before.day ? now.day : day,
    amount: amount === before.amount ? now.amount : amount,
    account: account === before.account ? now.account : account,
    label: label === before.label ? now.label : label,
  };
  return isDeepStrictEqual(told, { day, amount, account, label })
    ? undefined
    : { asset, told, about };
}

/**
 * Equipment follows its bill while that is in work: its price, also where only the VAT that comes back is another
 * one, its day and its kind; and it goes when the bill buys none. Once its depreciation is approved the bill asks
 * first (`outdated-equipment.ts`). Tells whether something changed.
 */
export async function followPurchases(
  tx: Transaction,
  bills: readonly string[] | "all",
): Promise<boolean> {
  const recorded = groupBy(
    await findRecorded(
      tx,
      `($1::text[] IS NULL OR source_doc_id = ANY ($1)) AND ${isUnapproved} AND EXISTS (
         SELECT 1 FROM document WHERE document.id = source_doc_id
           AND (${inWork} OR ${answerSql("document", "asset_outdated")} = 'follow'))`,
      [bills === "all" ? null : bills],
    ),
    ({ piece }) => piece,
  );
  if (recorded.size === 0) return false;
  const [rules, company] = [await loadAssetRules(tx), await loadCompany(tx)];
  let hasFollowed = false;
  for (const piece of await loadPieces(tx, [...recorded.keys()], rules)) {
    if (piece.facts.kind === "entry") continue;
    const answer = piece.answers.asset_outdated;
    for (const [asset, now] of comparedWith(piece, recorded.get(piece.id) ?? [], rules, company)) {
      const doubt = doubtOn(asset, now);
      const isAnswered = answer && doubt && covers(answer, doubt.about);
      if (isAnswered && answer.answer !== "follow") continue;
      const isNamed = Boolean(asset.bill?.lines.length);
      if (doubt && !doubt.told) {
        // Somebody may have hung it on a piece that never bought it.
        if (!isNamed && !isAnswered) continue;
        await removeUnsold(tx, asset.id);
        hasFollowed = true;
        continue;
      }
      if (isDeepStrictEqual(asset.bill, now)) continue;
      await keepBilled(tx, asset.id, now);
      if (doubt?.told) await correctPurchase(tx, asset.id, doubt.told);
      hasFollowed = true;
    }
  }
  return hasFollowed;
}

/** With a bill that is deleted goes what was recorded from it, unless somebody changed it or more rests on it. */
export async function removeWithBill(tx: Transaction, bill: string): Promise<void> {
  for (const { id, bill: told, ...own } of await findRecorded(tx, "source_doc_id = $1", [bill])) {
    const isTyped = (["day", "amount", "account"] as const).some(
      (field) => own[field] !== told?.[field],
    );
    if (!isTyped) await removeUnsold(tx, id);
  }
}

/** Of what was sold since, the sale tells that it was there. */
export async function removeUnsold(tx: Transaction, id: string): Promise<void> {
  const unsold = await tx.first(
    `SELECT 1 FROM fixed_asset WHERE id = $1 AND disposal_date IS NULL AND ${isUnapproved}`,
    [id],
  );
  if (!unsold) return;
  await withdrawDepreciation(tx, id);
  await tx.run("DELETE FROM fixed_asset WHERE id = $1", [id]);
}

export async function correctPurchase(
  tx: Transaction,
  id: string,
  { day, amount, account, label }: Purchase,
): Promise<void> {
  const corrected = await tx.run(
    `UPDATE fixed_asset SET acquisition_date = $2, account_code = $4, label = $5,
       acquisition_amount = $3 - ${credited}
     WHERE id = $1
       AND (acquisition_date, ${billedPrice}, account_code, label) IS DISTINCT FROM ($2, $3, $4, $5)
       AND residual_value < $3 - ${credited}
       AND coalesce(disposal_date >= $2, true)`,
    [id, day, amount, account, label],
  );
  if (corrected === 0) return;
  const booked = await withdrawDepreciation(tx, id);
  await withdrawExit(tx, id);
  await planDepreciation(tx, await findAsset(tx, id));
  for (const end of booked) await postAgain(tx, id, end);
}
