import { type ComponentProps, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import type { Tone } from "../tone";
import {
  tolvoMenuCheckClass,
  tolvoMenuRowClass,
  tolvoMenuSearchClass,
  tolvoMenuSearchInputClass,
} from "./classes";

const CLASSES = ["class", "classList"] as const;

/* Pieces for searchable choosers that look like a menu but are none: they sit in a popover. */

interface TolvoMenuRowProps extends ComponentProps<"button"> {
  /** The current choice. */
  active?: boolean | undefined;
  /** Offered no longer, for instance because it is chosen already. */
  muted?: boolean | undefined;
  tone?: Tone | undefined;
}

export function TolvoMenuRow(props: TolvoMenuRowProps) {
  const [local, rest] = splitProps(props, ["active", "muted", "tone", "type", ...CLASSES]);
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
  const [local, rest] = splitProps(props, CLASSES);
  return <div {...rest} data-muted="true" classList={mergedClasses(local, tolvoMenuRowClass())} />;
}

export function TolvoMenuCheck(props: ComponentProps<"span">) {
  const [local, rest] = splitProps(props, CLASSES);
  return <span {...rest} classList={mergedClasses(local, tolvoMenuCheckClass())} />;
}

export function TolvoMenuSearch(props: ComponentProps<"div">) {
  const [local, rest] = splitProps(props, CLASSES);
  return <div {...rest} classList={mergedClasses(local, tolvoMenuSearchClass())} />;
}

export function TolvoMenuSearchInput(props: Omit<ComponentProps<"input">, "children">) {
  const [local, rest] = splitProps(props, ["type", ...CLASSES]);
  return (
    <input
      {...rest}
      type={local.type ?? "search"}
      classList={mergedClasses(local, tolvoMenuSearchInputClass())}
    />
  );
}
