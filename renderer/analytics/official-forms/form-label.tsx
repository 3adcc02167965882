/*
 * Splits a label into pieces and turns references to footnotes into links that scroll to them.
 * Which footnotes can be reached, and the ids of their elements, come from the surrounding form
 * through FootnotesCtx.
 */
import { createContext, For, Show, useContext } from "solid-js";
import { prefersReducedMotion } from "../../kit/reduced-motion";
import { labelPieces } from "./label-pieces";

interface Footnotes {
  readonly shown: ReadonlySet<string>;
  readonly hidden: ReadonlySet<string>;
  readonly anchorOf: (footnote: string) => string;
}

/** The footnotes of the form that a label stands in. */
export const FootnotesCtx = createContext<() => Footnotes>(() => {
  // The default is itself the accessor, so the error comes when a label asks for its footnotes,
  // not when the context is read.
  throw new Error("No form around this label");
});

interface FormLabelProps {
  readonly label: string;
  /** The footnote that this label belongs to. */
  readonly own?: string | undefined;
}

/** A label whose references lead to their footnotes. */
export function FormLabel(props: FormLabelProps) {
  const footnotes = useContext(FootnotesCtx);
  // A footnote does not link to itself, and a number outside the shown ones stays plain text.
  const isLink = (footnote: string) => footnote !== props.own && footnotes().shown.has(footnote);

  function follow(event: MouseEvent, footnote: string) {
    // Keeps the browser from jumping to the anchor and writing it into the address. If no element
    // has that id, nothing scrolls.
    event.preventDefault();
    document.getElementById(footnotes().anchorOf(footnote))?.scrollIntoView({
      behavior: prefersReducedMotion() ? "auto" : "smooth",
      block: "center",
    });
  }
  return (
    <For each={labelPieces(props.label, footnotes().hidden)}>
      {({ text, footnote }) => (
        <Show when={footnote} fallback={text}>
          {(number) => (
            <Show when={isLink(number())} fallback={<span data-form-footnote>{text}</span>}>
              <a
                data-form-footnote
                href={`#${footnotes().anchorOf(number())}`}
                onClick={(event) => follow(event, number())}
              >
                {text}
              </a>
            </Show>
          )}
        </Show>
      )}
    </For>
  );
}
