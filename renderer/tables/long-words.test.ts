import { expect, test } from "vitest";
import { withHyphens } from "./long-words";

test("long words may be parted between syllables, short ones and last syllables stay whole", () => {
  const parted = withHyphens("Fournisseurs d’immobilisations intracommunautaires déductibles");
  expect(parted.replaceAll("\u00ad", "-")).toBe(
    "Four-nis-seurs d’immo-bi-li-sa-tions intra-com-mu-nau-taires déduc-tibles",
  );
});
