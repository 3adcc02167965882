/*
 * Gathers what the books say around one movement and holds part of it still while a form is open.
 * Pieces and movements are read live but handed out as they were seen; new open pieces are added
 * once the user rests, and `lookAgain` takes both afresh. From these come two views: `choosable`,
 * which fills in part by part, and `all`, which waits for every fact.
 */
import { createEffect, createMemo, on } from "solid-js";
import {
  type Facts,
  knownFrom,
  statementsFor,
} from "../../../platform/accounting/proposals/facts-sql";
import type { Known, Movement } from "../../../platform/accounting/proposals/known";
import { payablePieces } from "../../../platform/accounting/proposals/payable-pieces";
import { answerOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import { untilStill } from "../../foundation/pause";
import type { Sql } from "../../foundation/sql";
import { createSeen } from "./settle-once";

/** What proposals for a movement go by: all of it or nothing, or the likeliest would come last. */
export function createKnown(movement: Movement) {
  const database = useDatabase();
  const { open, paid, movements, ...others } = statementsFor([movement]);
  const pieces = { open: database.rows(open), paid: database.rows(paid) };
  const openMovements = database.rows(movements);
  // Nothing counts as seen until both lists are read, so open and paid pieces are first seen
  // together.
  const [seenPieces, lookAtPieces, setSeenPieces] = createSeen(() => {
    const [open, paid] = [pieces.open.value(), pieces.paid.value()];
    return open && paid && { open, paid };
  });
  /** Read since, maybe just the one that was missing. What was there before stays as it was seen. */
  const arrived = createMemo(() => {
    // Compares ids only. A piece whose open amount changed isn't new, nor is one that was seen as
    // paid and is open now.
    const seen = seenPieces();
    const ids = new Set(seen && [...seen.open, ...seen.paid].map(({ id }) => id));
    return seen ? (pieces.open.value() ?? []).filter(({ id }) => !ids.has(id)) : [];
  });
  createEffect(
    on(arrived, async ({ length }) => {
      if (length === 0) return;
      await untilStill();
      // Read again after the wait, as more may have come meanwhile. If an earlier run has already
      // added them, this is empty and no piece is added twice.
      const more = arrived();
      setSeenPieces((seen) => seen && { ...seen, open: [...seen.open, ...more] });
    }),
  );
  const [seenMovements, lookAtMovements] = createSeen(openMovements.value);
  const categories = database.reading(
    "categories without piece",
    async () =>
      answerOrThrow(
        await database.callAction("reconciliation_action", "LIST_DIRECT_CATEGORIES", {}),
      ).categories,
  );
  const read = Object.entries<Sql>(others).map(
    ([name, statement]) => [name, database.rows(statement)] as const,
  );
  // An empty list of rows counts as read; only a missing one holds everything back. The names must
  // stay those of the statements, as the facts are built from these pairs.
  const all = createMemo((): Known | undefined => {
    const facts = [
      ["open", seenPieces()?.open],
      ["paid", seenPieces()?.paid],
      ["movements", seenMovements()],
      ...read.map(([name, rows]) => [name, rows.value()]),
    ];
    const told = categories.value();
    return told && facts.every(([, rows]) => rows)
      ? knownFrom(movement, Object.fromEntries(facts) as Facts, told)
      : undefined;
  });
  // Needs the pieces alone, so they can be chosen before the other facts are there.
  const payable = createMemo(() => {
    const seen = seenPieces();
    return seen && payablePieces(movement, seen);
  });
  return {
    all,
    /** What can be chosen, as soon as it is there. */
    choosable: () => ({
      pieces: payable(),
      movements: seenMovements(),
      categories: categories.value(),
      counted: all()?.counted,
    }),
    readings: [pieces.open, pieces.paid, openMovements, categories],
    // Gives up the held view, so amounts may change and pieces vanish under the form. It is for
    // when the books have moved on.
    lookAgain() {
      lookAtPieces();
      lookAtMovements();
    },
  };
}
