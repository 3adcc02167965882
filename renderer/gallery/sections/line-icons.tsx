/*
 * Lets the reader search the outline icons by name and shows the matches at three sizes. Typing
 * updates the search signal, and the heading and the grid both follow because they call the same
 * derived function.
 */
import { createSignal, For } from "solid-js";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { outlineIconNames, resolveIcon } from "../../kit/icons/outline-icons";
import { TolvoTextInput } from "../../kit/text-field/tolvo-text-input";
import type { Section } from "../section";
import "./icons.css";

function LineIcons() {
  const [search, setSearch] = createSignal("");
  // A plain function, not a memo, so the heading and the grid each run the filter for themselves
  // when the search changes. A name that resolveIcon can't resolve is dropped by flatMap, which
  // keeps the count equal to the number of figures.
  const found = () => {
    // Case and hyphens in the query are ignored, so "Arrow-Left" is looked up as "arrowleft". An
    // empty query matches all names.
    const words = search().toLowerCase().replaceAll("-", "");
    return outlineIconNames()
      .filter((name) => name.toLowerCase().includes(words))
      .flatMap((name) => resolveIcon(name) ?? []);
  };
  return (
    <>
      <TolvoTextInput
        aria-label="Search"
        placeholder="Search"
        value={search()}
        onInput={(event) => setSearch(event.currentTarget.value)}
      />
      <h2>{found().length} icons</h2>
      <div class="icons-grid">
        <For each={found()}>
          {(name) => (
            <figure>
              <div>
                <OutlineIcon name={name} size={14} />
                <OutlineIcon name={name} />
                <OutlineIcon name={name} size={24} />
              </div>
              <figcaption>{name}</figcaption>
            </figure>
          )}
        </For>
      </div>
    </>
  );
}

export default { title: "Line icons", component: LineIcons } satisfies Section;
