import { readlinkSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";

/**
 * Asks the running browser for a window in the words by which a second start of it would, and so
 * saves that start. False when it does not answer as expected: then only a real second start helps.
 */
export function requestWindow(profile: string, start: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    let answer = "";
    const socket = connect(socketOf(profile), () => {
      socket.end(["START", process.cwd(), ...start].join("\0"));
    });
    socket.setTimeout(2_000, () => socket.destroy());
    socket.on("data", (chunk) => {
      answer += chunk;
    });
    socket.on("error", () => {});
    socket.on("close", () => resolve(answer === "ACK"));
  });
}

/** The profile holds a link to the socket, whose own path would often be too long for an address. */
function socketOf(profile: string): string {
  try {
    return readlinkSync(join(profile, "SingletonSocket"));
  } catch {
    return join(profile, "SingletonSocket");
  }
}
