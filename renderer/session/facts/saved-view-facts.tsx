/*
 * Shows a named view under its title, with the filter values as a note. The filters are used
 * twice: they go along as parameters when the view is loaded, then narrow the loaded rows on the
 * columns they name.
 */
import { createMemo } from "solid-js";
import type { ViewFilters } from "../../data/tabs";
import type { Fields } from "../../foundation/values";
import { FactSheet } from "./fact-sheet";
import { ViewFacts } from "./view-facts";
import { createWholeView } from "./whole-view";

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

export function SavedViewFacts(props: SavedViewScreenProps) {
  // Passed as a function so that a change of name or filters is noticed and loads the other view.
  const view = createWholeView(() => ({ name: savedName(props.name), params: props.filters }));
  // Values are compared as text, so the filter "2025" matches the number 2025. A filter whose name
  // is no column of the row is passed over.
  const rows = createMemo(() => view.rows().filter((row) => meets(row, props.filters)));
  return (
    <div data-component="view-facts">
      <FactSheet title={props.title} note={Object.values(props.filters).join(" · ")} />
      <ViewFacts columns={view.columns()} kinds={view.kinds()} rows={rows()} error={view.error()} />
    </div>
  );
}
