/*
 * Turns a period and a form code into a stored declaration with its PDF. `prepare` refuses first,
 * then computes the cells, gathers the remarks, prints, and stores the row, all in the caller's
 * transaction. The state of the newest declaration decides the path: an unfiled one is
 * overwritten, a filed one is kept and gets a correction beside it. The remarks go both onto the
 * paper and into the answer, so the two say the same.
 */
import { json } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { refusalFor, restsOnBalances } from "../periods/missing-work";
import { replaceFile } from "../pieces/storage";
import type { PrintedDocument, Section } from "../printing/document";
import { formatDay } from "../records/days";
import { saveArtifact } from "./artifact";
import type { FormCell } from "./cells";
import {
  type Filing,
  findFiling,
  newestDeclaration,
  placeToFile,
  type StoredDeclaration,
} from "./filing";
import { formalitySections } from "./formalities";
import { missingIn } from "./incomplete";
import { loadFacts } from "./load-facts";
import { loadReturn } from "./load-return";
import { printForm } from "./printed-form";
import { remarksFrom } from "./remarks-now";
import type { ReturnSummary } from "./return";
import { wrongAnswer } from "./wrong-answers";
import { inSettings, wrongAnswerRemark } from "./wrong-answers-remark";

/** Computes a form as the books stand, and writes its PDF. */
export async function prepare(
  call: ChangeCall,
  periodId: string,
  formCode: string,
  regenerate: boolean,
) {
  const { tx, detail, caller } = call;
  const byAgent = caller.actor === "LLM";
  const filing = await findFiling(tx, periodId, formCode);
  // Both refusals come before the first write and before any computing, so a refused call changes
  // no declaration.
  await refuseEarly(call, filing);
  await refuseUnopened(call, filing);
  // With `is_next` the earlier declaration is not looked up, so the rest runs as for a first one
  // and inserts a new row.
  const newest = filing.is_next ? undefined : await newestDeclaration(tx, filing);
  const isFiled = newest !== undefined && newest.submitted_at !== null;
  // A filed return is corrected on explicit demand alone. The agent also gets the parameter to
  // send, which a user has no use for.
  if (isFiled && !regenerate) {
    throw new Refusal(
      "Cette déclaration est déjà déposée. Préparez une déclaration rectificative pour la corriger.",
      byAgent ? { suggested_alternative: "PREPARE, regenerate: true" } : {},
    );
  }

  // What was paid with it counts in its correction.
  if (isFiled) await tx.update("fiscal_declaration", newest.id, { state: "NEEDS_REVISION" });
  // Read after the state change above, because the computation has to find the filed return
  // already marked as NEEDS_REVISION.
  const { cells, summary } = await loadReturn(tx, filing);
  const { facts, entryCount } = await loadFacts(tx, filing, cells);
  const { to_check: remarks, to_tell } = remarksFrom(facts);
  // The mark for an unanswered rate goes into the printed cells alone; the summary and the facts
  // come from the cells as they were loaded.
  const printed = facts.reduced_rate_told ? cells : cells.map(withoutAnswer);
  // A correction that was prepared but not filed yet has `replaces_id`, so preparing it again
  // keeps the "rectificative" title.
  const corrects = isFiled || Boolean(newest?.replaces_id);
  const paper = await print(call, filing, { cells: printed, summary, remarks, corrects });

  const columns = {
    state: "PREPARED",
    payload_json: json(summary.payload),
    visible_forms: summary.visibleForms,
    payable: summary.payable,
    line_count: summary.lineCount,
    entry_count: entryCount,
    source_file_id: paper.id,
  };
  // `filed` and `newest` are the same row when a filed return is corrected. When an unfiled one is
  // prepared again, `filed` is undefined and `newest` gets overwritten.
  const declaration_id = await store(call, filing, columns, isFiled ? newest : undefined, newest);
  // Runs after the row points to the new paper. The PDF of a filed return is left alone, since
  // that return keeps its own row and file.
  if (newest?.source_file_id && !isFiled) await replaceFile(call, newest.source_file_id, paper);
  detail(`${filing.label}, ${filing.period_label}`);
  return {
    declaration_id,
    state: "PREPARED",
    // Whole euros; below 0 the tax office pays.
    payable: summary.payable,
    ...(summary.carried > 0 && { carried: summary.carried }),
    due_date: filing.due_date,
    // What only the user can know; the PDF says it too.
    to_check: remarks,
    ...(to_tell.length > 0 && { to_tell }),
    presentation: {
      action: "open_declarations",
      period_id: filing.period_id,
      form_code: filing.code,
      params: { visible_forms: summary.visibleForms },
    },
  };
}

/**
 * Stops at the first obstacle: a period managed elsewhere, then a date not reached yet, then
 * missing work. The last test needs queries, so it is made when the other two have passed.
 */
async function refuseEarly({ tx }: ChangeCall, filing: Filing): Promise<void> {
  if (filing.managed_externally) {
    throw new Refusal("Cette période est gérée en dehors de l’application.");
  }
  if (!filing.is_ready) {
    throw new Refusal(
      `Cette déclaration pourra être préparée à partir du ${formatDay(filing.ready_on)}.`,
    );
  }
  const missing = await missingIn(tx, filing);
  if (missing.length === 0) return;
  const refusal = refusalFor("Préparation", missing);
  // Money that no piece takes may be that of sales which were said to be elsewhere.
  const isReceived = missing.some(({ code }) => code === "unreconciled_inflow");
  // The advice is added when money came in without a piece, unless the refusal already mentions
  // the settings. It then stands in the message and also in a field of its own.
  const advice =
    isReceived && !refusal.includes(inSettings)
      ? wrongAnswerRemark(await wrongAnswer(tx, filing.period_id))
      : false;
  throw new Refusal(advice ? `${refusal} ${advice}` : refusal, {
    code: "incomplete_books",
    ...(advice && { advice }),
  });
}

/**
 * Forms that rest on balances need the opening entry of their year. For a 2026 return, an open
 * 2025 with approved entries blocks it as long as no approved AN entry is dated within the period
 * of the return.
 */
async function refuseUnopened({ tx }: ChangeCall, filing: Filing): Promise<void> {
  if (!restsOnBalances(filing.code)) return;
  // The oldest such exercise is named, as years are closed in order. One without approved entries
  // has no balances to hand on and is passed over.
  const former = await tx.first<{ label: string }>(
    `SELECT metadata->>'label' AS label FROM period former
     WHERE type = 'EXERCICE' AND stage = 'open' AND end_date < $1
       AND EXISTS (SELECT 1 FROM journal_entry_header
         WHERE exercise_id = former.id AND decision = 'APPROVED')
       AND NOT EXISTS (SELECT 1 FROM journal_entry_header
         WHERE journal_code = 'AN' AND decision = 'APPROVED' AND entry_date BETWEEN $1 AND $2)
     ORDER BY end_date LIMIT 1`,
    [filing.start_date, filing.end_date],
  );
  if (!former) return;
  // The label is lowered to fit the sentence: "Exercice 2025" is read as "l’exercice 2025".
  throw new Refusal(
    `Clôturez d’abord l’${former.label.toLowerCase()}\u00a0: ses soldes manquent encore à l’ouverture du suivant.`,
  );
}

/** A return that was filed stays what it is until its correction is filed too. */
async function store(
  { tx }: ChangeCall,
  { period_id, code }: Filing,
  columns: Readonly<Record<string, unknown>>,
  filed: StoredDeclaration | undefined,
  newest: StoredDeclaration | undefined,
): Promise<string> {
  // An unfiled declaration is overwritten in place, so its id stays valid for whoever holds it.
  if (newest && !filed) {
    await tx.update("fiscal_declaration", newest.id, columns);
    return newest.id;
  }
  // Takes back the NEEDS_REVISION that was set for the computation: a return that was itself a
  // correction is RECTIFIED again, a first one SUBMITTED.
  if (filed) {
    const state = filed.replaces_id ? "RECTIFIED" : "SUBMITTED";
    await tx.update("fiscal_declaration", filed.id, { state });
  }
  // The link to the filed return is what later marks this row as a correction; it is null for a
  // first declaration.
  return tx.insert("fiscal_declaration", {
    ...columns,
    period_id,
    form_code: code,
    replaces_id: filed?.id ?? null,
  });
}

interface Printed {
  readonly cells: readonly FormCell[];
  readonly summary: ReturnSummary;
  readonly remarks: readonly string[];
  readonly corrects: boolean;
}

/**
 * Builds one part for each visible form, or for each member of the filing where the summary names
 * none. Formalities bring sections of their own instead of cells.
 */
async function print(
  call: ChangeCall,
  filing: Filing,
  { cells, summary, remarks, corrects }: Printed,
) {
  const document = await heading(call, filing, corrects);
  const forms = summary.visibleForms ?? filing.members;
  const [first = [], ...others]: (readonly Section[])[] =
    filing.form_type === "FORMALITE"
      ? await formalitySections(call.tx, filing)
      : forms.map((code) =>
          printForm(
            `${filing.titles[filing.members.indexOf(code)]} (${code})`,
            cells.filter(({ form_code }) => form_code === code),
          ),
        );
  const notes = notices(filing, remarks, summary, document);
  // The notices go in after the first section of the first part, so that the form's title stays on
  // top: heading, table becomes heading, notices, table.
  return saveArtifact(
    call,
    { ...document, parts: [[...first.slice(0, 1), ...notes, ...first.slice(1)], ...others] },
    // Some forms have a number that is printed on them, others a code that only these books know.
    `${/^(\d|CA|DAS2)/.test(filing.code) ? filing.code : filing.label} ${filing.period_label}`,
  );
}

/**
 * Refuses without a company row, since the paper must name who declares. The day it bears is the
 * database's, not that of the server process.
 */
async function heading(
  { tx }: ChangeCall,
  filing: Filing,
  corrects: boolean,
): Promise<Omit<PrintedDocument, "parts">> {
  const company = await tx.first<{ name: string; siren: string; today: string }>(
    "SELECT name, siren, current_date AS today FROM company",
  );
  if (!company) throw new Refusal("Renseignez d’abord l’identité de la société.");
  return {
    title: corrects ? `${filing.label} (rectificative)` : filing.label,
    company,
    period: `${filing.period_label}, du ${formatDay(filing.start_date)} au ${formatDay(filing.end_date)}`,
    madeOn: formatDay(company.today),
  };
}

/** The reduced rate holds until somebody says otherwise. */
function withoutAnswer(cell: FormCell): FormCell {
  // `written` prints a text before an amount, so "Supposé" takes the place of the figure on paper.
  // A cell that is empty or 0 stays as it is.
  return cell.cell_ref === "taux_reduit" && cell.amount ? { ...cell, text_value: "Supposé" } : cell;
}

function notices(
  { code, form_type }: Filing,
  remarks: readonly string[],
  { lineCount }: Pick<ReturnSummary, "lineCount">,
  { madeOn }: Pick<PrintedDocument, "madeOn">,
): Section[] {
  const place = placeToFile(code);
  // A formality has no amounts by nature, so a count of 0 doesn't make it a nil return.
  const isNil = lineCount === 0 && form_type !== "FORMALITE";
  const text = isNil
    ? `Aucun montant à reporter\u00a0: ${remarks.length > 0 ? "si les points suivants n’en ajoutent pas, " : ""}déposez cette déclaration à néant sur ${place}, puis notez ici le dépôt.`
    : `Document préparatoire\u00a0: reportez ces montants sur ${place}, puis notez ici le dépôt. Les lignes vides ne sont pas imprimées.`;
  // The window goes on telling what the books say, and paper can't.
  const asOf = `À vérifier, d’après les comptes du ${madeOn}\u00a0:`;
  // The introduction to the remarks is printed with them or not at all, in the same tone.
  return [
    { kind: "paragraph", text },
    ...(remarks.length > 0 ? [asOf, ...remarks] : []).map(
      (text) => ({ kind: "paragraph", tone: "notice", text }) as const,
    ),
  ];
}
