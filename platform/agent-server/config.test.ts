/*
 * Runs `Configuration` against real files in a folder of its own for each test. Most tests write
 * what ships or the companies' list first, because the settings are read at the first question and
 * then kept.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test as base, expect } from "vitest";
import { Configuration } from "./config";
import { makePlaces } from "./testing/open-server";

/**
 * `configuration` asks for `root`, so the folder exists before it and is removed after the test.
 */
const test = base.extend<{ root: string; configuration: Configuration }>({
  // biome-ignore lint/correctness/noEmptyPattern: the form that Vitest asks for
  root: async ({}, use) => {
    const { root, remove } = makePlaces();
    await use(root);
    remove();
  },
  configuration: async ({ root }, use) => {
    // The `Configuration` is made without a `root` function, so each folder counts as its own
    // company folder.
    const stored = join(root, "config/ferrolin.json");
    await use(new Configuration({ shipped: join(root, "shipped"), stored, data: root }));
  },
});

const provider = (name: string) => ({
  npm: "@ai-sdk/openai-compatible" as const,
  name,
  models: {},
  options: { baseURL: "http://localhost:1234/v1" },
});

test("what the user chose lies over what ships, one provider beside the other", ({
  root,
  configuration,
}) => {
  const shipped = { snapshot: false, permission: { bash: "deny" }, provider: { a: provider("A") } };
  writeFileSync(join(root, "shipped/ferrolin.json"), JSON.stringify(shipped));
  // Goes to the stored file alone. The later change of `permission` must leave this provider and
  // this list as they are.
  configuration.update({ provider: { b: provider("B") }, disabled_providers: ["b", "c"] });
  configuration.update({ permission: "ask" });
  configuration.enableProvider("b");
  // `permission` is replaced whole, so the shipped rule for bash is gone, while providers are
  // merged by id. Enabling "b" turns ["b", "c"] into ["c"].
  const expected = {
    ...shipped,
    permission: "ask",
    provider: { a: provider("A"), b: provider("B") },
    disabled_providers: ["c"],
  };
  expect(configuration.config()).toEqual(expected);
  // What ships must not be copied into the user's file, or a later change of the shipped value
  // would no longer reach the user.
  expect(readFileSync(join(root, "config/ferrolin.json"), "utf8")).not.toContain("snapshot");
});

test("pages see a provider without its headers, which may hold its key", ({ configuration }) => {
  const entry = provider("A");
  const headers = { Authorization: "Bearer secret" };
  configuration.update({ provider: { a: { ...entry, options: { ...entry.options, headers } } } });
  // The server itself still gets the headers; only the view for pages lacks them.
  expect(configuration.config().provider?.a?.options.headers).toEqual(headers);
  expect(configuration.withoutKeys()).toEqual({ provider: { a: entry } });
});

test("a spoiled file is named, with what is wrong in it", ({ root, configuration }) => {
  const path = join(root, "shipped/ferrolin.json");
  writeFileSync(path, "{");
  expect(() => configuration.config()).toThrow(
    expect.objectContaining({ name: "ConfigJsonError" }),
  );
  // The failed load kept nothing, so the next question reads the file again without `reload`.
  writeFileSync(path, JSON.stringify({ snapshot: "no" }));
  expect(() => configuration.config()).toThrow(
    expect.objectContaining({
      name: "ConfigInvalidError",
      details: { path, issues: [expect.objectContaining({ path: ["snapshot"] })] },
    }),
  );
});

test("a company's folder of documents may be read from its own folder only", ({
  root,
  configuration,
}) => {
  const companies = [{ siren: "123456789", pieces_folder: "/factures" }];
  writeFileSync(join(root, "companies.json"), JSON.stringify({ companies }));
  const own = join(root, "companies/123456789");
  // The folder is its own root and is listed once, followed by the folder of documents.
  expect(configuration.readable(own)).toEqual([own, "/factures"]);
  // The same last name in another place isn't enough: the folder must lie in `companies` of the
  // data folder.
  expect(configuration.readable("/tmp/123456789")).toEqual(["/tmp/123456789"]);
});
