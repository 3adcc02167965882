/*
 * Feeds one debt and ten movements to matchMovements and checks which come back, in which order
 * and by what they were recognised. Each movement's id tells why it fits or fails.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import { matchMovements } from "./matching";

/**
 * An empty text makes the payee null, so that such a movement names nobody.
 */
const movement = (id: string, amount: number, date: string, text = "") => ({
  id,
  date,
  text,
  payee: text.toLowerCase().replace(/^(vir|prlv) /, "") || null,
  amount: toCents(amount),
});

test("the likeliest movements come first, unlikely ones not at all", () => {
  const debt = {
    open: toCents(-120),
    date: "2026-03-10",
    thirdParty: "Papeterie du Port SARL",
    number: "F-2026-17",
  };
  // Received has the wrong sign, last year lies 363 days too early, far off is 330 away unnamed.
  // The deposit, 118 days early, stays for its name and ACOMPTE.
  const found = matchMovements(
    debt,
    [
      movement("received", 120, "2026-03-12"),
      movement("last year", -120, "2025-03-12"),
      movement("far off", -450, "2026-03-12"),
      movement("same amount", -120, "2026-04-30"),
      movement("named, in parts", -60, "2026-03-12", "PRLV PAPETERIE PORT 1/2"),
      movement("with a fee", -121.5, "2026-03-12"),
      movement("exact and named", -120, "2026-05-02", "VIR F202617"),
      movement("a stranger's", -120, "2026-03-12", "VIR FERME DE LANNION"),
      movement("maybe his other name", -120, "2026-03-12", "VIR LE PHARE"),
      movement("its deposit", -40, "2025-11-12", "VIR PAPETERIE PORT ACOMPTE"),
    ],
    ["Ferme de Lannion"],
  );
  expect(found.map((match) => match.movement.id)).toEqual([
    "exact and named",
    "same amount",
    "maybe his other name",
    "named, in parts",
    "its deposit",
    "with a fee",
  ]);
  // Paid 121.50 for 120: 150 cents over, within the 3 % of 360.
  expect(found.at(-1)).toMatchObject({ gap: 150, exact: false });
  expect(found.map(({ told }) => told)).toEqual([
    "number",
    undefined,
    undefined,
    "name",
    "name",
    undefined,
  ]);
});
