import { createEffect, onMount, type ParentProps } from "solid-js";
import { useDialog } from "../../kit/dialog/stack";
import { takeFreeFocus } from "./focus";
import "./request-dock.css";

/** Before that, nobody has read what is asked: the press was meant for what stood there. */
const UNREAD_MS = 500;

/** Buttons turn the other keys into clicks. */
const DECIDING_KEYS = ["Enter", "Escape"];

interface RequestDockProps {
  name: "permission-dock" | "question-dock";
  titleID: string;
  detailsID: string;
  onKeyDown?: (event: KeyboardEvent & { currentTarget: HTMLElement }) => void;
}

/** What the agent asks, in place of the prompt. Nothing that was meant for the prompt answers it. */
export function RequestDock(props: ParentProps<RequestDockProps>) {
  const dialog = useDialog();
  let dock: HTMLElement | undefined;
  let shownAt = Number.POSITIVE_INFINITY;
  onMount(() => {
    requestAnimationFrame((now) => {
      shownAt = now;
    });
  });
  let wasLedTo = false;
  // What lies over the page keeps the focus until it is closed; later ones give it back to whoever opened them.
  createEffect(() => {
    if (dialog.active || wasLedTo) return;
    wasLedTo = true;
    // Not a button of it: a blank in a sentence would press that.
    takeFreeFocus(() => dock?.querySelector("textarea") ?? dock);
  });

  function dropEarly(event: MouseEvent | KeyboardEvent) {
    const isDecision = event instanceof MouseEvent || DECIDING_KEYS.includes(event.key);
    if (!isDecision || event.timeStamp - shownAt > UNREAD_MS) return;
    event.preventDefault();
    event.stopPropagation();
  }
  const early = { handleEvent: dropEarly, capture: true };

  return (
    <section
      ref={dock}
      class="tolvo-canon-question"
      data-component={props.name}
      data-slot="request-dock"
      tabIndex={-1}
      aria-labelledby={props.titleID}
      aria-describedby={props.detailsID}
      on:click={early}
      on:keydown={early}
      onKeyDown={props.onKeyDown}
    >
      {props.children}
    </section>
  );
}
