/*
 * Checks, with a real child process, that lines are put together again from arbitrary pieces of
 * output.
 */
import { tmpdir } from "node:os";
import { expect, test, vi } from "vitest";
import { ProcessTransport } from "./transport";

test("answers come whole, in whatever pieces they are sent and whatever stands between them", async () => {
  // The cut at 31 falls between the two bytes of an "é", so decoding piece by piece would spoil
  // it; the long line spans several pieces.
  const script = `
    const line = (text) => Buffer.from(JSON.stringify({ jsonrpc: "2.0", method: text }) + "\\n");
    const bytes = Buffer.concat([line("été".repeat(3)), Buffer.from("Starting…\\n"), line("€".repeat(500000)), line("b")]);
    const cuts = [30, 31, 70, 71, 72, 100001, bytes.length];
    const send = (from, [to, ...rest]) => process.stdout.write(bytes.subarray(from, to), () => rest.length && setTimeout(send, 5, to, rest));
    send(0, cuts);
    process.stdin.resume();`;
  const command = [process.execPath, "-e", script];
  const transport = new ProcessTransport({ command, directory: tmpdir(), env: {} });
  const heard: unknown[] = [];
  transport.onmessage = (message) => heard.push("method" in message && message.method);
  await transport.start();
  // "Starting…" isn't JSON and never reaches `onmessage`, so three messages are all.
  await vi.waitUntil(() => heard.length === 3);
  await transport.close();
  expect(heard).toEqual(["été".repeat(3), "€".repeat(500_000), "b"]);
});
