import { createMemo } from "solid-js";
import { splitName } from "./split-name";
import "./cut-name.css";

/** A file's name that gives way in its middle where there is no room for it. */
export function CutName(props: { children: string; title?: string }) {
  const parts = createMemo(() => splitName(props.children));
  return (
    <span data-component="cut-name" title={props.title ?? props.children}>
      {/* A voice would make two words of its halves. */}
      <span class="sr-only">{props.children}</span>
      <span aria-hidden="true">{parts()[0]}</span>
      <span aria-hidden="true">{parts()[1]}</span>
    </span>
  );
}
