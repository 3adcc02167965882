import { expect, test, vi } from "vitest";
import { standIn } from "./fixtures/stand-in";
import { createSystemServices } from "./system";

const notify = vi.fn();
const system = createSystemServices(notify);

test("addresses and paths are one argument each, and never an option", async () => {
  const calls = standIn("xdg-open");
  await system.openExternal("https://a.fr/?q=$(id)&b='");
  // The address is rewritten by the URL parser, which turns the quote into %27; the absolute path
  // arrives unchanged, its blank and semicolon included.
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

test("a link that does not open is told to the user", async () => {
  standIn("xdg-open", { code: 3, errors: "no browser\n" });
  await expect(system.openExternal("https://a.fr/")).rejects.toThrow("no browser");
  // Unlike a path, a failed link is both announced and thrown.
  expect(notify.mock.calls).toEqual([["Ce lien n’a pas pu être ouvert.", "https://a.fr/"]]);
});
