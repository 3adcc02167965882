import { createMemo, For, Show } from "solid-js";
import { counted } from "../../foundation/plural";
import {
  TolvoBreadcrumb,
  TolvoWorkHead,
  TolvoWorkScreen,
  TolvoWorkScreenScroll,
  TolvoWorkScreenSurface,
} from "../../kit/work-screen/work-screen";
import type { ActivityEpisode } from "../episodes/episodes";
import { EpisodeRow } from "./rows";
import type { TakeBack } from "./take-back";
import "./activity-list.css";

interface ActivityListProps {
  readonly episodes: readonly ActivityEpisode[];
  readonly takeBack: TakeBack;
}

/** A return that was only worked for isn't prepared yet. */
function titleOf(scope: string, episodes: readonly ActivityEpisode[]): string {
  if (!scope) return "Autres activités";
  const isPrepared = episodes.some(
    ({ events, tone }) =>
      tone !== "critical" &&
      events.some(({ typology, isUndone }) => typology === "declarations" && !isUndone),
  );
  return isPrepared ? `${scope} préparée` : scope;
}

/** What the agent did to the books in a session, each change with a way to take it back. */
export function ActivityList(props: ActivityListProps) {
  // Names stay the same while the agent works on, and so do the rows below them.
  const scopes = createMemo(() => [
    ...new Set(props.episodes.map(({ scope }) => scope?.label ?? "")),
  ]);
  const within = (name: string) =>
    props.episodes.filter(({ scope }) => (scope?.label ?? "") === name);
  return (
    <TolvoWorkScreen>
      <TolvoWorkScreenSurface>
        <TolvoWorkHead>
          <TolvoBreadcrumb>
            <span class="tolvo-canon-breadcrumb-leaf">Activité</span>
          </TolvoBreadcrumb>
          <Show when={props.episodes.length > 0}>
            <small data-slot="activity-note">{counted(props.episodes.length, "épisode")}</small>
          </Show>
        </TolvoWorkHead>
        <TolvoWorkScreenScroll>
          <For each={scopes()}>
            {(scope) => (
              <section data-slot="activity-section">
                <Show when={scopes().length > 1 || scope}>
                  <h3>
                    {titleOf(scope, within(scope))}
                    <small data-slot="activity-note">
                      {counted(within(scope).length, "épisode")}
                    </small>
                  </h3>
                </Show>
                <ul>
                  <For each={within(scope)}>
                    {(episode) => <EpisodeRow episode={episode} takeBack={props.takeBack} />}
                  </For>
                </ul>
              </section>
            )}
          </For>
        </TolvoWorkScreenScroll>
      </TolvoWorkScreenSurface>
    </TolvoWorkScreen>
  );
}
