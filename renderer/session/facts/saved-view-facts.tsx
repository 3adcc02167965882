import { createEffect, createMemo } from "solid-js";
import { useDatabase } from "../../data/context";
import { viewKey } from "../../data/queries/views";
import type { ViewFilters } from "../../data/tabs";
import type { Fields } from "../../foundation/values";
import { FactSheet } from "./fact-sheet";
import { ViewFacts } from "./view-facts";

interface SavedViewScreenProps {
  readonly name: string;
  readonly title: string;
  readonly filters: ViewFilters;
}

/** Not every view takes filters for its columns. */
const meets = (row: Fields, filters: ViewFilters) =>
  Object.entries(filters).every(([name, value]) => !(name in row) || String(row[name]) === value);

/** Tabs may name it as they name the other views. */
const savedName = (name: string) => (name === "grand-livre" ? "grand_livre" : name);

/** A saved view of the books, read anew whenever they change. */
export function SavedViewFacts(props: SavedViewScreenProps) {
  const database = useDatabase();
  const data = () => database.viewData(viewKey(savedName(props.name), props.filters));
  createEffect(() => void database.loadView(savedName(props.name), props.filters));
  const rows = createMemo(() => {
    const { columns = [], rows: values = [] } = data() ?? {};
    return values
      .map((row) => Object.fromEntries(columns.map((name, index) => [name, row[index]])))
      .filter((row) => meets(row, props.filters));
  });
  return (
    <div data-component="view-facts">
      <FactSheet title={props.title} note={Object.values(props.filters).join(" · ")} />
      <ViewFacts columns={data()?.columns ?? []} rows={rows()} error={data()?.error} />
    </div>
  );
}
