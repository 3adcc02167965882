import { createHash, createPublicKey, verify } from "node:crypto";
import { createWriteStream, existsSync } from "node:fs";
import { mkdir, readdir, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { ReleaseChannel } from "../../bridge/shell";
import { runProgram } from "../../platform/shell/programs";
import { platformKey } from "../companies/postgres/tools";
import { hasFailed, isNewer, isVersion, tryNext, versionFolder } from "./installation";
import type { ReleaseFeed } from "./updater";

interface FeedOptions {
  /** Of the folder with the releases, on any web server. */
  readonly address: string;
  /** In base64, as the release script writes it into the build. */
  readonly publicKey: string;
  readonly channel: ReleaseChannel;
  readonly currentVersion: string;
  /** The folder with the versions. */
  readonly installation: string;
  readonly restart: () => Promise<void>;
}

/** What the release script has signed. */
interface SignedRelease {
  readonly channel: string;
  readonly system: string;
  readonly version: string;
  readonly date: string;
  readonly notes?: string;
  readonly archive: { readonly file: string; readonly size: number; readonly sha256: string };
}

const draftPrefix = ".draft-";
const answerLimit = 30_000;
const checkLimit = 120_000;

/**
 * Releases in a folder of a web server. Whoever holds that server can keep releases back, and nothing more:
 * each record is signed with its channel and system, and tells the digest of its archive.
 */
export function createReleaseFeed(options: FeedOptions): ReleaseFeed {
  const { address, channel, currentVersion, installation, restart } = options;
  const folder = address.endsWith("/") ? address : `${address}/`;
  const key = createPublicKey({
    key: Buffer.from(options.publicKey, "base64"),
    format: "der",
    type: "spki",
  });
  const system = platformKey();
  /** Each try costs the whole archive: what couldn't be had is left to the next run. */
  const given = new Set<string>();
  let offered: SignedRelease | undefined;

  return {
    async latest() {
      const answer = await fetch(new URL(`${channel}-${system}.json`, folder), {
        cache: "no-store",
        signal: AbortSignal.timeout(answerLimit),
      });
      if (!answer.ok) throw new Error(`The release feed answers ${answer.status}.`);
      const release = openRecord(await answer.json(), key);
      if (release.channel !== channel || release.system !== system) {
        throw new Error(`This is a release for ${release.channel}-${release.system}.`);
      }
      const { version, date, notes, archive } = release;
      if (!isNewer(version, currentVersion)) return null;
      if (given.has(version) || hasFailed(installation, version)) return null;
      offered = release;
      return { version, date, notes, files: [archive.file] };
    },

    async download({ version }) {
      const target = versionFolder(installation, version);
      // An earlier run has brought it, and the user wanted it later.
      if (existsSync(target) || offered?.version !== version) return;
      given.add(version);
      const draft = await makeDraft(installation);
      try {
        const archive = join(draft, "archive");
        await fetchArchive(new URL(offered.archive.file, folder), offered.archive, archive);
        const inArchive = `tolvo/versions/${version}`;
        const args = ["-xzf", archive, "-C", draft, "--strip-components=2", inArchive];
        await succeed("tar", args);
        const fresh = join(draft, version);
        await succeed(join(fresh, "runtime/node"), [join(fresh, "app/main/index.js"), "--check"]);
        await rename(fresh, target);
      } finally {
        await rm(draft, { recursive: true, force: true });
      }
    },

    async install({ version }) {
      await tryNext(installation, version);
      await restart();
    },
  };
}

/** Only what bears our signature is read at all. */
function openRecord(record: unknown, key: ReturnType<typeof createPublicKey>): SignedRelease {
  const { release, signature } = Object(record) as Record<string, unknown>;
  if (
    typeof release !== "string" ||
    typeof signature !== "string" ||
    !verify(null, Buffer.from(release), key, Buffer.from(signature, "base64"))
  ) {
    throw new Error("The release isn't signed with our key.");
  }
  const signed = JSON.parse(release) as SignedRelease;
  if (!isVersion(signed.version)) throw new Error(`${signed.version} is no version.`);
  return signed;
}

/** Beside the versions, so that a whole one comes to its place in one step. */
async function makeDraft(installation: string): Promise<string> {
  const versions = versionFolder(installation, "");
  for (const name of await readdir(versions)) {
    if (!name.startsWith(draftPrefix)) continue;
    await rm(join(versions, name), { recursive: true, force: true });
  }
  const draft = join(versions, `${draftPrefix}${process.pid}`);
  await mkdir(draft);
  return draft;
}

async function fetchArchive(
  address: URL,
  { size, sha256 }: SignedRelease["archive"],
  file: string,
): Promise<void> {
  const { ok, status, body } = await fetch(address, { cache: "no-store" });
  if (!ok || !body) throw new Error(`The release's archive answers ${status}.`);
  const hash = createHash("sha256");
  let left = size;
  const check = async function* (chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      left -= chunk.length;
      if (left < 0) break;
      hash.update(chunk);
      yield chunk;
    }
  };
  await pipeline(body, check, createWriteStream(file));
  if (left !== 0 || hash.digest("hex") !== sha256) {
    throw new Error("The release's archive isn't the one that was signed.");
  }
}

async function succeed(program: string, args: readonly string[]): Promise<void> {
  const { code, errors } = await runProgram(program, args, { timeout: checkLimit });
  if (code !== 0) throw new Error(`${program} failed: ${errors.trim().slice(0, 2000)}`);
}
