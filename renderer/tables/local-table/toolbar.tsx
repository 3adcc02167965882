import { type ParentProps, Show } from "solid-js";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoSearchField } from "../../kit/text-field/tolvo-search-field";
import { goToRows } from "../search-and-rows";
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
  function onKeyDown(event: KeyboardEvent & { currentTarget: HTMLElement }) {
    if (event.key !== "ArrowDown" || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    goToRows(event.currentTarget);
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the search inside takes the key
    <div class="tolvo-local-table-toolbar" onKeyDown={onKeyDown}>
      <Show when={props.search !== undefined}>
        <TolvoSearchField
          density="compact"
          label="Rechercher dans le tableau"
          placeholder={props.placeholder ?? "Rechercher..."}
          value={props.search ?? ""}
          onSearch={props.onSearch}
        />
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
