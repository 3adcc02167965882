import { z } from "zod";
import type { Transaction } from "../core/database";
import { boolean, choice, optional, parse, percentage, text } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { advanceCategory } from "../pieces/amount-lines";
import { loadCompany } from "../pieces/company-facts";
import { findPiece } from "../pieces/data";
import type { Data } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { percentOf } from "../pieces/qualification";
import { thirdPartyName } from "../pieces/third-parties";
import type { Qualification } from "../records/qualification";
import { applyRule, qualify } from "./qualify";
import { purchaseOf } from "./qualify-piece";
import { forgetRate, rememberedFrom, rememberRate } from "./remembered-rates";
import { loadRules, type Rule, type RuleBook } from "./rules";

export const chosenRate = z.object({
  rule_key: text,
  /**
   * Whether the rate holds for this supplier's next expenses of the same kind. Left out, it does when the
   * choice that it corrects did.
   */
  memo: optional(boolean),
  /** Left out, the rule tells. */
  tva_deductible: optional(boolean),
  deduction_mode: optional(choice(["rate", "bracket"])),
  rate: optional(percentage),
});

/** Takes over what someone decided on the deductibility of a purchase. */
export async function chooseRate(
  { tx, caller }: Pick<ChangeCall, "tx" | "caller">,
  documentId: string,
  choice: unknown,
): Promise<void> {
  const { rule_key, tva_deductible, deduction_mode, ...told } = parse(chosenRate, choice);
  const rulesOn = await loadRules(tx);
  await takeKindOf(tx, documentId, ruleIn(rulesOn(), rule_key));
  const [piece] = await loadPieces(tx, [documentId]);
  if (!piece) throw notFound("Cette pièce n’existe pas.");
  const supplier = await thirdPartyName(tx, piece.thirdPartyId);
  const book = rulesOn(piece.facts.date);
  const purchase = purchaseOf(piece, supplier, await loadCompany(tx), book);
  if (!purchase) throw new Refusal("Seuls les achats ont une part déductible.");
  const rule = ruleIn(book, rule_key);
  const usual = caller.actor === "LLM" ? usualChoice(rule, piece.qualification) : undefined;
  const { rate = usual?.rate, memo = usual?.memo } = told;
  const bracket = (deduction_mode ?? rule.deduction_mode) === "bracket";
  if (!bracket && rate === undefined) throw new Refusal("Indiquez le taux déductible.");
  const source = caller.actor === "LLM" ? "agent" : "manual";
  const { category, category_only } = piece.qualification ?? {};
  const qualification = {
    ...qualify(purchase, book),
    ...(category_only && { category, category_only }),
    ...applyRule(
      {
        ...rule,
        tva_deductible: tva_deductible ?? rule.tva_deductible,
        deduction_mode: bracket ? "bracket" : "rate",
      },
      purchase.amount,
      rate ?? rule.default_rate,
      source,
    ),
  };
  await tx.run(
    `UPDATE document SET metadata = metadata || jsonb_build_object('qualification', $2::jsonb)
     WHERE id = $1`,
    [documentId, qualification],
  );
  const { category: kind, applicable_rules } = qualification;
  const remembered = await rememberedFrom(tx, piece.qualification);
  if (remembered) await forgetRate(tx, remembered);
  // Whoever doesn't want it remembered is asked the next time.
  if (memo === false && supplier && kind) await forgetRate(tx, { supplier, category: kind });
  const isKept = memo ?? (remembered !== undefined && applicable_rules.includes(rule_key));
  if (isKept && rate !== undefined && !bracket && supplier && kind) {
    await rememberRate(tx, { rule_key, supplier, category: kind, rate });
  }
}

function ruleIn({ rules }: RuleBook, wanted: string): Rule {
  const found = rules.find(({ key }) => key === wanted);
  if (!found) throw notFound("Cette règle n’existe pas.");
  return found;
}

/** What the form of a piece shows once this rule is chosen. */
function usualChoice({ key, default_rate, default_memo }: Rule, known: Qualification | undefined) {
  const isSame = known?.rule_key === key && known.deduction_mode === "rate";
  return {
    rate: isSame ? percentOf(known) : default_rate,
    memo: known?.needs_qualification ? default_memo : undefined,
  };
}

/**
 * A rule that asks for a kind of expense alone, as that of a partner's own (455), says that the bill is of that
 * kind, and its account follows from there. One that asks for more is chosen for its rate.
 */
async function takeKindOf(tx: Transaction, documentId: string, rule: Rule): Promise<void> {
  const [{ field = "expense_category", op = "eq", value: kind } = {}, ...more] = rule.conditions;
  if (field !== "expense_category" || op !== "eq" || more.length > 0) return;
  // What was answered is no part of the paper: written there, a deposit would come off twice.
  const { extract_json: data } = await findPiece(tx, documentId);
  const [piece] = await loadPieces(tx, [documentId]);
  const { facts, qualification } = piece ?? {};
  if (typeof kind !== "string" || !data || facts?.kind !== "invoice") return;
  // Of a bill with several kinds maybe only one was asked about.
  const asked = qualification?.category_only ? qualification.category : undefined;
  const next = (category: unknown) =>
    category === advanceCategory || (asked && asked !== category) ? category : kind;
  const { expense_category, accounting_category, lignes_economiques: lines } = data;
  const corrected = {
    ...data,
    ...(expense_category ? { expense_category: next(expense_category) } : {}),
    ...(accounting_category || !expense_category
      ? { accounting_category: next(accounting_category ?? facts.category) }
      : {}),
    ...(Array.isArray(lines) && {
      lignes_economiques: lines.map((line: Data) =>
        line.accounting_category
          ? { ...line, accounting_category: next(line.accounting_category) }
          : line,
      ),
    }),
  };
  await tx.run(
    `UPDATE source_file SET extract_json = $2
     WHERE id = (SELECT source_file_id FROM document WHERE id = $1) AND extract_json <> $2`,
    [documentId, corrected],
  );
  if (asked) {
    await tx.run(
      `UPDATE document SET metadata = jsonb_set(metadata, '{qualification,category}', to_jsonb($2::text))
       WHERE id = $1`,
      [documentId, kind],
    );
  }
}
