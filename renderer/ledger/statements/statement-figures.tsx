import { For } from "solid-js";
import "./statement-tables.css";

/** A few figures above a table, each over its word. */
export const StatementFigures = (props: {
  readonly figures: readonly (readonly [word: string, figure: string])[];
}) => (
  <dl class="statement-figures">
    <For each={props.figures}>
      {([word, figure]) => (
        <div>
          <dd>{figure}</dd>
          <dt>{word}</dt>
        </div>
      )}
    </For>
  </dl>
);
