import { type ComponentProps, createRenderEffect, onCleanup, splitProps } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { mergedClasses } from "../../kit/classes";
import { useMarked } from "../../viewers/markdown/context";
import { stream } from "./blocks";
import { setupCodeCopy } from "./code-copy";
import { createDrawing } from "./drawing";
import { openLocalLink } from "./links";
import "./markdown.css";

export interface MarkdownProps extends Omit<ComponentProps<"div">, "children" | "ref"> {
  text: string;
  /** The text may break off anywhere: more of it is on its way. */
  streaming?: boolean | undefined;
}

/** A text written by an agent, or found in a piece: it can do nothing but be read. */
export function Markdown(props: MarkdownProps) {
  const i18n = useI18n();
  const marked = useMarked();
  const [local, rest] = splitProps(props, ["text", "streaming", "class", "classList"]);
  const labels = () => ({ copy: i18n.t("ui.message.copy"), copied: i18n.t("ui.message.copied") });

  function setUp(root: HTMLElement) {
    const draw = createDrawing(root, marked.parse, labels);
    createRenderEffect(
      () => void draw(stream(local.text, local.streaming === true, marked.blocks)),
    );
    onCleanup(setupCodeCopy(root, labels));
    // Before the page's own listener, which sends links to the system's browser.
    root.addEventListener("click", openLocalLink);
  }

  return <div {...rest} ref={setUp} data-component="markdown" classList={mergedClasses(local)} />;
}
