/** Tools that the application calls already and this version lacks; they are not offered. */
export const comingTools: ReadonlySet<string> = new Set([
  "fec_action",
  "ik_action",
  "invoice_action",
  "od_manual_action",
  "report_export_pdf",
  "report_generate",
]);
