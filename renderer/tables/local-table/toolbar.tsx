import { type ParentProps, Show } from "solid-js";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import "./local-table.css";

interface TableToolbarProps extends ParentProps {
  /** Without it there is nothing to search in. */
  readonly search?: string | undefined;
  readonly onSearch: (text: string) => void;
  readonly placeholder?: string | undefined;
  /** "12 opérations" */
  readonly count: string;
  /** Whether a search or filters hide rows. */
  readonly isNarrowed: boolean;
  readonly onReset: () => void;
}

/** What stands above a table: the search, how many rows there are, and its buttons at the end. */
export function TableToolbar(props: TableToolbarProps) {
  const placeholder = () => props.placeholder ?? "Rechercher...";
  return (
    <div class="tolvo-local-table-toolbar">
      <Show when={props.search !== undefined}>
        <div class="tolvo-canon-search" data-density="compact">
          <OutlineIcon name="search" />
          <input
            type="search"
            placeholder={placeholder()}
            aria-label={placeholder()}
            value={props.search}
            onInput={(event) => props.onSearch(event.currentTarget.value)}
          />
        </div>
      </Show>
      <output class="tolvo-local-table-count">{props.count}</output>
      <Show when={props.isNarrowed}>
        <TolvoButton variant="ghost" size="small" onClick={props.onReset}>
          Réinitialiser
        </TolvoButton>
      </Show>
      <div class="tolvo-local-table-end">{props.children}</div>
    </div>
  );
}
