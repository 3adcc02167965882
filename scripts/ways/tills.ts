import { anyOf, clients, day, own, type Step } from "./owner";
import { untaxed } from "./told-twice";

// What adds up sales, who pays them out, and what its owner says of both.

/** What a till took, or a service tells of the same customers. Not each one prints VAT. */
export const addUp: Step = async (owner) => {
  const { desk, chance, trade } = owner;
  const sales_source = chance.oneOf(["till", "till", "till", "cards", "shop"]);
  const net = 100 * chance.between(5, 30);
  const taux_tva = trade.rate(chance);
  const ttc = Math.round(net * (100 + Number(taux_tva))) / 100;
  const taxed = { ttc, has_taxes: ttc > net, detail_ht: [{ montant_ht: net, taux_tva }] };
  const on = day(owner);
  return desk.bring("FACTURE_CLIENT", {
    numero_facture: `Z ${chance.between(100, 999)}`,
    date_facture: on,
    accounting_category: trade.sales[0],
    sales_source,
    ...(sales_source === "cards" && { sales_source_name: "Carteo" }),
    ...(chance.happens(70) && { sold_from: `${on.slice(0, 7)}-01` }),
    ...(chance.happens(30)
      ? { settlement_channel: "company_cash_530", paid_in_cash: 100, paid_by_card: ttc - 100 }
      : { settlement_channel: "bank" }),
    montants: chance.happens(30) ? untaxed(ttc) : taxed,
    sender: own,
    receiver: { nom: "Clients de passage" },
  });
};

/** An invoice that says how it was paid, or when it will be: a till may count it. */
export const billAtDesk: Step = async (owner) => {
  const { desk, chance, trade } = owner;
  const ttc = 120 * chance.between(1, 9);
  const taux_tva = trade.rate(chance);
  const montant_ht = Math.round((ttc * 10_000) / (100 + Number(taux_tva))) / 100;
  const on = day(owner);
  return desk.bring(chance.happens(20) ? "ACOMPTE_CLIENT" : "FACTURE_CLIENT", {
    numero_facture: `C-${chance.between(100, 9999)}`,
    date_facture: on,
    accounting_category: trade.sales[0],
    ...(chance.happens(50)
      ? { description: "Payée par carte", settlement_channel: "bank" }
      : { date_echeance: `${on.slice(0, 4)}-07-31` }),
    montants: { ttc, has_taxes: ttc > montant_ht, detail_ht: [{ montant_ht, taux_tva }] },
    sender: own,
    receiver: { nom: chance.oneOf(clients) },
  });
};

/** Money of a card service, for sales that a closing may count. */
export const payOut: Step = async (owner) => {
  const { desk, chance } = owner;
  return desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      {
        type: "MOUVEMENT",
        date_operation: day(owner),
        libelle: "VIR SEPA CARTEO PAIEMENTS VERST",
        sens: "CREDIT",
        montant: 98 * chance.between(2, 10),
      },
    ],
  });
};

/** In the settings: what a till counts, from the start or from a day on, and that two of them are one. */
export const changeHabit: Step = async (owner) => {
  const { desk, chance } = owner;
  const sources = "SELECT id FROM sales_source ORDER BY created_at, kind, name";
  const source = await anyOf<{ id: string }>(owner, sources);
  const other = await anyOf<{ id: string }>(owner, sources);
  if (!source || !other) return;
  const since = chance.happens(50) ? { since: day(owner) } : {};
  const patch = chance.oneOf<object>([
    { answer: { about: "invoices", answer: chance.oneOf(["all", "paid", "none"]), ...since } },
    { answer: { about: "deposits", answer: chance.oneOf(["counted", "apart"]), ...since } },
    { answer: { about: other.id, answer: chance.oneOf(["same", "other"]), ...since } },
    { same_as: other.id },
  ]);
  const params = { id: source.id, patch };
  return desk.books.call("entity_action", { entity: "sales_source", action: "PATCH", params });
};
