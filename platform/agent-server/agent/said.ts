import { isTyped } from "../client/typed";
import type { Conversations } from "../host";
import { type Entry, isRequest, standing, toolParts } from "./conversation";

/** What is longer was hardly typed: it may be a letter that somebody sent. */
const longest = 300;

/** A file that was dropped stands in the text with its place, up to the end of its line. */
const dropped = /\[(?:Fichier|Dossier|Archive) (?:déposée?|extrait) : .*/g;

/** What the user has written in a conversation himself, or in the one that started it. */
export function saidIn(conversations: Conversations, sessionID: string): string {
  const session = conversations.session(sessionID);
  if (session?.parentID) return saidIn(conversations, session.parentID);
  const entries = standing(conversations.messages(sessionID), session?.revert);
  return entries.flatMap((entry) => (isRequest(entry) ? typed(entry) : answered(entry))).join("\n");
}

/** Without the names of files, which others gave them. */
function typed({ parts }: Entry): string[] {
  const names = parts.flatMap((part) =>
    part.type === "file" && part.source ? [part.source.text.value] : [],
  );
  return parts.flatMap((part) => {
    if (part.type !== "text" || !isTyped(part)) return [];
    const text = names.reduce(
      (text, name) => text.replaceAll(name, " "),
      part.text.replace(dropped, " "),
    );
    return text.length > longest ? [] : [text];
  });
}

const answered = (entry: Entry) =>
  toolParts(entry).flatMap(({ tool, state }) => {
    const { typed } = state.status === "completed" ? state.metadata : {};
    return tool === "question" && Array.isArray(typed) ? typed.map(String) : [];
  });
