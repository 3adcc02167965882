import { droppedFiles } from "../../state/prompt/dropped-files";
import { type Prompt, promptText } from "../../state/prompt/parts";
import { appendTolvoChatDropReference } from "../attachments/reference";

/**
 * Parts what the field holds by now from the prompt that was sent: files that came since go with it, words
 * begin the next one. Nothing when the prompt itself was changed.
 */
export function divide(written: Prompt, now: Prompt): { sent: Prompt; rest: Prompt } | undefined {
  const [before, text] = [promptText(written), promptText(now)];
  if (!text.startsWith(before)) return undefined;
  const since = text.slice(before.length);
  const files = droppedFiles(since);
  const words = files
    .reduceRight((rest, { start, end }) => rest.slice(0, start) + rest.slice(end), since)
    .replace(/^\n+|\n+$/g, "");
  const references = files.map(({ start, end }) => since.slice(start, end)).join("\n");
  return {
    sent: references
      ? appendTolvoChatDropReference(written, references, before.length).prompt
      : written,
    rest: [{ type: "text", content: words, start: 0, end: words.length }],
  };
}
