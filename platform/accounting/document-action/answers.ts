import { z } from "zod";
import type { Transaction } from "../core/database";
import { amount, amountAboveZero, choice, optional, parse, record, text } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { approvePiece } from "../entries/approve";
import { sellAsset } from "../entries/depreciation-plan";
import { reverseDocument } from "../entries/reverse";
import { awaitedBefore, nextYear, takeBack } from "../evaluation/awaited-bills";
import { evaluatePieces } from "../evaluation/evaluate-pieces";
import { reverseFuel } from "../evaluation/fuel-in-mileage";
import { deductOnPaper } from "../invoicing/deduct-deposits";
import { tellBought } from "../made-records/added-equipment";
import { reverseDepreciation } from "../made-records/outdated-equipment";
import { newAccount, openAccount } from "../made-records/statement-account";
import { findQuestion, skipQuestion } from "../open-questions";
import { lastDeduction } from "../periods/locks";
import { forget, remember as rememberAnswer, subjectOf, toldApart } from "../pieces/answers";
import { loadAssetRules } from "../pieces/assets";
import { isCompany, loadCompany } from "../pieces/company-facts";
import { changeNature, checkedData, findPiece } from "../pieces/data";
import type { Data, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { setAsideAnswer } from "../pieces/set-aside";
import { broughtAlong } from "../qualification/bought-before";
import { chooseRate } from "../qualification/choose-rate";
import { takingBack } from "../qualification/credited-deposits";
import { exported, withOperation } from "../qualification/known-treatment";
import { invoiceOf } from "../qualification/late-deposits";
import { unknownSale } from "../qualification/sold-assets";
import { withTips } from "../qualification/tips";
import { withVatInside } from "../qualification/untaxed-sales";
import { answerBesidePiece, takeCategoryPayments } from "../reconciliation/category-payments";
import { payByRests } from "../reconciliation/closing-rests";
import { takeMisplacedPayouts } from "../reconciliation/misplaced-payouts";
import { tellPenalties } from "../reconciliation/vat-penalties";
import { payByFees } from "../reconciliation/withheld-fees";
import type { Blocking, PieceBlockingCode } from "../records/blockings";
import { todayIso } from "../records/days";
import { toCents, toEuros } from "../records/money";
import { plainName, sirenIn } from "../records/names";
import { correctAmounts } from "./correct-amounts";
import { countOnce, leaveStatement } from "./count-once";
import { settleAsReceipt } from "./doubled-receipt";
import { natures, reclassify } from "./reclassify";
import { rejectPiece } from "./reject-piece";
import { reverseList } from "./reverse-list";
import { takeExpected } from "./take-expected";
import { vatTreatment } from "./vat-treatment";

/** Keeps an answer, with what the open question is about. */
type Remember = (answer: string, more?: { readonly data?: Data }) => Promise<void>;

type Answerer = (
  call: ChangeCall,
  id: string,
  resolution: unknown,
  remember: Remember,
) => Promise<void>;

function chosen<const Value extends string>(
  resolution: unknown,
  values: readonly [Value, ...Value[]],
) {
  return parse(z.object({ action: choice(values) }), resolution).action;
}

/** The piece tells its `reason` as long as it is put aside. */
const keepOrReject =
  (reason: string): Answerer =>
  async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["keep", "reject"]);
    if (answer === "reject") {
      await rejectPiece(call, id, reason);
      call.detail(`${reason}\u00a0: pièce écartée`);
    }
    await remember(answer);
  };

const confirmed: Answerer = (_call, _id, _resolution, remember) => remember("confirmed");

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

/** Its name and number were filled in where it seemed to stand: there they would hide whoever is typed in. */
async function withdrawCompany(tx: Transaction, id: string, side: "sender" | "receiver") {
  const [piece] = await loadPieces(tx, [id]);
  const company = await loadCompany(tx);
  const party = piece?.facts.kind === "invoice" && piece.facts[side];
  if (!party || !company || !isCompany(party, company)) return;
  const isOwn = (key: string, value: string) =>
    sirenIn(value) === company.siren ||
    (key === "nom" && plainName(value) === plainName(company.name));
  await correct(tx, id, ({ [side]: given, ...data }) => {
    const kept = Object.entries(Object(given)).filter(([key, value]) => !isOwn(key, String(value)));
    return kept.length > 0 ? { ...data, [side]: Object.fromEntries(kept) } : data;
  });
}

/** Carries out what the question proposed. */
async function settledBy(
  settle: (call: ChangeCall, piece: Piece) => Promise<void>,
  call: ChangeCall,
  id: string,
): Promise<void> {
  const [piece] = await loadPieces(call.tx, [id]);
  if (piece) await settle(call, piece);
}

/** Those that were told for something else pay this piece. */
async function takePayments(call: ChangeCall, piece: Piece): Promise<void> {
  if (!(await takeMisplacedPayouts(call.tx, piece))) await takeCategoryPayments(call, piece);
}

/** In the exercise after its own, or in the one that runs: as long as its date is the same. */
const countLater = (tx: Transaction, { id, read }: Piece, answer: string) =>
  rememberAnswer(tx, id, "counted_later", { answer, about: subjectOf("counted_later", read) });

/** The data of a sale once somebody has told of its VAT: "included_10" says at which rate its price holds it. */
async function taxedAs(tx: Transaction, id: string, answer: string): Promise<Data> {
  const [piece] = await loadPieces(tx, [id]);
  return answer === "exempt" || piece?.facts.kind !== "invoice"
    ? vatTreatment(tx, id, "exempt")
    : withVatInside(piece.facts, Number(answer.replace("included_", "")));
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
  orientation_undetermined: async (call, id, resolution, remember) => {
    const action = chosen(resolution, ["FACTURE_FOURNISSEUR", "FACTURE_CLIENT", "reject"]);
    if (action === "reject") {
      await rejectPiece(call, id, "Pièce d’une autre société");
      call.detail("Pièce écartée");
      return remember(action);
    }
    const piece = await findPiece(call.tx, id);
    const side = action.split("_")[1] ?? "";
    const nature = piece.nature.replace(/(FOURNISSEUR|CLIENT)$/, side) as typeof piece.nature;
    if (nature !== piece.nature) await changeNature(call, piece, nature);
    await withdrawCompany(call.tx, id, side === "CLIENT" ? "receiver" : "sender");
    await remember(action);
  },
  duplicate_suspect: async (call, id, resolution, remember) => {
    if (Object(resolution).action === "reject") await settleAsReceipt(call, id);
    await keepOrReject("Doublon")(call, id, resolution, remember);
  },
  number_used_twice: keepOrReject("Doublon"),
  bills_listed: keepOrReject("Doublon"),
  fees_withheld: async ({ tx }, id, resolution, remember) => {
    if (chosen(resolution, ["paid", "keep"]) === "keep") return remember("keep");
    await payByRests(tx, id);
    await payByFees(tx, id);
  },
  list_booked: (call, id, resolution, remember) =>
    chosen(resolution, ["reverse_list", "keep"]) === "keep"
      ? remember("keep")
      : settledBy(reverseList, call, id),
  bill_expected: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    if (action === "keep") return remember("keep");
    await settledBy(
      async ({ tx }, piece) => {
        if (action === nextYear) return countLater(tx, piece, "awaited");
        if (action !== takeBack) return takeExpected(call, piece, action);
        const setAside = (await awaitedBefore(tx, piece))?.setAside;
        if (setAside) await remember(setAsideAnswer(setAside));
        if (piece.stage === "done") await reverseDocument(call, id, undefined, true);
      },
      call,
      id,
    );
  },
  fuel_in_mileage: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["reject", "reverse", "keep"]) === "reverse") {
      return reverseFuel(call, id);
    }
    await keepOrReject("Compris dans les indemnités kilométriques")(call, id, resolution, remember);
  },
  payment_counted: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["paid", "same", "keep"]);
    if (answer === "keep") return remember("keep");
    if (answer === "paid") return settledBy(takePayments, call, id);
    await settledBy(leaveStatement, call, id);
    await remember("reject");
  },
  payout_billed: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["once", "keep", "alone"]);
    if (answer !== "once") return remember(answer);
    await settledBy(countOnce, call, id);
    // Put aside, it comes back when that money pays no closing any more.
    await remember("reject");
  },
  charge_counted_twice: (call, id, resolution) =>
    answerBesidePiece(call, id, chosen(resolution, ["paid", "keep"])),
  duplicate_movements: (_call, _id, resolution, remember) =>
    remember(chosen(resolution, ["drop", "keep"])),
  bank_statement_duplicate: keepOrReject("Doublon"),
  iban_missing: async ({ tx }, id, resolution, remember) => {
    const { bank_account_id } = parse(z.object({ bank_account_id: text }), resolution);
    if (bank_account_id === newAccount) {
      const [piece] = await loadPieces(tx, [id]);
      if (piece?.facts.kind === "statement") await remember(await openAccount(tx, piece.facts));
      return;
    }
    if (!(await tx.first("SELECT 1 FROM bank_account WHERE id = $1", [bank_account_id]))) {
      throw notFound("Ce compte bancaire n’existe pas.");
    }
    await remember(bank_account_id);
  },
  classification_needs_review: (call, id, resolution, remember) =>
    (Object(resolution).action ? keepOrReject("Bulletin d’un autre employeur") : confirmed)(
      call,
      id,
      resolution,
      remember,
    ),
  classification_autre: async (call, id, resolution) => {
    if (chosen(resolution, ["reclassify", "reject"]) === "reject") {
      await rejectPiece(call, id, "Document non comptable");
      return call.detail("Document non comptable");
    }
    const { new_type } = parse(z.object({ new_type: choice(natures) }), resolution);
    await reclassify(call, id, new_type);
  },
  date_future: confirmed,
  period_mismatch: async (call, id, resolution) => {
    chosen(resolution, ["current_exercise"]);
    await settledBy(
      async ({ tx }, piece) => {
        const isTooLate = todayIso() > lastDeduction(piece.facts.date ?? todayIso());
        const awaited = await awaitedBefore(tx, piece);
        const answer = awaited ? "awaited" : "with_vat";
        if (awaited?.setAside) {
          const about = subjectOf("bill_expected", piece.read);
          await rememberAnswer(tx, id, "bill_expected", {
            answer: setAsideAnswer(awaited.setAside),
            about,
          });
        }
        await countLater(tx, piece, isTooLate ? "without_vat" : answer);
      },
      call,
      id,
    );
  },
  tiers_missing: chooseThirdParty,
  counterparty_ambiguous: chooseThirdParty,
  qualification_pending: chooseRate,
  bought_before: async ({ tx }, id, resolution, remember) => {
    const { action, value } = parse(
      z.object({ action: choice(["company", "own"]), value: optional(amountAboveZero) }),
      resolution,
    );
    const [piece] = await loadPieces(tx, [id]);
    const isOwn = action === "own" && piece?.facts.kind === "invoice";
    const worth = value === undefined ? undefined : toCents(value);
    await remember(action, isOwn ? { data: broughtAlong(piece.facts, worth) } : {});
  },
  tva_treatment_undetermined: async ({ tx }, id, resolution, remember) => {
    const told = z.object({ fiscal_categories: z.array(record).min(1) }).safeParse(resolution);
    if (told.success) return remember("told", { data: told.data });
    const answer = chosen(resolution, ["usual", "exempt"]);
    await remember(answer, { data: await vatTreatment(tx, id, answer) });
  },
  untaxed_sale: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    if (action === "replaced") return rejectPiece(call, id, "Remplacée par une facture avec TVA");
    await remember(action, { data: await taxedAs(call.tx, id, action) });
  },
  booked_in_franchise: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    const isSale = action === "exempt" || action.startsWith("included");
    await remember(action, isSale ? { data: await taxedAs(call.tx, id, action) } : {});
    if (action === "keep") return;
    await reverseDocument(call, id, undefined, action !== "replaced");
  },
  taxed_in_franchise: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["untax", "keep"]);
    await remember(answer);
    if (answer === "keep") return;
    // Its price holds no VAT any more.
    for (const code of ["untaxed_sale", "booked_in_franchise"] as const) {
      await forget(call.tx, id, code);
    }
    await reverseDocument(call, id, undefined, true);
  },
  untaxed_takings: async ({ tx }, id, resolution, remember) => {
    const answer = chosen(resolution, ["tips", "export", "sale"]);
    const [piece] = await loadPieces(tx, [id]);
    if (answer === "export") {
      return remember(answer, { data: withOperation(piece?.data, exported) });
    }
    const isTips = answer === "tips" && piece?.facts.kind === "invoice";
    await remember(answer, isTips ? { data: withTips(piece.facts) } : {});
  },
  advance_to_deduct: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    const late = invoiceOf({ answer: action });
    if (late) await reverseDocument(call, late.invoice, todayIso());
    if (late || !(await deductOnPaper(call, id, action))) await remember(action);
  },
  deposit_credited: async (call, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    const [piece] = await loadPieces(call.tx, [id]);
    const isOther = action !== "keep" || piece?.answers.deposit_credited;
    const data = action === "keep" ? undefined : await takingBack(call.tx, id, action);
    await remember(action, data && { data });
    if (isOther && piece?.stage === "done") await reverseDocument(call, id, undefined, true);
  },
  deposit_changed: async (call, id, resolution, remember) => {
    if (chosen(resolution, ["again", "keep"]) === "keep") return remember("keep");
    await reverseDocument(call, id, undefined, true);
  },
  immobilisation_pending: (_call, _id, resolution, remember) =>
    remember(chosen(resolution, ["expense"])),
  asset_outdated: async (call, id, resolution, remember) => {
    const answer = chosen(resolution, ["follow", "bought", "keep"]);
    if (answer === "bought") return tellBought(call.tx, id, true);
    if (answer === "follow") await reverseDepreciation(call, id);
    await remember(answer);
  },
  asset_sold_pending: async ({ tx }, id, resolution, remember) => {
    const { action } = parse(z.object({ action: text }), resolution);
    if (action === "other") return remember(action);
    const rules = await loadAssetRules(tx);
    const [piece] = await loadPieces(tx, [id], rules);
    const sale = piece && (await unknownSale(tx, piece, rules));
    if (!sale || !piece.facts.date) throw new Refusal("Cette vente est déjà précisée.");
    await sellAsset(tx, action, {
      day: piece.facts.date,
      price: toEuros(sale.line.net),
      piece: id,
    });
  },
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
  partial_payment: confirmed,
  rate_misfit: confirmed,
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
  loan_interest_missing: "elsewhere",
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
    await evaluatePieces(tx, [id]);
    blocking = await find();
  }
  const asked = blocking.code as PieceBlockingCode;
  const answerer = answerers[asked];
  if (answerer === "elsewhere") throw new Refusal(otherWay(blocking));
  const { about, resolution_schema } = blocking;
  const { action } = Object(resolution);
  const offered = resolution_schema?.choices;
  if (action && offered && !offered.some(({ value }) => value === action)) {
    const allowed = offered.map(({ value }) => value);
    throw new Refusal("Cette réponse n’est pas, ou n’est plus, proposée.", {
      validation_errors: [{ loc: ["resolution", "action"], msg: "Valeur non prévue", allowed }],
    });
  }
  const [piece] = oneByOne.has(asked) ? await loadPieces(tx, [id]) : [];
  const others = piece && toldApart(piece, asked);
  await answerer(call, id, resolution ?? {}, (answer, { data } = {}) =>
    rememberAnswer(tx, id, asked, { answer, about, others, data }),
  );
}

function otherWay({ section }: Blocking): string {
  if (section === "reconciliation") {
    return "Ce point se règle en rapprochant la pièce ou ses mouvements bancaires.";
  }
  return "Ce point se règle en corrigeant les données de la pièce.";
}
