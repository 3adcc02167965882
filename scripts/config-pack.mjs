import { createCipheriv, createHash, randomBytes } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join, relative, sep } from "node:path";
import { gzipSync } from "node:zlib";

const magic = "TOLVO_FERROLIN_PACK_V1";

/**
 * The agent configuration of a folder as one enciphered file, for packaged builds.
 * @param {string} folder @param {string} phrase
 */
export function makeConfigPack(folder, phrase) {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()
    .map((path) => ({
      path: relative(folder, path).split(sep).join("/"),
      data: readFileSync(path, "base64"),
    }));
  return sealConfigPack(files, phrase);
}

/** @param {{ path: string, data: string }[]} files @param {string} phrase */
export function sealConfigPack(files, phrase) {
  const iv = randomBytes(12);
  const cipher = createCipheriv("aes-256-gcm", createHash("sha256").update(phrase).digest(), iv);
  const payload = gzipSync(JSON.stringify({ magic, version: 1, files }));
  const ciphertext = Buffer.concat([cipher.update(payload), cipher.final()]);
  return JSON.stringify({
    magic,
    algorithm: "aes-256-gcm",
    iv: iv.toString("base64"),
    tag: cipher.getAuthTag().toString("base64"),
    ciphertext: ciphertext.toString("base64"),
  });
}
