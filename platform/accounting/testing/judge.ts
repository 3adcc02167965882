import type { Database } from "../core/database";
import { brokenRules } from "./rules";

interface Judge {
  note(tool: string, args: Readonly<Record<string, unknown>>): void;
  /** Fails where the books broke a rule since they were judged last. */
  hold(): Promise<void>;
  /** What this breaks is meant so. */
  allow(work: () => Promise<void>): Promise<void>;
  end(): Promise<void>;
}

const open = new Set<Judge>();

export async function judgeOpenBooks(): Promise<void> {
  for (const judge of open) await judge.hold();
}

const longestCall = 300;
const mostCalls = 20;

/** Holds the books of a test to their rules, whatever its tools do to them. */
export function createJudge(database: () => Database): Judge {
  let calls: string[] = [];
  const known = new Set<string>();

  /** Rows that stay broken are told once. */
  async function findNew() {
    const broken = await database().write(brokenRules);
    return broken.flatMap(({ rows, ...rule }) => {
      const added = rows.map((row) => JSON.stringify(row)).filter((row) => !known.has(row));
      for (const row of added) known.add(row);
      return added.length > 0 ? { ...rule, rows: added } : [];
    });
  }

  const judge: Judge = {
    note(tool, args) {
      // Those without an action only read.
      if (args.action) calls.push(`${tool} ${JSON.stringify(args)}`.slice(0, longestCall));
    },
    async hold() {
      if (calls.length === 0) return;
      const since = calls.slice(-mostCalls);
      calls = [];
      const broken = await findNew();
      if (broken.length === 0) return;
      throw new Error(
        [
          ...broken.flatMap(({ name, sentence, rows }) => [`${name}: ${sentence}`, ...rows]),
          "The last calls before:",
          ...since,
        ].join("\n"),
      );
    },
    async allow(work) {
      await judge.hold();
      await work();
      await findNew();
    },
    async end() {
      open.delete(judge);
      await judge.hold();
    },
  };
  open.add(judge);
  return judge;
}
