import type { AgentCall } from "./calls";

/** The tools that change the books, by what they are about. */
const subjects: Readonly<Record<string, string>> = {
  document_action: "pièces",
  invoice_action: "factures",
  qualification_action: "qualification",
  reconciliation_action: "rapprochement",
  bank_action: "banque",
  accounting_action: "écritures",
  od_manual_action: "opérations diverses",
  period_action: "clôture",
  fiscal_action: "déclarations",
  entity_action: "fiches",
};

/** What the agent is doing to the books at this moment. */
export function agentWork(calls: readonly AgentCall[]): string | undefined {
  const running = calls.findLast(({ status }) => status === "running")?.tool ?? "";
  // The agent puts the server's name in front.
  return Object.entries(subjects).find(([tool]) => running.endsWith(tool))?.[1];
}
