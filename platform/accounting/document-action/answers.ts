/*
 * Settles an open question about a piece by looking up, under the question's code, the function
 * that carries out the answer. answerQuestion finds the question, checks a given action against
 * the choices offered, and hands the answerer a callback that keeps the answer for that piece and
 * question. Some answerers use the callback, others change data, state or bookings instead, and
 * some do both. Codes marked "elsewhere" have no answerer and are refused with a hint where to go.
 * Everything runs on the transaction of the call, and later steps often read back what earlier
 * ones wrote, so their order matters.
 */
import { z } from "zod";
import type { Transaction } from "../core/database";
import { amount, choice, optional, parse, text } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { takingBack } from "../deposits/credited";
import { invoiceOf } from "../deposits/late";
import { soldBefore } from "../deposits/lone";
import { approvePiece } from "../entries/approve";
import { sellAsset } from "../entries/depreciation-plan";
import { reverseDocument } from "../entries/reverse";
import { awaitedBefore } from "../evaluation/awaited-bills";
import { evaluatePieces } from "../evaluation/evaluate-pieces";
import { deductOnPaper } from "../invoicing/deduct-deposits";
import { tellBought } from "../made-records/added-equipment";
import { reverseDepreciation } from "../made-records/outdated-equipment";
import { chooseAccount } from "../made-records/statement-account";
import { findQuestion, skipQuestion } from "../open-questions";
import { lastDeduction } from "../periods/locks";
import { remember as rememberAnswer, subjectOf, toldApart } from "../pieces/answers";
import { loadAssetRules } from "../pieces/assets";
import { awaitedAnswer } from "../pieces/awaited-bill";
import { isCompany, loadCompany } from "../pieces/company-facts";
import { changeNature, checkedData, findPiece } from "../pieces/data";
import type { Data } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { chooseRate } from "../qualification/choose-rate";
import { unknownSale } from "../qualification/sold-assets";
import { settleInsured } from "../reconciliation/settle-piece";
import { tellPenalties } from "../reconciliation/vat-penalties";
import type { Blocking, PieceBlockingCode } from "../records/blockings";
import { todayIso } from "../records/days";
import { toEuros } from "../records/money";
import { plainName, sirenIn } from "../records/names";
import { type Answerer, chosen, keepOrReject, settledBy } from "./answerer";
import { correctAmounts } from "./correct-amounts";
import { countLater, doubleAnswers } from "./double-answers";
import { natures, reclassify } from "./reclassify";
import { rejectPiece } from "./reject-piece";
import { takeDiscount } from "./take-discount";
import { vatAnswers } from "./vat-answers";

/**
 * Doesn't look at the resolution: whatever came with it, the word "confirmed" is what gets kept.
 */
const confirmed: Answerer = (_call, _id, _resolution, remember) => remember("confirmed");

/**
 * Never calls remember: the third party written on the document is itself the answer.
 */
const chooseThirdParty: Answerer = async ({ tx }, id, resolution) => {
  const { third_party_id } = parse(z.object({ third_party_id: text }), resolution);
  // An unknown id ends here, before the document is touched.
  if (!(await tx.first("SELECT 1 FROM third_party WHERE id = $1", [third_party_id]))) {
    throw notFound("Ce tiers n’existe pas.");
  }
  // The minus takes the one key out of the JSON and leaves the others; a null metadata stays null.
  await tx.run(
    "UPDATE document SET third_party_id = $2, metadata = metadata - 'counterparty' WHERE id = $1",
    [id, third_party_id],
  );
};

/** Changes the extracted data as the answer tells. */
async function correct(tx: Transaction, id: string, change: (data: Data) => Data): Promise<void> {
  // Read anew at each call, so a change of nature has to be carried out before the data is
  // corrected: the check below goes by the nature found here.
  const piece = await findPiece(tx, id);
  if (!piece.source_file_id) throw new Refusal("Cette pièce n’a pas de données à compléter.");
  // A piece with nothing extracted yet starts from an empty object, and the changed data must pass
  // the check for its nature before it is written.
  await tx.update("source_file", piece.source_file_id, {
    extract_json: checkedData(piece.nature, change(piece.extract_json ?? {})),
  });
}

/** Its name and number were filled in where it seemed to stand: there they would hide whoever is typed in. */
async function withdrawCompany(tx: Transaction, id: string, side: "sender" | "receiver") {
  const [piece] = await loadPieces(tx, [id]);
  const company = await loadCompany(tx);
  const party = piece?.facts.kind === "invoice" && piece.facts[side];
  // Stops unless that side of the invoice really names the company itself; another party filled in
  // there is left alone.
  if (!party || !company || !isCompany(party, company)) return;
  // The SIREN is looked for in the value under whatever key, so a longer number that contains it
  // can match too. The name counts only under "nom".
  const isOwn = (key: string, value: string) =>
    sirenIn(value) === company.siren ||
    (key === "nom" && plainName(value) === plainName(company.name));
  // The side is lifted out of the data and put back with what is left of it. When nothing is left,
  // the key goes altogether instead of staying as an empty object. Object() turns a missing side
  // into one without entries.
  await correct(tx, id, ({ [side]: given, ...data }) => {
    const kept = Object.entries(Object(given)).filter(([key, value]) => !isOwn(key, String(value)));
    return kept.length > 0 ? { ...data, [side]: Object.fromEntries(kept) } : data;
  });
}

/** A question without one is settled where its data or its payments are. */
const answerers: Readonly<Record<PieceBlockingCode, Answerer | "elsewhere">> = {
  // The corrected amounts are the answer, so none is remembered. correctAmounts throws when they
  // don't add up, and then nothing is written.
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
  // A choice of side does three things in order: the nature is changed, the company is withdrawn
  // from the side where it can't stand, and the answer is kept. A rejection keeps the answer too,
  // but touches neither nature nor data.
  orientation_undetermined: async (call, id, resolution, remember) => {
    const action = chosen(resolution, ["FACTURE_FOURNISSEUR", "FACTURE_CLIENT", "reject"]);
    if (action === "reject") {
      await rejectPiece(call, id, "Pièce d’une autre société");
      call.detail("Pièce écartée");
      return remember(action);
    }
    const piece = await findPiece(call.tx, id);
    const side = action.split("_")[1] ?? "";
    // Only the ending is exchanged, so what stands before it survives: FACTURE_CLIENT answered
    // with FACTURE_FOURNISSEUR becomes FACTURE_FOURNISSEUR, while a nature with neither ending
    // stays as it is and isn't changed below.
    const nature = piece.nature.replace(/(FOURNISSEUR|CLIENT)$/, side) as typeof piece.nature;
    if (nature !== piece.nature) await changeNature(call, piece, nature);
    // On a sale the company is the sender, so it is withdrawn as receiver; on a purchase it is the
    // other way round.
    await withdrawCompany(call.tx, id, side === "CLIENT" ? "receiver" : "sender");
    await remember(action);
  },
  ...doubleAnswers,
  // What is kept is the value chooseAccount returns, not the id that was sent. A piece that isn't
  // a statement is passed over without an answer.
  iban_missing: async ({ tx }, id, resolution, remember) => {
    const { bank_account_id } = parse(z.object({ bank_account_id: text }), resolution);
    const [piece] = await loadPieces(tx, [id]);
    if (piece?.facts.kind !== "statement") return;
    await remember(await chooseAccount(tx, piece.facts, bank_account_id));
  },
  // The question comes in two forms. With an action it is about keeping or rejecting the piece,
  // and any other word is refused; without one, answering at all confirms it.
  classification_needs_review: (call, id, resolution, remember) =>
    (Object(resolution).action ? keepOrReject("Bulletin d’un autre employeur") : confirmed)(
      call,
      id,
      resolution,
      remember,
    ),
  // The new type is read only after a rejection is ruled out, so a rejection needn't carry one.
  // Neither way calls remember.
  classification_autre: async (call, id, resolution) => {
    if (chosen(resolution, ["reclassify", "reject"]) === "reject") {
      await rejectPiece(call, id, "Document non comptable");
      return call.detail("Document non comptable");
    }
    const { new_type } = parse(z.object({ new_type: choice(natures) }), resolution);
    await reclassify(call, id, new_type);
  },
  date_future: confirmed,
  // Keeping is the only answer taken here; the statement itself isn't changed.
  statement_incomplete: (_call, _id, resolution, remember) =>
    remember(chosen(resolution, ["keep"])),
  // Works on the piece as a whole and leaves the remember callback alone: countLater gets the
  // outcome instead.
  period_mismatch: async (call, id, resolution) => {
    // The result isn't used: the call is there to refuse any other answer.
    chosen(resolution, ["current_exercise"]);
    await settledBy(
      async ({ tx }, piece) => {
        // ISO days compare correctly as strings: "2024-10-01" > "2024-09-30". A piece without a
        // date is measured from today.
        const isTooLate = todayIso() > lastDeduction(piece.facts.date ?? todayIso());
        const awaited = await awaitedBefore(tx, piece);
        const answer = awaited ? "awaited" : "with_vat";
        // Kept under another question's code, which is why this goes to rememberAnswer directly:
        // the callback is bound to the question being answered.
        if (awaited?.awaitedBill) {
          const about = subjectOf("bill_expected", piece.read);
          await rememberAnswer(tx, id, "bill_expected", {
            answer: awaitedAnswer(awaited.awaitedBill),
            about,
          });
        }
        // Being too late outweighs the rest: even a piece that was awaited is then counted
        // "without_vat".
        await countLater(tx, piece, isTooLate ? "without_vat" : answer);
      },
      call,
      id,
    );
  },
  tiers_missing: chooseThirdParty,
  counterparty_ambiguous: chooseThirdParty,
  qualification_pending: chooseRate,
  ...vatAnswers,
  // The action is free text that may point to a late invoice. If it does, that invoice is reversed
  // and deductOnPaper isn't tried. Otherwise the answer is kept only when deductOnPaper reports
  // that it did nothing with it.
  advance_to_deduct: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    const late = invoiceOf({ answer: action });
    if (late) await reverseDocument(call, late.invoice, todayIso());
    if (late || !(await deductOnPaper(call, id, action))) await remember(action);
  },
  // Only "after" stores data along with the answer, taken from the piece by soldBefore; "before"
  // is kept bare.
  deposit_included: async ({ tx }, id, resolution, remember) => {
    const answer = chosen(resolution, ["before", "after"]);
    const [piece] = await loadPieces(tx, [id]);
    await remember(answer, piece && answer === "after" ? { data: soldBefore(piece) } : {});
  },
  // "billed" is kept as it is; any other answer has to be "keep" or "reject".
  deposit_invoiced: (call, id, resolution, remember) =>
    Object(resolution).action === "billed"
      ? remember("billed")
      : keepOrReject("Acompte déjà compté")(call, id, resolution, remember),
  deposit_credited: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    // Loaded before the new answer is kept, so that deposit_credited still tells the previous one.
    const [piece] = await loadPieces(call.tx, [id]);
    // A first "keep" changes nothing and leaves the booking alone. A "keep" that follows an
    // earlier answer counts as a change, like any other action.
    const isOther = action !== "keep" || piece?.answers.deposit_credited;
    const data = action === "keep" ? undefined : await takingBack(call.tx, id, action);
    await remember(action, data && { data });
    // Comes after remember, so the new answer is already stored when a booked piece is reversed. A
    // piece that isn't done has nothing to reverse.
    if (isOther && piece?.stage === "done") await reverseDocument(call, id, undefined, true);
  },
  // "again" reverses the document and keeps no answer; only "keep" is remembered.
  deposit_changed: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["again", "keep"]) === "keep") return remember("keep");
    await reverseDocument(call, id, undefined, true);
  },
  immobilisation_pending: (_call, _id, resolution, remember) =>
    remember(chosen(resolution, ["expense"])),
  // "bought" is handed to tellBought and leaves without remember. "follow" reverses the
  // depreciation first and is then kept, as "keep" is.
  asset_outdated: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["follow", "bought", "keep"]);
    if (answer === "bought") return tellBought(call.tx, id, true);
    if (answer === "follow") await reverseDepreciation(call, id);
    await remember(answer);
  },
  // Any action but "other" is taken as the asset that was sold. The day and the price come from
  // the piece, never from the answer, and the sale recorded by sellAsset stands in place of a
  // remembered answer.
  asset_sold_pending: async ({ tx }, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    if (action === "other") return remember(action);
    const rules = await loadAssetRules(tx);
    const [piece] = await loadPieces(tx, [id], rules);
    const sale = piece && (await unknownSale(tx, piece, rules));
    // Also reached when the piece has no date, as the sale needs a day.
    if (!sale || !piece.facts.date) throw new Refusal("Cette vente est déjà précisée.");
    await sellAsset(tx, action, {
      day: piece.facts.date,
      price: toEuros(sale.line.net),
      piece: id,
    });
  },
  // Keeps the text as given; whether it was among the choices offered is checked in
  // answerQuestion.
  asset_credited: (_call, _id, resolution, remember) =>
    remember(parse(z.object({ action: text }), resolution).action),
  no_match: async ({ tx }, id, resolution) => {
    const { reason } = parse(
      z.object({ action: choice(["unpaid_invoice"]), reason: optional(text) }),
      resolution,
    );
    // Left aside, so that it can be asked again.
    await skipQuestion(tx, "document", id, "no_match", reason ?? "Facture non réglée");
  },
  // Only "insurer" and "discount" lead to an action of their own; anything else, even no action,
  // is kept as "confirmed".
  partial_payment: async (call, id, resolution, remember) => {
    const { action } = Object(resolution);
    if (action === "insurer") return settleInsured(call, id);
    return action === "discount" ? settledBy(takeDiscount, call, id) : remember("confirmed");
  },
  rate_misfit: confirmed,
  accounting_validation_pending: ({ tx }, id) => approvePiece(tx, id),
  payment_method_undetermined: async ({ tx }, id, resolution) => {
    const settlement_channel = chosen(resolution, [
      "company_cash_530",
      "manager_personal_455",
      "bank",
      "billed_later",
    ]);
    // Written before the piece is loaded, so that the subject below is taken from the corrected
    // data. The callback's own subject was read before this change and wouldn't do.
    await correct(tx, id, (data) => ({ ...data, settlement_channel }));
    const [piece] = await loadPieces(tx, [id]);
    // Papers from before the company may have said so themselves: that isn't asked again.
    const about = piece && subjectOf("payment_method_undetermined", piece.read);
    await rememberAnswer(tx, id, "payment_method_undetermined", {
      answer: settlement_channel,
      about,
    });
  },
  vat_penalty: tellPenalties,
  delivery_unbilled: "elsewhere",
  takings_awaited: "elsewhere",
  extraction_failed: "elsewhere",
  balance_mismatch: "elsewhere",
  desequilibre_comptable: "elsewhere",
  draft_pending_confirmation: "elsewhere",
  ambiguous_match: "elsewhere",
  unreconciled_inflow: "elsewhere",
  unreconciled_outflow: "elsewhere",
  supporting_document_missing: "elsewhere",
  loan_interest_missing: "elsewhere",
  statements_unjoined: "elsewhere",
  transfer_uneven: "elsewhere",
  posting_error: "elsewhere",
  accounting_blocked: "elsewhere",
  accounting_validation_rejected: "elsewhere",
};

/** They ask about the next likely one after a no, which still holds then. */
const oneByOne: ReadonlySet<PieceBlockingCode> = new Set([
  "duplicate_suspect",
  "number_used_twice",
  "payment_counted",
]);

/** Carries out the answer to an open question. */
export async function answerQuestion(
  call: ChangeCall,
  id: string,
  code: string,
  resolution: unknown,
): Promise<void> {
  const { tx } = call;
  const find = () => findQuestion(tx, "document", id, code);
  let blocking = await find();
  // Questions of former versions don't tell what they are about.
  if (!blocking.about && code !== "accounting_validation_pending") {
    // Evaluating the piece again rewrites its questions, so the question has to be fetched a
    // second time.
    await evaluatePieces(tx, [id]);
    blocking = await find();
  }
  const asked = blocking.code as PieceBlockingCode;
  const answerer = answerers[asked];
  if (answerer === "elsewhere") throw new Refusal(otherWay(blocking));
  const { about, resolution_schema } = blocking;
  const { action } = Object(resolution);
  const offered = resolution_schema?.choices;
  // A resolution without an action passes, since some questions ask for fields instead, which
  // their answerers parse. So does a question that lists no choices.
  if (action && offered && !offered.some(({ value }) => value === action)) {
    const allowed = offered.map(({ value }) => value);
    throw new Refusal("Cette réponse n’est pas, ou n’est plus, proposée.", {
      validation_errors: [{ loc: ["resolution", "action"], msg: "Valeur non prévue", allowed }],
    });
  }
  // Read before the answerer runs, as about is, so both describe the question as it was put even
  // if the answerer changes the piece. For the other codes nothing is loaded and others stays
  // undefined.
  const [piece] = oneByOne.has(asked) ? await loadPieces(tx, [id]) : [];
  const others = piece && toldApart(piece, asked);
  await answerer(call, id, resolution ?? {}, (answer, { data } = {}) =>
    rememberAnswer(tx, id, asked, { answer, about, others, data }),
  );
}

/**
 * Chooses the hint from the section of the question; everything outside reconciliation is sent to
 * the data of the piece.
 */
function otherWay({ section }: Blocking): string {
  if (section === "reconciliation") {
    return "Ce point se règle en rapprochant la pièce ou ses mouvements bancaires.";
  }
  return "Ce point se règle en corrigeant les données de la pièce.";
}
