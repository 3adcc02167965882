/*
 * Plays through a payout of rents from which a manager has paid a plumber, and checks that the
 * plumber's bill ends up settled. It runs once with the bill brought after the payout was
 * reconciled and once before, because the kept amount has to be found in either order.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";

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
    const fee = await bill("G-3", 112, manager);
    const repair = () => bill("P-3", 132, { nom: "Plomberie Morel" });
    const early = isThere ? await repair() : undefined;
    // What reaches the bank is 1330 of rents less 112 for the manager and 132 for the plumber.
    const { txn_id } = await desk.movement("03", 1086);
    const paid = (document_id: string, amount_eur: number) => ({
      role: "PAYMENT",
      document_id,
      amount_eur,
    });
    // The two parts balance the movement, 1198 - 112 = 1086, and leave 1330 - 1198 = 132 open on
    // the rents, exactly the plumber's bill.
    const items = [paid(rents, 1198), paid(fee, 112)];
    await desk.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      items,
      justification: "CRG",
    });
    const document_id = early ?? (await repair());
    expect((await desk.questionsOf(document_id))[0]).toMatchObject({
      code: "fees_withheld",
      description: expect.stringMatching(/^132,00\s€ de loyers restent dus/),
    });
    const resolution = { action: "paid" };
    const answer = { document_id, code: "fees_withheld", resolution };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
    // The answer must close both sides at once: neither the 132 of rents nor the bill may stay
    // open.
    expect(await books.rows("SELECT id FROM v_open_doc_balance WHERE left_to_pay <> 0")).toEqual(
      [],
    );
  },
);
