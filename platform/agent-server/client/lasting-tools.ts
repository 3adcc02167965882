/** Tools that leave a file or an answer of the user; a tool server's name may stand before theirs. */
export const isLasting = (tool: string) =>
  /(?:^|_)(?:question|write|edit|report_generate|report_export_pdf|fec_action)$/.test(tool);

/** Under it a message's `metadata` lists what was done for earlier ones that the user took back. */
export const leftKey = "leftChanges";
