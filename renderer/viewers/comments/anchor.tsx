import type { JSX, ParentProps } from "solid-js";
import "./line-comment.css";

interface LineCommentAnchorProps {
  id?: string | undefined;
  variant: "default" | "editor";
  open: boolean;
  onMouseEnter?: (() => void) | undefined;
  onClick?: (() => void) | undefined;
}

/** The card between the lines. Keys typed in it are meant for nobody else on the page. */
export function LineCommentAnchor(props: ParentProps<LineCommentAnchorProps>): JSX.Element {
  return (
    <div
      data-component="line-comment"
      data-comment-id={props.id}
      data-variant={props.variant}
      data-open={props.open ? "" : undefined}
      data-inline=""
      data-prevent-autofocus=""
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its parts work by keyboard */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: its parts work by keyboard */}
      <div
        data-slot="line-comment-popover"
        data-inline-body=""
        onMouseEnter={() => props.onMouseEnter?.()}
        onMouseDown={(event) => event.stopPropagation()}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={() => props.onClick?.()}
      >
        {props.children}
      </div>
    </div>
  );
}
