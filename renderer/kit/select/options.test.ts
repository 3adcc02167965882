/*
 * Pins down how typed text leads to options: which ones a search keeps, which one of them is
 * meant, where letters typed in a list lead, and how a long account number is cut to a known one.
 * The functions are called directly, without a list on the screen.
 */
import { expect, test } from "vitest";
import { accountMeant, findByLetters, meantBy, searchFor } from "./options";

test("a search finds texts in any case and without accents", () => {
  const options = ["Écritures", "Relevés", "Factures", "Loyer \u22121\u202f380,50"];
  // A blank query gives no filter at all, and Boolean then keeps each text that isn't empty.
  const search = (query: string) =>
    options.filter(searchFor(query, (option) => [option]) ?? Boolean);
  expect(search("  ")).toEqual(options);
  expect(search("ECRI")).toEqual(["Écritures"]);
  expect(search(" relevé ")).toEqual(["Relevés"]);
  // The option has a true minus sign and a narrow no-break space. The queries drop them, or use a
  // hyphen, a plain space or a point, and still have to find it.
  for (const amount of ["1380", "-1 380,5", "1380.50"]) {
    expect(search(amount)).toEqual(["Loyer \u22121\u202f380,50"]);
  }
  expect(search("zzz")).toEqual([]);
});

test("words are found in any order, and what has them as they were typed is meant first", () => {
  const options = ["Cession d’une vente", "Ventes de marchandises", "Vente de matériel", "Loyers"];
  // The length serves as a second text: "Ventes de marchandises" has 22 characters, so "22 VENTE"
  // finds it by both texts together.
  const texts = (option: string) => [option, `${option.length}`];
  const search = (query: string) => options.filter(searchFor(query, texts) ?? Boolean);
  const meant = (query: string) => options.find(meantBy(query, texts, options) ?? Boolean);
  for (const query of ["vente de mar", "marchandises ventes", "22 VENTE"]) {
    expect(search(query)).toEqual(["Ventes de marchandises"]);
    expect(meant(query)).toBe("Ventes de marchandises");
  }
  expect(search("vente de m")).toEqual(options.slice(1, 3));
  expect(meant("vente de m")).toBe("Vente de matériel");
  // Two names begin with "vente", and the earlier one wins; "Cession d’une vente" stands before
  // both but merely holds the word.
  expect(meant("vente")).toBe("Ventes de marchandises");
});

test("letters lead to the next text that begins with them, or has a word that does", () => {
  const months = ["Janvier", "Juin", "Juillet", "Août"];
  expect(findByLetters(months, "j", -1)).toBe(0);
  expect(findByLetters(months, "j", 0)).toBe(1);
  // A repeated letter counts as one: the walk starts after place 2, passes "Août" and comes round
  // to "Janvier".
  expect(findByLetters(months, "jjj", 2)).toBe(0);
  expect(findByLetters(months, "juil", 1)).toBe(2);
  expect(findByLetters(months, "aout", 0)).toBe(3);
  expect(findByLetters(months, "x", 0)).toBe(-1);
  // Typed one by one from the start of the list: S, SA, SAS.
  const forms = ["SARL", "SASU", "SAS", "SA"];
  expect(findByLetters(forms, "sas", 3)).toBe(2);
  expect(findByLetters(forms, "sasu", 2)).toBe(1);
  const vehicles = ["Véhicule de tourisme", "Véhicule utilitaire léger", "Urbain"];
  expect(findByLetters(vehicles, "utilitaire l", 0)).toBe(1);
  // Beginnings of texts are tried on the whole list first, so "Urbain" wins over the nearer
  // "utilitaire".
  expect(findByLetters(vehicles, "u", 0)).toBe(2);
  expect(findByLetters(vehicles, "tilitaire", 0)).toBe(-1);
});

test("an account is found as another program writes it", () => {
  const known = new Set(["101", "1061", "411", "4111", "512"]);
  // Digits are cut from the end until a known account is left: 411100, 41110, then 4111. For
  // 280000 even 280 is unknown, so it comes back as typed.
  const meant = ["411000", "411 100", "101300", "106100", "280000", "Clients"].map((typed) =>
    accountMeant(typed, known),
  );
  expect(meant).toEqual(["411", "4111", "101", "1061", "280000", "Clients"]);
});
