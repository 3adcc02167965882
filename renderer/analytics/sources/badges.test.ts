/*
 * Checks how a badge spec is cut up, with stray spaces and incomplete parts in it.
 */
import { expect, test } from "vitest";
import { parseMdxBadgeSpec } from "./badges";

test("badges are read from one line", () => {
  const spec =
    "statut: PAID = Payée:green,LATE=En retard : red,X=Note:orange,?;sens:in=À encaisser;a";
  const badges = [...parseMdxBadgeSpec(spec)].map(([column, map]) => [
    column,
    Object.fromEntries(map),
  ]);
  // "orange" is no known color, so it stays in the label; "?" and "a" lack their separator and are
  // dropped.
  expect(Object.fromEntries(badges)).toEqual({
    statut: {
      PAID: { label: "Payée", color: "green" },
      LATE: { label: "En retard", color: "red" },
      X: { label: "Note:orange", color: "gray" },
    },
    sens: { in: { label: "À encaisser", color: "gray" } },
  });
});
