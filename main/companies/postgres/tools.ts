import { type ChildProcessByStdio, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import type { Readable } from "node:stream";

export const postgresVersion = "18.3.0";

type PostgresTool = "initdb" | "pg_ctl" | "pg_dump";

interface ToolOptions {
  /** Milliseconds. */
  readonly timeLimit?: number;
  /** Shown to the server by the clients. */
  readonly password?: string;
  readonly env?: Readonly<Record<string, string>>;
  /** Where the program runs. */
  readonly cwd?: string;
}

const defaultTimeLimit = 30_000;
const outputLimit = 50 * 1024 * 1024;

/** `linux-x64`, as the folders of the programs are named. */
export function platformKey(platform = process.platform, arch = process.arch): string {
  const system = platform === "darwin" ? "darwin" : platform === "win32" ? "windows" : "linux";
  return `${system}-${arch === "arm64" ? "arm64" : "x64"}`;
}

/** The PostgreSQL programs of one installation, run as child processes. */
export class PostgresTools {
  private home: string | undefined;

  constructor(private readonly candidates: readonly string[]) {}

  /** Answers the program's output, or fails with its own error text. */
  async run(tool: PostgresTool, args: readonly string[], options: ToolOptions = {}) {
    return runProgram(tool, this.start(tool, args, options), options);
  }

  private start(tool: PostgresTool, args: readonly string[], options: ToolOptions) {
    const bin = join(this.findHome(), "bin");
    const command = [join(bin, executable(tool)), ...args];
    // The server programs refuse to run as root, who is another user in a namespace of their own:
    // one that every system knows, since they look up its name.
    if (isRoot() && (tool === "initdb" || tool === "pg_ctl")) {
      command.unshift("unshare", "--user", "--map-user=1", "--map-group=1");
    }
    // Settings that the user made for other servers must not lead these programs astray.
    const inherited = Object.entries(process.env).filter(([name]) => !/^PG/i.test(name));
    const env: NodeJS.ProcessEnv = {
      ...Object.fromEntries(inherited),
      PATH: [bin, process.env.PATH].filter(Boolean).join(delimiter),
      ...options.env,
    };
    // Never among the arguments, which every user of the machine can read.
    if (options.password !== undefined) {
      env.PGPASSWORD = options.password;
      // A server that asks for it in clear, or for nothing, is not ours.
      env.PGREQUIREAUTH = "scram-sha-256";
    }
    const [program = "", ...rest] = command;
    return spawn(program, rest, {
      env,
      cwd: options.cwd,
      windowsHide: true,
      stdio: ["ignore", "pipe", "pipe"],
    });
  }

  private findHome(): string {
    this.home ??= this.candidates.find((home) =>
      existsSync(join(home, "bin", executable("pg_ctl"))),
    );
    if (!this.home) {
      // A test that an editor starts in a fresh clone is the first to need it.
      throw new Error(
        `PostgreSQL ${postgresVersion} introuvable (depuis les sources\u00a0: node scripts/postgres.mjs)`,
      );
    }
    return this.home;
  }
}

function executable(tool: PostgresTool): string {
  return process.platform === "win32" ? `${tool}.exe` : tool;
}

/** Many containers forbid root the namespace that the server programs need. */
function sentenceFor(errors: string): string {
  if (!errors.startsWith("unshare: ")) return errors;
  return "Le compte root ne peut pas lancer PostgreSQL ici\u00a0: démarrez Tolvo avec un compte ordinaire.";
}

function isRoot(): boolean {
  return process.platform === "linux" && process.getuid?.() === 0;
}

function runProgram(
  tool: PostgresTool,
  child: ChildProcessByStdio<null, Readable, Readable>,
  { timeLimit = defaultTimeLimit }: ToolOptions,
): Promise<string> {
  return new Promise((resolve, reject) => {
    const output = { stdout: "", stderr: "" };
    let stopped: string | undefined;
    const stop = (reason: string) => {
      stopped ??= reason;
      child.kill("SIGKILL");
    };
    const timer = setTimeout(() => stop(`${tool}\u00a0: délai dépassé`), timeLimit);

    for (const name of ["stdout", "stderr"] as const) {
      child[name].setEncoding("utf8").on("data", (text: string) => {
        output[name] += text;
        if (output[name].length > outputLimit) stop(`${tool}\u00a0: réponse trop longue`);
      });
    }

    const finish = () => {
      clearTimeout(timer);
      const { exitCode } = child;
      if (exitCode === 0) return resolve(output.stdout.trim());
      const text = sentenceFor(output.stderr.trim() || output.stdout.trim());
      reject(
        new Error(stopped ?? (text || `${tool}\u00a0: échec (${exitCode ?? child.signalCode})`)),
      );
    };
    child.once("error", (error) => {
      clearTimeout(timer);
      reject(error);
    });
    child.once("close", finish);
    // On Windows a started server keeps the pipes of `pg_ctl` open: they never close.
    child.once("exit", () => tool === "pg_ctl" && setTimeout(finish, 50).unref());
  });
}
