import type { ComponentProps } from "solid-js";
import { classNames } from "../classes";
import "./link.css";

/** Leads out of the application: the window opens links of this class in the system's browser. */
export function Link(props: ComponentProps<"a">) {
  return (
    <a {...props} class={classNames("external-link text-text-strong underline", props.class)} />
  );
}
