/*
 * Draws the search bar of one viewer's find: the field, a counter and the buttons. It keeps no
 * state of its own; text, position and matches come from the `FileFind`, and typing, keys and
 * clicks go back to it. Typing searches anew from the first match, while the buttons step through
 * what was found. The field is handed over through `setInput`, so that `focus` can put the cursor
 * there.
 */
import { Portal } from "solid-js/web";
import { useI18n } from "../../i18n/ui";
import { Icon } from "../../kit/icons/icon";
import type { FileFind } from "./file-find";
import "./find-bar.css";

export function FileSearchBar(props: { find: FileFind }) {
  const { t } = useI18n();
  const { find } = props;
  // The index begins at 0, so the third of seven matches reads "3/7". Without matches it is 0 as
  // well, which would read "1/0".
  const counter = () => (find.count() > 0 ? `${find.index() + 1}/${find.count()}` : "0/0");
  // Solid passes events such as `pointerdown` from a portal on to the component's parents; a press
  // on the bar must not reach them.
  const stop = (event: Event) => event.stopPropagation();
  return (
    <Portal>
      <search
        class="file-find"
        style={{ top: `${find.pos().top}px`, right: `${find.pos().right}px` }}
        onPointerDown={stop}
      >
        <Icon name="magnifying-glass" size="small" />
        <input
          ref={find.setInput}
          type="text"
          placeholder={t("ui.fileSearch.placeholder")}
          aria-label={t("ui.fileSearch.placeholder")}
          value={find.query()}
          onInput={(event) => find.setQuery(event.currentTarget.value)}
          onKeyDown={find.onInputKeyDown}
        />
        <output>{counter()}</output>
        <button
          type="button"
          class="tolvo-canon-iconbtn file-find-previous"
          data-variant="ghost"
          aria-label={t("ui.fileSearch.previousMatch")}
          disabled={find.count() === 0}
          onClick={() => find.next(-1)}
        >
          <Icon name="chevron-down" size="small" />
        </button>
        <button
          type="button"
          class="tolvo-canon-iconbtn"
          data-variant="ghost"
          aria-label={t("ui.fileSearch.nextMatch")}
          disabled={find.count() === 0}
          onClick={() => find.next(1)}
        >
          <Icon name="chevron-down" size="small" />
        </button>
        <button
          type="button"
          class="tolvo-canon-iconbtn"
          data-variant="ghost"
          aria-label={t("ui.fileSearch.close")}
          onClick={find.close}
        >
          <Icon name="close-small" size="small" />
        </button>
      </search>
    </Portal>
  );
}
