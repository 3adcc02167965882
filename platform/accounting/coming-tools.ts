/** Tools that the application calls already and this version lacks; they are not offered. */
export const comingTools: ReadonlySet<string> = new Set(["invoice_action"]);
