/*
 * Runs tableOf on one made-up company and checks the whole row of its kind. The returns hold only
 * what the table reads: month, VAT and one text.
 */
import { expect, test } from "vitest";
import type { Asked, Kept, Month } from "../keep-books";
import type { Mistakes } from "./keep-mistakes";
import { tableOf } from "./table";

/**
 * Has to contain the words that leadsThere looks for in table.ts, or no return here would count as
 * named.
 */
const way =
  "dites-le (paramètres, «\u00a0Informations\u00a0», «\u00a0Caisse et encaissements\u00a0»).";
type Returns = readonly (readonly [vat: number, read: string])[];
/**
 * Places become months from March on, so the place 0 is 2026-03-01 and the place 1 is 2026-04-01.
 */
const kept = (...months: Returns) =>
  ({
    months: months.map(
      ([vat, read], place) =>
        ({ month: `2026-0${place + 3}-01`, vat, read: [read] }) as unknown as Month,
    ),
  }) as unknown as Kept;

test("wrong answers count by the return that names them, from the one on in which they were given", () => {
  const wrong = (month: string, ...own: Returns) => ({
    asked: { month } as Asked,
    value: "none",
    kept: kept(...own),
  });
  // Right VAT is 200, so a change counts as large from 30 on: 300, 100, 250 and 300 are large, 210
  // is small. The third answer is given in April, so its April return is the first that can name
  // it.
  const company: Mistakes = {
    ...{ kind: "shop", company: 1, about: [] },
    right: kept([100, ""], [100, way]),
    wrong: [
      wrong("2026-03-01", [150, way], [150, ""]),
      wrong("2026-03-01", [50, ""], [50, way]),
      wrong("2026-04-01", [100, ""], [150, way]),
      wrong("2026-03-01", [200, ""], [100, ""]),
      wrong("2026-03-01", [110, way], [100, ""]),
    ],
  };
  const [, shop = ""] = tableOf([company]).split("\n");
  // Returns, doubted; wrong, large, named with the first, the second, never; small, named.
  expect(shop.trim().split(/\s+/)).toEqual(["shop", ..."2 1 5 4 2 1 1 1 1".split(" ")]);
});
