/*
 * Runs one story three times, once for each way of bringing in the former books: a client's
 * receipt is put down as a matter from before, the books arrive with the invoice it paid, and the
 * two are matched. Each stage is read through two closures that ask the desk afresh: what the July
 * return says is to check, and whether the plan holds an action caused by a former payment. The
 * order of the steps is the test itself, since the same receipt has to go from unexplained, to
 * recognised, to settled.
 */
import { expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { takeOver } from "../testing/former-books";
import { comeInJuly, declaredElsewhere } from "../testing/newcomer";
import { asCategory, openMovements, statement } from "../testing/tellings";

/**
 * Gross sum: 1200 net and 240 of VAT.
 */
const owed = 1440;

/** Each leaves an invoice of May unpaid, with the VAT that waits for its payment. */
const ways: Readonly<Record<string, (desk: Bookkeeping) => Promise<unknown>>> = {
  "the former program's file": (desk) =>
    takeOver(
      desk,
      [["0520 VE", `411 Transports Beaune ${owed}`, "706 -1200", "4458 -240"]],
      "DIFF",
    ),
  "opening balances": async (desk) => {
    const lignes = [
      { compte: "411", tiers_name: "Transports Beaune", debit: owed },
      { compte: "4458", credit: 240 },
      { compte: "101", credit: 1200 },
    ];
    const date_piece = `${desk.year}-07-01`;
    await desk.approve(await desk.bring("OPENING_BALANCES", { date_piece, lignes }));
  },
  "balances in one sum": async (desk) => {
    // Five times the receipt, with nobody named: 7200 = 1200 + 6000. As the open sum differs from
    // 1440, the receipt can't be recognised by an equal amount, only as part of a larger balance.
    const lignes = [
      { compte: "411", debit: 5 * owed },
      { compte: "4458", credit: 1200 },
      { compte: "101", credit: 6000 },
    ];
    const told = { date_piece: `${desk.year}-07-01`, libelle: "Balance", justification: "Balance" };
    await desk.done("od_manual_action", "CREATE", { type_od: "soldes_depart", ...told, lignes });
    await desk.approveAll();
  },
};

test.each(Object.entries(ways))(
  "an old invoice that was paid before %s came is named until it is matched",
  async (_, bringBooks) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    await comeInJuly(desk, "2019-04-01");
    await declaredElsewhere(desk);
    const paid = statement(["07-08", "VIR TRANSPORTS BEAUNE FA 051", owed]);
    const [txn_id = ""] = await openMovements(desk, await paid.tell(desk));
    await asCategory("avant_reprise")(desk, txn_id);
    await desk.approveAll();

    const july = async () => {
      const [period] = await desk.books.rows<{ id: string }>(
        "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1",
        [`${desk.year}-07-31`],
      );
      const params = { period_id: period?.id, form_code: "CA3" };
      return desk.done("fiscal_action", "PREPARE", params);
    };
    const planned = async () => {
      const answer = await desk.books.done("workflow_status", { read_only: true, scope: "global" });
      const { quick_actions, soon, later } = (answer.presentation as WorkflowPresentation)
        .action_plan;
      // Watched and blocked actions don't count here.
      return [...quick_actions, ...soon, ...later].some(({ caused_by }) =>
        caused_by.some(({ code }) => code === "former_payment"),
      );
    };
    // Dots stand where the formatted amount has its separators, whichever kind of space they are.
    expect((await july()).to_check).toContainEqual(expect.stringMatching(/1.440.€.*BEAUNE/));
    expect(await planned()).toBe(false);

    // From here the plan takes over from the return: the receipt leaves the list to check and
    // becomes the cause of an action.
    await bringBooks(desk);
    expect((await july()).to_check).not.toContainEqual(expect.stringContaining("BEAUNE"));
    expect(await planned()).toBe(true);

    const [entry] = await desk.books.rows<{ header_id: string }>(
      "SELECT header_id FROM bank_transaction WHERE id = $1",
      [txn_id],
    );
    // The entry booked for the earlier category has to go first, so that the movement is open
    // again and gets proposals to match.
    await desk.done("accounting_action", "REVERSE_ENTRY", entry ?? {});
    const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
    const [open] = movements as { likely: { items: object[] }[] }[];
    const told = { txn_id, items: open?.likely[0]?.items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", told);
    await desk.approveAll();
    expect(await planned()).toBe(false);
    // With one invoice, its whole VAT falls due. With balances in one sum, 1440 of 7200 is a
    // fifth, and a fifth of 1200 is 240 as well.
    expect((await july()).payable).toBe(240);
  },
);
