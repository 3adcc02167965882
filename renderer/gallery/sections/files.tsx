/*
 * Shows the file viewer with a short text, a short diff and, on request, very long ones. The short
 * samples come from the shared rules text; the long ones are generated as numbered CSV lines. For
 * the long diff a patch is written by hand from the two versions, then normalized when its view
 * opens. Selected lines in the first viewer are held in a signal and passed back to it.
 */
import { createSignal, Show } from "solid-js";
import { type FileChange, normalize } from "../../viewers/diffs/file-diff";
import { File } from "../../viewers/file/file";
import type { SelectedLineRange } from "../../viewers/lines/selected-lines";
import type { Section } from "../section";
import { changedRules, rules } from "./files-data";
import "./files.css";

/**
 * Each line keeps its own newline, so callers join with an empty string. Line index 2 gives
 * "3;2026-11-24;601100;Moulins de Kerouzic;6,50".
 */
const entries = (count: number) =>
  Array.from(
    { length: count },
    (_, line) => `${line + 1};2026-11-24;601100;Moulins de Kerouzic;${line * 3},50\n`,
  );

/** As the agent server tells it: 8 of 40 lines are others, with four around them. */
function longChange(): FileChange {
  const before = entries(10_000);
  // 250 blocks of 40 lines with 8 altered in each give the 2,000 additions and deletions stated
  // below; those totals are not computed and must follow a change here.
  const after = before.map((line, index) => (index % 40 < 8 ? line.replace("\n", " €\n") : line));
  const hunks = Array.from({ length: 250 }, (_, index) => {
    // Bounds of leading context, change and trailing context. Block 1 gives 36, 40, 48 and 52.
    // Block 0 would start at -4, so it is raised to 0 and has no leading context.
    const [from, start, end, to] = [-4, 0, 8, 12].map((line) => Math.max(0, index * 40 + line));
    const lines = [
      ...before.slice(from, start).map((line) => ` ${line}`),
      ...before.slice(start, end).map((line) => `-${line}`),
      ...after.slice(start, end).map((line) => `+${line}`),
      ...before.slice(end, to).map((line) => ` ${line}`),
    ];
    // Patch lines count from 1, hence the + 1: block 0 gives "1,12" and block 1 gives "37,16". One
    // range serves both sides because each removed line is replaced by exactly one, which keeps
    // the numbering equal.
    const range = `${Number(from) + 1},${Number(to) - Number(from)}`;
    return `@@ -${range} +${range} @@\n${lines.join("")}`;
  });
  return {
    file: "ecritures.csv",
    patch: `--- ecritures.csv\t\n+++ ecritures.csv\t\n${hunks.join("")}`,
    before: before.join(""),
    after: after.join(""),
    additions: 2_000,
    deletions: 2_000,
  };
}

function Files() {
  const [selected, setSelected] = createSignal<SelectedLineRange | null>(null);
  // Undefined at first, so neither long viewer is created until a button is pressed. Choosing one
  // removes the other.
  const [long, setLong] = createSignal<"text" | "diff">();
  // Built once per section, ahead of any press; only normalize waits for the diff to be shown.
  const change = longChange();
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
            file={{ name: "ecritures.csv", contents: entries(50_000).join("") }}
            enableLineSelection
          />
        </Show>
        <Show when={long() === "diff"}>
          <File mode="diff" fileDiff={normalize(change).fileDiff} enableLineSelection />
        </Show>
      </div>
    </>
  );
}

export default { title: "Files", component: Files } satisfies Section;
