/*
 * Lists the rows of a source by date, each with a title, a formatted figure and a coloured tag for
 * its state. A memo finds the written columns, turns rows into items and sorts them. Dates are
 * formatted only in the markup, so the sort sees the text as the source holds it.
 */
import { createMemo, For, Show } from "solid-js";
import { TolvoTag } from "../../kit/tag/tag";
import type { Tone } from "../../kit/tone";
import { formatDisplay } from "../../tables/date-field/days";
import { useSource } from "../sources/contexts";
import { formatMetricValue } from "../sources/figures";
import { SourceContent } from "../sources/source-content";
import "./timeline.css";

/** The first word that a state contains gives its tone. */
const tones: readonly (readonly [RegExp, Tone])[] = [
  [/retard|réviser/, "critical"],
  [/préparer|30/, "warning"],
  [/déposée|soumise|confirmée/, "success"],
  [/60|90/, "info"],
];
/**
 * The order of the patterns decides: a state with both "déposée" and "retard" is critical. The
 * patterns are in lower case, so the state is lowered first; one that matches none is neutral.
 */
const timelineTone = (status: string): Tone =>
  tones.find(([words]) => words.test(status.toLowerCase()))?.[1] ?? "neutral";

/** The rows of a source as dates to come. */
export function MdxTimeline(props: {
  readonly date?: string;
  readonly title?: string;
  readonly value?: string;
  readonly status?: string;
  readonly format?: string;
}) {
  const source = useSource();
  // A name that is missing or unknown gives -1, and a row has nothing at -1, so its text ends up
  // empty.
  const place = (name: string | undefined) => (name ? source.columns().indexOf(name) : -1);
  // Sorting compares text, which is date order for dates written year first: "2026-11-05" comes
  // before "2026-12-05". Empty dates come first. The sort works on the array that map made, so the
  // source's rows keep their order.
  const items = createMemo(() => {
    const [date, title, status] = [place(props.date), place(props.title), place(props.status)];
    // Without a value column the figure stays blank, whereas an empty cell of an existing column
    // still goes through the formatter.
    const value = place(props.value);
    return source
      .rows()
      .map((row) => ({
        date: String(row[date] ?? ""),
        title: String(row[title] ?? ""),
        status: String(row[status] ?? ""),
        value: value < 0 ? undefined : formatMetricValue(row[value], props.format),
      }))
      .sort((one, other) => one.date.localeCompare(other.date));
  });
  return (
    <SourceContent source={source}>
      <ul class="mdx-timeline">
        <For each={items()}>
          {({ date, title, status, value }) => (
            <li>
              <time>{formatDisplay(date)}</time>
              <strong>{title}</strong>
              <span class="tabular-nums">{value}</span>
              <span>
                <Show when={status}>
                  <TolvoTag variant={timelineTone(status)}>{status}</TolvoTag>
                </Show>
              </span>
            </li>
          )}
        </For>
      </ul>
    </SourceContent>
  );
}
