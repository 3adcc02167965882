/*
 * Dresses Kobalte's collapsible: the parts add names for the styles and pass their props on, while
 * opening and closing stay with Kobalte.
 */
import * as KitCollapsible from "@kobalte/core/collapsible";
import { type ComponentProps, type ParentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import { Icon } from "../icons/icon";
import "./collapsible.css";

interface CollapsibleProps
  extends ParentProps<KitCollapsible.CollapsibleRootProps<HTMLDivElement>> {
  variant?: "normal" | "ghost" | undefined;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

function Root(props: CollapsibleProps) {
  const [local, rest] = splitProps(props, ["variant", "class", "classList"]);
  // The spread comes last, so a caller may replace the data attributes; the classes were split off
  // and can't be overwritten through it.
  return (
    <KitCollapsible.Root
      data-component="collapsible"
      data-variant={local.variant ?? "normal"}
      classList={mergedClasses(local)}
      {...rest}
    />
  );
}

function Trigger(props: Omit<ComponentProps<"button">, "type">) {
  return <KitCollapsible.Trigger data-slot="collapsible-trigger" {...props} />;
}

function Content(props: ComponentProps<"div">) {
  return <KitCollapsible.Content data-slot="collapsible-content" {...props} />;
}

/**
 * The arrow has no press handler of its own; inside a trigger, a press on it counts as the
 * trigger's.
 */
function Arrow(props: Omit<ComponentProps<"div">, "children">) {
  return (
    <div data-slot="collapsible-arrow" {...props}>
      <span data-slot="collapsible-arrow-icon">
        <Icon name="chevron-down" size="small" />
      </span>
    </div>
  );
}

/**
 * Adds the parts to `Root` itself, for use as `<Collapsible.Trigger>`.
 */
export const Collapsible = Object.assign(Root, { Trigger, Content, Arrow });
