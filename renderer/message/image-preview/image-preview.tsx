/*
 * Lays out one picture with a close button as the content of a modal. The dialog around it has to
 * come from whoever shows it, since Kobalte's close button works through that dialog's context.
 */
import * as KitDialog from "@kobalte/core/dialog";
import { useI18n } from "../../i18n/ui";
import { IconButton } from "../../kit/button/icon-button";
import { ModalContent } from "../../kit/dialog/layer";
import "./image-preview.css";

/** A picture as large as the window allows, for `useDialog().show`. */
export function ImagePreview(props: { src: string; alt?: string | undefined }) {
  // An `alt` given as an empty string is kept; the translated words step in only when there is
  // none.
  const i18n = useI18n();
  return (
    <div data-component="image-preview">
      <div data-slot="image-preview-container">
        <ModalContent data-slot="image-preview-content">
          <div data-slot="image-preview-header">
            <KitDialog.CloseButton
              as={IconButton}
              icon="close"
              variant="ghost"
              data-slot="image-preview-close"
              aria-label={i18n.t("ui.common.close")}
            />
          </div>
          <div data-slot="image-preview-body">
            <img
              data-slot="image-preview-image"
              src={props.src}
              alt={props.alt ?? i18n.t("ui.imagePreview.alt")}
            />
          </div>
        </ModalContent>
      </div>
    </div>
  );
}
