import { type Prompt, promptText } from "../../state/prompt/parts";

/**
 * The prompt with a reference on a line of its own at the end. The caret stays in the user's sentence; on
 * an empty last line it goes to the next one, or they would write into the reference.
 */
export function appendTolvoChatDropReference(prompt: Prompt, reference: string, caret: number) {
  const text = promptText(prompt);
  const isOnEmptyLine = caret >= text.length && /(?:^|\n)$/.test(text);
  const content = isOnEmptyLine ? `${reference}\n` : `\n${reference}`;
  const start = text.length;
  const end = start + content.length;
  return {
    prompt: [...prompt, { type: "text" as const, content, start, end }],
    caret: isOnEmptyLine ? end : caret,
  };
}
