import { readFileSync } from "node:fs";
import type { Reader } from "../core/database";

/** What the books hold to whatever was done to them: its query gives the rows that break it. */
interface Rule {
  readonly name: string;
  readonly sentence: string;
  readonly sql: string;
}

export interface BrokenRule extends Rule {
  readonly rows: readonly object[];
}

export const rules: readonly Rule[] = readFileSync(new URL("rules.sql", import.meta.url), "utf8")
  .split(/(?<=;)\n+/)
  .filter((text) => text.trim())
  .map((text) => {
    const [, name, sentence = "", sql = ""] =
      /^-- (\w+): (.*(?:\n-- .*)*)\n([^;]+);$/.exec(text.trim()) ?? [];
    if (!name) throw new Error(`No rule: ${text}`);
    return { name, sentence: sentence.replaceAll("\n-- ", " "), sql };
  });

export async function brokenRules(tx: Reader): Promise<BrokenRule[]> {
  // These books are small: looking for the best of all plans took ten times longer than their answers.
  await tx.all(`SELECT set_config('join_collapse_limit', '4', true),
    set_config('from_collapse_limit', '4', true)`);
  const broken: BrokenRule[] = [];
  for (const rule of rules) {
    const rows = await tx.all(rule.sql);
    if (rows.length > 0) broken.push({ ...rule, rows });
  }
  return broken;
}
