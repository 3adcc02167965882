/*
 * Puts into the books things that may overlap with what they hold: an expected charge, a
 * supplier's summary, an invoice for money received, a repeated paper, a repeated statement. The
 * steps first read existing rows and then build the new paper from the same amounts, dates or
 * names. Some add a deviation, so that true repeats and mere lookalikes both occur.
 */
import type { Data } from "../../platform/accounting/pieces/facts";
import type { Nature } from "../../platform/accounting/records/labels";
import { anyOf, day, inOrder, own, reason, type Step, suppliers } from "./owner";

// What tells of something that the books may hold already.

const ofSuppliers = "nature = 'FACTURE_FOURNISSEUR' AND amount > 0";

/**
 * Amounts of a paper that shows no VAT: the whole total counts as not taxable and there are no net
 * lines. The tills use it too.
 */
export const untaxed = (ttc: number) => ({
  ttc,
  has_taxes: false,
  detail_ht: [],
  montant_non_taxable: ttc,
});

/** An entry for a bill that hasn't come, or so it seems. */
export const expect: Step = async (owner) => {
  const { desk, chance } = owner;
  const bill = await anyOf<{ amount: number }>(
    owner,
    `SELECT amount FROM document WHERE ${ofSuppliers} ${inOrder}`,
  );
  // Mostly the amount of a real supplier invoice, so that the entry looks like that bill;
  // otherwise, or when there is no bill, a round hundred unrelated to any.
  const amount = bill && chance.happens(70) ? bill.amount : 100 * chance.between(1, 30);
  return desk.call("od_manual_action", "CREATE", {
    type_od: "charge_a_payer",
    date_piece: day(owner),
    libelle: chance.oneOf([...suppliers, "Facture à recevoir"]),
    justification: reason,
    lignes: [
      { compte: chance.oneOf(["601", "607", "626"]), debit: amount },
      { compte: "408", credit: amount },
    ],
  });
};

/** A supplier's list of what he billed. */
export const list: Step = async (owner) => {
  // For each supplier invoice the query adds up that supplier's invoices from the 45 days up to
  // its date, itself included. HAVING asks for at least two, as a list of one would be just a
  // repeat. Invoices of 100 on 1 March and 200 on 20 March give a list of 300 dated 20 March.
  const billed = await anyOf<{ name: string; until: string; sum: number }>(
    owner,
    `SELECT party.name, last.doc_date::text AS until, sum(document.amount) AS sum FROM document last
     JOIN third_party party ON party.id = last.third_party_id
     JOIN document ON document.third_party_id = party.id AND document.nature = last.nature
       AND document.doc_date BETWEEN last.doc_date - 45 AND last.doc_date
     WHERE last.nature = 'FACTURE_FOURNISSEUR' AND last.amount > 0
     GROUP BY party.id, last.id HAVING count(*) > 1 ORDER BY last.created_at`,
  );
  if (!billed) return;
  return owner.desk.bring("FACTURE_FOURNISSEUR", {
    numero_facture: `R-${owner.chance.between(100, 999)}`,
    date_facture: billed.until,
    accounting_category: owner.trade.purchases[0],
    montants: untaxed(billed.sum),
    sender: { nom: billed.name },
    receiver: own,
  });
};

/** An invoice that is written for money that came. */
export const bill: Step = async (owner) => {
  const { desk, chance, trade } = owner;
  // Only money that came in and has no reconciliation group yet, so that no movement is billed
  // once it has been explained.
  const moved = await anyOf<{ id: string; amount: number; on: string }>(
    owner,
    `SELECT txn.id, txn.amount, value_date::text AS on FROM bank_transaction txn
     WHERE txn.amount > 0 AND NOT EXISTS (SELECT FROM reconciliation_group WHERE txn_id = txn.id)
     ORDER BY txn.created_at, value_date, txn.amount`,
  );
  if (!moved) return;
  // Priced at the movement with a VAT rate of 0, so the invoice total equals the money that came.
  const answer = await desk.call("invoice_action", "CREATE", {
    buyer_name: "Carteo",
    issue_date: moved.on,
    accounting_category: trade.sales[0],
    lines: [{ description: "Ventes", unit_price: moved.amount, vat_rate: 0 }],
  });
  // A refused invoice has no document to reconcile, so its answer is returned as it is. Some
  // accepted ones also stay unmatched, leaving invoice and movement side by side.
  if (answer.status !== "OK" || chance.happens(30)) return answer;
  const lignes = [{ type: "TXN", txn_id: moved.id, amount: moved.amount }];
  return desk.call("reconciliation_action", "RECONCILE_DOC", { doc_id: answer.id, lignes });
};

/** The same paper once more, maybe with another total. */
export const repeat: Step = async (owner) => {
  const piece = await anyOf<{ nature: Nature; data: Data }>(
    owner,
    `SELECT nature, extract_json AS data FROM document JOIN source_file file ON file.id = source_file_id
     WHERE nature ~ '^(FACTURE|AVOIR|ACOMPTE)_' AND extract_json IS NOT NULL ${inOrder}`,
  );
  if (!piece) return;
  // The number, date and parties stay the same in either case; only the amounts may be replaced,
  // by an untaxed 777.
  const other = owner.chance.happens(30) ? { montants: untaxed(777) } : {};
  return owner.desk.bring(piece.nature, { ...piece.data, ...other });
};

/** A statement that tells some movements of others, and one of its own. */
export const retell: Step = async (owner) => {
  const { desk, chance } = owner;
  const told = await desk.books.rows<{ date: string; label: string; amount: number }>(
    `SELECT value_date::text AS date, label, amount FROM bank_transaction
     ORDER BY created_at, value_date, amount`,
  );
  const again = told.filter(() => chance.happens(40));
  // The new movement comes last and is added in any case, so the statement is never empty even
  // when no old one is repeated. The sign becomes a direction: -77 is told as a DEBIT of 77.
  const operations = [...again, { date: day(owner), label: "Mouvement", amount: -77 }].map(
    ({ date, label, amount }) => ({
      type: "MOUVEMENT",
      date_operation: date,
      libelle: label,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    }),
  );
  return desk.bring("RELEVE_BANCAIRE", { iban: "FR7630006000011234567890189", operations });
};
