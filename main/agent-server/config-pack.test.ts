import { mkdirSync, mkdtempSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeConfigPack, sealConfigPack } from "../../scripts/config-pack.mjs";
import { openConfigPack, unpackConfigPack } from "./config-pack";
import { removeRuntimeConfig, runtimeConfigFolder } from "./runtime-config";

const phrase = "une-phrase-de-passe-d-essai-v1";

function packedConfiguration() {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-pack-"));
  mkdirSync(join(folder, "config/agents"), { recursive: true });
  writeFileSync(join(folder, "config/agents/comptable.md"), "Écritures");
  const pack = join(folder, "pack.json");
  writeFileSync(pack, makeConfigPack(join(folder, "config"), phrase));
  return { folder, pack };
}

test("a pack unpacks to files that nobody changes, again and again, and goes at the end", () => {
  const { folder, pack } = packedConfiguration();
  const target = runtimeConfigFolder(folder);
  for (const _start of [1, 2]) unpackConfigPack(pack, phrase, target);

  const file = join(target, "agents/comptable.md");
  expect(readFileSync(file, "utf8")).toBe("Écritures");
  if (process.platform !== "win32") expect(statSync(file).mode & 0o777).toBe(0o444);
  removeRuntimeConfig(folder);
  expect(statSync(target, { throwIfNoEntry: false })).toBeUndefined();
});

test.each([
  ["another format", { magic: "V0" }, "Invalid Tolvo runtime pack"],
  ["another algorithm", { algorithm: "rot13" }, "Unsupported Tolvo runtime pack algorithm: rot13"],
  ["changed content", { ciphertext: "AAAA" }, "unable to authenticate data"],
  ["a shortened tag", { tag: "AAAA" }, "Invalid authentication tag length"],
])("a pack with %s is refused", (_name, change, message) => {
  const pack = JSON.parse(readFileSync(packedConfiguration().pack, "utf8"));
  const changed = Buffer.from(JSON.stringify({ ...pack, ...change }));
  expect(() => openConfigPack(changed, phrase)).toThrow(message);
});

test.each(["../outside.md", "/etc/outside.md", "agents//a.md", "agents\\a.md", ""])(
  "a pack with the path %j is refused",
  (path) => {
    const { folder, pack } = packedConfiguration();
    writeFileSync(pack, sealConfigPack([{ path, data: "AAAA" }], phrase));
    const unpack = () => unpackConfigPack(pack, phrase, runtimeConfigFolder(folder));
    expect(unpack).toThrow(`Invalid pack path: ${path}`);
  },
);
