/*
 * Compares the running version with the one stored as last seen and, after an update, fetches the
 * changelog and opens the notes in between as a dialog. The first effect decides once per start,
 * when both the stored record and the settings are ready, and passes the notes on through the
 * `news` signal. The second waits until no dialog is open, then marks the version as seen and
 * shows them.
 */
import { createEffect, createSignal, onCleanup, untrack } from "solid-js";
import { createStore } from "solid-js/store";
import { usePlatform } from "../../foundation/platform/context";
import { useSettings } from "../../foundation/settings/context";
import { persisted } from "../../foundation/storage/persisted";
import { createSimpleContext } from "../../kit/context";
import { useDialog } from "../../kit/dialog/stack";
import { loadReleaseHighlights, type ReleaseHighlight, releaseNotesLatestUrl } from "./changelog";
import { DialogReleaseNotes } from "./dialog";

/** The window has just come up: it is looked at before something lies over it. */
const REST_MS = 500;

/** Tells once, after an update, what the new release brought. */
export const { provider: HighlightsProvider, use: useHighlights } = createSimpleContext({
  name: "Highlights",
  gate: false,
  init: () => {
    const platform = usePlatform();
    const settings = useSettings();
    const dialog = useDialog();
    const [seen, setSeen, , ready] = persisted(
      "highlights.v1",
      createStore<{ version?: string }>({}),
    );
    const [from, setFrom] = createSignal<string>();
    const [news, setNews] = createSignal<readonly ReleaseHighlight[]>([]);
    const { version } = platform;
    const to = () => from() && version;
    const markSeen = () => setSeen("version", version);

    async function read(address: string | undefined, signal: AbortSignal): Promise<unknown> {
      if (!address) return undefined;
      const headers = { Accept: "application/json" };
      const response = await platform.fetch(address, { headers, signal });
      // A refused request gives undefined, so `look` goes on to the second address. A failed
      // connection or broken JSON rejects instead, which ends the look with nothing marked.
      return response.ok ? response.json() : undefined;
    }

    /** Nothing is marked as seen before something could be shown: the next start tries again. */
    async function look(previous: string, signal: AbortSignal) {
      const address = platform.releaseNotesUrl;
      const changelog =
        (await read(address, signal)) || (await read(releaseNotesLatestUrl(address), signal));
      if (!changelog || signal.aborted) return;
      const highlights = loadReleaseHighlights(changelog, version, previous);
      if (highlights.length === 0) {
        markSeen();
        return;
      }
      const rest = setTimeout(() => setNews(highlights), REST_MS);
      signal.addEventListener("abort", () => clearTimeout(rest));
    }

    let started = false;
    createEffect(() => {
      if (!ready() || !settings.ready()) return;
      // Read here, the setting becomes a dependency: when it changes later, the cleanup below
      // aborts the look and empties the news, and `started` keeps a second look from beginning.
      const isWanted = settings.general.releaseNotes();
      if (started) return;
      started = true;
      // Untracked, so that `markSeen`, which writes this field, doesn't run the effect again.
      const previous = untrack(() => seen.version);
      if (previous === version) return;
      if (previous) setFrom(previous);
      if (!previous || !isWanted) {
        markSeen();
        return;
      }
      const end = new AbortController();
      onCleanup(() => {
        end.abort();
        setNews([]);
      });
      look(previous, end.signal).catch(() => {});
    });

    // Never in place of a dialog in which the user may be writing.
    createEffect(() => {
      const highlights = news();
      if (highlights.length === 0 || dialog.active) return;
      // Emptied so that this effect finds nothing to show a second time once the dialog has
      // closed.
      setNews([]);
      markSeen();
      dialog.show(() => <DialogReleaseNotes highlights={highlights} />);
    });

    return { ready, from, to, last: () => seen.version, markSeen };
  },
});
