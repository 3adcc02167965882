import { For, type ParentProps, Show } from "solid-js";
import "./fact-sheet.css";

/** Left out when it isn't known. */
type Fact = readonly [label: string, value: string | null | undefined];

/** A record in plain words: its name, and what is known of it. */
export function FactSheet(
  props: ParentProps<{ title: string; note?: string | undefined; facts?: readonly Fact[] }>,
) {
  const known = () => (props.facts ?? []).filter(([, value]) => value);
  return (
    <div data-component="fact-sheet" lang="fr">
      <header>
        <h2>{props.title}</h2>
        <Show when={props.note}>
          <p>{props.note}</p>
        </Show>
      </header>
      <Show when={known().length > 0}>
        <dl>
          <For each={known()}>
            {([label, value]) => (
              <div>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            )}
          </For>
        </dl>
      </Show>
      {props.children}
    </div>
  );
}
