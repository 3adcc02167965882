import type { CompanyMemory } from "./company-memory";

/** Asked at the start of a read; tells at its end whether the answer still counts. */
type StillWanted = () => boolean;

export const sameCompany = (company: CompanyMemory): StillWanted => {
  const asked = company.epoch;
  return () => company.epoch === asked;
};

/** The same for reads that replace each other: only the answer to the newest one counts. */
export function newestFirst(company: CompanyMemory) {
  const newest = new Map<string, StillWanted>();
  return (key: string): StillWanted => {
    const isSameCompany = sameCompany(company);
    newest.set(key, isSameCompany);
    return () => newest.get(key) === isSameCompany && isSameCompany();
  };
}
