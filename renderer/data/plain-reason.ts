/** An error as people read it: without what only programs need of it. */
export const plainReason = (error: string) => error.replace(/^Error: (HTTP \d+: )?/, "");
