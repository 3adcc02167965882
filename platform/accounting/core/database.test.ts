import { afterAll, beforeAll, expect, test } from "vitest";
import { type Ledger, openLedger } from "../database/testing/ledger";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

test("tables that change under kept statements cost one change, which may be tried again", async () => {
  const change = () => ledger.write((tx) => tx.all("SELECT * FROM company"));
  await change();
  await ledger.run("ALTER TABLE company ADD town text");
  await expect(change()).rejects.toMatchObject({ details: { retryable: true } });
  expect(await change()).toEqual([]);
});
