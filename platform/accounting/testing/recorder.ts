/*
 * Photographs the whole state of the books, runs tools on them and proves that undoing gives each
 * earlier state back. The recorder keeps one snapshot more than it has steps, as the first is
 * taken before any of them. Steps must be awaited one by one, or a snapshot would hold the work of
 * another.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { expect } from "vitest";
import type { Answer } from "../core/tool";
import type { CallOptions, TestBooks } from "./books";

/** Every row of the books but the history, without the moments of change, and every file. */
export async function snapshot(books: TestBooks) {
  const tables = await books.rows<{ name: string }>(
    `SELECT relname::text AS name FROM pg_class
     WHERE relnamespace = 'public'::regnamespace AND relkind = 'r' AND relname NOT LIKE 'audit_%'
       AND relname NOT LIKE 'ref_%' ORDER BY relname`,
  );
  // Rows are sorted because a table promises no order of its own.
  const columns = tables.map(
    ({ name }) =>
      `(SELECT jsonb_agg(to_jsonb(t) - 'updated_at' ORDER BY t::text) FROM ${name} t) AS ${name}`,
  );
  // One statement for all tables, so that they are seen at the same moment.
  const [rows] = await books.rows(`SELECT ${columns.join(", ")}`);
  const files = await readdir(books.folder, { recursive: true, withFileTypes: true });
  const paths = files
    .filter((file) => file.isFile())
    .map((file) => join(file.parentPath, file.name));
  // Files count by their path, not their content.
  return { ...rows, files: paths.filter((path) => !path.includes(".trash")).sort() };
}

export function correlationOf({ presentation }: Answer): string {
  return (presentation as { _correlation_id: string })._correlation_id;
}

export function undo(books: TestBooks, correlation_id: unknown): Promise<Answer> {
  return books.call("undo_action", { action: "UNDO", params: { correlation_id } });
}

/** Carries out steps one by one and can take all of them back, comparing at each one. */
export async function recorder(books: TestBooks) {
  const states: unknown[] = [await snapshot(books)];
  const done: string[] = [];
  return {
    done,
    async step(tool: string, args: Readonly<Record<string, unknown>>, options?: CallOptions) {
      const answer = await books.done(tool, args, options);
      done.push(correlationOf(answer));
      states.push(await snapshot(books));
      return answer;
    },
    // After steps A and B it compares with B's state, undoes B, compares with A's, undoes A and
    // ends at the start. This uses up the states, so it works once.
    async takeBack() {
      for (const id of done.toReversed()) {
        expect(await snapshot(books)).toEqual(states.pop());
        expect(await undo(books, id)).toMatchObject({ status: "OK", message: expect.any(String) });
      }
      expect(await snapshot(books)).toEqual(states.pop());
    },
  };
}
