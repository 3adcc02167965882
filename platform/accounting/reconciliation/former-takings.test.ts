/*
 * Follows takings that the former books still held on 511 until the bank has received them all.
 * The category is offered only while some of them are left: 640 less 400 leaves 240, and the
 * second receipt brings that to zero.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { takeOver } from "../testing/former-books";

test("vouchers that were on their way when the books were taken over are paid without their closing", async () => {
  const desk = await openBookkeeping();
  try {
    const isOffered = async () => {
      const answer = await desk.done("reconciliation_action", "LIST_DIRECT_CATEGORIES", {});
      return JSON.stringify(answer).includes("valeurs_encaissement");
    };
    expect(await isOffered()).toBe(false);
    await takeOver(desk, [["0930 OD", "511 640", "707 -640"]]);
    expect(await isOffered()).toBe(true);

    const receive = async (amount: number) => {
      const { statement, txn_id } = await desk.movement("11", amount);
      const params = { txn_id, category: "valeurs_encaissement", justification: "Titres" };
      await desk.done("reconciliation_action", "MATCH_DIRECT", params);
      return (await desk.entriesOf(statement)).map(({ lines }) => lines);
    };
    // The money only moves from 511 to the bank; the sale on 707 was already counted in the former
    // books.
    expect(await receive(400)).toEqual([["512 400", "511 -400"]]);
    expect(await isOffered()).toBe(true);
    await receive(240);
    expect(await isOffered()).toBe(false);
  } finally {
    await desk.books.close();
  }
});
