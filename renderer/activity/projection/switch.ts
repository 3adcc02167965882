const STORAGE_KEY = "tolvo.agentActivity.enabled";
const ENABLED_VALUES: readonly string[] = ["1", "true", "yes", "on"];

/** Whether the agent's work is staged and kept as a timeline; no screen turns it on yet. */
export function isAgentActivityEnabled(): boolean {
  try {
    const stored = localStorage.getItem(STORAGE_KEY);
    return ENABLED_VALUES.includes(stored?.trim().toLowerCase() ?? "");
  } catch {
    return false;
  }
}
