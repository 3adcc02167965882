/*
 * Gives the action for a permission and a pattern by walking the default rules and then the
 * configured ones, with wildcards in both names and patterns. A later match overwrites an earlier
 * one, so broad rules have to stand before narrow ones. Where nothing matches, the action is
 * "ask".
 */
import { ownTools } from "../client/own-tools";
import type { Config, PermissionAction } from "../client/records";

/** Tools of other servers ask: what they reach is unknown. */
const defaults: NonNullable<Config["permission"]> = {
  "*": "allow",
  ...ownTools,
  external_directory: "ask",
  doom_loop: "ask",
  "mcp-*": "ask",
};

/** The last rule that matches decides, so the configuration comes after the defaults. */
export function decide(
  configured: Config["permission"],
  permission: string,
  pattern: string,
): PermissionAction {
  let action: PermissionAction = "ask";
  for (const rules of [defaults, configured ?? {}]) {
    // A configuration that is just "allow" counts as a rule for "*", and so overrides the default
    // "ask" of external_directory too.
    for (const [name, rule] of Object.entries(typeof rules === "string" ? { "*": rules } : rules)) {
      if (!matches(name, permission)) continue;
      for (const [candidate, decision] of Object.entries(
        typeof rule === "string" ? { "*": rule } : rule,
      )) {
        if (matches(candidate, pattern)) action = decision;
      }
    }
  }
  return action;
}

function matches(wildcard: string, text: string): boolean {
  const source = wildcard.replace(/[\\^$.*+?()[\]{}|]/g, (character) =>
    character === "*" ? ".*" : character === "?" ? "." : `\\${character}`,
  );
  // The whole text has to match, and the "s" flag lets "*" run across line breaks.
  return new RegExp(`^${source}$`, "s").test(text);
}
