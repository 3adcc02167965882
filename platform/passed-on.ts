/**
 * A table may have tens of thousands of rows, which only a page reads. It goes through the agent server as
 * the tools wrote it: in a line of its own, ahead of the message that it answers.
 */
export const passedOn = {
  /** Begins the line. */
  mark: "#",
  /** Stands in the `_meta` of the message. */
  field: "tolvo/passed-on",
  /** Of the line: pages read it in half the time that UTF-8 takes. */
  encoding: "latin1",
} as const;
