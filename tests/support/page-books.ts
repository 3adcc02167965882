/** What the module `renderer/data/testing/two-companies.ts` offers to a test that looks at its page. */
export interface PageBooks {
  createCompany(siren: string): Promise<Company>;
  /** Everybody in the books of all companies. */
  names(companies: readonly Company[]): Promise<string[]>;
  /** Reads and changes at once, as an open screen does. */
  work(company: Company): Promise<{ done: boolean; error?: string }>;
  switchAtRandom(companies: readonly Company[], times: number): Promise<Report>;
}

export interface Company {
  readonly siren: string;
  readonly directory: string;
  /** Ids of its periods. */
  readonly periods: readonly string[];
}

export interface Change {
  readonly name: string;
  readonly done: boolean;
  readonly error?: string;
}

interface Report {
  readonly made: readonly Change[];
  /** Rows that a screen of another company showed. */
  readonly strangers: readonly string[];
  readonly shown: number;
}

declare global {
  interface Window {
    books: PageBooks;
  }
}
