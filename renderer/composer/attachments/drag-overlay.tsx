/*
 * Draws the cover over the card during a drag, with icon and translated words picked from one
 * table by the kind of drag.
 */
import { useLanguage } from "../../foundation/language/context";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import type { DragKind } from "./attachments";

/**
 * Read by DragKind with no fallback, so each kind needs its entry here.
 */
const faces = {
  image: { icon: "image", label: "prompt.dropzone.label" },
  "@mention": { icon: "link", label: "prompt.dropzone.file.label" },
} as const;

/** Says over the whole card what becomes of a drop. */
export function PromptDragOverlay(props: { type: DragKind }) {
  const { t } = useLanguage();
  return (
    <div class="tolvo-prompt-input-drop" aria-hidden="true">
      <OutlineIcon name={faces[props.type].icon} size={18} />
      {t(faces[props.type].label)}
    </div>
  );
}
