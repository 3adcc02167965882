/*
 * Draws a dialog with a search field over a list, and a plain row that callers can fill it with.
 * The caller supplies items, filter and row; the dialog keeps just the typed query and picks
 * between the list and one message.
 */
import { createSignal, For, type JSX, Match, Switch } from "solid-js";
import { TolvoDialog } from "../../kit/dialog/tolvo-dialog";
import { TolvoSearchField } from "../../kit/text-field/tolvo-search-field";

interface SearchableRestoreDialogProps<Item> {
  title: string;
  placeholder: string;
  items: readonly Item[];
  loading?: boolean | undefined;
  emptyText: string;
  /**
   * Gets the whole list and the query as typed, so trimming and case are the caller's matter.
   */
  filter: (items: readonly Item[], query: string) => readonly Item[];
  row: (item: Item) => JSX.Element;
}

/** Brings back what was put away: a list to search, with a button for each item. */
export function SearchableRestoreDialog<Item>(props: SearchableRestoreDialogProps<Item>) {
  const [query, setQuery] = createSignal("");
  const kept = () => props.filter(props.items, query());
  // The first condition that holds wins, so the order counts: a list still loading may be empty
  // too and must not be called so, and an empty list would otherwise read as a search without
  // results.
  return (
    <TolvoDialog lang="fr" title={props.title} variant="picker" fit>
      <TolvoSearchField label={props.placeholder} value={query()} onSearch={setQuery} />
      <Switch fallback={<For each={kept()}>{(item) => props.row(item)}</For>}>
        <Match when={props.loading}>
          <p class="tolvo-canon-message">Chargement...</p>
        </Match>
        <Match when={props.items.length === 0}>
          <p class="tolvo-canon-message">{props.emptyText}</p>
        </Match>
        <Match when={kept().length === 0}>
          <p class="tolvo-canon-message">Aucun résultat</p>
        </Match>
      </Switch>
    </TolvoDialog>
  );
}

/** One item of the list, with what can be done with it. */
export function RestoreRow(props: { label: string; description: string; children: JSX.Element }) {
  return (
    <div class="tolvo-canon-fieldrow">
      <div class="tolvo-canon-fieldrow-text">
        <div class="tolvo-canon-fieldrow-label">{props.label}</div>
        <div class="tolvo-canon-fieldrow-desc">{props.description}</div>
      </div>
      {props.children}
    </div>
  );
}
