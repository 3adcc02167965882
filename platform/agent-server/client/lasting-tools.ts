/** Tools that leave a file or an answer of the user; a tool server's name may stand before theirs. */
export const isLasting = (tool: string) =>
  /(?:^|_)(?:question|write|edit|report_generate|report_export_pdf|fec_action)$/.test(tool);
