/*
 * Draws an icon button that copies a text. Icon, tooltip and accessible name all follow the one
 * `isCopied` signal, so they change together and go back together.
 */
import { useI18n } from "../i18n/ui";
import { IconButton, type IconButtonProps } from "../kit/button/icon-button";
import { Tooltip } from "../kit/tooltip/tooltip";
import { createCopying } from "./copying";

interface CopyButtonProps extends Pick<IconButtonProps, "variant" | "size"> {
  /** Read at the click; an empty text copies nothing. */
  text: () => string;
  label: string;
}

export function CopyButton(props: CopyButtonProps) {
  const i18n = useI18n();
  const { isCopied, copy } = createCopying();
  const label = () => (isCopied() ? i18n.t("ui.message.copied") : props.label);

  return (
    <Tooltip value={label()} placement="top">
      <IconButton
        icon={isCopied() ? "check" : "copy"}
        variant={props.variant ?? "ghost"}
        size={props.size}
        aria-label={label()}
        // The selection stays where it is.
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => {
          // Keeps the click from handlers on the elements around the button.
          event.stopPropagation();
          // Nothing waits for the result: success comes back through `isCopied`.
          void copy(props.text());
        }}
      />
    </Tooltip>
  );
}
