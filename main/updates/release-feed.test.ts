/*
 * Runs the release feed against a real HTTP server on the loopback address and a temporary
 * installation that begins with version 0.9.0. `publish` puts a signed record and its archive into
 * `served`, and `feed` builds a fresh feed that points at that server. The tests call `latest`
 * before `download`, because a feed object downloads nothing that it hasn't offered itself. A
 * shell script stands in for Node in the archives, so unpacking and the check run as real
 * processes.
 */
import { execFileSync } from "node:child_process";
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platformKey } from "../companies/postgres/tools";
import { acceptVersion } from "./installation";
import { createReleaseFeed } from "./release-feed";

/**
 * The feed gets the public half; `publish` signs with the private half unless a test hands it
 * another key.
 */
const ours = generateKeyPairSync("ed25519");
const system = platformKey();

let home: string;
let installation: string;
/**
 * Bodies by request path. A path that isn't in here is answered with 404.
 */
let served: Map<string, Buffer>;
/**
 * Request paths in the order they came, so that a test can count downloads.
 */
let asked: string[];
let server: Server;

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), "tolvo-feed-"));
  installation = join(home, "tolvo");
  mkdirSync(join(installation, "versions/0.9.0"), { recursive: true });
  served = new Map();
  asked = [];
  server = createServer(({ url = "" }, response) => {
    asked.push(url);
    const content = served.get(url);
    response.writeHead(content ? 200 : 404).end(content);
  });
  // Port 0 lets the system pick a free port. `feed` reads it from the server's address, which is
  // there only once listening has begun.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
});
afterEach(() => {
  server.close();
  rmSync(home, { recursive: true });
});

/** A release whose program answers the check in the given way. */
function archive(version: string, runtime = "exit 0"): Buffer {
  // `made` is kept for the length of a test, so a second archive also holds the versions made
  // before it. That does no harm: the feed unpacks the folder of the offered version alone.
  const folder = join(home, "made", "tolvo/versions", version, "runtime");
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "node"), `#!/bin/sh\n${runtime}\n`);
  // The feed starts this file as a program, and tar carries the mode along.
  chmodSync(join(folder, "node"), 0o755);
  return execFileSync("tar", ["-czf", "-", "-C", join(home, "made"), "tolvo"]);
}

/**
 * `change` is spread last and before signing: it can replace the channel or system while the
 * signature still fits.
 */
function publish(version: string, content = archive(version), change = {}, key = ours.privateKey) {
  const release = JSON.stringify({
    channel: "prod",
    system,
    version,
    date: "2026-12-25",
    archive: {
      file: "a.tar.gz",
      size: content.length,
      sha256: createHash("sha256").update(content).digest("hex"),
    },
    ...change,
  });
  // Ed25519 takes no separate digest, hence the null. The signed text travels as a string inside
  // the record, so the feed verifies exactly these bytes.
  const signature = sign(null, Buffer.from(release), key).toString("base64");
  served.set("/a.tar.gz", content);
  served.set(`/prod-${system}.json`, Buffer.from(JSON.stringify({ release, signature })));
}

function feed() {
  const { port } = server.address() as AddressInfo;
  return createReleaseFeed({
    address: `http://127.0.0.1:${port}`,
    publicKey: ours.publicKey.export({ format: "der", type: "spki" }).toString("base64"),
    channel: "prod",
    currentVersion: "0.9.0",
    installation,
    restart: vi.fn(async () => {}),
  });
}

/**
 * Sorted as text, which puts 0.10.0 before 0.9.0.
 */
const versions = () => readdirSync(join(installation, "versions")).sort();

test("a newer release comes beside the running one, and starts next when the user wants it", async () => {
  publish("0.10.0");
  const releases = feed();
  const release = await releases.latest();
  if (!release) throw new Error("Nothing was offered.");
  await releases.download(release);
  expect(versions()).toEqual(["0.10.0", "0.9.0"]);
  // A download alone writes no note for the starter; `next` appears with the install.
  expect(readdirSync(installation)).toEqual(["versions"]);
  await releases.install(release);
  expect(readdirSync(installation)).toEqual(["next", "versions"]);

  // Another run finds it there.
  const later = feed();
  // This feed object has an empty memory and offers 0.10.0 again, but `download` finds the
  // version's folder and returns before any request.
  await later.latest();
  await later.download(release);
  expect(asked.filter((url) => url === "/a.tar.gz")).toHaveLength(1);
});

test("what isn't ours, or not for here, is refused; an older one is nothing new", async () => {
  const stranger = generateKeyPairSync("ed25519").privateKey;
  publish("1.0.0", archive("1.0.0"), {}, stranger);
  await expect(feed().latest()).rejects.toThrow("signed");

  publish("0.8.0");
  const name = `/prod-${system}.json`;
  const record = String(served.get(name));
  // Raises the version inside the signed text and keeps the old signature, which no longer fits.
  served.set(name, Buffer.from(record.replace("0.8.0", "1.0.0")));
  await expect(feed().latest()).rejects.toThrow("signed");
  // With its own text back, 0.8.0 passes the signature and is then dropped as older than 0.9.0:
  // null, not an error.
  served.set(name, Buffer.from(record));
  expect(await feed().latest()).toBeNull();

  // Properly signed, but served under the name of another channel's record.
  publish("1.0.0", archive("1.0.0"), { channel: "beta" });
  await expect(feed().latest()).rejects.toThrow("for beta");
  publish("1.0.0", archive("1.0.0"), { system: "plan9-x64" });
  await expect(feed().latest()).rejects.toThrow("for prod-plan9");
});

test.each([
  [
    "was changed",
    (bytes: Buffer) => Buffer.from(bytes.map((byte, at) => (at === 200 ? byte ^ 1 : byte))),
  ],
  ["is longer", (bytes: Buffer) => Buffer.concat([bytes, bytes])],
  ["is cut short", (bytes: Buffer) => bytes.subarray(0, -1)],
])("an archive that %s is never unpacked, nor asked for again", async (_case, change) => {
  publish("1.0.0");
  // The signed record keeps the size and digest of the untouched archive. A flipped bit leaves the
  // size right and fails on the digest, a doubled archive takes the count of bytes left below
  // zero, and a missing last byte leaves it at 1.
  served.set("/a.tar.gz", change(Buffer.from(served.get("/a.tar.gz") ?? "")));
  const releases = feed();
  const release = await releases.latest();
  if (!release) throw new Error("Nothing was offered.");
  await expect(releases.download(release)).rejects.toThrow("isn't the one that was signed");
  expect(versions()).toEqual(["0.9.0"]);
  // The version was noted before its download began, so this feed object doesn't offer it a second
  // time.
  expect(await releases.latest()).toBeNull();
});

test("a release that can't run on this machine never gets its try", async () => {
  publish("1.0.0", archive("1.0.0", "echo no such library >&2; exit 127"));
  const releases = feed();
  const release = await releases.latest();
  if (!release) throw new Error("Nothing was offered.");
  await expect(releases.download(release)).rejects.toThrow("no such library");
  expect(versions()).toEqual(["0.9.0"]);
});

test("of the versions the one before stays, with what a user put beside them", async () => {
  for (const name of ["0.7.0", "0.8.0", "0.10.0", "1.0.0", "1.1.0", "Documents"]) {
    mkdirSync(join(installation, "versions", name));
  }
  // Of 0.7.0, 0.8.0 and 0.9.0, all older than 0.10.0, the newest stays. 1.0.0 goes because it
  // failed, 1.1.0 is newer and hasn't failed, and `Documents` isn't named like a version.
  writeFileSync(join(installation, "failed"), "1.0.0\n");
  await acceptVersion(installation, "0.10.0");
  expect(versions()).toEqual(["0.10.0", "0.9.0", "1.1.0", "Documents"]);
});
