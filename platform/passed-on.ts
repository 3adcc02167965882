/**
 * A table may have tens of thousands of rows, which only a page reads. It goes through the agent server as
 * the tools wrote it: in a line of its own, ahead of the message that it answers.
 */
export const passedOn = {
  /** Begins the line. */
  mark: "#",
  /** Stands in the `_meta` of the message. */
  field: "tolvo/passed-on",
} as const;

/** JSON in which each sign is one byte, in UTF-8 too: pages read it in half the time of others. */
export const inAscii = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[\u0080-\uffff]/g,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
