/*
 * Asks the public register of companies for a text and turns its entries into
 * `CompanySearchResult`. The answer is read as unknown data: list items that aren't records are
 * dropped, absent values become undefined or empty. The debounced search wraps `searchCompanies`
 * for typing: it delays each request, resolves a replaced one with an empty list, and turns a
 * failure into the message behind `noResult`. Direct callers of `searchCompanies` have to handle
 * its rejections themselves.
 */
import { createSignal } from "solid-js";
import { companySearchUrl } from "../../../bridge/addresses";
import { type Fields, isRecord } from "../../foundation/values";
import { computeTvaIntra, mapFormeJuridique } from "./identity";

/** What the public register tells of a company. */
export interface CompanySearchResult {
  readonly siren: string;
  readonly denomination: string;
  readonly siret?: string | undefined;
  readonly adresse?: string | undefined;
  readonly activitePrincipale?: string | undefined;
  readonly formeJuridique?: string | undefined;
  readonly natureJuridiqueCode?: string | undefined;
  readonly categorieEntreprise?: string | undefined;
  readonly dateCreation?: string | undefined;
  readonly tvaIntra?: string | undefined;
  readonly nomGerant?: string | undefined;
}

/** With fewer nothing is asked. */
export const LEAST_LETTERS = 3;
const RESULTS = 7;
const NOBODY = "Aucun résultat via l'API.";
const NO_ANSWER = "L'annuaire des entreprises ne répond pas. Vérifiez votre connexion à Internet.";

/**
 * The first value that is neither undefined nor null, as a string. An empty string counts as a
 * value and is taken.
 */
const text = (...values: readonly unknown[]) => {
  const first = values.find((value) => value !== undefined && value !== null);
  return first === undefined ? undefined : String(first);
};
const records = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);

function managerOf(entry: Fields): string | undefined {
  return records(entry.dirigeants)
    .filter(({ type_dirigeant }) => type_dirigeant === "personne physique")
    .map(({ prenoms, nom }) => [prenoms, nom].filter(Boolean).join(" "))
    .find(Boolean);
}

function readEntry(entry: Fields): CompanySearchResult {
  const head = isRecord(entry.siege) ? entry.siege : {};
  // Without a number this is empty, and `computeTvaIntra` then gives undefined.
  const siren = text(entry.siren) ?? "";
  const natureJuridiqueCode = text(entry.nature_juridique);
  return {
    siren,
    denomination: text(entry.nom_complet, entry.nom_raison_sociale) ?? "",
    siret: text(head.siret),
    adresse: text(head.adresse, head.geo_adresse),
    activitePrincipale: text(entry.activite_principale),
    formeJuridique: mapFormeJuridique(natureJuridiqueCode),
    natureJuridiqueCode,
    categorieEntreprise: text(entry.categorie_entreprise),
    dateCreation: text(entry.date_creation),
    tvaIntra: computeTvaIntra(siren),
    nomGerant: managerOf(entry),
  };
}

export async function searchCompanies(
  query: string,
  perPage = RESULTS,
): Promise<CompanySearchResult[]> {
  const trimmed = query.trim();
  if (trimmed.length < LEAST_LETTERS) return [];
  const parameters = new URLSearchParams({ q: query, per_page: String(perPage) });
  const response = await fetch(`${companySearchUrl}?${parameters}`);
  // `fetch` resolves on an error status too, and a failure must not pass for an empty result.
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const body: unknown = await response.json();
  const entries = records(isRecord(body) ? body.results : undefined);
  // "moulins dupond" without a hit is asked again as "moulins", which has no further word and so
  // ends there. A first word under three letters gives an empty list unasked.
  const [first = "", ...others] = trimmed.split(/\s+/);
  // The register knows names by their beginning: a second word may be the user's own.
  if (entries.length === 0 && others.length > 0) return searchCompanies(first, perPage);
  return entries.map(readEntry);
}

/** Searches while the user types: only what was typed last gets an answer, the rest an empty one. */
export function createDebouncedCompanySearch(delay = 400) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let giveUpWaiting = () => {};
  // Number of the newest search. A request compares its own with it when it returns, and yields
  // nothing once outdated.
  let latest = 0;
  const [noResult, setNoResult] = createSignal(NOBODY);

  function stopWaiting() {
    clearTimeout(timer);
    giveUpWaiting();
    giveUpWaiting = () => {};
  }

  return {
    /** Why the last search found none. */
    noResult,
    search(query: string): Promise<CompanySearchResult[]> {
      stopWaiting();
      if (query.length < LEAST_LETTERS) return Promise.resolve([]);
      const own = ++latest;
      return new Promise((resolve) => {
        giveUpWaiting = () => resolve([]);
        timer = setTimeout(async () => {
          // The request isn't aborted from here on: its outcome settles the promise, no longer
          // `stopWaiting`.
          giveUpWaiting = () => {};
          // Undefined marks a failure, an empty list a register that found none. The caller gets
          // an empty list for both; only `noResult` tells them apart.
          const found = await searchCompanies(query).catch(() => undefined);
          if (own === latest) setNoResult(found ? NOBODY : NO_ANSWER);
          resolve((own === latest && found) || []);
        }, delay);
      });
    },
    dispose() {
      // Outdates a request already sent, which `stopWaiting` can't reach.
      latest++;
      stopWaiting();
    },
  };
}
