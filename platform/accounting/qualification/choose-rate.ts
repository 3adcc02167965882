import { z } from "zod";
import { boolean, choice, optional, parse, percentage, text } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { loadCompany } from "../pieces/company-facts";
import { loadPieces } from "../pieces/load";
import { thirdPartyName } from "../pieces/third-parties";
import { applyRule, qualify } from "./qualify";
import { purchaseOf } from "./qualify-piece";
import { loadRules } from "./rules";

export const chosenRate = z.object({
  rule_key: text,
  /** Whether the rate holds for this supplier's next expenses of the same kind. */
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
  const { rule_key, memo, tva_deductible, deduction_mode, rate } = parse(chosenRate, choice);
  const [piece] = await loadPieces(tx, [documentId]);
  if (!piece) throw notFound("Cette pièce n’existe pas.");
  const book = await loadRules(tx);
  const rule = book.rules.find(({ key }) => key === rule_key);
  if (!rule) throw notFound("Cette règle n’existe pas.");
  const supplier = await thirdPartyName(tx, piece.thirdPartyId);
  const purchase = purchaseOf(piece, supplier, await loadCompany(tx));
  if (!purchase) throw new Refusal("Seuls les achats ont une part déductible.");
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
  if (memo && !bracket && supplier && qualification.category) {
    await tx.run(
      `INSERT INTO qualification_pattern (rule_key, supplier, category, rate)
       VALUES ($1, $2, $3, $4)
       ON CONFLICT (rule_key, supplier, category) DO UPDATE SET rate = excluded.rate`,
      [rule_key, supplier, qualification.category, rate],
    );
  }
}
