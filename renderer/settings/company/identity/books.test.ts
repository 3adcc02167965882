/*
 * Pins down how rows from the books become form values, how form values become arguments for the
 * books, and how plans, backup ages and file names are worded. The cases dwell on the difference
 * between null, an empty string and a value left out, since each of them means something else to
 * the books.
 */
import { expect, test } from "vitest";
import {
  backupAge,
  entriesFileName,
  fiscalArgs,
  fiscalConfigOf,
  identityArgs,
  identityOf,
  plannedAnew,
  usualFiscalConfig,
} from "./books";

test("what the books leave open is as usual, no fund is none, and no VAT means the exemption", () => {
  // The nulls here don't all end up alike: regime_fiscal falls back to the usual RSI,
  // caisse_retraite becomes an empty string, and ventes_exonerees becomes false. With a_employe
  // true and no end date, staffUntil is empty rather than undefined.
  const config = fiscalConfigOf({
    regime_imposition: "IS",
    regime_fiscal: null,
    categorie_activite: "BIC",
    caisse_retraite: null,
    assujetti_tva: false,
    regime_tva: "FRANCHISE",
    tva_depuis: null,
    closing_month: 6,
    regime_imposition_avant: "IR",
    regime_imposition_depuis: "2026-01-01",
    regime_fiscal_avant: null,
    regime_fiscal_depuis: null,
    categorie_activite_avant: null,
    categorie_activite_depuis: null,
    exercice_depuis: "2026-07-01",
    fin_franchise: "2026-10-14",
    salaries_jusqu_au: null,
    a_employe: true,
    regime_tva_avant: "MENSUEL",
    regime_tva_depuis: null,
    fin_tva_simplifiee: "2027-01-01",
    closing_month_avant: null,
    closing_depuis: null,
    zone_geo: "france_continentale",
    ventes_exonerees: null,
  });
  // toEqual ignores keys whose value is undefined, so formerReturn, formerActivity and
  // formerClosing needn't be listed.
  expect(config).toEqual({
    ...usualFiscalConfig,
    caisseRetraite: "",
    closingMonth: 6,
    regimeTva: "FRANCHISE",
    formerTax: "IR",
    taxSince: "2026-01-01",
    returnSince: "",
    activitySince: "",
    yearSince: "2026-07-01",
    staffUntil: "",
    vatSince: "",
    franchiseEnded: "2026-10-14",
    exemptSales: false,
    formerRegime: "MENSUEL",
    regimeSince: "",
    simplifiedVatEnds: "2027-01-01",
    closingSince: "",
  });
  // The flag is derived from the regime FRANCHISE, not carried over from the row.
  expect(fiscalArgs("552100554", config)).toMatchObject({ assujetti_tva: false });
});

test("an emptied field goes out empty, so that its old text doesn’t come back", () => {
  const identity = {
    ...identityOf("552100554"),
    name: "Atelier",
  };
  // The emptied manager must arrive as "" and not be missing, while a capital of 0 goes out as
  // null. The empty creation date becomes undefined, which toEqual passes over.
  expect(identityArgs({ ...identity, manager: "" })).toEqual({
    siren: "552100554",
    name: "Atelier",
    adresse: "",
    forme_juridique: "",
    forme_juridique_depuis: "",
    dirigeant: "",
    capital: null,
    ville_rcs: "",
  });
});

// Counts of zero are left out of the text, and exercises are counted by the length of their list.
test.each([
  [{ obligations_deleted: 3, obligations_created: 0, exercises: [{}] }, "3 supprimées, 1 exercice"],
  [{ obligations_deleted: 0, obligations_created: 0, exercises: [] }, ""],
])("a new calendar of %j is told as %j", (answer, text) => {
  expect(plannedAnew(answer)).toBe(text);
});

test.each([
  [23, "Aujourd'hui"],
  [30, "Hier"],
  [72, "Il y a 3 jours"],
])("a backup of %i hours ago: %s", (hours, text) => {
  // A fixed now keeps the result independent of the day the test runs. 23 hours before noon falls
  // on the previous date, yet it still counts as today, because full 24-hour spans are counted and
  // not calendar days; 30 hours make one such span and 72 make three.
  const now = Date.parse("2026-03-01T12:00:00Z");
  expect(backupAge(new Date(now - hours * 3_600_000).toISOString(), now)).toBe(text);
  expect(backupAge(null)).toBe("Aucune");
});

test("the entries of an exercise are in a file with its closing day", () => {
  expect(entriesFileName("123456789", "2024-12-31", false)).toBe("123456789FEC20241231.txt");
  expect(entriesFileName("123456789", "2024-12-31", true)).toBe("123456789FEC20241231.zip");
});
