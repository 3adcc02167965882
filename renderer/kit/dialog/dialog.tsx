import * as KitDialog from "@kobalte/core/dialog";
import { type JSX, type ParentProps, Show } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { IconButton } from "../button/icon-button";
import { mergedClasses } from "../classes";
import "./dialog.css";

export interface DialogProps extends ParentProps {
  title?: JSX.Element;
  /** Stands at the end of the header in place of the close button. */
  action?: JSX.Element;
  /** False leaves out the close button. */
  dismissible?: boolean | undefined;
  description?: JSX.Element;
  size?: "normal" | "large" | "x-large" | undefined;
  /** Gives the frame the height of its content. */
  fit?: boolean | undefined;
  /** Animates its coming and going. */
  transition?: boolean | undefined;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

const flag = (value: boolean | undefined) => (value ? "" : undefined);

function focusMarkedElement(event: Event) {
  const { currentTarget: content } = event;
  const marked =
    content instanceof HTMLElement && content.querySelector<HTMLElement>("[autofocus]");
  if (!marked) return;
  event.preventDefault();
  marked.focus();
}

/** The frame of what `useDialog` shows. */
export function Dialog(props: DialogProps) {
  const i18n = useI18n();
  const hasHeader = () => Boolean(props.title || props.action);

  return (
    <div
      data-component="dialog"
      data-size={props.size ?? "normal"}
      data-fit={flag(props.fit)}
      data-transition={flag(props.transition)}
    >
      <div data-slot="dialog-container">
        <KitDialog.Content
          data-slot="dialog-content"
          data-no-header={flag(!hasHeader())}
          classList={mergedClasses(props)}
          onOpenAutoFocus={focusMarkedElement}
        >
          <Show when={hasHeader()}>
            <div data-slot="dialog-header">
              <Show when={props.title}>
                <KitDialog.Title data-slot="dialog-title">{props.title}</KitDialog.Title>
              </Show>
              <Show
                when={props.action}
                fallback={
                  <Show when={props.dismissible !== false}>
                    <KitDialog.CloseButton
                      as={IconButton}
                      icon="close"
                      variant="ghost"
                      data-slot="dialog-close-button"
                      aria-label={i18n.t("ui.common.close")}
                    />
                  </Show>
                }
              >
                {props.action}
              </Show>
            </div>
          </Show>
          <Show when={props.description}>
            <KitDialog.Description data-slot="dialog-description">
              {props.description}
            </KitDialog.Description>
          </Show>
          <div data-slot="dialog-body">{props.children}</div>
        </KitDialog.Content>
      </div>
    </div>
  );
}
