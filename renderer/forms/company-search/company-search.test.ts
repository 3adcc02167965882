/*
 * Checks the identity rules and the register search against a stubbed `fetch`, so no request
 * leaves the test. The stub notes the `q` of each request in `asked` and replies through `answer`,
 * which a test may replace. Both are reset before each test; globals and timers are restored after
 * it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { computeTvaIntra, inferCategorieActivite, mapFormeJuridique, usualTaxes } from "./identity";
import { createDebouncedCompanySearch, searchCompanies } from "./search";

const asked: string[] = [];
let answer: (query: string) => Promise<Response>;

beforeEach(() => {
  asked.length = 0;
  answer = async () => Response.json({ results: [] });
  vi.stubGlobal("fetch", (url: string) => {
    const query = new URL(url).searchParams.get("q") ?? "";
    asked.push(query);
    return answer(query);
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("identity follows the public rules", () => {
  // 93 % 97 is 93 and (12 + 3 * 93) % 97 is 0, so the key is padded to "00". Eight digits give no
  // number.
  expect(["000000093", "000000000", "12345678"].map(computeTvaIntra)).toEqual([
    "FR00000000093",
    "FR12000000000",
    undefined,
  ]);
  expect(["86.21Z", "6920Z", "47.11A", undefined].map(inferCategorieActivite)).toEqual([
    "BNC",
    "BNC",
    "BIC",
    "BIC",
  ]);
  // The activity isn't 68.20A: the franchise comes from the legal form alone.
  expect(usualTaxes("6540", "68.20B")).toEqual({
    regimeImposition: "IR",
    categorieActivite: "SCI",
    regimeTva: "FRANCHISE",
  });
  expect(["5720", "5498", "7346", undefined].map(mapFormeJuridique)).toEqual([
    "SASU",
    "EURL",
    undefined,
    undefined,
  ]);
});

test("an entry of the register becomes a company, with its first natural person as manager", async () => {
  const entry = {
    siren: "552100554",
    nom_complet: null,
    nom_raison_sociale: "MOULINS DUPONT",
    siege: { siret: "55210055400013", geo_adresse: "1 rue du Port, Brest" },
    dirigeants: [
      { type_dirigeant: "personne morale", nom: "HOLDING" },
      { type_dirigeant: "personne physique", prenoms: "Anne", nom: "DUPONT" },
    ],
  };
  // The full query finds nothing, which makes the search ask again with its first word only.
  answer = async (query) => Response.json({ results: query === "moulins" ? [entry] : [] });
  expect(await searchCompanies("moulins dupond")).toMatchObject([
    {
      denomination: "MOULINS DUPONT",
      adresse: "1 rue du Port, Brest",
      nomGerant: "Anne DUPONT",
    },
  ]);
  expect(asked).toEqual(["moulins dupond", "moulins"]);
  expect(await searchCompanies("  ab ")).toEqual([]);
});

test("only the text typed last is looked up, and nothing comes after the end", async () => {
  vi.useFakeTimers();
  answer = async (query) => Response.json({ results: [{ siren: "1", nom_complet: query }] });
  const search = createDebouncedCompanySearch();
  const first = search.search("abc");
  const second = search.search("abcd");
  // Exactly the default delay. The first promise was resolved with an empty list as soon as the
  // second search began, so "abc" is never asked.
  await vi.advanceTimersByTimeAsync(400);
  expect([await first, (await second)[0]?.denomination, asked]).toEqual([[], "abcd", ["abcd"]]);
  const last = search.search("abcde");
  // Resolves the waiting search at once, without the fake clock moving on.
  search.dispose();
  expect(await last).toEqual([]);
});

test("a register that can't be reached isn't one that knows nobody", async () => {
  const search = createDebouncedCompanySearch(0);
  await search.search("moulins");
  expect(search.noResult()).toContain("Aucun résultat");
  answer = () => Promise.reject(new TypeError("Failed to fetch"));
  await search.search("moulins");
  expect(search.noResult()).toContain("ne répond pas");
});
