import { type ComponentProps, type JSX, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./inline-input.css";

interface InlineInputProps extends ComponentProps<"input"> {
  /** A CSS length; it wins over the width of `style`. */
  width?: string | undefined;
}

function withWidth(style: JSX.CSSProperties | string | undefined, width: string | undefined) {
  if (width === undefined) return style;
  return typeof style === "string" ? `${style};width:${width}` : { ...style, width };
}

/** Renames something where it stands; the row around it decides what the keys do. */
export function InlineInput(props: InlineInputProps) {
  const [local, rest] = splitProps(props, ["width", "style", "class", "classList"]);
  return (
    <input
      {...rest}
      data-component="inline-input"
      classList={mergedClasses(local)}
      style={withWidth(local.style, local.width)}
    />
  );
}
