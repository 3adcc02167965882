/*
 * Brings receipts of goods taken on account, supplier bills and bank movements into a test
 * bookkeeping, then checks which of them wait, count or are put aside. The helpers file papers of
 * one supplier; the codes of open questions, the stage and the journal lines show the outcome. The
 * order of filing matters in most scenarios, since a bill or payment that comes later changes what
 * was decided of earlier papers.
 */
import { expect, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { openMovements, statement } from "../testing/tellings";

const desk = await openFreshBookkeeping();

const butcher = "Boucherie Maillard";
const category = { accounting_category: "achat_matieres_premieres" };
/**
 * With the default channel the paper is a delivery at once. With "unknown" that depends on what
 * other papers of this supplier say.
 */
const note = (day: string, net: number, settlement_channel = "billed_later") =>
  desk.bring("FRAIS", {
    ...category,
    date_frais: `${desk.year}-${day}`,
    emetteur: butcher,
    settlement_channel,
    montants: taxed(net),
  });
/**
 * The sender bears the name that the notes give, so that both can meet under one third party.
 */
const bill = (day: string, net: number) =>
  desk.bring("FACTURE_FOURNISSEUR", {
    ...category,
    numero_facture: `M-${day}`,
    date_facture: `${desk.year}-${day}`,
    montants: taxed(net),
    sender: { nom: butcher },
    receiver: { nom: "Atelier Lumen" },
  });
const codesOf = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);
const linesOf = async (id: string) => (await desk.entriesOf(id)).flatMap(({ lines }) => lines);

test("a delivery waits for its bill, and nothing waits for it", async () => {
  const id = await note("03-05", 100);
  expect([await codesOf(id), await linesOf(id)]).toEqual([["delivery_unbilled"], []]);
  // Nobody has to act on a delivery that waits, so the plan may name it under watch and nowhere
  // else.
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const { watch, ...others } = (presentation as WorkflowPresentation).action_plan;
  const naming = (steps: unknown) => JSON.stringify(steps).includes(id);
  expect([naming(watch), naming(others)]).toEqual([true, false]);
});

test("what a fuel card pays at the pump waits for the card's bill, whatever their names", async () => {
  const fuel = { accounting_category: "carburant_vehicule", fuel_details: { vehicle_type: "vu" } };
  const ticket = await desk.bring("FRAIS", {
    ...fuel,
    date_frais: `${desk.year}-03-05`,
    emetteur: "Relais du Col",
    settlement_channel: "billed_later",
    montants: taxed(50),
  });
  // It has the ticket's date and price but another category, so the fuel bill must leave it
  // waiting.
  const meat = await note("03-05", 50);
  await desk.bring("FACTURE_FOURNISSEUR", {
    ...fuel,
    numero_facture: "C-3",
    date_facture: `${desk.year}-03-31`,
    montants: taxed(110),
    sender: { nom: "Flotte Services" },
    receiver: { nom: "Atelier Lumen" },
  });
  expect([await desk.stageOf(ticket), await codesOf(meat)]).toEqual([
    "rejected",
    ["delivery_unbilled"],
  ]);
});

test("one that the bank paid by itself counts, and so does one that waits for no bill", async () => {
  const paid = await note("03-05", 100);
  // 120 is the 100 net with its VAT. Once reconciled, the delivery has a payment of its own and no
  // longer waits.
  const { statement } = await desk.movement("03", -120);
  const [txn_id] = await openMovements(desk, statement);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: paid, lignes });
  const alone = await note("03-06", 50);
  await desk.done("document_action", "SKIP_BLOCKING", {
    document_id: alone,
    code: "delivery_unbilled",
  });
  expect([await linesOf(paid), await linesOf(alone)]).toEqual([
    expect.arrayContaining(["601 100"]),
    expect.arrayContaining(["601 50"]),
  ]);
});

test("who says once that a bill will follow isn't asked about this supplier again", async () => {
  const ids = [await note("03-05", 100, "unknown"), await note("03-12", 80, "unknown")];
  const [first = ""] = ids;
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: first,
    code: "payment_method_undetermined",
    resolution: { action: "billed_later" },
  });
  // This third note comes after the answer and must take it over. The bill of 250 is below the 270
  // of the three together, yet covers each, as they are compared one by one.
  ids.push(await note("03-19", 90, "unknown"));
  expect(await Promise.all(ids.map(codesOf))).toEqual(ids.map(() => ["delivery_unbilled"]));
  await bill("03-31", 250);
  ids.push(await note("03-26", 10, "unknown"));
  expect(await Promise.all(ids.map(desk.stageOf))).toEqual(ids.map(() => "rejected"));
});

test("what was bought by card beside deliveries isn't part of their bill", async () => {
  await note("03-05", 100);
  const bought = [await note("03-10", 40, "unknown"), await note("03-17", 50, "unknown")];
  const pay = (day: string, sum: number) =>
    statement([day, "CB BOUCHERIE MAILLARD", -sum]).tell(desk);
  // 48 pays the note of 40 net with its VAT, so the bill may put only the one of 50 aside. The 60
  // paid later brings that one back.
  await pay("03-11", 48);
  await bill("03-31", 200);
  const stages = () => Promise.all(bought.map(desk.stageOf));
  expect(await stages()).toEqual(["validated", "rejected"]);
  await pay("03-18", 60);
  expect(await stages()).toEqual(["validated", "validated"]);
});

test("a bill whose deliveries count in part asks, and the others count once it was a mere list", async () => {
  // Paid in cash and approved, it counts before the bill comes. 100 and 80 make the bill's 180, so
  // the bill has to ask first.
  const told = await note("03-05", 100, "company_cash_530");
  await desk.approve(told);
  const waiting = await note("03-12", 80);
  const list = await bill("03-31", 180);
  expect([await codesOf(list), await codesOf(waiting)]).toEqual([
    ["bills_listed"],
    ["delivery_unbilled"],
  ]);
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: list,
    code: "bills_listed",
    resolution: { action: "reject" },
  });
  // Put aside as a list, the bill can no longer stand for the 80, which must count by itself.
  expect(await codesOf(waiting)).not.toContain("delivery_unbilled");
});
