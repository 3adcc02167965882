/*
 * Gathers what a return has to say, either from the books now or from what was kept at filing.
 * `findReturn` decides between the two, and `remarksOf` tells its answers apart by the presence of
 * `to_check`. `readRemarks` adds the missing work for readers who ask for it, while `remarksNow`
 * gives the remarks alone. `remarksFrom` is the shared last step, so that live readings and
 * preparation agree.
 */
import type { Reader } from "../core/database";
import { notFound } from "../core/refusal";
import type { ReadCall } from "../core/tool";
import { listMissing } from "../periods/missing-work";
import type { Named, ReturnRemarks } from "../records/declarations";
import { amountsToTell } from "./amounts-to-tell";
import { type Filing, loadFiling } from "./filing";
import { missingIn } from "./incomplete";
import { loadFacts } from "./load-facts";
import { loadReturn } from "./load-return";
import { namedIn } from "./named";
import { remarksOn, unfiledBefore } from "./remarks";
import type { ReturnFacts } from "./return-facts";

/**
 * The remarks come first because `namedIn` works from them. A `before` of false becomes undefined.
 */
export function remarksFrom(facts: ReturnFacts): ReturnRemarks {
  const to_check = remarksOn(facts);
  return {
    to_check,
    named: namedIn(facts, to_check),
    to_tell: amountsToTell(facts),
    before: unfiledBefore(facts) || undefined,
  };
}

interface KeptRemarks {
  readonly to_check: readonly string[];
  readonly named: readonly Named[];
}

/** What it says: of a filed return what was read then, of any other what its filing gives now. */
async function findReturn(tx: Reader, id: string): Promise<Filing | KeptRemarks> {
  const stored = await tx.first<
    KeptRemarks & { period_id: string; form_code: string; is_filed: boolean }
  >(
    `SELECT period_id, form_code, submitted_at IS NOT NULL AS is_filed, to_check, named
     FROM fiscal_declaration WHERE id = $1`,
    [id],
  );
  // An unknown id is refused here, so the functions below can count on a row.
  if (!stored) throw notFound("Cette déclaration n’existe pas.");
  const { period_id, form_code, is_filed } = stored;
  // A filed return skips the filing altogether. An unfiled one falls back on its stored row when
  // no filing is found for it.
  return (!is_filed && (await loadFiling(tx, period_id, form_code))) || stored;
}

async function remarksOf(tx: Reader, found: Filing | KeptRemarks): Promise<ReturnRemarks> {
  // `to_tell` is empty here, because a return with kept remarks asks for no more amounts.
  if ("to_check" in found) return { to_check: found.to_check, named: found.named, to_tell: [] };
  const { cells } = await loadReturn(tx, found);
  return remarksFrom((await loadFacts(tx, found, cells)).facts);
}

export const remarksNow = async (tx: Reader, declarationId: string): Promise<ReturnRemarks> =>
  remarksOf(tx, await findReturn(tx, declarationId));

/** For who looks at it. Some thirty long statements take longer to plan than to answer. */
export async function readRemarks({ tx }: ReadCall, declarationId: string, namesMissing: boolean) {
  // Must come before the long statements. LOCAL ends the setting with the transaction, so later
  // users of the connection don't inherit it.
  await tx.all("SET LOCAL plan_cache_mode = force_generic_plan");
  const found = await findReturn(tx.kept, declarationId);
  // `to_check` is taken out because it may get a line in front; the rest is passed on as it is.
  const { to_check, ...told } = await remarksOf(tx.kept, found);
  // Pages that show a return have it from the plan, with the way to each.
  const missing = namesMissing && !("to_check" in found) ? await missingIn(tx, found) : [];
  // A sentence, not a flag. It goes first in the list, and just where something is missing.
  const isIncomplete = `Les comptes de cette période ne sont pas complets\u00a0: la déclaration peut encore changer. ${listMissing(missing)}`;
  return { ...told, to_check: missing.length > 0 ? [isIncomplete, ...to_check] : to_check };
}
