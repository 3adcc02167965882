/*
 * Checks which addresses are answered with a file of the page folder, and with which content type.
 * The files are real ones in a temporary folder, removed at the end.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { answerPageRequest } from "./page-files";

const root = mkdtempSync(join(tmpdir(), "tolvo-pages-"));
const folder = join(root, "renderer");
mkdirSync(join(folder, "assets"), { recursive: true });
for (const name of ["index.html", "assets/é b.js", "assets/a.wasm"]) {
  writeFileSync(join(folder, name), name);
}
// This file and the next lie outside the page folder. The neighbour's name begins with "renderer"
// too, so comparing paths by their beginning alone would let it through.
writeFileSync(join(root, "secret.txt"), "secret");
mkdirSync(join(root, "renderer-other"));
writeFileSync(join(root, "renderer-other/x.txt"), "secret");

afterAll(() => rmSync(root, { recursive: true }));

// An encoded slash survives the parsing of the address and becomes a path separator only when
// decoded. The last escape but one is cut short, so decoding throws, which must end in 404 as
// well.
test.each([
  ["https://renderer.fe/index.html?x#y", 200, "text/html; charset=utf-8"],
  ["https://renderer.fe/assets/%C3%A9%20b.js", 200, "text/javascript; charset=utf-8"],
  ["https://renderer.fe/assets/a.wasm", 200, "application/wasm"],
  ["https://renderer.fe/missing.js", 404, "text/plain"],
  ["https://renderer.fe/assets", 404, "text/plain"],
  ["https://renderer.fe/..%2Fsecret.txt", 404, "text/plain"],
  ["https://renderer.fe/..%2Frenderer-other%2Fx.txt", 404, "text/plain"],
  ["https://renderer.fe/%2Fetc%2Fpasswd", 404, "text/plain"],
  ["https://renderer.fe/%E0%A4%A", 404, "text/plain"],
  ["https://other.fe/index.html", 404, "text/plain"],
])("%s: %i", async (url, status, type) => {
  const answer = await answerPageRequest(folder, url);
  expect([answer.status, answer.headers["content-type"]]).toEqual([status, type]);
});
