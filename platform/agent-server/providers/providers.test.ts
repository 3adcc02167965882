import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Config } from "../client/records";
import { createProviders, type Providers } from "./index";

let folder: string;
let config: Config;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "providers-"));
  config = {};
});
afterEach(() => rmSync(folder, { recursive: true }));

function open(env: Record<string, string> = {}): Providers {
  return createProviders({
    config: () => config,
    enable: (id) => {
      config = {
        ...config,
        disabled_providers: config.disabled_providers?.filter((x) => x !== id),
      };
    },
    credentials: join(folder, "data", "auth.json"),
    env,
  });
}

function connected(providers: Providers): unknown {
  return providers.operations["provider.list"]({ args: {} });
}

test("a key connects its provider, as typed and readable by its owner alone", () => {
  config = { disabled_providers: ["anthropic"] };
  const providers = open();
  const choice = { providerID: "anthropic", modelID: "claude-sonnet-5-5" };
  expect(connected(providers)).toMatchObject({ connected: [] });
  expect(() => providers.model(choice)).toThrow(/pas connecté/);

  providers.operations["auth.set"]({
    args: { providerID: "anthropic", auth: { type: "api", key: " secret " } },
  });
  const file = join(folder, "data", "auth.json");
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual({
    anthropic: { type: "api", key: " secret " },
  });
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(connected(providers)).toMatchObject({ connected: ["anthropic"] });
  expect(JSON.stringify(connected(providers))).not.toContain("secret");
  expect(providers.model(choice).info.capabilities.input).toMatchObject({ image: true, pdf: true });

  providers.operations["auth.remove"]({ args: { providerID: "anthropic" } });
  expect(connected(providers)).toMatchObject({ connected: [] });
});

test("variables and configured endpoints connect too; children get no key and no password", () => {
  config = {
    provider: {
      local: {
        npm: "@ai-sdk/openai-compatible",
        name: "Chez nous",
        env: ["LOCAL_SECRET"],
        models: { petit: { name: "Petit" } },
        options: { baseURL: "http://127.0.0.1:9/v1" },
      },
    },
  };
  const providers = open({
    OPENAI_API_KEY: "k",
    LOCAL_SECRET: "k",
    MISTRAL_API_KEY: "k",
    FERROLIN_SERVER_PASSWORD: "p",
    PATH: "/bin",
  });
  expect(connected(providers)).toMatchObject({
    connected: ["openai", "local"],
    default: { local: "petit" },
  });
  expect(providers.childEnvironment()).toEqual({ PATH: "/bin" });
});

test("a configured endpoint is called with its key and headers", async () => {
  const { createServer } = await import("node:http");
  const server = createServer((request, response) => {
    const { authorization, "x-team": team } = request.headers;
    response.writeHead(418, { "content-type": "application/json" });
    response.end(JSON.stringify({ error: { message: `${request.url} ${authorization} ${team}` } }));
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  if (!address || typeof address === "string") throw new Error("No port");
  config = {
    provider: {
      local: {
        npm: "@ai-sdk/openai-compatible",
        name: "Chez nous",
        models: { petit: { name: "Petit" } },
        options: {
          baseURL: `http://127.0.0.1:${address.port}/v1`,
          headers: { "x-team": "compta" },
        },
      },
    },
  };
  const providers = open();
  providers.operations["auth.set"]({
    args: { providerID: "local", auth: { type: "api", key: "clef" } },
  });
  const model = await providers.model({ providerID: "local", modelID: "petit" }).connect("turn");
  const call = model.doStream({
    prompt: [{ role: "user", content: [{ type: "text", text: "?" }] }],
  });
  await expect(call).rejects.toThrow("/v1/chat/completions Bearer clef compta");
  server.close();
});

test("a changed script starts again from its first answer", async () => {
  const file = join(folder, "script.json");
  const providers = open({ FERROLIN_TEST_PROVIDER: file });
  const model = await providers.model({ providerID: "test", modelID: "scripted" }).connect("turn");
  const ask = async (text: string) => {
    const { stream } = await model.doStream({
      prompt: [{ role: "user", content: [{ type: "text", text }] }],
    });
    let answer = "";
    for await (const part of stream) if (part.type === "text-delta") answer += part.delta;
    return answer;
  };
  writeFileSync(file, JSON.stringify({ answers: ["un", { when: "TVA", steps: "deux" }, "trois"] }));
  expect([await ask("La TVA ?"), await ask("Et ?"), await ask("La TVA ?")]).toEqual([
    "deux",
    "un",
    "trois",
  ]);
  await expect(ask("Encore")).rejects.toThrow("Aucune réponse préparée");
  writeFileSync(file, JSON.stringify({ answers: ["nouveau"] }));
  expect(await ask("?")).toBe("nouveau");
});
