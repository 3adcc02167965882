/*
 * Keeps the figures that a user tells for a form and prepares the open returns that rest on them
 * again. saveInputs checks an input against the cell it names, then writes it to fiscal_input or,
 * for the reduced rate and the day VAT is due, to fiscal_settings. Boxes of imports are completed
 * once the inputs are stored, and returns are prepared last, so that they read the new figures.
 * The reads and writes share the transaction of the call, and what a cell can't take ends in a
 * Refusal.
 */
import type { Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { formerSettings } from "../periods/former-choices";
import { type FormerChoices, loadSettings } from "../periods/settings";
import { renewVatDueDates } from "../periods/vat-due-dates";
import type { Day } from "../records/days";
import { findFiling, newestDeclaration } from "./filing";
import { prepare } from "./prepare";
import { remarksNow } from "./remarks-now";

/**
 * An input with neither amount nor text takes back what was told before; zero is an answer of its
 * own.
 */
interface Input {
  readonly cell_ref: string;
  readonly amount?: number | null | undefined;
  readonly text_value?: string | null | undefined;
}

interface Cell {
  readonly cell_ref: string;
  readonly kind: string | null;
  readonly of_vat: boolean;
  readonly is_percentage: boolean;
  /** Cells that a total adds up. */
  readonly terms: readonly string[];
}

/** An annual return is prepared as one, but each of its forms has cells of its own. */
async function unknownCell(tx: Transaction, periodId: string, code: string, ref: string) {
  // The cell is looked for in the forms that the code lists as its members, as they stood at the
  // period's end. When none has it, the list of forms is empty and the message stops after the
  // cell.
  const others = await tx.all<{ form_code: string }>(
    `SELECT DISTINCT form_code
     FROM ref_fiscal_form_cell cell JOIN period ON end_date BETWEEN valid_from AND valid_to
     JOIN ref_fiscal_form form ON form.code = $2 AND form.metadata->'members' ? form_code
     WHERE period.id = $1 AND cell_ref = $3 AND row_type <> 'SECTION' ORDER BY form_code`,
    [periodId, code, ref],
  );
  const forms = others.map(({ form_code }) => form_code).join(", ");
  return new Refusal(
    `Le formulaire ${code} n’a pas de case «\u00a0${ref}\u00a0»${forms && `\u00a0: donnez comme form_code ${forms}`}.`,
  );
}

const ofImports = /^I\d_BASE_HT$/;

/** What the tax office's site holds of imports holds as a whole: a rate that nobody told has none there. */
async function completeImports(
  tx: Transaction,
  periodId: string,
  code: string,
  inputs: readonly Input[],
): Promise<void> {
  const given = inputs.filter(({ cell_ref }) => ofImports.test(cell_ref));
  // Without this return, telling some other cell of the form would fill the six boxes of imports
  // with zeros.
  if (given.length === 0) return;
  const told = await tx.all<{ cell_ref: string; amount: number }>(
    "SELECT cell_ref, amount FROM fiscal_input WHERE period_id = $1 AND form_code = $2",
    [periodId, code],
  );
  // These rows are read after the inputs were stored, so they hold the new answers and no longer
  // those taken back.
  const lines = told.filter(({ cell_ref }) => ofImports.test(cell_ref));
  // A zero that is given counts as told, a zero that was only stored doesn't. Telling 500 for I1
  // writes 0 in the five others. Taking I1 back while the others are 0 removes all six; while I2
  // still holds 300, I1 becomes 0 instead.
  const isTold =
    given.some(({ amount }) => amount != null) || lines.some(({ amount }) => amount !== 0);
  for (const place of [1, 2, 3, 4, 5, 6]) {
    const cell_ref = `I${place}_BASE_HT`;
    if (isTold && lines.some((line) => line.cell_ref === cell_ref)) continue;
    await store(tx, periodId, code, { cell_ref, amount: isTold ? 0 : null });
  }
}

/** Why a box doesn't take what was told for it. */
function faultOf(
  { cell_ref, amount }: Input,
  { kind, of_vat, is_percentage, terms }: Cell,
  cells: readonly Cell[],
  form: string,
): string | undefined {
  // Zero and null pass, so that a figure told under another tax can still be taken back.
  if (kind === null && amount) {
    return `La case «\u00a0${cell_ref}\u00a0» du formulaire ${form} ne concerne pas votre société, d’après son impôt.`;
  }
  if (of_vat && (amount ?? 0) < 0) {
    return "Une déclaration de TVA n’a aucun montant négatif\u00a0: ce qui vient en moins a ses propres cases.";
  }
  if (is_percentage && (amount ?? 0) > 100) return "Un pourcentage va de 0 à 100.";
  // A total is computed from its terms, so a figure of its own is refused. The message names the
  // terms that can be typed in, or all of them when none is an input.
  if (kind !== "cells" && kind !== "total") return undefined;
  const given = terms.filter((ref) =>
    cells.some((cell) => cell.cell_ref === ref && cell.kind === "input"),
  );
  return `La case «\u00a0${cell_ref}\u00a0» est un total\u00a0: corrigez les lignes qui le forment (${(given.length > 0 ? given : terms).join(", ")}).`;
}

/** The share of VAT that is deducted has whole percents, to the owner's good (tax code, annex II, article 206, V). */
const roundedUp = ({ amount, ...input }: Input): Input => ({
  ...input,
  amount: amount == null ? amount : Math.ceil(amount),
});

/** Keeps what the books can't know; a return that is prepared already follows. */
export async function saveInputs(
  call: ChangeCall,
  periodId: string,
  formCode: string,
  inputs: readonly Input[],
) {
  const { tx } = call;
  const code = formCode.trim().toUpperCase();
  // Titles are left out, so telling one ends as an unknown cell. A cell without a rule has no
  // kind, and its terms may be null: faultOf reads them for totals only.
  const cells = await tx.all<Cell>(
    `SELECT cell_ref, rule->>'kind' AS kind, form_type = 'TVA' AS of_vat,
       coalesce(cross_refs ->> 'value_unit' = 'percent', false) AS is_percentage,
       jsonb_path_query_array(rule, '$.terms[*].ref') AS terms
     FROM form_cells($1, ARRAY[$2]) JOIN ref_fiscal_form form ON form.code = form_code
     WHERE row_type <> 'SECTION'`,
    [periodId, code],
  );
  // This has to come before the loop: once the rate is stored, the remarks of the other returns
  // may no longer ask for it, and those returns would not be found.
  const alike = inputs.some(({ cell_ref }) => cell_ref === "taux_reduit")
    ? await asksReducedRate(tx, periodId)
    : [];
  for (const input of inputs) {
    const cell = cells.find(({ cell_ref }) => cell_ref === input.cell_ref);
    if (!cell) throw await unknownCell(tx, periodId, code, input.cell_ref);
    // The check sees the amount as it was told, before rounding: 100.4 percent is refused, while
    // 87.2 passes and is kept as 88.
    const fault = faultOf(input, cell, cells, code);
    if (fault) throw new Refusal(fault);
    // These two kinds are settings of the company, not figures of one period, so they leave no row
    // in fiscal_input.
    if (cell.kind === "reduced_rate") await tellReducedRate(tx, periodId, input.amount);
    else if (cell.kind === "due_day") await tellDueDay(tx, input.amount);
    else await store(tx, periodId, code, cell.is_percentage ? roundedUp(input) : input);
  }
  await completeImports(tx, periodId, code, inputs);

  if (code === "2571") await renewInstalments(call, periodId);
  // The annual return is prepared as one, whatever form of it was completed.
  const [group] = await tx.all<{ code: string }>(
    `SELECT form_code AS code FROM fiscal_declaration JOIN ref_fiscal_form ON code = form_code
     WHERE period_id = $1 AND submitted_at IS NULL AND state <> 'ARCHIVED' AND (code = $2 OR metadata->'members' ? $2)`,
    [periodId, code],
  );
  // With no open return there is nothing to refresh here; what was told stays stored.
  if (!group) return {};
  // From here on the code is that of the return found, which may be the one that lists the
  // completed form among its members.
  const newest = await newestDeclaration(tx, await findFiling(tx, periodId, group.code));
  for (const other of alike) await prepare(call, other.period_id, other.code, false);
  return newest ? prepare(call, periodId, group.code, false) : {};
}

/** The tax and its return both ask for the reduced rate: one answer does. */
async function asksReducedRate(tx: Transaction, periodId: string) {
  // Candidates are prepared, unsent returns of other periods that end on the same day, such as an
  // exercise and the balance of its tax, both ending on 31 December.
  const others = await tx.all<{ id: string; period_id: string; code: string }>(
    `SELECT other.id, other.period_id, form_code AS code FROM fiscal_declaration other
     JOIN period ON period.id = other.period_id JOIN period told ON told.id = $1
     WHERE other.state = 'PREPARED' AND submitted_at IS NULL
       AND period.id <> told.id AND period.end_date = told.end_date`,
    [periodId],
  );
  const asking = [];
  for (const other of others) {
    const { to_tell } = await remarksNow(tx, other.id);
    if (to_tell.some(({ cell_ref }) => cell_ref === "taux_reduit")) asking.push(other);
  }
  return asking;
}

/** Others rest on the same tax: what was told for one holds for them. */
async function renewInstalments(call: ChangeCall, periodId: string): Promise<void> {
  // The period just told is left out because saveInputs prepares it itself, and so are periods
  // that are closed or kept elsewhere.
  const others = await call.tx.all<{ period_id: string }>(
    `SELECT period_id FROM fiscal_declaration JOIN period ON period.id = period_id
     WHERE form_code = '2571' AND submitted_at IS NULL AND state <> 'ARCHIVED' AND replaces_id IS NULL
       AND period_id <> $1 AND stage = 'open' AND NOT managed_externally`,
    [periodId],
  );
  for (const { period_id } of others) await prepare(call, period_id, "2571", false);
}

async function store(
  tx: Transaction,
  periodId: string,
  code: string,
  { cell_ref, amount, text_value }: Input,
): Promise<void> {
  // No row means that nothing was told, which differs from a row with 0.
  if (amount == null && text_value == null) {
    await tx.run(
      "DELETE FROM fiscal_input WHERE period_id = $1 AND form_code = $2 AND cell_ref = $3",
      [periodId, code, cell_ref],
    );
    return;
  }
  // Both columns are replaced: an amount told alone wipes a text kept earlier for the same cell.
  await tx.run(
    `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount, text_value)
     VALUES ($1, $2, $3, $4, $5) ON CONFLICT (period_id, form_code, cell_ref)
     DO UPDATE SET amount = excluded.amount, text_value = excluded.text_value`,
    [periodId, code, cell_ref, amount ?? null, text_value ?? null],
  );
}

/**
 * Asked once: it holds from that year on, until the user says otherwise. Who had no right to it with a capital that
 * wasn't paid in yet is asked again the next year.
 */
async function tellReducedRate(
  tx: Transaction,
  periodId: string,
  amount: number | null | undefined,
): Promise<void> {
  const stored = await loadSettings(tx);
  // The rate belongs to the exercise in which the period ends, so an answer for any period of that
  // year has the same effect.
  const year = await tx.first<{ start: Day; next: Day; is_unpaid: boolean }>(
    `SELECT exercise.start_date AS start, exercise.end_date + 1 AS next,
       (SELECT unpaid > 0 FROM capital_held(exercise.end_date)) AS is_unpaid
     FROM period JOIN period exercise ON exercise.type = 'EXERCICE'
       AND period.end_date BETWEEN exercise.start_date AND exercise.end_date WHERE period.id = $1`,
    [periodId],
  );
  if (!stored || !year) return;
  const { former = {}, reduced_rate = null } = stored.metadata;
  // Null stays unknown, 0 is a no, and another number is a yes.
  const told = amount == null ? null : amount !== 0;
  const known = former.reduced_rate;
  // The exercise starts before the day on which a former answer ended. Only that former answer is
  // then corrected, and today's choice stays as it is.
  const isEarlier = known?.until && year.start < known.until;
  const tell = async (
    kept: FormerChoices,
    from: boolean | null,
    to: boolean | null,
    since?: Day,
  ) => ({
    reduced_rate: to,
    former: await formerSettings(tx, kept, [["reduced_rate", from, to, since]]),
  });
  // A starting day is passed only when the answer changes.
  let metadata = isEarlier
    ? { reduced_rate, former: { ...former, reduced_rate: { ...known, was: told } } }
    : await tell(former, reduced_rate, told, reduced_rate === told ? undefined : year.start);
  // A no in 2025 with unpaid capital makes two steps: no from 1 January 2025, then unknown from 1
  // January 2026. The second builds on the former choices that the first returned, or that no
  // would be lost.
  if (!isEarlier && told === false && year.is_unpaid) {
    metadata = await tell(metadata.former ?? {}, told, null, year.next);
  }
  await tx.update("fiscal_settings", "1", { metadata: { ...stored.metadata, ...metadata } });
}

/** The day that stands in the company's professional space. */
async function tellDueDay(tx: Transaction, day: number | null | undefined): Promise<void> {
  // Null passes and forgets the day; 15 and 24 are both allowed, and fractions are not.
  if (day != null && !(Number.isInteger(day) && day >= 15 && day <= 24)) {
    throw new Refusal("La TVA se déclare entre le 15 et le 24 du mois.");
  }
  await tx.run(
    `UPDATE fiscal_settings SET metadata = CASE WHEN $1::integer IS NULL
       THEN metadata - 'vat_due_day' ELSE metadata || jsonb_build_object('vat_due_day', $1::integer) END`,
    [day ?? null],
  );
  // No day is handed over, so this has to follow the update to find the new one.
  await renewVatDueDates(tx);
}
