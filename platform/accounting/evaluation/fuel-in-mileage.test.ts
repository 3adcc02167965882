/*
 * Checks that fuel and mileage claims of one year don't both count, by following three equal
 * tickets through a shared bookkeeping. Order matters: the first ticket is booked before a claim
 * exists, so the claim asks; the other two arrive afterwards and ask themselves. The expense
 * balances at the end sum up what the answers left.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * A random number tells tickets apart that are otherwise equal.
 */
const fuel = () =>
  desk.bring("FRAIS", {
    date_frais: `${desk.year}-09-10`,
    emetteur: "Station du Port",
    numero_ticket: String(Math.random()),
    accounting_category: "carburant_vehicule",
    fuel_details: { fuel_type: "essence", vehicle_type: "vp" },
    settlement_channel: "manager_personal_455",
    montants: { ttc: 60, has_taxes: true, detail_ht: [{ montant_ht: 50, taux_tva: "20.00" }] },
  });
const claim = async (month: string) => {
  const params = { km: 100, period: `${desk.year}-${month}` };
  return String((await desk.done("ik_action", "CREATE", params)).id);
};
const answer = (document_id: string, action: string) => {
  const params = { document_id, code: "fuel_in_mileage", resolution: { action } };
  return desk.done("document_action", "RESOLVE_BLOCKING", params);
};

test("fuel of a private vehicle counts with its kilometres alone, whichever comes first", async () => {
  const clio = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };
  await desk.done("ik_action", "ADD_VEHICLE", clio);
  const booked = await fuel();
  await desk.approve(booked);
  const september = await claim("09");
  await answer(september, "reverse");
  expect(await desk.stageOf(booked)).toBe("reversed");

  const later = await fuel();
  await answer(later, "reject");
  expect(await desk.stageOf(later)).toBe("rejected");

  // Whoever has said that it is for another one isn't asked each month.
  const other = await fuel();
  // The answer is kept with the ticket, which leaves it out of October's question.
  await answer(other, "keep");
  await desk.approve(other);
  const october = await claim("10");
  await desk.approveAll();
  expect(await desk.questionsOf(october)).toEqual([]);
  const balances = await desk.books.rows(
    `SELECT left(account_code, 4) AS account, sum(debit - credit)::float AS amount
     FROM journal_entry_line WHERE account_code ~ '^6' GROUP BY 1 ORDER BY 1`,
  );
  // Of three tickets one is left: 50 net plus 2 of its 10 of VAT. The two claims make 63.60 each.
  expect(balances).toEqual([
    { account: "6061", amount: 52 },
    { account: "6251", amount: 127.2 },
  ]);
});
