/*
 * Asks a model for a short title and tidies up what comes back. The first line of the reply loses
 * its quotes and final stop, and is cut if too long; an empty result becomes undefined.
 */
import type { ReadyModel } from "../providers";

const request = `Donne un titre à cette conversation : six mots au plus, dans la langue de l’utilisateur, sans guillemets ni point final. Réponds par le titre seul.

`;

const longest = 80;

/** The name that a session bears until its first turn gives it a better one. */
export function isDefaultTitle(title: string): boolean {
  // The whole timestamp must match, so "New session - budget" counts as a title of its own.
  return /^(New|Child) session - \d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/.test(title);
}

export async function inventTitle(
  model: ReadyModel,
  asked: string,
  signal: AbortSignal,
): Promise<string | undefined> {
  const { streamText } = await import("ai");
  const result = streamText({
    model: await model.connect("title"),
    prompt: request + asked.slice(0, 4000),
    maxRetries: 1,
    abortSignal: signal,
    onError: () => {},
  });
  const [title = ""] = (await result.text).trim().split("\n");
  // "« Loyer de mars »." becomes "Loyer de mars".
  return shortened(title.replace(/^["«\s]+|["».\s]+$/g, "")) || undefined;
}

/** Not every model keeps to six words. */
function shortened(title: string): string {
  if (title.length <= longest) return title;
  const start = title.slice(0, longest);
  // Cuts before the last word, which may be incomplete. Without a gap one character goes instead,
  // so that the ellipsis still fits into the 80.
  const end = start.search(/[\s,;:]+\S*$/);
  return `${start.slice(0, end > 0 ? end : -1)}…`;
}
