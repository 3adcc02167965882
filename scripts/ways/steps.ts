import type { Answer } from "../../platform/accounting/core/tool";
import type { Blocking } from "../../platform/accounting/records/blockings";
import {
  anyOf,
  clients,
  day,
  inOrder,
  type List,
  own,
  reason,
  type Step,
  suppliers,
} from "./owner";
import { bill, close, expect, list, payOut, repeat, retell } from "./told-twice";
import type { Trade } from "./trades";

const lineOf = (accounting_category: string, montant_ht: number, taux_tva: string) => ({
  accounting_category,
  description: accounting_category.replaceAll("_", " "),
  montant_ht,
  taux_tva,
});

/** One or two lines, each of its own kind and maybe at its own rate. */
const paper = (nature: string, categories: List, parties: List): Step =>
  async function bring(owner) {
    const { desk, trade, chance } = owner;
    const lines = Array.from({ length: chance.happens(25) ? 2 : 1 }, () =>
      lineOf(chance.oneOf(categories), 100 * chance.between(1, 30), trade.rate(chance)),
    );
    const total = lines.reduce(
      (sum, { montant_ht, taux_tva }) => sum + montant_ht * (1 + Number(taux_tva) / 100),
      0,
    );
    const party = { nom: chance.oneOf(parties) };
    const isSale = nature.endsWith("CLIENT");
    return desk.bring(nature, {
      numero_facture: `${nature.slice(0, 2)}-${chance.between(100, 9999)}`,
      date_facture: day(owner),
      accounting_category: lines[0]?.accounting_category,
      ...(lines.length > 1 && { lignes_economiques: lines }),
      montants: {
        ttc: Math.round(total * 100) / 100,
        has_taxes: total > lines.reduce((sum, { montant_ht }) => sum + montant_ht, 0),
        detail_ht: lines.map(({ montant_ht, taux_tva }) => ({ montant_ht, taux_tva })),
      },
      sender: isSale ? own : party,
      receiver: isSale ? party : own,
    });
  };

/** Money that pays a piece: all that is left of it, a part, or too much; a card service may keep a fee. */
const pay: Step = async (owner) => {
  const { desk, chance } = owner;
  const piece = await anyOf<{ id: string; left: number; sign: number }>(
    owner,
    `SELECT document.id, left_to_pay AS left, payment_sign(document) AS sign
     FROM document JOIN v_open_doc_balance USING (id)
     WHERE left_to_pay > 0 AND payment_sign(document) <> 0 ${inOrder}`,
  );
  if (!piece) return;
  const paid = chance.oneOf([piece.left, piece.left, Math.ceil(piece.left / 2), piece.left + 60]);
  const fee = piece.sign > 0 && paid > 10 && chance.happens(20) ? 2 : 0;
  const moved = piece.sign * Math.round((paid - fee) * 100);
  const { txn_id } = await desk.movement("01", moved / 100, undefined, day(owner));
  const items = [
    { role: "PAYMENT", amount_eur: Math.min(paid, piece.left), document_id: piece.id },
    ...(fee > 0 ? [{ role: "FEE", amount_eur: -fee }] : []),
  ];
  return desk.call("reconciliation_action", "CREATE_GROUP", {
    txn_id,
    items,
    justification: reason,
  });
};

const payOutside: Step = async (owner) => {
  const piece = await anyOf<{ id: string; left: number }>(
    owner,
    `SELECT document.id, left_to_pay AS left FROM document JOIN v_open_doc_balance USING (id)
     WHERE left_to_pay > 0 ${inOrder}`,
  );
  const action = owner.chance.oneOf(["MATCH_530_CASH_PAYMENT", "MATCH_455_DOC_PAYMENT"]);
  const params = { doc_id: piece?.id, amount_settled: piece?.left };
  return piece && owner.desk.call("reconciliation_action", action, params);
};

const explain: Step = async (owner) => {
  const { desk, chance } = owner;
  const amount = chance.oneOf([-1, 1]) * 10 * chance.between(1, 50);
  const { txn_id } = await desk.movement("01", amount, undefined, day(owner));
  const category = await anyOf<{ code: string }>(
    owner,
    "SELECT code FROM ref_fiscal_category WHERE is_direct ORDER BY code",
  );
  if (!category || chance.happens(30)) {
    const params = { txn_id, resolution_action: "POST_TO_471" };
    return desk.call("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", params);
  }
  const params = { txn_id, category: category.code, justification: reason };
  return desk.call("reconciliation_action", "MATCH_DIRECT", params);
};

/** Moves money from one account of the company to the other. */
const transfer: Step = async (owner) => {
  const { desk, chance } = owner;
  const [amount, on] = [100 * chance.between(1, 9), day(owner)];
  const savings = "FR7630006000011234567890286";
  const one = await desk.movement("01", -amount, undefined, on);
  const other = await desk.movement("01", amount, savings, on);
  const params = { txn_id_1: one.txn_id, txn_id_2: other.txn_id, justification: reason };
  return desk.call("reconciliation_action", "MATCH_TXN_TO_TXN", params);
};

/** Answers whatever is asked, each with one of the answers that it offers. */
const answer: Step = async ({ desk, chance }) => {
  const open = await desk.books.rows<{ id: string; questions: readonly Blocking[] }>(
    `SELECT id, blocking_reasons AS questions FROM document WHERE blocking_reasons IS NOT NULL ${inOrder}`,
  );
  const answers: Answer[] = [];
  for (const { id, questions } of open) {
    for (const { code, details, resolution_schema } of questions) {
      if (code === "accounting_validation_pending") continue;
      if (code === "immobilisation_pending" && chance.happens(80)) {
        const params = { ...details?.context, useful_life_months: 36, source_doc_id: id };
        const args = { entity: "fixed_asset", action: "CREATE", params };
        answers.push(await desk.books.call("entity_action", args));
        continue;
      }
      const [first, ...others] = resolution_schema?.choices ?? [];
      if (first) {
        const resolution = { action: chance.oneOf([first, ...others]).value };
        const params = { document_id: id, code, resolution };
        answers.push(await desk.call("document_action", "RESOLVE_BLOCKING", params));
      } else if (code === "second_hand_cost") {
        const params = {
          document_id: id,
          code,
          resolution: { cost: chance.oneOf([0, 100, 1000]) },
        };
        answers.push(await desk.call("document_action", "RESOLVE_BLOCKING", params));
      } else {
        const params = { document_id: id, code };
        answers.push(await desk.call("document_action", "SKIP_BLOCKING", params));
      }
    }
  }
  return answers;
};

const correct: Step = async (owner) => {
  const { desk, chance, trade } = owner;
  const piece = await anyOf<{ id: string; nature: string }>(
    owner,
    `SELECT id, nature FROM document WHERE nature NOT IN ('OD', 'RELEVE_BANCAIRE') ${inOrder}`,
  );
  if (!piece) return;
  const net = 100 * chance.between(1, 30);
  const taux_tva = trade.rate(chance);
  const montants = {
    ttc: Math.round(net * (100 + Number(taux_tva))) / 100,
    has_taxes: Number(taux_tva) > 0,
    detail_ht: [{ montant_ht: net, taux_tva }],
  };
  const isSale = piece.nature.endsWith("CLIENT");
  const party = { nom: chance.oneOf(isSale ? clients : suppliers) };
  const change = chance.oneOf<object>([
    { montants, lignes_economiques: null },
    { date_facture: day(owner) },
    isSale ? { receiver: party } : { sender: party },
    { accounting_category: chance.oneOf(isSale ? trade.sales : trade.purchases) },
  ]);
  const [file] = await desk.books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [piece.id],
  );
  const params = { id: file?.id, patch: { extract_json: change } };
  return desk.books.call("entity_action", { entity: "source_file", action: "PATCH", params });
};

const onPiece = (tool: string, action: string, more: object = {}): Step =>
  async function act(owner) {
    const piece = await anyOf<{ id: string }>(owner, `SELECT id FROM document ${inOrder}`);
    return piece && owner.desk.call(tool, action, { document_id: piece.id, ...more });
  };

const remove: Step = async (owner) => {
  const piece = await anyOf<{ id: string }>(owner, `SELECT id FROM document ${inOrder}`);
  const params = { id: piece?.id };
  const args = { entity: "document", action: "DELETE", params };
  return piece && owner.desk.books.call("entity_action", args);
};

const cancelPayment: Step = async (owner) => {
  const group = await anyOf<{ id: string }>(
    owner,
    "SELECT id FROM reconciliation_group ORDER BY created_at",
  );
  const params = { group_id: group?.id, reason };
  return group && owner.desk.call("reconciliation_action", "CANCEL_GROUP", params);
};

/** "Annuler", of one of the last things that were done. */
const undo: Step = async (owner) => {
  const done = await anyOf<{ correlation_id: string }>(
    owner,
    "SELECT correlation_id FROM audit_action ORDER BY action_at DESC LIMIT 3",
  );
  return done && owner.desk.call("undo_action", "UNDO", done);
};

/** The next VAT return, as the books stand. */
const declare: Step = async ({ desk }) => {
  const [next] = await desk.books.rows<{ period_id: string; form_code: string }>(
    `SELECT period_id, form_code FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code IN ('CA3', 'CA12') AND status NOT IN ('FILED', 'EXEMPT') AND end_date < current_date
     ORDER BY end_date LIMIT 1`,
  );
  const prepared: Answer | undefined = next && (await desk.call("fiscal_action", "PREPARE", next));
  const [found] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM fiscal_declaration WHERE state = 'PREPARED' ORDER BY created_at DESC LIMIT 1",
  );
  if (prepared?.status !== "OK" || !found) return prepared;
  return desk.call("fiscal_action", "SUBMIT", { declaration_id: found.id });
};

const writeOff: Step = async ({ desk }) => {
  const [year] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  return year && desk.call("accounting_action", "POST_DEPRECIATION", year);
};

const settle: Step = ({ desk, trade, chance }) =>
  desk.books.call("init_fiscal_config", {
    ...trade.settings,
    regime_tva: chance.oneOf(["MENSUEL", "TRIMESTRIEL"]),
  });

/** By how often an owner does it. */
export const stepsOf = ({
  sales,
  purchases,
}: Trade): Readonly<Record<string, readonly [number, Step]>> => ({
  sell: [5, paper("FACTURE_CLIENT", sales, clients)],
  buy: [4, paper("FACTURE_FOURNISSEUR", purchases, suppliers)],
  creditClient: [2, paper("AVOIR_CLIENT", sales, clients)],
  creditSupplier: [2, paper("AVOIR_FOURNISSEUR", purchases, suppliers)],
  depositClient: [1, paper("ACOMPTE_CLIENT", sales, clients)],
  depositSupplier: [1, paper("ACOMPTE_FOURNISSEUR", purchases, suppliers)],
  buyEquipment: [2, paper("FACTURE_FOURNISSEUR", ["immo_materiel_informatique"], suppliers)],
  creditEquipment: [1, paper("AVOIR_FOURNISSEUR", ["immo_materiel_informatique"], suppliers)],
  sellEquipment: [1, paper("FACTURE_CLIENT", ["vente_immobilisation"], clients)],
  pay: [8, pay],
  payOutside: [2, payOutside],
  explain: [2, explain],
  transfer: [1, transfer],
  answer: [7, answer],
  correct: [3, correct],
  approve: [
    4,
    onPiece("document_action", "RESOLVE_BLOCKING", { code: "accounting_validation_pending" }),
  ],
  approveAll: [3, ({ desk }) => desk.approveAll()],
  reverse: [2, onPiece("accounting_action", "REVERSE_DOCUMENT_ENTRIES")],
  remove: [2, remove],
  cancelPayment: [1, cancelPayment],
  undo: [3, undo],
  declare: [1, declare],
  writeOff: [1, writeOff],
  settle: [1, settle],
  expect: [1, expect],
  list: [1, list],
  closeTill: [1, close],
  payOut: [2, payOut],
  bill: [2, bill],
  repeat: [1, repeat],
  retell: [2, retell],
});
