/*
 * Checks which earlier VAT rhythm formerCalendar remembers when the quarters that followed the
 * simplified regime by law are replaced by a rhythm somebody chose. It works on plain objects,
 * without a database; the cast leaves out the settings that this path doesn't read.
 */
import { expect, test } from "vitest";
import { formerCalendar } from "./former-choices";
import type { StoredSettings } from "./settings";

test("a rhythm chosen after the simplified regime begins where it ended, or earlier if it was a mistake", () => {
  const simplified = { was: "SIMPLIFIE", on: "2027-01-02", until: "2027-01-01" } as const;
  const closing = { closing_month: 12, closing_day: 31 };
  const stored = {
    ...closing,
    regime_tva: "TRIMESTRIEL",
    today: "2027-01-09",
    simplifiedVatEnds: "2027-01-01",
    metadata: { former: { regime_tva: simplified } },
  } as unknown as StoredSettings;
  const chosen = { ...closing, regime_tva: "MENSUEL" } as const;
  // Nobody chose TRIMESTRIEL: it follows SIMPLIFIE, whose last day equals simplifiedVatEnds. It is
  // therefore passed over, and the simplified regime stays the former choice with its own end,
  // 2027-01-01, not today's date.
  expect(formerCalendar(stored, chosen).regime_tva).toEqual(simplified);
  // A null day differs from one left out: it clears until, so the simplified regime keeps its
  // place but no longer has a day up to which it was right.
  const corrected = formerCalendar(stored, { ...chosen, regime_tva_depuis: null });
  expect(corrected.regime_tva).toEqual({ ...simplified, until: undefined });
});
