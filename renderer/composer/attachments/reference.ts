import type { ChatDrop } from "../../../bridge/companies";
import { type Prompt, promptText } from "../../state/prompt/parts";

/** How the agent is told where a file of the user lies. It reads French like everything else here. */
export function tolvoChatDropReference(drop: ChatDrop): string {
  if (drop.kind === "archive") {
    return `[Archive déposée : ${drop.path}]\n[Dossier extrait : ${drop.extractedPath}]`;
  }
  return `[${drop.kind === "directory" ? "Dossier" : "Fichier"} déposé : ${drop.path}]`;
}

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
