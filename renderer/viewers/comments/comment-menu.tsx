import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { DropdownMenu } from "../../kit/menu/menus";

export interface CommentMenuLabels {
  readonly moreLabel: string;
  readonly editLabel: string;
  readonly deleteLabel: string;
}

/** What can be done with a comment that stands among the lines. */
export function CommentMenu(props: {
  labels: CommentMenuLabels;
  onEdit: () => void;
  onDelete: () => void;
}) {
  /** Pressing the comment itself would open or close it. */
  const stop = (event: Event) => event.stopPropagation();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only holds events back
    // biome-ignore lint/a11y/useKeyWithClickEvents: it only holds events back
    <div onMouseDown={stop} onClick={stop}>
      <DropdownMenu placement="bottom-end" gutter={4}>
        <DropdownMenu.Trigger
          as={TolvoIconButton}
          icon="ellipsis"
          aria-label={props.labels.moreLabel}
        />
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <DropdownMenu.Item onSelect={() => props.onEdit()}>
              {props.labels.editLabel}
            </DropdownMenu.Item>
            <DropdownMenu.Item onSelect={() => props.onDelete()}>
              {props.labels.deleteLabel}
            </DropdownMenu.Item>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </div>
  );
}
