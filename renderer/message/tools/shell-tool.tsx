/*
 * Shows a shell command and its output as a terminal would. `shellText` builds one text from
 * input, metadata and output, and both the visible block and the copy button use it, so what is
 * copied matches what is seen.
 */
import { Show } from "solid-js";
import stripAnsi from "strip-ansi";
import { useI18n } from "../../i18n/ui";
import { CopyButton } from "../copy-button";
import { BasicTool, ToolTitle } from "./basic-tool";
import { isRunning, type ToolRendererProps } from "./props";
import { textIn } from "./tool-info";

/** What a terminal would show: the command, then what it said. */
function shellText({
  input,
  metadata,
  output,
}: Pick<ToolRendererProps, "input" | "metadata" | "output">) {
  const command = textIn(input, "command") ?? textIn(metadata, "command") ?? "";
  // `||` lets an empty output give way to the one in the metadata. Colour codes are removed, and
  // "a\r\nb\rc" becomes three lines, since a bare carriage return would not break the line
  // reliably.
  const said = stripAnsi(output || textIn(metadata, "output") || "").replace(/\r\n?/g, "\n");
  // A command that said nothing stands alone, without the blank line.
  return said ? `$ ${command}\n\n${said}` : `$ ${command}`;
}

export function ShellTool(props: ToolRendererProps) {
  const i18n = useI18n();
  // A description glides in when its command ends, not when an old conversation is opened.
  const wasRunning = isRunning(props.status);
  // Stays a function so that the text grows with the output.
  const text = () => shellText(props);

  return (
    <BasicTool
      {...props}
      trigger={
        <ToolTitle title={i18n.t("ui.tool.shell")} status={props.status}>
          <Show when={textIn(props.input, "description")}>
            {(description) => (
              <span
                data-slot="basic-tool-tool-subtitle"
                data-entering={wasRunning ? "" : undefined}
              >
                {description()}
              </span>
            )}
          </Show>
        </ToolTitle>
      }
    >
      <div data-component="shell-output">
        <CopyButton
          text={text}
          label={i18n.t("ui.message.copy")}
          variant="secondary"
          size="small"
        />
        <pre data-scrollable>{text()}</pre>
      </div>
    </BasicTool>
  );
}
