/*
 * Checks which entries an approval would take and what its button says, on made-up actions and
 * without any dialog. The first test covers the filter for unsaved pieces, the second the label
 * and the call behind the button.
 */
import { expect, test, vi } from "vitest";
import { openDatabase } from "../data/testing/open-database";
import { ofPeriod } from "../data/testing/workflow-action";
import { approvableIn, namesOf } from "./approval";
import { wayOf, wayOfAll } from "./ways";

const code = "accounting_validation_pending";
/**
 * Entry and piece share a position in their lists, which is how `entriesOf` pairs them. Labels are
 * in capitals, so a test can tell a label from an id.
 */
const waiting = (period: string, ...pieces: readonly string[]) =>
  ofPeriod(period, {
    subject_key: "entries.approve",
    caused_by: [
      {
        code,
        entity_ids: pieces,
        entry_ids: pieces.map((piece) => `entry of ${piece}`),
        examples: pieces.map((piece) => ({
          text: piece,
          entity_type: "document",
          entity_id: piece,
          subject: { kind: "document", label: piece.toUpperCase() },
        })),
      },
    ],
  });

test("only listed entries become final, and none whose piece is being corrected", () => {
  const actions = [waiting("P1", "a", "b"), waiting("P2", "c"), waiting("P3", "d")];
  // P1 keeps only a, P2 loses its one entry and drops out altogether, and P3 stays whole.
  const unsaved = new Set(["b", "c"]);
  expect(approvableIn(actions, unsaved)).toMatchObject([
    { period_id: "P1", entry_ids: ["entry of a"] },
    { period_id: "P3", entry_ids: ["entry of d"] },
  ]);
  expect(namesOf(actions, unsaved)).toBe("B, C");
});

test("a button says how many entries become final by it", () => {
  const [first, second] = [waiting("P1", "a", "b"), waiting("P2", "c")];
  const { database } = openDatabase({});
  const approve = vi.fn();
  const approval = { approve, isApproving: () => false };
  expect(wayOf(second, database, approval)?.label).toBe("Valider 1 écriture");
  // Two entries of P1 and one of P2 make 3, yet `approve` gets both actions in one call.
  const all = wayOfAll([first, second], database, approval);
  expect(all?.label).toBe("Valider 3 écritures");
  all?.go();
  expect(approve).toHaveBeenCalledExactlyOnceWith([first, second]);
});
