import type { Database } from "../core/database";
import { brokenRules } from "./rules";

/** The books hold something that one of their rules excludes. */
export class BrokenBooks extends Error {
  constructor(
    readonly rule: string,
    story: string,
  ) {
    super(story);
  }
}

interface Judge {
  note(tool: string, args: Readonly<Record<string, unknown>>): void;
  /** Fails where the books broke a rule since they were judged last. */
  hold(): Promise<void>;
  /** What this breaks is meant so. */
  allow(work: () => Promise<void>): Promise<void>;
  /** Gives what forgets all that is told from now on. */
  remember(): () => void;
  end(): Promise<void>;
}

const open = new Set<Judge>();

export async function judgeOpenBooks(): Promise<void> {
  for (const judge of open) await judge.hold();
}

const longestCall = 300;
const mostCalls = 20;

/** Holds the books of a test to their rules, whatever its tools do to them. */
export function createJudge(database: Database): Judge {
  let calls: string[] = [];
  let known = new Set<string>();

  /** Rows that stay broken are told once. */
  async function findNew() {
    const broken = await database.write(brokenRules);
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
      const [first] = broken;
      if (!first) return;
      throw new BrokenBooks(
        first.name,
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
    remember() {
      const before = [...known];
      return () => {
        known = new Set(before);
      };
    },
    async end() {
      open.delete(judge);
      await judge.hold();
    },
  };
  open.add(judge);
  return judge;
}
