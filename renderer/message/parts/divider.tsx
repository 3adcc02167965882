import { useI18n } from "../../i18n/ui";
import "./divider.css";

/** A line across the conversation with a word in its middle. */
export function MessageDivider(props: { label: string }) {
  return (
    <div data-component="message-divider">
      <span>{props.label}</span>
    </div>
  );
}

export function CompactionPartDisplay() {
  const i18n = useI18n();
  return <MessageDivider label={i18n.t("ui.messagePart.compaction")} />;
}
