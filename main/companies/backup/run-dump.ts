import { createReadStream } from "node:fs";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import type { Client } from "pg";
import { from } from "pg-copy-streams";

const newline = 10;

/**
 * Runs a file that `pg_dump` wrote, however large: SQL, and between it the rows of each table as they
 * are sent. Commands for a client program mean nothing here: but for the two that every dump
 * has, the server finds them to be broken SQL.
 */
export async function runDump(books: Client, file: string): Promise<void> {
  const dump = new Lines(createReadStream(file));
  for (;;) {
    const sql = await text(dump.until((line) => /^COPY .+ FROM stdin;$/.test(line)));
    await books.query(sql.replace(/^\\(?:un)?restrict .*$/gm, ""));
    if (!dump.end) return;
    await pipeline(
      dump.until((line) => line === "\\."),
      books.query(from(dump.end)),
    );
  }
}

/** A file in parts, each ended by a line of its own. */
class Lines {
  /** The line that ended the last part: none at the end of the file. */
  end: string | undefined;
  private left = Buffer.alloc(0);
  private readonly blocks: AsyncIterator<Buffer>;

  constructor(file: AsyncIterable<Buffer>) {
    this.blocks = file[Symbol.asyncIterator]();
  }

  async *until(isEnd: (line: string) => boolean): AsyncGenerator<Buffer> {
    this.end = undefined;
    for (;;) {
      const block = this.left;
      let start = 0;
      for (let next = block.indexOf(newline); next >= 0; next = block.indexOf(newline, start)) {
        const line = block.toString("utf8", start, next).trimEnd();
        if (isEnd(line)) {
          this.end = line;
          this.left = block.subarray(next + 1);
          if (start > 0) yield block.subarray(0, start);
          return;
        }
        start = next + 1;
      }
      if (start > 0) yield block.subarray(0, start);
      const { value, done } = await this.blocks.next();
      if (done) {
        this.left = Buffer.alloc(0);
        if (start < block.length) yield block.subarray(start);
        return;
      }
      this.left = Buffer.concat([block.subarray(start), value]);
    }
  }
}
