import { createMemo } from "solid-js";
import {
  type Facts,
  knownFrom,
  statementsFor,
} from "../../../platform/accounting/proposals/facts-sql";
import type { Known, Movement } from "../../../platform/accounting/proposals/known";
import { answerOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import type { Sql } from "../../foundation/sql";
import { createSeen } from "./settle-once";

/** What proposals for a movement go by: all of it or nothing, or the likeliest would come last. */
export function createKnown(movement: Movement) {
  const database = useDatabase();
  const { pieces, movements, ...others } = statementsFor(movement);
  const payable = database.rows(pieces);
  const open = database.rows(movements);
  const [seenPieces, lookAtPieces] = createSeen(payable.value);
  const [seenMovements, lookAtMovements] = createSeen(open.value);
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
      ["pieces", seenPieces()],
      ["movements", seenMovements()],
      ...read.map(([name, rows]) => [name, rows.value()]),
    ];
    const told = categories.value();
    return told && facts.every(([, rows]) => rows)
      ? knownFrom(Object.fromEntries(facts) as Facts, told)
      : undefined;
  });
  return {
    all,
    /** What can be chosen, as soon as it is there. */
    choosable: () => ({
      pieces: seenPieces(),
      movements: seenMovements(),
      categories: categories.value(),
    }),
    readings: [payable, open, categories],
    lookAgain() {
      lookAtPieces();
      lookAtMovements();
    },
  };
}
