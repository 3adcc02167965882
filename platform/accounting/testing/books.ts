import { cp, mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js";
import { startPostgres } from "../../../tests/support/postgres";
import { Company } from "../core/company";
import { Database } from "../core/database";
import type { Answer } from "../core/tool";
import { createServer } from "../server";
import { tools } from "../toolbox";
import { createJudge } from "./judge";

export interface CallOptions {
  /** Pages call as USER, which is the default here. */
  readonly actor?: "USER" | "LLM";
  /** The user agrees to what the agent would ask first; here they do, unless told otherwise. */
  readonly agreed?: boolean;
  readonly said?: string;
  readonly session?: string;
  /** Workspace that the call comes from. */
  folder?: string;
}

/** A company with empty books, reached through its tools as the application reaches it. */
export interface TestBooks {
  readonly folder: string;
  readonly address: string;
  call(
    tool: string,
    args?: Readonly<Record<string, unknown>>,
    options?: CallOptions,
  ): Promise<Answer>;
  /** Calls, and fails with the refusal's text unless the answer is OK. */
  done: TestBooks["call"];
  rows<Row extends object>(sql: string, values?: readonly unknown[]): Promise<Row[]>;
  /** Writes rows that no tool would leave in this state; the history does not see it, and no rule minds. */
  prepare(sql: string, values?: readonly unknown[]): Promise<void>;
  /** The same for work that goes past the tools. */
  beside(work: () => Promise<void>): Promise<void>;
  /** Remembers the company as it is, with its files, and gives what brings it back. */
  keep(): Promise<() => Promise<void>>;
  /** Fails where the books broke one of their rules. */
  hold(): Promise<void>;
  close(): Promise<void>;
}

/** Settings of a company with monthly VAT and corporate tax, for `init_fiscal_config`. */
export const monthlyRegime = {
  siren: "123456789",
  regime_imposition: "IS",
  regime_fiscal: "RSI",
  categorie_activite: "BIC",
  assujetti_tva: true,
  regime_tva: "MENSUEL",
  closing_month: 12,
  closing_day: 31,
};

/** Who only measures doesn't hold them to their rules (`isJudged`). */
export async function openTestBooks(
  siren = "123456789",
  { isJudged = true } = {},
): Promise<TestBooks> {
  const postgres = await startPostgres();
  const home = await mkdtemp(join(tmpdir(), "tolvo-books-"));
  const folder = join(home, siren);
  await mkdir(folder);
  const company = new Company(folder);
  const server = createServer(tools, company);
  const client = new Client({ name: "test", version: "1.0.0" });
  const [ours, theirs] = InMemoryTransport.createLinkedPair();
  await Promise.all([server.connect(theirs), client.connect(ours)]);
  const database = new Database(postgres.address);

  const judge = createJudge(database);
  const call: TestBooks["call"] = async (name, args = {}, options = {}) => {
    const { actor = "USER", session, folder, said, agreed = true } = options;
    const _meta = {
      "tolvo/actor": actor,
      "tolvo/agreed": agreed,
      ...(said && { "tolvo/said": said }),
      ...(session && { "tolvo/session": session }),
      ...(folder && { "tolvo/folder": folder }),
    };
    const result = await client.callTool({ name, arguments: args, _meta });
    judge.note(name, args);
    return result.structuredContent as Answer;
  };
  const done: TestBooks["call"] = async (name, args, options) => {
    const answer = await call(name, args, options);
    if (answer.status !== "OK") throw new Error(`${name}: ${JSON.stringify(answer)}`);
    return answer;
  };
  await done("set_database", { dsn: postgres.address });
  return {
    folder,
    address: postgres.address,
    call,
    done,
    rows: (sql, values) => database.read((tx) => tx.all(sql, values)),
    prepare: (sql, values) =>
      judge.allow(async () => {
        await database.write((tx) => tx.run(sql, values));
      }),
    beside: judge.allow,
    async keep() {
      const files = await mkdtemp(join(home, "kept-"));
      await cp(folder, files, { recursive: true });
      const restore = await postgres.keep();
      const forget = judge.remember();
      return async () => {
        await judge.hold();
        forget();
        await restore();
        await rm(folder, { recursive: true });
        await cp(files, folder, { recursive: true });
      };
    },
    hold: judge.hold,
    close: async () => {
      if (isJudged) await judge.end();
      await client.close();
      await Promise.all([company.disconnect(), database.close()]);
      await postgres.stop();
      await rm(home, { recursive: true, force: true });
    },
  };
}
