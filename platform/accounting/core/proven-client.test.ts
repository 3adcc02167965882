import { type AddressInfo, createServer } from "node:net";
import { expect, test } from "vitest";
import { ProvenClient } from "./proven-client";

/** An authentication message of the server: 0 lets in, 3 asks for the password in clear. */
const authentication = (kind: number) => Buffer.from([82, 0, 0, 0, 8, 0, 0, 0, kind]);
const readyForQuery = Buffer.from([90, 0, 0, 0, 5, 73]);

test.each([
  ["lets everybody in", [authentication(0), readyForQuery]],
  ["asks for the password in clear", [authentication(3)]],
])("a stranger on the port that %s hears neither password nor question", async (_what, answers) => {
  const heard: Buffer[] = [];
  const stranger = createServer((socket) => {
    socket.on("error", () => {});
    socket.once("data", () => {
      socket.on("data", (chunk) => heard.push(chunk));
      socket.write(Buffer.concat(answers));
    });
  });
  await new Promise<void>((resolve) => stranger.listen(0, "127.0.0.1", resolve));
  const { port } = stranger.address() as AddressInfo;
  const client = new ProvenClient(`postgresql://postgres:secret@127.0.0.1:${port}/tolvo`);
  client.on("error", () => {});
  await expect(client.connect().then(() => client.query("SELECT 1"))).rejects.toThrow(
    "mot de passe",
  );
  expect(Buffer.concat(heard).toString()).toBe("");
  stranger.close();
});
