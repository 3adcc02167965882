/*
 * Enters counted stock through the tool actions and checks the entry that the books make of it.
 * Each test opens books of its own with `openShop`, so no count leaks into another test. Within a
 * test the steps build on each other, since a difference depends on what was booked before; the
 * tests read back entries, balances and the plan's requests for stock.
 */
import { expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

/** A shop whose plan asks for its stock, and which tells what it counted. */
async function openShop() {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const { books, done, year } = desk;
  // Positive amounts are debits and negative ones credits, so an entry's amounts must add up to
  // zero. Keys that look like integers are walked in ascending order: 370, 512, 101 is sent as
  // 101, 370, 512.
  const write = (type_od: string, day: string, lines: Record<string, number>) =>
    done("od_manual_action", "CREATE", {
      type_od,
      date_piece: day,
      libelle: type_od,
      justification: "Essai",
      lignes: Object.entries(lines).map(([compte, amount]) => ({
        compte,
        [amount > 0 ? "debit" : "credit"]: Math.abs(amount),
      })),
    });
  // An `id` in `more` makes this a correction of that entry. `more` is spread last, so it can also
  // replace the type and the day, as for the stock of a first day.
  const count = (stock: Record<string, number>, more: object = {}) =>
    done("od_manual_action", "id" in more ? "UPDATE" : "CREATE", {
      type_od: "variation_stock",
      date_piece: `${year}-12-31`,
      libelle: "Stock",
      justification: "Inventaire",
      stock: Object.entries(stock).map(([compte, montant]) => ({ compte, montant })),
      ...more,
    });
  return {
    ...desk,
    write,
    count,
    /** Of the accounts with these first digits, over all years. */
    async balance(account: string) {
      // Entries that still wait for approval count too, only rejected ones don't; "37" takes in
      // 370 and 371 alike.
      const [found] = await books.rows<{ sum: number }>(
        `SELECT coalesce(sum(debit - credit), 0) AS sum FROM journal_entry_line
         JOIN journal_entry_header header ON header.id = header_id
         WHERE account_code LIKE $1 AND decision <> 'REJECTED' AND header.id NOT IN (SELECT repeated_balances())`,
        [`${account}%`],
      );
      return found?.sum;
    },
    /** What the plan says about stock. */
    async asked() {
      const answer = await books.done("workflow_status", { read_only: true, scope: "global" });
      const { action_plan } = answer.presentation as WorkflowPresentation;
      return Object.values(action_plan)
        .flatMap((actions) => (Array.isArray(actions) ? actions : []))
        .filter(({ family }) => family.endsWith("post_stock"));
    },
  };
}

test("who counts the stock says what is there, and the books take the difference, however often he says it", async () => {
  const { year, write, count, balance, entriesOf, approve, asked, done } = await openShop();
  await write("soldes_depart", `${year}-01-01`, { "370": 9000, "512": 1000, "101": -10_000 });
  await write("autre", `${year}-03-01`, { "607": 12_000, "512": -12_000 });
  const [first] = await asked();
  expect(first).toMatchObject({
    title: "Saisir le stock compté",
    entry: { date_piece: `${year}-12-31`, stock: [{ compte: "37", montant: null }] },
  });

  const { id, to_check } = await count({ "37": 9500 });
  expect(String(to_check)).toMatch(/9.000,00.€ dans les comptes, l’écriture ajoute 500,00.€/);
  // 9500 counted less 9000 held is 500, which goes on the stock account and, with its sign turned,
  // on 6037. The purchases on 607 play no part.
  expect(await entriesOf(String(id))).toMatchObject([{ lines: ["370 500", "6037 -500"] }]);
  expect(await asked()).toEqual([]);
  await approve(String(id));

  // Told once more, then corrected, and that corrected before it is approved.
  expect(await count({ "370": 9500 })).not.toHaveProperty("id");
  // The books hold 9500 by now, so 8000 gives -1500. Corrections are compared with 9500 again,
  // because the entry being rewritten is left out of what is held: 8200 gives -1300, and 9500 no
  // difference.
  const lower = await count({ "37": 8000 });
  expect(await entriesOf(String(lower.id))).toMatchObject([{ lines: ["370 -1500", "6037 1500"] }]);
  await count({ "37": 8200 }, { id: lower.id });
  expect(await balance("37")).toBe(8200);
  await count({ "37": 9500 }, { id: lower.id });
  expect([await balance("37"), await balance("6037")]).toEqual([9500, -500]);

  // What was counted is asked for again where its entry is taken back.
  await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: id });
  // Without the 500 of the first entry the books are back at 9000, while the exercise still
  // remembers 9500 as counted. That gap makes the plan ask again, with an entry ready to send.
  const [again] = await asked();
  expect(again?.summary).toMatch(/9.500,00.€ comptés le .*, 9.000,00.€ dans les comptes/);
  await done("od_manual_action", "CREATE", again?.entry ?? {});
  expect(await balance("37")).toBe(9500);
});

test("each kind of stock goes by its own accounts, and balances that come later change the difference", async () => {
  const { books, year, write, count, balance, asked, done, call } = await openShop();
  await count({ "31": 300, "35": 700, "37": 2000 });
  expect(await asked()).toEqual([]);
  // Books of another program bring accounts of their own.
  await books.prepare(
    "INSERT INTO ref_account (code, label, sens_calc, is_added) VALUES ('371', 'Vélos', 'D', true)",
  );
  await write("soldes_depart", `${year}-01-01`, { "310": 400, "371": 1500, "101": -1900 });
  const [wrong] = await asked();
  expect(wrong?.title).toBe("Corriger le stock");
  await done("od_manual_action", "CREATE", wrong?.entry ?? {});
  expect(await Promise.all(["31", "35", "37"].map(balance))).toEqual([300, 700, 2000]);
  // On 6031 the first count left -300 and the correction adds 400 (700 held, 300 counted), which
  // makes 100. On 6037, -2000 and 1500 make -500. 35 had no opening balance, so 713 stays at -700.
  expect(await Promise.all(["6031", "713", "6037"].map(balance))).toEqual([100, -700, -500]);

  const lignes = [
    { compte: "370", debit: 9500 },
    { compte: "6037", credit: 9500 },
  ];
  const change = { type_od: "variation_stock", date_piece: `${year}-12-31`, libelle: "Stock" };
  expect(
    await call("od_manual_action", "CREATE", { ...change, justification: "Essai", lignes }, "LLM"),
  ).toMatchObject({ status: "ERROR", validation_errors: [{ loc: ["stock"] }] });
});

test("the first year after the micro regime begins with the goods that are there", async () => {
  const { books, year, write, count, balance, asked } = await openShop();
  await books.prepare(
    "UPDATE company SET creation_date = '2020-01-01', legal_form = 'Entrepreneur individuel'",
  );
  const own = { ...monthlyRegime, regime_imposition: "IR" };
  await books.done("init_fiscal_config", { ...own, regime_fiscal: "MICRO" });
  await write("autre", `${year}-03-01`, { "607": 12_000, "512": -12_000 });
  expect(await asked()).toEqual([]);
  await books.done("init_fiscal_config", { ...own, regime_fiscal_depuis: `${year}-01-01` });
  expect((await asked()).map(({ title }) => title)).toEqual([
    "Saisir le stock du premier jour",
    "Saisir le stock compté",
  ]);
  const first = { type_od: "stock_depart", date_piece: `${year}-01-01` };
  await count({ "37": 10_000 }, first);
  await count({ "37": 7000 });
  expect(await asked()).toEqual([]);
  // The goods of the first day stand against 108, the owner's account, and not against 6037. Only
  // the fall from 10,000 to 7000 weighs on the year, as 3000.
  expect(await Promise.all(["37", "108", "6037"].map(balance))).toEqual([7000, -10_000, 3000]);
});
