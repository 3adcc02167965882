/*
 * Brings invoices, credit notes and deposits to the desk as if they had been read from paper, and
 * corrects what was read. Amounts start from net lines in round hundreds with a rate from the
 * trade, and the gross total is derived from them. A credit note takes its data from an invoice
 * that is already stored, whereas a correction patches the stored extraction.
 */
import type { Data } from "../../platform/accounting/pieces/facts";
import { anyOf, clients, day, inOrder, type List, own, type Step, suppliers } from "./owner";

/**
 * The rate stays a string such as "20.00", as the extraction holds it; sums convert it with
 * Number.
 */
const lineOf = (accounting_category: string, montant_ht: number, taux_tva: string) => ({
  accounting_category,
  description: accounting_category.replaceAll("_", " "),
  montant_ht,
  taux_tva,
});

/** One or two lines, each of its own kind and maybe at its own rate. */
export const paper = (nature: string, categories: List, parties: List): Step =>
  async function bring(owner) {
    const { desk, trade, chance } = owner;
    const lines = Array.from({ length: chance.happens(25) ? 2 : 1 }, () =>
      lineOf(chance.oneOf(categories), 100 * chance.between(1, 30), trade.rate(chance)),
    );
    // Each line is taxed at its own rate: 200 at 20.00 and 100 at 10.00 make 240 + 110 = 350.
    const total = lines.reduce(
      (sum, { montant_ht, taux_tva }) => sum + montant_ht * (1 + Number(taux_tva) / 100),
      0,
    );
    const party = { nom: chance.oneOf(parties) };
    // On a sale the company is the sender and the other party the receiver; on a purchase the two
    // change places.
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

/** A credit note on all of an invoice or on half of it. */
export const creditInvoice: Step = async (owner) => {
  const { desk, chance } = owner;
  const invoice = await anyOf<{ side: string; data: Data }>(
    owner,
    `SELECT substr(nature, 9) AS side, extract_json AS data
     FROM document JOIN source_file file ON file.id = source_file_id
     WHERE nature LIKE 'FACTURE_%' AND extract_json #> '{montants,detail_ht,0}' IS NOT NULL ${inOrder}`,
  );
  if (!invoice) return;
  // The separate lines are dropped because they still hold the invoice's full net amounts, which
  // would contradict a credit note on half of it.
  const { lignes_economiques: _, montants, ...data } = invoice.data;
  const share = chance.oneOf([1, 1, 2]);
  const { ttc, detail_ht } = montants as { ttc: number; detail_ht: { montant_ht: number }[] };
  // The later keys override the copied ones, so parties and category stay while number, date and
  // amounts are new. Half of an invoice of 240 with 200 net gives 120 with 100 net.
  return desk.bring(`AVOIR_${invoice.side}`, {
    ...data,
    numero_facture: `AV-${chance.between(100, 9999)}`,
    date_facture: day(owner),
    montants: {
      ...Object(montants),
      ttc: Math.round((ttc / share) * 100) / 100,
      detail_ht: detail_ht.map((one) => ({ ...one, montant_ht: one.montant_ht / share })),
    },
  });
};

/** Puts right what was read of a piece. */
export const correct: Step = async (owner) => {
  const { desk, chance, trade } = owner;
  const piece = await anyOf<{ id: string; nature: string }>(
    owner,
    `SELECT id, nature FROM document WHERE nature NOT IN ('OD', 'RELEVE_BANCAIRE') ${inOrder}`,
  );
  if (!piece) return;
  const net = 100 * chance.between(1, 30);
  const taux_tva = trade.rate(chance);
  // Multiplying by the whole percentage before dividing rounds to the cent: 300 at 5.50 gives
  // 31650, then 316.50.
  const montants = {
    ttc: Math.round(net * (100 + Number(taux_tva))) / 100,
    has_taxes: Number(taux_tva) > 0,
    detail_ht: [{ montant_ht: net, taux_tva }],
  };
  const isSale = piece.nature.endsWith("CLIENT");
  const party = { nom: chance.oneOf(isSale ? clients : suppliers) };
  // All four changes are built before one is picked, so the day, party and category use up their
  // draws each time. New amounts clear the separate lines, which would otherwise keep the old
  // ones.
  const change = chance.oneOf<object>([
    { montants, lignes_economiques: null },
    { date_facture: day(owner) },
    isSale ? { receiver: party } : { sender: party },
    { accounting_category: chance.oneOf(isSale ? trade.sales : trade.purchases) },
  ]);
  // The extraction belongs to the source file, not to the document, so the patch needs the file's
  // id.
  const [file] = await desk.books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [piece.id],
  );
  const params = { id: file?.id, patch: { extract_json: change } };
  return desk.books.call("entity_action", { entity: "source_file", action: "PATCH", params });
};
