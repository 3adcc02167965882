/*
 * Draws a saved comment with its text, the lines it belongs to and optional tools, inside an
 * anchor that reports hovers and clicks. It keeps no state: the caller decides through the props
 * whether it is open and what a click does.
 */
import { type JSX, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { LineCommentAnchor } from "./anchor";

interface LineCommentProps {
  id: string;
  open: boolean;
  comment: string;
  selection: string;
  /**
   * When missing, the box around the tools isn't drawn either.
   */
  actions?: JSX.Element;
  onClick: () => void;
  onMouseEnter: () => void;
}

/** A saved comment under its last line. */
export function LineComment(props: LineCommentProps) {
  const { t } = useI18n();
  return (
    <LineCommentAnchor
      id={props.id}
      variant="default"
      open={props.open}
      onMouseEnter={props.onMouseEnter}
      onClick={props.onClick}
    >
      <div data-slot="line-comment-content">
        <div data-slot="line-comment-head">
          <div data-slot="line-comment-text">{props.comment}</div>
          <Show when={props.actions}>
            <div data-slot="line-comment-tools">{props.actions}</div>
          </Show>
        </div>
        <div data-slot="line-comment-label">
          {t("ui.lineComment.label.prefix")}
          {props.selection}
          {t("ui.lineComment.label.suffix")}
        </div>
      </div>
    </LineCommentAnchor>
  );
}
