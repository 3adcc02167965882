/*
 * Exercises the providers through their operations, from storing a key to the request that reaches
 * an endpoint. A fresh folder and an empty `config` precede each test, and `open` ties a set of
 * providers to both. A local HTTP server and a hand-written model record what they receive, so
 * requests can be inspected without leaving the machine. The later tests cover what becomes of
 * files in a prompt and how scripted answers are dealt out.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer, type IncomingHttpHeaders } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { PDFDocument } from "@cantoo/pdf-lib";
import sharp from "sharp";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { Config } from "../client/records";
import { createProviders, type Providers } from "./index";
import { pdfConverter } from "./instead-of-pdf";
import { legibleWhenRefused } from "./refused-files";

const drawing = "BT /F 24 Tf 20 100 Td (Total 12,50 EUR) Tj ET";
/**
 * A PDF of one page with a single line of text. It has no cross-reference table, so a reader has
 * to find the objects by scanning; `Length` follows `drawing`.
 */
const invoice = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>> endobj
4 0 obj <</Length ${drawing.length}>> stream
${drawing}
endstream endobj
5 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
trailer <</Root 1 0 R>>
%%EOF`;

let folder: string;
let config: Config;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "providers-"));
  config = {};
});
afterEach(() => rmSync(folder, { recursive: true }));

function open(env: Record<string, string> = {}): Providers {
  return createProviders({
    // A closure over the variable, so a `config` assigned after `open` is seen at the next call.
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
  // Disabled and without a key: `auth.set` has to change both before the provider connects.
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
  // The mask drops the file-type bits and leaves the permissions: read and write for the owner,
  // nothing for anyone else.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(connected(providers)).toMatchObject({ connected: ["anthropic"] });
  expect(JSON.stringify(connected(providers))).not.toContain("secret");
  expect(providers.model(choice).info.capabilities.input).toMatchObject({ image: true, pdf: true });

  // A damaged file reads as empty, so the provider drops out without an error, and the next key
  // writes a whole file again.
  writeFileSync(file, "{damaged");
  expect(connected(providers)).toMatchObject({ connected: [] });
  providers.operations["auth.set"]({
    args: { providerID: "openai", auth: { type: "api", key: "k" } },
  });
  expect(connected(providers)).toMatchObject({ connected: ["openai"] });
  providers.operations["auth.remove"]({ args: { providerID: "openai" } });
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
  // Catalogue providers come before configured ones, hence this order. `MISTRAL_API_KEY` connects
  // nothing, as no catalogue entry names it.
  expect(connected(providers)).toMatchObject({
    connected: ["openai", "local"],
    default: { local: "petit" },
  });
  // `LOCAL_SECRET` goes because the configuration names it, `MISTRAL_API_KEY` because of its
  // ending, and the password by its own name.
  expect(providers.childEnvironment()).toEqual({ PATH: "/bin" });
});

test("a configured endpoint gets its key, its headers, and a PDF as text and pictures", async () => {
  const requests: { url?: string; headers: IncomingHttpHeaders; body: string }[] = [];
  const server = createServer(async (request, response) => {
    const { url, headers } = request;
    // The body is read to its end before the answer goes out, so the record is complete when the
    // client sees the failure.
    requests.push({ ...(url && { url }), headers, body: await text(request) });
    response.writeHead(418).end();
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  if (!address || typeof address === "string") throw new Error("No port");
  const baseURL = `http://127.0.0.1:${address.port}/v1`;
  const options = { baseURL, headers: { "x-team": "compta" } };
  const models = { petit: { name: "Petit" } };
  const npm = "@ai-sdk/openai-compatible";
  config = { provider: { local: { npm, name: "Chez nous", models, options } } };
  const providers = open();
  providers.operations["auth.set"]({
    args: { providerID: "local", auth: { type: "api", key: "clef" } },
  });
  const model = await providers.model({ providerID: "local", modelID: "petit" }).connect("turn");
  const data = Buffer.from(invoice);
  const content = [{ type: "file", mediaType: "application/pdf", data } as const];
  await expect(model.doStream({ prompt: [{ role: "user", content }] })).rejects.toMatchObject({
    statusCode: 418,
  });
  server.close();
  // The arrays must match in length too, so exactly one request was sent. The pattern wants the
  // text before the picture; `iVBOR` is how a PNG begins in base64.
  expect(requests).toMatchObject([
    {
      url: "/v1/chat/completions",
      headers: { authorization: "Bearer clef", "x-team": "compta" },
      body: expect.stringMatching(/Total 12,50 EUR.*data:image\/png;base64,iVBOR/s),
    },
  ]);
});

test("what was typed into a form reaches the model as text and in the picture", async () => {
  const document = await PDFDocument.create();
  const field = document.getForm().createTextField("Total");
  field.setText("48250,00");
  // Without a border the typed digits are the only dark marks to expect on the page, which the
  // check of the picture relies on.
  field.addToPage(document.addPage([300, 200]), { borderWidth: 0 });
  const data = await document.save();
  const content = [{ type: "file", mediaType: "application/pdf", data } as const];
  const [message] = await pdfConverter()([{ role: "user", content }]);
  expect(message?.content).toMatchObject([{ text: expect.stringContaining("48250,00") }, {}, {}]);
  const picture = message?.role === "user" ? message.content.at(-1) : undefined;
  if (picture?.type !== "file" || !(picture.data instanceof Uint8Array)) throw new Error("None");
  // With 0 for black and 255 for white, a minimum below 100 means that something was drawn and the
  // page is not blank.
  const { channels } = await sharp(picture.data).stats();
  expect(channels[0]?.min).toBeLessThan(100);
});

test("of the files in a conversation only those that the provider refuses are replaced", async () => {
  const { wrapLanguageModel } = await import("ai");
  const sent: string[] = [];
  const damaged = /protected|damaged/;
  const model = wrapLanguageModel({
    model: {
      specificationVersion: "v3",
      provider: "test",
      modelId: "strict",
      supportedUrls: {},
      doGenerate: () => Promise.reject(new Error("Not used")),
      doStream: async ({ prompt }) => {
        const parts = prompt.flatMap(({ role, content }) => (role === "user" ? content : []));
        // Notes each attempt as a list of texts and media types, so the last entry shows what was
        // finally accepted.
        sent.push(parts.map((part) => ("text" in part ? part.text : part.mediaType)).join());
        // `String` on a buffer decodes it as text, which lets the marker words be found.
        const files = parts.map((part) => ("data" in part ? String(part.data) : ""));
        if (!files.some((file) => damaged.test(file))) return { stream: new ReadableStream() };
        throw Object.assign(new Error("Invalid file"), { statusCode: 400 });
      },
    },
    middleware: legibleWhenRefused(),
  });
  const file = (mediaType: string, text: string, filename: string) =>
    ({ type: "file", mediaType, data: Buffer.from(text), filename }) as const;
  // The marker after the end of the PDF makes the strict model refuse it while its page can still
  // be read; `d.jpg` holds no image at all and ends as a note.
  const content = [
    file("image/jpeg", "good", "a.jpg"),
    file("application/pdf", `${invoice}protected`, "b.pdf"),
    file("image/webp", "good", "c.webp"),
    file("image/jpeg", "damaged", "d.jpg"),
  ];
  const prompt = [{ role: "user" as const, content }];
  await model.doStream({ prompt });
  const taken =
    /^image\/jpeg,b\.pdf.*Total 12,50 EUR,image\/png,image\/webp,.*d\.jpg est illisible/s;
  expect(sent.at(-1)).toMatch(taken);
  const calls = sent.length;
  await model.doStream({ prompt });
  // One more call, not several: the refused files are remembered, so the second turn sends the
  // replacements at once.
  expect([sent.length, sent.at(-1)]).toEqual([calls + 1, expect.stringMatching(taken)]);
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
  // The first question takes the entry whose `when` it contains, the second takes the first plain
  // entry, and the third finds the `TVA` entry used up and gets `trois`.
  expect([await ask("La TVA ?"), await ask("Et ?"), await ask("La TVA ?")]).toEqual([
    "deux",
    "un",
    "trois",
  ]);
  await expect(ask("Encore")).rejects.toThrow("Aucune réponse préparée");
  writeFileSync(file, JSON.stringify({ answers: ["nouveau"] }));
  expect(await ask("?")).toBe("nouveau");
});
