/*
 * Plays two cases in which a payment falls short of an invoice by just the total of a purchase
 * bill, so that the bill is asked about as `fees_withheld` and isn't left to pay. The shortfall
 * has to match that total to the cent. Answering `paid` then settles the bill against it, and the
 * balance view, read last, shows what stays open on either side.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

test.each([
  ["after", false],
  ["before", true],
])(
  "a plumber whom a manager paid from the rents isn't owed: his bill came %s them",
  async (_, isThere) => {
    const { books, ...desk } = await openBookkeeping();
    onTestFinished(() => books.close());
    const manager = { nom: "Agence du Port" };
    const rents = await desk.bring("FACTURE_CLIENT", {
      numero_facture: "CRG-3",
      date_facture: `${desk.year}-03-15`,
      accounting_category: "revenus_immeubles",
      sender: { nom: "Atelier Lumen" },
      receiver: manager,
      montants: { ttc: 1330, has_taxes: false },
    });
    const bill = (numero_facture: string, ttc: number, sender: object) =>
      desk.invoice({ numero_facture, sender, montants: { ttc, has_taxes: false } });
    // The manager's own fee goes into the same group as the rents: `keptOfRents` takes rents only
    // where their group also holds a purchase bill of the same third party.
    const fee = await bill("G-3", 112, manager);
    const repair = () => bill("P-3", 132, { nom: "Plomberie Morel" });
    const early = isThere ? await repair() : undefined;
    // 1330 of rents less the fee of 112 and the repair of 132 gives 1086. Telling 1198 of the
    // rents leaves them short by 1330 - 1198 = 132, which is the plumber's total.
    const { txn_id } = await desk.movement("03", 1086);
    const paid = (document_id: string, amount_eur: number) => ({
      role: "PAYMENT",
      document_id,
      amount_eur,
    });
    const items = [paid(rents, 1198), paid(fee, 112)];
    await desk.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      items,
      justification: "CRG",
    });
    // A bill that was there first has to be looked at again once the group exists:
    // `keptRepairTies` finds it through the changed item of the rents.
    const document_id = early ?? (await repair());
    expect((await desk.questionsOf(document_id))[0]).toMatchObject({
      code: "fees_withheld",
      description: expect.stringMatching(/^132,00\s€ de loyers restent dus/),
    });
    const resolution = { action: "paid" };
    const answer = { document_id, code: "fees_withheld", resolution };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
    expect(await books.rows("SELECT id FROM v_open_doc_balance WHERE left_to_pay <> 0")).toEqual(
      [],
    );
  },
);

test("what a builder kept for the site's costs is asked of his bill, and not what he only hasn't paid yet", async () => {
  const { books, ...desk } = await openBookkeeping();
  onTestFinished(() => books.close());
  // The builder is both the invoice's customer and the bill's sender; `keptByCustomer` joins the
  // two by that third party.
  const [us, builder] = [{ nom: "Atelier Lumen" }, { nom: "Bâti Sud" }];
  const work = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-12",
    date_facture: `${desk.year}-04-10`,
    montants: taxed(20_000),
    accounting_category: "travaux",
    sender: us,
    receiver: builder,
  });
  const pay = async (month: string, amount: number) => {
    const { txn_id } = await desk.movement(month, amount);
    const items = [{ role: "PAYMENT", amount_eur: amount, document_id: work }];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
    await desk.approveAll();
  };
  await pay("04", 10_000);
  const document_id = await desk.invoice({
    numero_facture: "Compte prorata",
    date_facture: `${desk.year}-05-31`,
    accounting_category: "sous_traitance",
    montants: taxed(60),
    sender: builder,
  });
  // Besides the costs, 24000 - 72 - 10000 = 13928 is still missing, neither 0 nor the twentieth of
  // 1200, so nothing counts as kept.
  expect((await desk.questionsOf(document_id))[0]?.code).toBe("no_match");
  // All but the costs, and a guarantee of a twentieth.
  await pay("05", 24_000 - 10_000 - 72 - 1200);
  // With 12728 more, 22728 is paid, and 24000 - 72 - 22728 = 1200 is exactly the twentieth.
  expect((await desk.questionsOf(document_id))[0]).toMatchObject({
    code: "fees_withheld",
    description: expect.stringMatching(/^72,00\s€ manquent au paiement de «\sBâti Sud F-12\s»/),
  });
  const answer = { document_id, code: "fees_withheld", resolution: { action: "paid" } };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  await desk.approveAll();
  const owed = "SELECT id, left_to_pay FROM v_open_doc_balance WHERE left_to_pay <> 0";
  expect(await books.rows(owed)).toEqual([{ id: work, left_to_pay: 1200 }]);
});
