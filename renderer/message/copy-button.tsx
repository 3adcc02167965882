import { createSignal, onCleanup } from "solid-js";
import { useI18n } from "../i18n/ui";
import { IconButton, type IconButtonProps } from "../kit/button/icon-button";
import { Tooltip } from "../kit/tooltip/tooltip";
import { COPIED_MS, writeClipboard } from "./clipboard";

interface CopyButtonProps extends Pick<IconButtonProps, "variant" | "size"> {
  /** Read at the click; an empty text copies nothing. */
  text: () => string;
  label: string;
}

/** Tells that it copied, for two seconds; a refused clipboard leaves it as it is. */
export function CopyButton(props: CopyButtonProps) {
  const i18n = useI18n();
  const [copied, setCopied] = createSignal(false);
  const label = () => (copied() ? i18n.t("ui.message.copied") : props.label);
  let reset: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(reset));

  async function copy() {
    const text = props.text();
    if (!text || !(await writeClipboard(text))) return;
    setCopied(true);
    clearTimeout(reset);
    reset = setTimeout(() => setCopied(false), COPIED_MS);
  }

  return (
    <Tooltip value={label()} placement="top">
      <IconButton
        icon={copied() ? "check" : "copy"}
        variant={props.variant ?? "ghost"}
        size={props.size}
        aria-label={label()}
        // The selection stays where it is.
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => {
          event.stopPropagation();
          void copy();
        }}
      />
    </Tooltip>
  );
}
