/*
 * Draws a div that holds the image at `src`, or the first character of `fallback` in its place.
 * Props it doesn't use itself land on the div, ahead of its own attributes.
 */
import { type ComponentProps, type JSX, Show, splitProps } from "solid-js";
import { mergedClasses } from "../classes";
import "./avatar.css";

interface AvatarProps extends Omit<ComponentProps<"div">, "children" | "style"> {
  /** Its first character stands there when there is no image. */
  fallback: string;
  src?: string | undefined;
  background?: string | undefined;
  foreground?: string | undefined;
  size?: "small" | "normal" | "large" | undefined;
  style?: JSX.CSSProperties | undefined;
}

/**
 * Made once for the module; without arguments it cuts by grapheme.
 */
const graphemes = new Intl.Segmenter();

/** As the reader counts characters: a letter with its accents is one. */
const firstCharacter = (text: string) => {
  // Takes the first segment and leaves the rest uncut; empty text has none.
  const [first] = graphemes.segment(text);
  return first?.segment ?? "";
};

export function Avatar(props: AvatarProps) {
  const [local, rest] = splitProps(props, [
    "fallback",
    "src",
    "background",
    "foreground",
    "size",
    "class",
    "classList",
    "style",
  ]);
  // An empty `src` counts as no image. The colours are set only then, after the caller's style.
  return (
    <div
      {...rest}
      data-component="avatar"
      data-size={local.size ?? "normal"}
      data-has-image={local.src ? "" : undefined}
      classList={mergedClasses(local)}
      style={{
        ...local.style,
        ...(!local.src && { "--avatar-bg": local.background, "--avatar-fg": local.foreground }),
      }}
    >
      <Show when={local.src} fallback={firstCharacter(local.fallback)}>
        {(src) => <img data-slot="avatar-image" src={src()} alt="" draggable={false} />}
      </Show>
    </div>
  );
}
