import { expect, test } from "vitest";
import { standIn } from "./fixtures/stand-in";
import { createSystemServices } from "./system";

const system = createSystemServices(() => {});

test("addresses and paths are one argument each, and never an option", async () => {
  const calls = standIn("xdg-open");
  await system.openExternal("https://a.fr/?q=$(id)&b='");
  expect(await system.openPath("/pièces/-a b;c.pdf")).toBe("");
  expect(calls().map(({ args }) => args)).toEqual([
    ["https://a.fr/?q=$(id)&b=%27"],
    ["/pièces/-a b;c.pdf"],
  ]);
});

test("a path that does not open gives the system's text", async () => {
  standIn("xdg-open", { code: 2, errors: "file does not exist\n" });
  expect(await system.openPath("/x")).toBe("file does not exist");
});
