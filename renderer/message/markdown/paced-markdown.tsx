import { Show } from "solid-js";
import { Markdown } from "./markdown";
import { createPacedValue } from "./pace";

/** One view from the first word to the finished text: what stands there stays, selected or not. */
export function PacedMarkdown(props: { text: string; streaming: boolean }) {
  const text = createPacedValue(
    () => props.text,
    () => props.streaming,
  );
  return (
    <Show when={text()}>
      <Markdown text={text()} streaming={props.streaming} />
    </Show>
  );
}
