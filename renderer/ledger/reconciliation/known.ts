import { createMemo } from "solid-js";
import {
  type Facts,
  knownFrom,
  statementsFor,
} from "../../../platform/accounting/proposals/facts-sql";
import type { Known, Movement } from "../../../platform/accounting/proposals/known";
import { payablePieces } from "../../../platform/accounting/proposals/payable-pieces";
import { answerOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { Sql } from "../../foundation/sql";
import { createSeen } from "./settle-once";

/** What proposals for a movement go by: all of it or nothing, or the likeliest would come last. */
export function createKnown(movement: Movement) {
  const database = useDatabase();
  const { open, paid, movements, ...others } = statementsFor([movement]);
  const pieces = { open: database.rows(open), paid: database.rows(paid) };
  const openMovements = database.rows(movements);
  const [seenPieces, lookAtPieces] = createSeen(() => {
    const [open, paid] = [pieces.open.value(), pieces.paid.value()];
    return open && paid && { open, paid };
  });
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
    }),
    readings: [pieces.open, pieces.paid, openMovements, categories],
    lookAgain() {
      lookAtPieces();
      lookAtMovements();
    },
  };
}
