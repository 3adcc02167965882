/*
 * Shows a search field above a grid of icon buttons and hands the chosen name to onSelect. It
 * keeps only the query; which icon is pressed follows from the value that the parent passes.
 */
import { createSignal, For } from "solid-js";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { outlineIconNames, resolveIcon } from "../../kit/icons/outline-icons";
import { findsWords, wordsText } from "../../kit/plain-text";
import { TolvoSearchField } from "../../kit/text-field/tolvo-search-field";
import "./icon-picker.css";

/**
 * Limits how many buttons are drawn at once; a narrower search reaches the others.
 */
const SHOWN = 200;

/** Every icon that a view can wear, by the words of its name. */
export function IconPicker(props: {
  value?: string | undefined;
  onSelect: (name: string) => void;
}) {
  const [query, setQuery] = createSignal("");
  // Built once for each picker. A blank goes between a small and a capital letter, so "FileText"
  // is found by "text" as a word.
  const all = outlineIconNames().map((name) => ({
    name,
    words: wordsText(name.replace(/([a-z])([A-Z])/g, "$1 $2")),
  }));
  const found = () => {
    const isFound = findsWords(query());
    // Cut after filtering, so matches from the whole list can appear.
    return all.filter(({ words }) => isFound(words)).slice(0, SHOWN);
  };
  return (
    <div class="icon-picker">
      <TolvoSearchField label="Rechercher une icône..." value={query()} onSearch={setQuery} />
      <div class="icon-picker-grid">
        <For each={found()} fallback={<p class="tolvo-canon-message">Aucun résultat</p>}>
          {({ name }) => (
            <TolvoIconButton
              icon={resolveIcon(name) ?? "file"}
              aria-label={name}
              title={name}
              aria-pressed={props.value === name}
              onClick={() => props.onSelect(name)}
            />
          )}
        </For>
      </div>
    </div>
  );
}
