import type { BooksRoad, ToolCalls } from "./calls/tool-calls";
import type { CompanyMemory } from "./company-memory";
import type { Queries } from "./queries/queries";

/** What every read and change of the company's books stands on. */
export interface Books {
  readonly road: BooksRoad;
  readonly calls: ToolCalls;
  readonly company: CompanyMemory;
  readonly queries: Queries;
}
