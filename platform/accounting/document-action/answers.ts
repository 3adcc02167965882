import { z } from "zod";
import type { Transaction } from "../core/database";
import { amount, choice, optional, parse, record, text } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { approvePiece } from "../entries/approve";
import { sellAsset, takeBackSales } from "../entries/depreciation-plan";
import { findQuestion, skipQuestion } from "../open-questions";
import { lastDeduction } from "../periods/locks";
import { loadAssetRules } from "../pieces/assets";
import { changeNature, checkedData, type Data, findPiece, refuseLocked } from "../pieces/data";
import { loadPieces } from "../pieces/load";
import { dropStatementMovements } from "../pieces/movements";
import { withAdvances } from "../qualification/advances";
import { chooseRate } from "../qualification/choose-rate";
import { unknownSale } from "../qualification/sold-assets";
import { releasePiece } from "../reconciliation/groups";
import { takeToldPayments } from "../reconciliation/told-payments";
import { tellPenalties } from "../reconciliation/vat-penalties";
import type { Blocking, PieceBlockingCode } from "../records/blockings";
import type { Day } from "../records/days";
import { toEuros } from "../records/money";
import { isStatement } from "../records/pieces";
import { correctAmounts } from "./correct-amounts";
import { natures, reclassify } from "./reclassify";
import { reverseList } from "./reverse-list";
import { vatTreatment } from "./vat-treatment";

/** Remembers an answer, so that the same question does not come back. */
async function remember(
  tx: Transaction,
  id: string,
  code: PieceBlockingCode | "counted_later",
  answer: string,
) {
  await tx.run(
    `UPDATE document SET metadata = metadata || jsonb_build_object('answers',
       coalesce(metadata->'answers', '{}') || jsonb_build_object($2::text, $3::text))
     WHERE id = $1`,
    [id, code, answer],
  );
}

/** Whoever puts a piece aside takes with it what it paid, or told of the bank. */
export async function rejectPiece(call: ChangeCall, id: string, reason: string): Promise<void> {
  const { tx } = call;
  await refuseLocked(tx, id);
  await dropStatementMovements(tx, id);
  // What was approved, and reversed since, stays in the books.
  await tx.run(
    "DELETE FROM journal_entry_header WHERE source_doc_id = $1 AND decision <> 'APPROVED'",
    [id],
  );
  await releasePiece(call, id);
  await tx.run(
    `UPDATE document SET stage = 'rejected',
       metadata = metadata - 'settled_through' || jsonb_build_object('rejection_reason', $2::text)
     WHERE id = $1`,
    [id, reason],
  );
  await takeBackSales(tx);
}

type Answerer = (call: ChangeCall, id: string, resolution: unknown) => Promise<void>;

function chosen<const Value extends string>(
  resolution: unknown,
  values: readonly [Value, ...Value[]],
) {
  return parse(z.object({ action: choice(values) }), resolution).action;
}

const keepOrReject =
  (code: PieceBlockingCode): Answerer =>
  async (call, id, resolution) => {
    if (chosen(resolution, ["keep", "reject"]) === "keep")
      return remember(call.tx, id, code, "keep");
    await rejectPiece(call, id, "Doublon");
    call.detail("Doublon écarté");
  };

const confirmed =
  (code: PieceBlockingCode): Answerer =>
  ({ tx }, id) =>
    remember(tx, id, code, "confirmed");

const chooseThirdParty: Answerer = async ({ tx }, id, resolution) => {
  const { third_party_id } = parse(z.object({ third_party_id: text }), resolution);
  if (!(await tx.first("SELECT 1 FROM third_party WHERE id = $1", [third_party_id]))) {
    throw notFound("Ce tiers n’existe pas.");
  }
  await tx.run(
    "UPDATE document SET third_party_id = $2, metadata = metadata - 'counterparty' WHERE id = $1",
    [id, third_party_id],
  );
};

/** Changes the extracted data as the answer tells. */
async function correct(tx: Transaction, id: string, change: (data: Data) => Data): Promise<void> {
  const piece = await findPiece(tx, id);
  if (!piece.source_file_id) throw new Refusal("Cette pièce n’a pas de données à compléter.");
  await tx.update("source_file", piece.source_file_id, {
    extract_json: checkedData(piece.nature, change(piece.extract_json ?? {})),
  });
}

/** A question without one is settled where its data or its payments are. */
const answerers: Readonly<Record<PieceBlockingCode, Answerer | "elsewhere">> = {
  tva_mismatch: ({ tx }, id, resolution) => {
    const amounts = parse(
      z.object({
        montant_ht: amount,
        montant_tva: amount,
        montant_ttc: amount,
        montant_non_taxable: optional(amount),
      }),
      resolution,
    );
    return correct(tx, id, (data) => correctAmounts(data, amounts));
  },
  orientation_undetermined: async (call, id, resolution) => {
    const action = chosen(resolution, ["FACTURE_FOURNISSEUR", "FACTURE_CLIENT"]);
    const piece = await findPiece(call.tx, id);
    const side = action.split("_")[1] ?? "";
    const nature = piece.nature.replace(/(FOURNISSEUR|CLIENT)$/, side) as typeof piece.nature;
    if (nature !== piece.nature) await changeNature(call, piece, nature);
    await remember(call.tx, id, "orientation_undetermined", action);
  },
  duplicate_suspect: async (call, id, resolution) => {
    const { nature } = await findPiece(call.tx, id);
    if (!isStatement(nature)) {
      const answer = chosen(resolution, ["keep", "reject", "paid", "reverse_list"]);
      if (answer === "keep" || answer === "reject") {
        return keepOrReject("duplicate_suspect")(call, id, resolution);
      }
      const [piece] = await loadPieces(call.tx, [id]);
      const settle = answer === "paid" ? takeToldPayments : reverseList;
      return piece && settle(call, piece);
    }
    // Of a statement only the movements that another one holds too.
    const answer = chosen(resolution, ["drop", "keep"]);
    await remember(call.tx, id, "duplicate_suspect", answer);
  },
  bank_statement_duplicate: keepOrReject("bank_statement_duplicate"),
  iban_missing: async ({ tx }, id, resolution) => {
    const { bank_account_id } = parse(z.object({ bank_account_id: text }), resolution);
    if (!(await tx.first("SELECT 1 FROM bank_account WHERE id = $1", [bank_account_id]))) {
      throw notFound("Ce compte bancaire n’existe pas.");
    }
    await remember(tx, id, "iban_missing", bank_account_id);
  },
  classification_needs_review: confirmed("classification_needs_review"),
  classification_autre: async (call, id, resolution) => {
    if (chosen(resolution, ["reclassify", "reject"]) === "reject") {
      await rejectPiece(call, id, "Document non comptable");
      return call.detail("Document non comptable");
    }
    const { new_type } = parse(z.object({ new_type: choice(natures) }), resolution);
    await reclassify(call, id, new_type);
  },
  date_future: confirmed("date_future"),
  period_mismatch: async ({ tx }, id, resolution) => {
    chosen(resolution, ["current_exercise"]);
    const piece = await tx.first<{ day: Day; today: Day }>(
      "SELECT doc_date AS day, current_date AS today FROM document WHERE id = $1",
      [id],
    );
    // An answer to the question itself would hold for any date that the piece gets later.
    const isDeducted = piece && piece.today <= lastDeduction(piece.day);
    await remember(tx, id, "counted_later", isDeducted ? "with_vat" : "without_vat");
  },
  tiers_missing: chooseThirdParty,
  counterparty_ambiguous: chooseThirdParty,
  qualification_pending: chooseRate,
  tva_treatment_undetermined: async ({ tx }, id, resolution) => {
    const told = z.object({ fiscal_categories: z.array(record).min(1) }).safeParse(resolution);
    if (told.success) return correct(tx, id, (data) => ({ ...data, ...told.data }));
    const answer = chosen(resolution, ["usual", "exempt", "tips", "sale"]);
    if (answer === "sale") return remember(tx, id, "tva_treatment_undetermined", answer);
    const changed = await vatTreatment(tx, id, answer);
    return correct(tx, id, (data) => ({ ...data, ...changed }));
  },
  advance_to_deduct: async ({ tx }, id, resolution) => {
    const { extract_json } = await findPiece(tx, id);
    const changed = await withAdvances(tx, id, extract_json ?? {}, resolution);
    if (changed) await correct(tx, id, () => changed);
    else await remember(tx, id, "advance_to_deduct", "keep");
  },
  immobilisation_pending: async ({ tx }, id, resolution) =>
    remember(tx, id, "immobilisation_pending", chosen(resolution, ["expense"])),
  asset_sold_pending: async ({ tx }, id, resolution) => {
    const { action } = parse(z.object({ action: text }), resolution);
    if (action === "other") return remember(tx, id, "asset_sold_pending", action);
    const rules = await loadAssetRules(tx);
    const [piece] = await loadPieces(tx, [id], rules);
    const sale = piece && (await unknownSale(tx, piece, rules));
    if (!sale || !piece.facts.date) throw new Refusal("Cette vente est déjà précisée.");
    await sellAsset(tx, action, { day: piece.facts.date, price: toEuros(sale.net), piece: id });
  },
  no_match: async ({ tx }, id, resolution) => {
    const { reason } = parse(
      z.object({ action: choice(["unpaid_invoice"]), reason: optional(text) }),
      resolution,
    );
    // Left aside, so that it can be asked again.
    await skipQuestion(tx, "document", id, "no_match", reason ?? "Facture non réglée");
  },
  partial_payment: confirmed("partial_payment"),
  accounting_validation_pending: ({ tx }, id) => approvePiece(tx, id),
  payment_method_undetermined: ({ tx }, id, resolution) => {
    const settlement_channel = chosen(resolution, [
      "company_cash_530",
      "manager_personal_455",
      "bank",
    ]);
    return correct(tx, id, (data) => ({ ...data, settlement_channel }));
  },
  vat_penalty: tellPenalties,
  extraction_failed: "elsewhere",
  balance_mismatch: "elsewhere",
  desequilibre_comptable: "elsewhere",
  draft_pending_confirmation: "elsewhere",
  ambiguous_match: "elsewhere",
  unreconciled_inflow: "elsewhere",
  unreconciled_outflow: "elsewhere",
  supporting_document_missing: "elsewhere",
  posting_error: "elsewhere",
  accounting_blocked: "elsewhere",
  accounting_validation_rejected: "elsewhere",
};

/** Carries out the answer to an open question. */
export async function answerQuestion(
  call: ChangeCall,
  id: string,
  code: string,
  resolution: unknown,
): Promise<void> {
  const blocking = await findQuestion(call.tx, "document", id, code);
  const answerer = answerers[blocking.code as PieceBlockingCode];
  if (answerer === "elsewhere") throw new Refusal(otherWay(blocking));
  await answerer(call, id, resolution ?? {});
}

function otherWay({ section }: Blocking): string {
  if (section === "reconciliation") {
    return "Ce point se règle en rapprochant la pièce ou ses mouvements bancaires.";
  }
  return "Ce point se règle en corrigeant les données de la pièce.";
}
