/*
 * Lists attachments with their names, and draws nothing for an empty list. One whose MIME type
 * starts with "image/" is a button that opens a larger view in a dialog; another, such as
 * "application/pdf", gets a plain icon that can't be clicked. No list is kept here: a removal is
 * passed up by id, and the entry stays until the parent hands down a list without it.
 */
import { For, Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { ImagePreview } from "../../message/image-preview/image-preview";
import type { ImagePromptPart } from "../../state/prompt/parts";
import "./context.css";

interface ImageAttachmentsProps {
  attachments: readonly ImagePromptPart[];
  onRemove: (id: string) => void;
}

/** The pictures of a prompt that was sent before. */
export function PromptImageAttachments(props: ImageAttachmentsProps) {
  const { t } = useLanguage();
  const dialog = useDialog();
  // Hands over a function, not a finished element, so the preview is built when the dialog stack
  // calls it. It shows the same data URL as the small picture.
  const open = ({ dataUrl, filename }: ImagePromptPart) =>
    dialog.show(() => <ImagePreview src={dataUrl} alt={filename} />);

  // The written name is hidden from screen readers; for pictures the alt text already gives it.
  return (
    <Show when={props.attachments.length > 0}>
      <ul class="tolvo-prompt-input-images">
        <For each={props.attachments}>
          {(attachment) => (
            <li class="tolvo-prompt-input-image">
              <Tooltip value={attachment.filename} placement="top" gutter={10}>
                <Show
                  when={attachment.mime.startsWith("image/")}
                  fallback={
                    <div data-slot="picture">
                      <OutlineIcon name="folder" size={20} />
                    </div>
                  }
                >
                  <button type="button" data-slot="picture" onClick={() => open(attachment)}>
                    <img src={attachment.dataUrl} alt={attachment.filename} />
                  </button>
                </Show>
              </Tooltip>
              <span data-slot="name" aria-hidden="true">
                {attachment.filename}
              </span>
              <button
                type="button"
                data-slot="remove"
                aria-label={t("prompt.attachment.remove")}
                onClick={() => props.onRemove(attachment.id)}
              >
                <OutlineIcon name="x" size={12} />
              </button>
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}
