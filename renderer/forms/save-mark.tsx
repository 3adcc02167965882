import { Match, Switch } from "solid-js";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { isTextUnsaved } from "../kit/text-field/unsaved-text";
import type { SaveState } from "./draft";
import "./save-mark.css";

interface SavedByItself {
  state: () => SaveState | undefined;
  retry: () => void;
}

/** For the head of a tab: says that what was entered is kept, and what isn't. */
export function SaveMark(props: { of: readonly SavedByItself[] }) {
  const isAny = (state: SaveState) => props.of.some((record) => record.state() === state);
  const retry = () => {
    for (const record of props.of) if (record.state() === "failed") record.retry();
  };
  return (
    <span class="save-mark" role="status">
      <Switch>
        <Match when={isAny("saving")}>
          <span class="save-mark-saving">Enregistrement...</span>
        </Match>
        <Match when={isAny("failed")}>
          <span class="save-mark-failed">Non enregistré</span>
          <button type="button" class="tolvo-canon-link" onClick={retry}>
            Réessayer
          </button>
        </Match>
        <Match when={isAny("saved") && !isTextUnsaved()}>
          <OutlineIcon name="check" size={14} />
          Enregistré
        </Match>
      </Switch>
    </span>
  );
}
