import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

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
  const [movement] = (list as unknown as Listed).movements;
  const { txn_id, likely } = movement ?? {};
  const items = likely?.[0]?.items;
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

test.each([
  ["before", "USER", 600],
  ["after", "USER", 600],
  ["after", "LLM", 600],
  ["before", "USER", 0],
] as const)(
  "a garage's payment takes the place of its insurer's, told %s that one was approved, by the %s, after %i € of VAT",
  async (moment, actor, vat) => {
    const repair = await desk.invoice({
      accounting_category: "entretien_reparation",
      repair_details: { vehicle_type: "vu" },
      sender: { nom: "Carrosserie Quere" },
      montants: taxed(3000),
    });
    if (vat > 0) await pay("08", vat);
    const lignes = [{ type: "INSURER", amount: 3000 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: repair, lignes });
    if (moment === "after") await desk.approveAll();
    await pay("09", 3600 - vat, actor);
    await desk.approveAll();
    expect(await desk.balances()).toEqual({ 44566: 600, 512: -3600, 615: 3000 });
    expect(await desk.questionsOf(repair)).toEqual([]);
  },
);
