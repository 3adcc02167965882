/*
 * Loads a view's file, reads the header from its content and shows title, folder and path as a
 * sheet. The path drives the load, the loaded content drives the reading, and the header signal
 * decides between the sheet and the waiting or failed state.
 */
import { createEffect, createSignal, Show } from "solid-js";
import type { ViewHeader } from "../../../platform/accounting/records/view-header";
import { readFrontmatter } from "../../analytics/files/frontmatter";
import { PlaceState } from "../../kit/place-state/place-state";
import { useFile } from "../../state/files/context";
import { getFilename } from "../../sync/requests/path-names";
import { FactSheet } from "./fact-sheet";

interface AnalyticsScreenProps {
  /** Of the view's file, below the company's folder. */
  readonly path: string;
}

/** What a view's file says of itself. */
export function AnalyticsFacts(props: AnalyticsScreenProps) {
  const file = useFile();
  createEffect(() => void file.load(props.path));
  const state = () => file.get(props.path);
  const [header, setHeader] = createSignal<Pick<ViewHeader, "title" | "folder">>();
  // Only undefined means not loaded yet; an empty file is still read. When the reading fails, the
  // header has a title but no folder, so the sheet gets undefined for "Dossier".
  createEffect(() => {
    const content = state()?.content?.content;
    if (content === undefined) return;
    // Its name is all that a file with a broken header tells.
    readFrontmatter(content).then(setHeader, () => setHeader({ title: getFilename(props.path) }));
  });
  return (
    <Show
      when={header()}
      fallback={
        <PlaceState
          state={state()?.error ? "failed" : "waiting"}
          message={state()?.error ?? "Chargement..."}
        />
      }
    >
      {(told) => (
        <FactSheet
          title={told().title}
          facts={[
            ["Dossier", told().folder],
            ["Fichier", props.path],
          ]}
        />
      )}
    </Show>
  );
}
