import * as KitDialog from "@kobalte/core/dialog";
import { type JSX, type ParentProps, Show, untrack } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { IconButton } from "../button/icon-button";
import { mergedClasses } from "../classes";
import { ModalContent } from "./layer";
import "./dialog.css";

export interface DialogProps extends ParentProps {
  title?: JSX.Element;
  /** Its name where no title is shown. */
  label?: string | undefined;
  /** For a dialog that speaks it whatever the page's language is. */
  lang?: "fr" | undefined;
  /** Stands at the end of the header in place of the close button. */
  action?: JSX.Element;
  /** False leaves out the close button. */
  dismissible?: boolean | undefined;
  /** False while a click that misses the dialog would throw away what was typed. */
  closesBeside?: boolean | undefined;
  description?: JSX.Element;
  size?: "normal" | "large" | "x-large" | "wide" | undefined;
  /** Gives the frame the height of its content. */
  fit?: boolean | undefined;
  /** Animates its coming and going. */
  transition?: boolean | undefined;
  /** What has the focus at first: a field to fill in, if there is one, or the dialog itself. */
  focus?: "field" | "dialog" | undefined;
  class?: string | undefined;
  classList?: Record<string, boolean | undefined> | undefined;
}

const flag = (value: boolean | undefined) => (value ? "" : undefined);

/**
 * Where one begins: also a choice that is still to be made, unless it only helps with the others. A field that opens
 * its calendar or list by itself would cover them before anybody has read them.
 */
const FIELD =
  ':is(textarea, input:not([type="checkbox"], [type="radio"], [aria-haspopup]), [data-slot="select-select-trigger"][data-empty]):not(:disabled, .sr-only *, [data-helps] *)';

/** The frame of what `useDialog` shows. */
export function Dialog(props: DialogProps) {
  const i18n = useI18n();
  const hasHeader = () => Boolean(props.title || props.action);

  /** Never the button that happens to come first: it would lead astray. */
  function focusPurpose(event: Event) {
    const { currentTarget: content } = event;
    if (!(content instanceof HTMLElement)) return;
    event.preventDefault();
    const field = props.focus === "dialog" ? null : content.querySelector<HTMLElement>(FIELD);
    const target = content.querySelector<HTMLElement>("[autofocus]") ?? field ?? content;
    // A hint that leaves with the focus would else have the control kit take the focus back.
    untrack(() => target.focus());
    // The dialog beneath still guards its focus at this moment, and may have taken it back.
    queueMicrotask(() => {
      if (!content.contains(document.activeElement)) target.focus();
    });
  }

  return (
    <div
      data-component="dialog"
      data-size={props.size ?? "normal"}
      data-fit={flag(props.fit)}
      data-transition={flag(props.transition)}
    >
      <div data-slot="dialog-container">
        <ModalContent
          data-slot="dialog-content"
          data-no-header={flag(!hasHeader())}
          lang={props.lang}
          closesBeside={props.closesBeside}
          aria-label={props.label}
          classList={mergedClasses(props)}
          onOpenAutoFocus={focusPurpose}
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
        </ModalContent>
      </div>
    </div>
  );
}
