import { createSignal, Show } from "solid-js";
import { File } from "../../viewers/file/file";
import type { SelectedLineRange } from "../../viewers/lines/selected-lines";
import type { Section } from "../section";
import { changedRules, rules } from "./files-data";
import "./files.css";

const entries = (count: number, mark = (_line: number) => "") =>
  Array.from(
    { length: count },
    (_, line) => `${line + 1};2026-11-24;601100;Moulins de Kerouzic;${line * 3},50${mark(line)}\n`,
  ).join("");

function Files() {
  const [selected, setSelected] = createSignal<SelectedLineRange | null>(null);
  const [long, setLong] = createSignal<"text" | "diff">();
  return (
    <>
      <h2>Text</h2>
      <div class="files-pane">
        <File
          mode="text"
          file={{ name: "consignes-comptables.md", contents: rules }}
          enableLineSelection
          selectedLines={selected()}
          onLineSelectionEnd={setSelected}
          commentedLines={[{ start: 5, end: 6 }]}
        />
      </div>
      <h2>Changes, side by side</h2>
      <div class="files-pane">
        <File
          mode="diff"
          diffStyle="split"
          before={{ name: "consignes-comptables.md", contents: rules }}
          after={{ name: "consignes-comptables.md", contents: changedRules }}
        />
      </div>
      <h2>Long ones</h2>
      <button type="button" class="tolvo-canon-btn" onClick={() => setLong("text")}>
        50,000 lines
      </button>{" "}
      <button type="button" class="tolvo-canon-btn" onClick={() => setLong("diff")}>
        A diff of 10,000
      </button>
      <div class="files-pane" id="long-file">
        <Show when={long() === "text"}>
          <File
            mode="text"
            file={{ name: "ecritures.csv", contents: entries(50_000) }}
            enableLineSelection
          />
        </Show>
        <Show when={long() === "diff"}>
          <File
            mode="diff"
            before={{ name: "ecritures.csv", contents: entries(10_000) }}
            after={{
              name: "ecritures.csv",
              contents: entries(10_000, (line) => (line % 40 < 8 ? " €" : "")),
            }}
            enableLineSelection
          />
        </Show>
      </div>
    </>
  );
}

export default { title: "Files", component: Files } satisfies Section;
