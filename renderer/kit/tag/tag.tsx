/*
 * Draws a small label as a span whose look is chosen by `data-tone` and `data-size`, with
 * "neutral" and "small" when the caller names none. All other span properties pass through.
 */
import { type ComponentProps, type JSX, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import type { Tone } from "../tone";

interface TolvoTagProps extends ComponentProps<"span"> {
  variant?: Tone | undefined;
  size?: "small" | "normal" | "large" | undefined;
}

/**
 * Set inline for the "planned" tone alone. An object `style` from the caller is spread after it
 * and so wins, property by property.
 */
const planned: JSX.CSSProperties = {
  color: "var(--charte-canon-text-muted)",
  background: "var(--charte-canon-surface)",
};

export function TolvoTag(props: TolvoTagProps) {
  const [local, rest] = splitProps(props, ["variant", "size", "class", "classList", "style"]);
  return (
    <span
      {...rest}
      classList={mergedClasses(local, "tolvo-canon-badge")}
      data-tone={local.variant ?? "neutral"}
      data-size={local.size ?? "small"}
      style={{
        ...(local.variant === "planned" && planned),
        ...(typeof local.style === "object" && local.style),
      }}
    />
  );
}
