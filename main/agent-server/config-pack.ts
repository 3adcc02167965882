import { createDecipheriv, createHash } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { gunzipSync } from "node:zlib";
import { removeTree, setTreeModes } from "./runtime-config";

const magic = "TOLVO_FERROLIN_PACK_V1";

interface PackFile {
  readonly magic: string;
  readonly algorithm: string;
  readonly iv: string;
  readonly tag: string;
  readonly ciphertext: string;
}

/** Its seal was checked, so its files have the form that the tool gave them. */
interface ConfigPack {
  readonly magic: string;
  readonly version: number;
  readonly files: readonly { path: string; data: string; mode?: number }[];
}

export function openConfigPack(bytes: Buffer, phrase: string): ConfigPack {
  const pack: PackFile = JSON.parse(bytes.toString("utf8"));
  if (pack.magic !== magic) throw new Error("Invalid Tolvo runtime pack");
  if (pack.algorithm !== "aes-256-gcm") {
    throw new Error(`Unsupported Tolvo runtime pack algorithm: ${pack.algorithm}`);
  }
  const key = createHash("sha256").update(phrase).digest();
  const decipher = createDecipheriv("aes-256-gcm", key, Buffer.from(pack.iv, "base64"), {
    authTagLength: 16,
  });
  decipher.setAuthTag(Buffer.from(pack.tag, "base64"));
  const payload = Buffer.concat([
    decipher.update(Buffer.from(pack.ciphertext, "base64")),
    decipher.final(),
  ]);
  const content: ConfigPack = JSON.parse(gunzipSync(payload).toString("utf8"));
  if (content.magic !== magic || content.version !== 1) {
    throw new Error("Invalid Tolvo runtime pack payload");
  }
  return content;
}

/** Replaces the target folder by the pack's files, which nothing may change afterwards. */
export function unpackConfigPack(path: string, phrase: string, target: string): string {
  const { files } = openConfigPack(readFileSync(path), phrase);
  removeTree(target);
  mkdirSync(target, { recursive: true, mode: 0o755 });
  for (const file of files) {
    const destination = join(target, ...packPathSegments(file.path));
    mkdirSync(dirname(destination), { recursive: true, mode: 0o755 });
    writeFileSync(destination, Buffer.from(file.data, "base64"), { mode: file.mode || 0o644 });
  }
  setTreeModes(target, 0o555, 0o444);
  return target;
}

function packPathSegments(path: string): string[] {
  const segments = path.split("/");
  if (path.includes("\\") || segments.some((segment) => ["", ".", ".."].includes(segment))) {
    throw new Error(`Invalid pack path: ${path}`);
  }
  return segments;
}
