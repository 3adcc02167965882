/*
 * Turns the invisible soft hyphens into dashes to compare them; "crédit" has fewer than eleven
 * letters.
 */
import { expect, test } from "vitest";
import { withHyphens } from "./long-words";

test("long words may be parted between syllables, short ones stay whole", () => {
  const parted = withHyphens("Fournisseurs d’immobilisations à crédit");
  expect(parted.replaceAll("\u00ad", "-")).toBe("Four-nis-seurs d’im-mo-bi-li-sa-tions à crédit");
});
