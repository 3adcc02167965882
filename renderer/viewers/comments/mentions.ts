/** Gives the paths that a text after "@" can mean; those of folders end in "/". */
export interface MentionSource {
  items(query: string): Promise<readonly string[]>;
}

export interface MentionQuery {
  readonly query: string;
  /** Where the "@" stands. */
  readonly start: number;
  readonly end: number;
}

/** The mention that the caret stands at the end of. */
export function currentMention(text: string, caret: number): MentionQuery | undefined {
  const match = /@([^\s@]*)$/.exec(text.slice(0, caret));
  return match?.[1] === undefined ? undefined : { query: match[1], start: match.index, end: caret };
}

/** The text with the picked path, and where the caret goes on. */
export function selectMention(text: string, { start, end }: MentionQuery, path: string) {
  const before = `${text.slice(0, start)}@${path} `;
  return { text: before + text.slice(end), caret: before.length };
}
