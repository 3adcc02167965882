/*
 * Draws a div whose variant picks an accent colour, passed on as the custom property
 * `--card-accent` and merged into the caller's own style.
 */
import { type ComponentProps, type JSX, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./card.css";

/**
 * `normal` has no accent, so `withAccent` returns the caller's style untouched.
 */
const accents = {
  normal: undefined,
  error: "var(--icon-critical-base)",
  warning: "var(--icon-warning-active)",
  success: "var(--icon-success-active)",
  info: "var(--icon-info-active)",
};

export interface CardProps extends ComponentProps<"div"> {
  variant?: keyof typeof accents | undefined;
}

function withAccent(style: JSX.CSSProperties | string | undefined, accent: string | undefined) {
  if (!accent) return style;
  // The accent comes last in both forms and wins. The first `;` ends the caller's last
  // declaration: `color: red` becomes `color: red;--card-accent:…;`.
  return typeof style === "string"
    ? `${style};--card-accent:${accent};`
    : { ...style, "--card-accent": accent };
}

export function Card(props: CardProps) {
  const [local, rest] = splitProps(props, ["variant", "style", "class", "classList"]);
  // A function, so that a change of `variant` is followed.
  const variant = () => local.variant ?? "normal";
  return (
    <div
      {...rest}
      data-component="card"
      data-variant={variant()}
      style={withAccent(local.style, accents[variant()])}
      classList={mergedClasses(local)}
    />
  );
}

export function CardDescription(props: ComponentProps<"div">) {
  const [local, rest] = splitProps(props, ["class", "classList"]);
  return <div {...rest} data-slot="card-description" classList={mergedClasses(local)} />;
}
