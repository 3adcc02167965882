import type { TextPart } from "./records";

/** For texts that a page sends in the user's name, and that others may have had a hand in. */
export const notTyped = { typed: false } as const;

export const isTyped = ({ synthetic, ignored, metadata }: TextPart) =>
  !synthetic && !ignored && metadata?.typed !== false;
