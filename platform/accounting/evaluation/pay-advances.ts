import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { withheldBesides } from "../entries/rules/payslip";
import type { Piece } from "../pieces/facts";
import { readFacts } from "../pieces/read-facts";
import { type Cents, formatAmount, negate, toEuros } from "../records/money";
import type { ValidationError } from "../records/refusals";
import { isEnded } from "../records/stages";

/** In cents: an employee's part of a month's meal vouchers stays below, and so does travel that is paid back. */
const mostUnsaid = 15_000;

const paidAhead = "avances_acomptes_personnel";

const payslips = `document JOIN source_file file ON file.id = source_file_id AND nature = 'BULLETIN_PAIE'`;

/**
 * What a payslip takes off without saying why is an employee's part of meal vouchers, unless it is more
 * than that, or just what was paid ahead. What it adds is travel, unless it is more.
 */
export async function unexplainedPay(
  tx: Reader,
  { facts, data }: Piece,
): Promise<ValidationError[]> {
  if (facts.kind !== "payslip") return [];
  const withheld = withheldBesides(facts);
  if (withheld < -mostUnsaid && data?.pourboires == null) {
    if (await isUsual(tx, withheld, "pourboires", facts.employee)) return [];
    const msg = `${formatAmount(negate(withheld))} ajoutés sans explication. S’agit-il de pourboires de clients\u00a0? Sinon (trajets, repas, indemnités journalières), indiquez 0`;
    return [{ loc: ["pourboires"], msg }];
  }
  if (data?.acomptes_verses != null) return [];
  // It may be the tax, which is asked first.
  if (data?.prelevement_source == null) return [];
  if (withheld <= 0) return [];
  const isAdvance = await tx.first(
    `SELECT 1 FROM reconciliation_item WHERE amount = $1 AND metadata->>'direct_category' = '${paidAhead}'
     HAVING count(*) > (SELECT count(*) FROM ${payslips}
       WHERE counts(document)
         AND extract_json->'acomptes_verses' = to_jsonb($1::numeric))`,
    [toEuros(withheld)],
  );
  const isMeals =
    withheld <= mostUnsaid || (await isUsual(tx, withheld, "acomptes_verses", facts.employee));
  if (!isAdvance && isMeals) return [];
  const msg = `${formatAmount(withheld)} retenus sans explication. Est-ce un acompte déjà versé, une saisie ou un achat à la société\u00a0? Sinon (repas, titres-restaurant), indiquez 0`;
  return [{ loc: ["acomptes_verses"], msg }];
}

/** Meals are taken off each month, or paid with the way to work, by the days worked: that is told once. */
async function isUsual(
  tx: Reader,
  withheld: Cents,
  field: "acomptes_verses" | "pourboires",
  employee = "",
): Promise<boolean> {
  const told = await tx.all<{ data: Record<string, unknown> }>(
    `SELECT extract_json AS data FROM ${payslips} WHERE counts(document)
       AND lower(extract_json->>'employe') = lower($1) AND extract_json->$2 = '0'`,
    [employee, field],
  );
  return told.some(({ data }) => {
    const facts = readFacts("BULLETIN_PAIE", data);
    const share = facts.kind === "payslip" ? withheld / withheldBesides(facts) : 0;
    return share > 0 && share <= 1.25;
  });
}

/** What is told of one payslip, or no longer, may answer for those that don't tell it. */
export const payAdvanceTies: TiesOf = (changed) => [
  [
    [
      ...changed
        .in("reconciliation_item")
        .rows.filter(({ metadata }) => Object(metadata).direct_category === paidAhead),
      ...changed
        .in("source_file")
        .rows.filter(
          ({ extract_json: read }) =>
            Object(read).acomptes_verses != null || Object(read).pourboires != null,
        ),
      ...changed
        .telling("document", "stage")
        .rows.filter(({ nature, stage }) => nature === "BULLETIN_PAIE" && isEnded(stage)),
    ].map(({ id }) => id),
    `SELECT document.id FROM ${payslips}
     WHERE cardinality($::text[]) > 0 AND ${inWork}
       AND (extract_json->>'acomptes_verses' IS NULL OR extract_json->>'pourboires' IS NULL)`,
  ],
];
