import { type ComponentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./link.css";

/** Leads out of the application: the window opens links of this class in the system's browser. */
export function Link(props: ComponentProps<"a">) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return (
    <a {...rest} classList={mergedClasses(local, "external-link text-text-strong underline")} />
  );
}
