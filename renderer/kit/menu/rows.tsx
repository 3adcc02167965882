import { type ComponentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import type { Tone } from "../tone";
import {
  tolvoMenuCheckClass,
  tolvoMenuRowClass,
  tolvoMenuSearchClass,
  tolvoMenuSearchInputClass,
} from "./classes";

/* Pieces for searchable choosers that look like a menu but are none: they sit in a popover. */

interface TolvoMenuRowProps extends ComponentProps<"button"> {
  /** The current choice. */
  active?: boolean | undefined;
  /** Offered no longer, for instance because it is chosen already. */
  muted?: boolean | undefined;
  tone?: Tone | undefined;
}

export function TolvoMenuRow(props: TolvoMenuRowProps) {
  const [local, rest] = splitProps(props, [
    "active",
    "muted",
    "tone",
    "type",
    "class",
    "classList",
  ]);
  return (
    <button
      {...rest}
      type={local.type ?? "button"}
      data-active={local.active ? "true" : undefined}
      data-muted={local.muted ? "true" : undefined}
      data-tone={local.tone}
      classList={mergedClasses(local, tolvoMenuRowClass())}
    />
  );
}

/** A line in place of rows: why there are none. */
export function TolvoMenuEmpty(props: ComponentProps<"div">) {
  return <div {...props} data-muted="true" class={tolvoMenuRowClass(props.class)} />;
}

export function TolvoMenuCheck(props: ComponentProps<"span">) {
  return <span {...props} class={tolvoMenuCheckClass(props.class)} />;
}

export function TolvoMenuSearch(props: ComponentProps<"div">) {
  return <div {...props} class={tolvoMenuSearchClass(props.class)} />;
}

export function TolvoMenuSearchInput(props: Omit<ComponentProps<"input">, "children">) {
  return (
    <input
      {...props}
      type={props.type ?? "search"}
      class={tolvoMenuSearchInputClass(props.class)}
    />
  );
}
