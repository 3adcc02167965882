/*
 * Sets up a page on which the cost of showing a growing text can be measured. `write`, put on
 * `window` to be called from outside the module, feeds one signal with ever longer beginnings of a
 * repeated passage, and the page shows them as Markdown or as plain text for comparison.
 */
import { createSignal, Show } from "solid-js";
import { render } from "solid-js/web";
import "../../kit/styles/base.css";
import { pause } from "../../foundation/pause";
import { MarkedProvider } from "../../viewers/markdown/context";
import { Markdown } from "../markdown/markdown";

const passage = `La TVA d’octobre est prête : **1 172 € à payer avant le 21 novembre**.

| TVA d’octobre 2026 | Base HT | TVA |
|---|---:|---:|
| Pains et pâtisseries à emporter, 5,5 % | 38 412,73 | 2 112,70 |
| Consommation sur place, 10 % | 6 284,09 | 628,41 |
| Déductible sur achats et services | | -1 386,24 |
| **À payer** | | **1 172,37** |

- La [facture du Moulin de Pont-Aven](/pieces/moulin.pdf) n’a pas encore de règlement en banque.
- Le ticket Z du samedi 17 octobre est illisible, j’ai repris le total de la remise de carte.

\`\`\`sql
select third_party, sum(total - settled) as "Reste dû"
from v_open_doc_balance
where due_date < '2026-11-01'
group by third_party;
\`\`\`

`;

/** As quickly and in such steps as the conversation shows what arrives. */
const STEP_MS = 24;
const STEP_CHARACTERS = 24;

/**
 * The whole query string has to be equal to this; with a further parameter the page shows
 * Markdown.
 */
const isPlain = location.search === "?plain";
const [text, setText] = createSignal("");

/** Writes for so many seconds; the page's own time is then what the view costs. */
async function write(seconds: number) {
  const steps = Math.round((seconds * 1_000) / STEP_MS);
  // Ten seconds make 417 steps and 10,008 characters. The passage is repeated often enough to
  // cover them, so the text still grows at the last step.
  const whole = passage.repeat(Math.ceil((steps * STEP_CHARACTERS) / passage.length));
  for (let step = 1; step <= steps; step++) {
    setText(whole.slice(0, step * STEP_CHARACTERS));
    await pause(STEP_MS);
  }
}

// The reversed column rests at its lower end, which keeps the newest text in sight without
// scrolling by script.
render(
  () => (
    <MarkedProvider>
      <div
        style={{
          height: "800px",
          overflow: "auto",
          display: "flex",
          "flex-direction": "column-reverse",
        }}
      >
        <Show
          when={!isPlain}
          fallback={
            <div style={{ "line-height": "22px", "white-space": "pre-wrap" }}>{text()}</div>
          }
        >
          <Markdown text={text()} streaming />
        </Show>
      </div>
    </MarkedProvider>
  ),
  document.body,
);

Object.assign(window, { write });
