import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { type JSONRPCMessage, JSONRPCMessageSchema } from "@modelcontextprotocol/sdk/types.js";
import spawn from "cross-spawn";
import { passedOn } from "../../passed-on";

export interface ToolProgram {
  readonly command: readonly string[];
  readonly directory: string;
  readonly env: Record<string, string>;
  /** Milliseconds in which it has to come up, where these are not the usual ones. */
  readonly startLimit?: number;
}

const closeLimit = 2_000;
/** Answers hold whole tables now and then. */
const largestAnswer = 256 * 1024 * 1024;
const newline = 10;
const passedOnMark = passedOn.mark.charCodeAt(0);

/**
 * Starts a tool server and speaks with it in lines of JSON. The protocol library has such a
 * transport too, which copies all that it holds for each piece that comes: a table takes a minute.
 */
export class ProcessTransport implements Transport {
  onmessage?: (message: JSONRPCMessage) => void;
  onclose?: () => void;
  onerror?: (error: Error) => void;
  private child: ChildProcess | undefined;
  private ended: Promise<void> | undefined;
  /** The beginning of a line whose end is still to come. */
  private pieces: Buffer[] = [];
  private size = 0;
  /** What the next message answers, for the page that asked. */
  private written: Buffer | undefined;

  constructor(private readonly program: ToolProgram) {}

  async start(): Promise<void> {
    const { command, directory, env } = this.program;
    const [name = "", ...args] = command;
    const child = spawn(name, args, {
      cwd: directory,
      env,
      stdio: ["pipe", "pipe", "ignore"],
      windowsHide: true,
    });
    this.child = child;
    this.ended = new Promise((resolve) => {
      child.once("close", () => {
        this.onclose?.();
        resolve();
      });
    });
    child.stdin?.on("error", (error) => this.onerror?.(error));
    child.stdout?.on("data", (piece: Buffer) => this.receive(piece));
    await once(child, "spawn");
    child.on("error", (error) => this.onerror?.(error));
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const input = this.child?.stdin;
    if (!input?.writable) throw new Error("Not connected");
    if (!input.write(`${JSON.stringify(message)}\n`)) await once(input, "drain");
  }

  /** Its input ends first; one that goes on all the same is killed. */
  async close(): Promise<void> {
    const timer = setTimeout(() => this.kill(), closeLimit);
    this.child?.stdin?.end();
    await this.ended;
    clearTimeout(timer);
  }

  kill(): void {
    this.child?.kill("SIGKILL");
  }

  private receive(piece: Buffer): void {
    let start = 0;
    for (let end = piece.indexOf(newline); end >= 0; end = piece.indexOf(newline, start)) {
      const line = Buffer.concat([...this.pieces, piece.subarray(start, end)]);
      this.pieces = [];
      this.size = 0;
      start = end + 1;
      this.read(line);
    }
    this.pieces.push(piece.subarray(start));
    this.size += piece.length - start;
    if (this.size > largestAnswer) this.kill();
  }

  private read(line: Buffer): void {
    if (line[0] === passedOnMark) {
      this.written = line.subarray(1);
      return;
    }
    let message: JSONRPCMessage;
    try {
      message = JSONRPCMessageSchema.parse(JSON.parse(line.toString()));
    } catch (error) {
      // Some programs print other things too.
      this.onerror?.(error instanceof Error ? error : new Error(String(error)));
      return;
    }
    if ("result" in message && message.result._meta?.[passedOn.field]) {
      message.result.structuredContent = { status: "OK", written: this.written };
    }
    this.written = undefined;
    this.onmessage?.(message);
  }
}
