/*
 * Shows the episodes of a session in sections, one for each return or day, in the order in which
 * they first appear. Section names are derived from the episodes, and each section filters the
 * episodes again by its name, so that both follow the props as the agent works. Undoing is left to
 * `takeBack`, which is handed down to the rows untouched.
 */
import { createMemo, For, Show } from "solid-js";
import { formatDay, isDay } from "../../../platform/accounting/records/days";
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

/** A return, else a day. */
const sectionOf = ({ scope, day = "" }: ActivityEpisode) => scope?.label ?? day;

/** A return that was only worked for isn't prepared yet. */
function titleOf(scope: string, episodes: readonly ActivityEpisode[]): string {
  // One episode is enough, but it has to hold a declaration that wasn't undone and must not be
  // critical itself. A declaration within a critical episode leaves the title at the bare scope.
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
  const sections = createMemo(() => [...new Set(props.episodes.map(sectionOf))]);
  // Compares by the same `sectionOf` that made the names, so every episode falls into exactly one
  // section.
  const within = (name: string) => props.episodes.filter((episode) => sectionOf(episode) === name);
  const headingOf = (name: string) => {
    // A section's first episode tells whether it stands for a return or a day.
    const [episode] = within(name);
    if (episode?.scope) return titleOf(name, within(name));
    // Days are counted over all episodes, those of returns included; `flatMap` drops the ones
    // without a day.
    const days = new Set(props.episodes.flatMap(({ day }) => day ?? []));
    // A day is named only where there are several. A return and other work of the same day give a
    // plain "Autres activités"; a lone section of a single day gets false, and so no heading.
    return days.size > 1 && isDay(name)
      ? `Autres activités du ${formatDay(name)}`
      : sections().length > 1 && "Autres activités";
  };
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
          <For each={sections()}>
            {(section) => (
              <section data-slot="activity-section">
                <Show when={headingOf(section)}>
                  {(heading) => (
                    <h3>
                      {heading()}
                      <small data-slot="activity-note">
                        {counted(within(section).length, "épisode")}
                      </small>
                    </h3>
                  )}
                </Show>
                <ul>
                  <For each={within(section)}>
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
