/*
 * Checks how the books end up when an insurer is said to have paid a garage, and a bank movement
 * then tells another story. The tests go through the desk's tools as a user or agent would: bring
 * papers, reconcile, approve, then compare the balances by account. One desk serves every case,
 * yet the expected balances hold the figures of a single case, so each relies on starting from
 * empty books.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

/**
 * The tests count this invoice as 3600: 3000 of repair and 600 of VAT.
 */
const damaged = () =>
  desk.invoice({
    accounting_category: "entretien_reparation",
    repair_details: { vehicle_type: "vu" },
    sender: { nom: "Carrosserie Quere" },
    montants: taxed(3000),
  });

/**
 * Only the fields that pay reads. The answer is cast to this shape, so nothing checks it at run
 * time.
 */
interface Listed {
  readonly movements: readonly {
    readonly txn_id: string;
    readonly likely: readonly { readonly items?: readonly { readonly document_id: string }[] }[];
  }[];
}

/** The garage is paid as the list of open movements proposes it first, by the form or by the agent. */
async function pay(month: string, montant: number, actor: "USER" | "LLM" = "USER") {
  const [date_operation, libelle] = [`${desk.year}-${month}-20`, "VIR CARROSSERIE QUERE"];
  const paid = { type: "MOUVEMENT", date_operation, libelle, sens: "DEBIT", montant };
  const iban = "FR7630006000011234567890189";
  const document_id = await desk.bring("RELEVE_BANCAIRE", { iban, operations: [paid] });
  const list = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", { document_id });
  // The list is limited to the statement just brought, which holds one operation, so the first
  // movement is the one wanted.
  const [movement] = (list as unknown as Listed).movements;
  const { txn_id, likely } = movement ?? {};
  const items = likely?.[0]?.items;
  // The form takes only the piece from the proposal and states the amount itself, whereas the
  // agent sends the proposed items back unchanged.
  const form = {
    doc_id: items?.[0]?.document_id,
    lignes: [{ type: "TXN", txn_id, amount: montant }],
  };
  await (actor === "USER"
    ? desk.done("reconciliation_action", "RECONCILE_DOC", form)
    : desk.done(
        "reconciliation_action",
        "CREATE_GROUP",
        { txn_id, items, justification: "Relevé" },
        actor,
      ));
}

// With 600 of VAT the garage gets 600 and then 3000. With 0 the first payment is left out and one
// of 3600 covers the whole invoice.
test.each([
  ["before", "USER", 600],
  ["after", "USER", 600],
  ["after", "LLM", 600],
  ["before", "USER", 0],
] as const)(
  "a garage's payment takes the place of its insurer's, told %s that one was approved, by the %s, after %i € of VAT",
  async (moment, actor, vat) => {
    const repair = await damaged();
    if (vat > 0) await pay("08", vat);
    const lignes = [{ type: "INSURER", amount: 3000 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: repair, lignes });
    if (moment === "after") await desk.approveAll();
    await pay("09", 3600 - vat, actor);
    await desk.approveAll();
    // The bank bears all 3600, split into 600 of VAT and 3000 of repair. Nothing of the insurer's
    // 3000 remains.
    expect(await desk.balances()).toEqual({ 44566: 600, 512: -3600, 615: 3000 });
    expect(await desk.questionsOf(repair)).toEqual([]);
  },
);

test.each([false, true])(
  "what an insurer was said to have paid to the garage, and pays to the company, is owed to the garage: approved %s",
  async (isApproved) => {
    const repair = await damaged();
    await pay("08", 600);
    const lignes = [{ type: "INSURER", amount: 3000 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: repair, lignes });
    if (isApproved) await desk.approveAll();
    const { txn_id } = await desk.movement("09", 3000, undefined, undefined, "VIR AXIALE SINISTRE");
    const claim = { txn_id, category: "indemnite_assurance", justification: "Relevé" };
    const { to_check } = await desk.done("reconciliation_action", "MATCH_DIRECT", claim);
    expect(to_check).toEqual([expect.stringContaining("Carrosserie Quere")]);
    // Whether he paid it to the garage is no question any more.
    const { document } = await desk.books.done("database_document", { id: repair });
    expect(JSON.stringify(document)).not.toContain("L’assurance");
    // Uses call and looks at the status, because this second claim about the insurer has to fail.
    const again = await desk.call("reconciliation_action", "RECONCILE_DOC", {
      doc_id: repair,
      lignes,
    });
    expect(again).toMatchObject({ status: "ERROR" });
    await desk.approveAll();
    // The 3000 received is income on 758, the repair still costs 3000 on 615, and the garage is
    // owed 3000 on 401. The pattern leaves out the bank (3000 - 600 = 2400) and the VAT (600),
    // which bring the sum to zero.
    expect(await desk.balances("^(401|[67])")).toEqual({ 401: -3000, 615: 3000, 758: -3000 });
  },
);

test.each(["before", "after"])(
  "an insurer's money for a repair that the company paid itself has nothing to do with another one at that price, told %s",
  async (moment) => {
    const insured = await damaged();
    await pay("08", 600);
    // Kept as a function so that the same statement can be made before the second repair exists or
    // after the insurer's money has been booked.
    const tell = () => {
      const lignes = [{ type: "INSURER", amount: 3000 }];
      return desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: insured, lignes });
    };
    if (moment === "before") await tell();
    const own = await damaged();
    const { txn_id: paid } = await desk.movement("07", -3600);
    const whole = [{ type: "TXN", txn_id: paid, amount: 3600 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: own, lignes: whole });
    const { txn_id } = await desk.movement("09", 3000, undefined, undefined, "VIR AXIALE SINISTRE");
    const claim = { txn_id, category: "indemnite_assurance", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", claim);
    if (moment === "after") await tell();
    await desk.approveAll();
    // Two repairs give 2 × 600 of VAT and 2 × 3000 of cost. The insurer counts for 6000: 3000 to
    // the garage and 3000 to the company. No 401 appears, so neither garage invoice is left owing.
    expect(await desk.balances("^(401|44|[67])")).toEqual({ 44566: 1200, 615: 6000, 758: -6000 });
  },
);
