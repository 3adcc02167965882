import type { ChildProcessWithoutNullStreams } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";

const endOfAnswer = "-- end of answer";

/** A client that stays connected: locks and snapshots last from one question to the next. */
export class Session {
  private readonly lines: AsyncIterator<string>;
  private readonly closed: Promise<unknown>;
  private errors = "";

  constructor(private readonly client: ChildProcessWithoutNullStreams) {
    this.lines = createInterface({ input: client.stdout })[Symbol.asyncIterator]();
    this.closed = once(client, "close");
    client.stderr.setEncoding("utf8").on("data", (text: string) => {
      this.errors += text;
    });
    // One that ended early says why.
    client.stdin.on("error", () => undefined);
  }

  /** Bare values, one row a line. */
  async query(sql: string): Promise<string> {
    this.client.stdin.write(`${sql};\n\\echo '${endOfAnswer}'\n`);
    const answer: string[] = [];
    for (;;) {
      const { value, done } = await this.lines.next();
      if (done) break;
      if (value === endOfAnswer) return answer.join("\n");
      answer.push(value);
    }
    await this.closed;
    throw new Error(this.errors.trim() || "psql\u00a0: connexion perdue");
  }

  /** Ends the transaction that is open, and the connection. */
  async close(): Promise<void> {
    this.client.stdin.end();
    await this.closed;
  }
}
