/*
 * Tries what callers are told, and how soon, when a kept plan, a connection or an address gives
 * way. The pauses of ten seconds stay well under the thirty that a connection is waited for, so an
 * answer that comes only at that limit fails the test.
 */
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Ledger, openLedger } from "../database/testing/ledger";
import { Company } from "./company";
import { Database } from "./database";

let ledger: Ledger;
beforeAll(async () => {
  ledger = await openLedger();
});
afterAll(() => ledger.close());

test("tables that change under kept statements cost one change, which may be tried again", async () => {
  const change = () => ledger.write((tx) => tx.all("SELECT * FROM company"));
  await change();
  await ledger.run("ALTER TABLE company ADD town text");
  // The statement was prepared before the table had its new column. The server refuses the old
  // plan, the connection is dropped with it, and the next change prepares anew.
  await expect(change()).rejects.toMatchObject({ details: { retryable: true } });
  expect(await change()).toEqual([]);
});

test("who waits for a connection hears at once that the books close, and who has one goes on", async () => {
  const database = new Database(ledger.address);
  let finish = () => {};
  const finished = new Promise<void>((resolve) => {
    finish = resolve;
  });
  let begun = 0;
  const works = Array.from({ length: 5 }, () =>
    database.write(async (tx) => {
      begun += 1;
      await finished;
      return tx.first("SELECT 1 AS one");
    }),
  );
  await expect.poll(() => begun).toBe(4);
  const closed = database.close();
  // A pool has four connections, so the fifth work is the one that waits.
  const last = works.pop()?.catch((error) => error.details);
  expect(await Promise.race([last, pause(10_000)])).toEqual({ retryable: true });
  // The close waits for the four at work, so it can be awaited only after they may finish.
  finish();
  expect(await Promise.all(works)).toEqual(Array(4).fill({ one: 1 }));
  await closed;
});

test("a company's new address counts at once, whatever listens at the former one and says nothing", async () => {
  const silent = createServer(() => {}).listen(0, "127.0.0.1");
  await once(silent, "listening");
  const { port } = silent.address() as AddressInfo;
  const company = new Company("/books");
  const former = company.connect(`postgresql://postgres:x@127.0.0.1:${port}/tolvo`);
  const told = former.catch((error) => error.details);
  // From here on the first attempt surely hangs; a second one called earlier might find nothing to
  // close yet.
  await once(silent, "connection");
  const opened = company.connect(ledger.address).then(() => company.connected);
  expect(await Promise.race([opened, pause(10_000)])).toBe(true);
  expect(await told).toEqual({ retryable: true });
  await company.disconnect();
  silent.close();
});
