import type { Reader } from "../core/database";
import type { Named } from "../records/declarations";
import type { Filing } from "./filing";

/** What a remark names, by what is odd there: a filed return keeps it, and the next ones say it no more. */
export interface Sign extends Named {
  readonly sign: string;
  /** Who brings it along each month, where that is so: told of him once, it needs no answer each time. */
  readonly habit?: string | null;
}

const isSame = (one: Sign, other: Sign) =>
  one.sign === other.sign &&
  (one.habit
    ? one.habit === other.habit
    : one.doc_id === other.doc_id && one.movement === other.movement);

/** Leaves out what the returns of earlier periods named: who noted them as filed has read it. */
export async function untold<Found extends Sign>(
  tx: Reader,
  { end_date, form_type }: Pick<Filing, "end_date" | "form_type">,
  found: readonly Found[],
): Promise<readonly Found[]> {
  if (found.length === 0) return found;
  const filed = await tx.all<{ named: readonly Sign[] }>(
    `SELECT named FROM fiscal_declaration JOIN period ON period.id = period_id
     JOIN ref_fiscal_form form ON form.code = form_code
     WHERE end_date < $1 AND form_type = $2 AND submitted_at IS NOT NULL`,
    [end_date, form_type],
  );
  const told = filed.flatMap(({ named }) => named);
  return found.filter((one) => !told.some((other) => isSame(one, other)));
}
