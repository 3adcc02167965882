/*
 * Checks when two bank movements of opposite sums are taken for one transfer or for a movement
 * that was undone. Account, wording and dates decide, so the tests vary these while the sums still
 * match, and compare which movement is proposed and in what state.
 */
import { expect, test } from "vitest";
import type { OpenMovement } from "./known";
import { choicesOf, suggestionsFor } from "./testing/as-shown";
import { movement, other, own, piece } from "./testing/rent";

test("a direct debit pays no wages, moves nothing between own accounts, and no cent of a paid bill", () => {
  // Both slips add up to the 120 € of the debit, and the movement below would pass for a transfer
  // by sum, account and date: only the wording of a direct debit rules them out.
  const wages = ["a", "b"].map((id) => piece(id, { nature: "BULLETIN_PAIE", party: id, open: 60 }));
  const label = "PRLV SCI DU PORT";
  const movements = [
    { ...own, label },
    { ...other, label: "VIR LEA FOURNEL" },
  ];
  expect(suggestionsFor({ pieces: wages, movements }, { ...movement, label })).toEqual([]);
  const paid = piece("paid", { party: "SCI du Port", open: 0, paid: 0.99 });
  const [again] = suggestionsFor({ pieces: [paid] }, { ...movement, label, amount: -0.99 });
  expect(again?.lines).toMatchObject([{ choice: "paid", amount: "0,99" }]);
});

test("a bounced cheque is none of the cards of its amount, and no later money", () => {
  const label = "CHEQUE IMPAYE 7781204";
  // All lie on the account of the bounced cheque, so they can only match as undone, never as a
  // transfer.
  const beside = (id: string, date: string, text: string) => ({
    ...other,
    ...{ id, date, place: "a", label: text },
  });
  // Each fails for one reason: the first is no cheque, the second came after the 10th, the third
  // says itself that a cheque was rejected.
  const movements = [
    { ...own, label },
    beside("cards", "2026-03-09", "REMISE CB 0903"),
    beside("next", "2026-03-12", "REMISE CHEQUE 12"),
    beside("again", "2026-03-14", "VIR YVES TANGUY CHEQUE REJETE"),
  ];
  const bounced = { ...movement, label };
  expect(suggestionsFor({ movements }, bounced)).toEqual([]);
  const deposit = beside("own", "2026-03-05", "REMISE CHEQUE 11");
  expect(choicesOf(suggestionsFor({ movements: [...movements, deposit] }, bounced))).toEqual([
    "own",
  ]);
});

test("money that took long left before it came", () => {
  const came = { ...movement, amount: 120, label: "VIR RECU COMPTE COURANT" };
  const left = (id: string, date: string) => ({ ...other, id, date, amount: -120 });
  const later = left("later", "2026-03-21");
  // The own movement is turned to +120 as well, since its account and date are read from this
  // list.
  const stated = (movements: readonly OpenMovement[]) =>
    suggestionsFor({ movements: [{ ...own, amount: 120 }, ...movements] }, came).map(
      ({ lines, state }) => [lines[0]?.choice, state],
    );
  expect(stated([later, left("before", "2026-03-02")])).toEqual([["before", "likely"]]);
  expect(stated([later])).toEqual([["later", "doubtful"]]);
  // A surety of the same sum left two days after the transfer came.
  const surety = left("surety", "2026-03-12");
  // Both lie within the usual three days, where order isn't checked: the nearer date comes first,
  // and two candidates make each only likely.
  expect(stated([surety, left("same day", "2026-03-10")])[0]).toEqual(["same day", "likely"]);
});
