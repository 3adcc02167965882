import { randomUUID } from "node:crypto";
import type { PostgresDsn } from "../../../bridge/companies";
import { administrator, databaseName, openAccess, owner } from "./access";
import { Session } from "./session";
import type { PostgresTools, ToolOptions } from "./tools";

/** A running company database. Its address ends with this run of the server. */
export class DatabaseLink {
  private readonly password = randomUUID();

  constructor(
    private readonly tools: PostgresTools,
    readonly port: number,
    private readonly administratorPassword: string,
  ) {}

  get dsn(): PostgresDsn {
    return `postgresql://${owner}:${this.password}@localhost:${this.port}/${databaseName}`;
  }

  /** Lets the owner of the books in, at each start and after SQL that came from elsewhere. */
  async openAccess(): Promise<void> {
    const target = this.target(administrator, "postgres");
    await this.tools.run("psql", [...target, "-X", "-q", "-v", "ON_ERROR_STOP=1", "-f", "-"], {
      password: this.administratorPassword,
      input: openAccess(this.password),
    });
  }

  psql(args: readonly string[], options?: ToolOptions): Promise<string> {
    return this.client("psql", ["-X", ...args], options);
  }

  /** Bare values, one row a line. */
  query(...statements: string[]): Promise<string> {
    const commands = statements.flatMap((sql) => ["-c", sql]);
    return this.psql(["-q", "-t", "-A", "-v", "ON_ERROR_STOP=1", ...commands]);
  }

  connect(): Session {
    const args = ["-X", "-q", "-t", "-A", "-v", "ON_ERROR_STOP=1"];
    const { password } = this;
    return new Session(this.tools.start("psql", [...this.target(), ...args], { password }));
  }

  /** The books as they are now, or as a snapshot shows them that a session exported. */
  async dump(file: string, timeLimit: number, snapshot?: string): Promise<void> {
    const moment = snapshot === undefined ? [] : ["--snapshot", snapshot];
    await this.client("pg_dump", ["--clean", "--if-exists", ...moment, "-f", file], { timeLimit });
  }

  private client(tool: "psql" | "pg_dump", args: readonly string[], options?: ToolOptions) {
    const { password } = this;
    return this.tools.run(tool, [...this.target(), ...args], { ...options, password });
  }

  private target(role = owner, database = databaseName): string[] {
    return ["-h", "localhost", "-p", String(this.port), "-U", role, "-d", database];
  }
}
