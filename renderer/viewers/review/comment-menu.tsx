/*
 * Offers editing and deleting of a review comment in a small menu behind a button with dots. The
 * labels come from outside, and so do both actions: the menu reports the choice and changes
 * nothing itself. A wrapper around it keeps presses from reaching the comment in which it stands.
 */
import { IconButton } from "../../kit/button/icon-button";
import { DropdownMenu } from "../../kit/menu/menus";

export interface ReviewCommentLabels {
  readonly moreLabel: string;
  readonly editLabel: string;
  readonly deleteLabel: string;
  readonly saveLabel: string;
}

interface ReviewCommentMenuProps {
  labels: ReviewCommentLabels;
  onEdit: () => void;
  onDelete: () => void;
}

/**
 * Mouse down and click are both held back, since either could set off something in the comment
 * around the menu. The handlers are looked up in `props` when an item is chosen, so one that was
 * replaced in the meantime is the one that runs.
 */
export function ReviewCommentMenu(props: ReviewCommentMenuProps) {
  /** Pressing the comment itself would open or close it. */
  const stop = (event: Event) => event.stopPropagation();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only holds events back
    // biome-ignore lint/a11y/useKeyWithClickEvents: it only holds events back
    <div onMouseDown={stop} onClick={stop}>
      <DropdownMenu placement="bottom-end" gutter={4}>
        <DropdownMenu.Trigger
          as={IconButton}
          icon="dot-grid"
          variant="ghost"
          size="small"
          aria-label={props.labels.moreLabel}
        />
        <DropdownMenu.Portal>
          <DropdownMenu.Content>
            <DropdownMenu.Item onSelect={() => props.onEdit()}>
              <DropdownMenu.ItemLabel>{props.labels.editLabel}</DropdownMenu.ItemLabel>
            </DropdownMenu.Item>
            <DropdownMenu.Item onSelect={() => props.onDelete()}>
              <DropdownMenu.ItemLabel>{props.labels.deleteLabel}</DropdownMenu.ItemLabel>
            </DropdownMenu.Item>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </div>
  );
}
