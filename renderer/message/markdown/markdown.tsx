import { type ComponentProps, createRenderEffect, onCleanup, splitProps, untrack } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { mergedClasses } from "../../kit/classes";
import { useMarked } from "../../viewers/markdown/reader";
import { type Block, stream } from "./blocks";
import { setupCodeCopy } from "./code-copy";
import { createDrawing } from "./drawing";
import { createGrowingLexer } from "./growing-lexer";
import { openLocalLink } from "./links";
import "./markdown.css";

interface MarkdownProps extends Omit<ComponentProps<"div">, "children" | "ref"> {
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
  const lex = createGrowingLexer(marked.blocks);

  function blocksOf(text: string): Block[] {
    const markdown = text.replace(/\r\n?/g, "\n");
    try {
      return stream(lex(markdown), local.streaming === true);
    } catch {
      return [{ source: markdown }];
    }
  }

  function setUp(root: HTMLElement) {
    const drawing = createDrawing(root, marked.parse, labels);
    drawing.restore(untrack(() => local.text));
    createRenderEffect(() => void drawing.draw(local.text, blocksOf(local.text)));
    onCleanup(setupCodeCopy(root, labels));
    onCleanup(drawing.keep);
    // Before the page's own listener, which sends links to the system's browser.
    root.addEventListener("click", openLocalLink);
  }

  return (
    <div
      {...rest}
      ref={setUp}
      data-component="markdown"
      // For as long as the view lives: text that was read while it came keeps its lines.
      data-grown={untrack(() => local.streaming) ? "" : undefined}
      classList={mergedClasses(local)}
    />
  );
}
