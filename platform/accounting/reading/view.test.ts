import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test.each([
  ["formulaire", { form_code: "CA3" }],
  ["balance", {}],
  ["grand_livre", {}],
])(
  "the agent hears what the figures of %s leave out until it is approved",
  async (name, params) => {
    const [month] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
      [`${desk.year}-03-01`],
    );
    const read = async (actor: "LLM" | "USER") =>
      (await desk.books.done("view", { name, params, period_id: month?.id }, { actor })).to_check;
    const id = await desk.invoice({ accounting_category: "petit_materiel" });
    await desk.skipPayment(id);
    expect(await read("LLM")).toEqual([expect.stringMatching(/ 1 écriture .* attend .*−20,00/)]);
    expect(await read("USER")).toBeUndefined();
    await desk.approve(id);
    expect(await read("LLM")).toBeUndefined();
  },
);
