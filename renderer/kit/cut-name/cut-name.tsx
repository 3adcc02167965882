import { createMemo } from "solid-js";
import { splitName } from "./split-name";
import "./cut-name.css";

/** A file's name that gives way in its middle where there is no room for it. */
export function CutName(props: { children: string }) {
  const parts = createMemo(() => splitName(props.children));
  return (
    <span data-component="cut-name" title={props.children}>
      <span>{parts()[0]}</span>
      <span>{parts()[1]}</span>
    </span>
  );
}
