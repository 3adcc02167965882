/*
 * Checks how money that was still on its way at a takeover is recognised when it reaches the bank.
 * Each test opens its own books, takes over entries that leave a balance on account 511, then lets
 * bank movements arrive and looks at what the program offers for them. In the entries, debits are
 * positive and credits negative.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { takeOver } from "../testing/former-books";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

test("vouchers that were on their way when the books were taken over are paid without their closing", async () => {
  const desk = await openBookkeeping();
  try {
    // Looks for the category's code anywhere in the serialised answer, so it doesn't depend on the
    // shape of the list.
    const isOffered = async () => {
      const answer = await desk.done("reconciliation_action", "LIST_DIRECT_CATEGORIES", {});
      return JSON.stringify(answer).includes("valeurs_encaissement");
    };
    expect(await isOffered()).toBe(false);
    await takeOver(desk, [["0930 OD", "511 640", "707 -640"]]);
    expect(await isOffered()).toBe(true);

    const receive = async (amount: number) => {
      // The local `statement` is what entriesOf needs to find this movement's entries; it hides
      // the imported helper of that name.
      const { statement, txn_id } = await desk.movement("11", amount);
      const params = { txn_id, category: "valeurs_encaissement", justification: "Titres" };
      await desk.done("reconciliation_action", "MATCH_DIRECT", params);
      return (await desk.entriesOf(statement)).map(({ lines }) => lines);
    };
    expect(await receive(400)).toEqual([["512 400", "511 -400"]]);
    // 640 were taken over and 400 have come, so 240 are still awaited and the category stays. The
    // next 240 bring the account to zero, and it goes.
    expect(await isOffered()).toBe(true);
    await receive(240);
    expect(await isOffered()).toBe(false);
  } finally {
    await desk.books.close();
  }
});

test("after an entries file, the first payout of its last sales is for these, and the next one for its own day", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // 730.20 less 300 leaves 430.20 on account 511, just what the first payout brings.
  await takeOver(desk, [
    ["0830 BQ", "512 300", "511 -300"],
    ["0831 VE", "511 730.2", "707 -730.2"],
  ]);
  // 425 net are 510 with VAT, the amount of the second payout.
  await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z 09-01",
    date_facture: `${desk.year}-09-01`,
    accounting_category: "vente_marchandises",
    paid_by_card: 510,
    montants: taxed(425),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  await statement(
    ["09-01", "REMISE CB DU 31/08", 430.2],
    ["09-02", "REMISE CB DU 01/09", 510],
  ).tell(desk);
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  // Only the first suggestion of a movement is compared, so the test is about which one ranks
  // highest.
  const likely = (movements as { likely: { for: string }[] }[]).map((one) => one.likely[0]?.for);
  // The first payout arrives on the day of Z 09-01, yet the older sales must come first. The dot
  // in the pattern stands for whichever apostrophe is used.
  expect(likely).toEqual([
    expect.stringMatching(/^Valeurs à l.encaissement · Avant le 1er sept/),
    expect.stringContaining("Z 09-01"),
  ]);
});
