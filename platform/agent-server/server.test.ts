/*
 * Runs a real server and talks to it over HTTP, through its client where the records count and
 * with bare requests where headers or status codes do. Every test but the one on watched folders
 * uses a single server, opened before the first test and closed after the last, so files, settings
 * and sessions left by one test are there for the next. Tests that wait for an event start
 * following the stream before they act, as an event sent earlier could be missed. Model answers
 * are scripted in advance through the test server, so what a conversation holds is known exactly.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { get } from "node:http";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { PDFDocument } from "@cantoo/pdf-lib";
import sharp from "sharp";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createFerrolinClient } from "./client";
import { listen } from "./server";
import { follow, makePlaces, openServer, pageOrigin, type TestServer } from "./testing/open-server";

let server: TestServer;
beforeAll(async () => {
  server = await openServer();
});
afterAll(() => server.close());

// Each row adds or replaces one header of an otherwise good request. Wrong credentials give 401, a
// foreign origin or host 403, and a folder that isn't an absolute path 400.
test.each([
  {
    name: "a wrong password",
    status: 401,
    headers: { Authorization: `Basic ${btoa("ferrolin:x")}` },
  },
  { name: "a page of another site", status: 403, headers: { Origin: "https://example.org" } },
  { name: "a name that leads here", status: 403, headers: { Host: "example.org" } },
  { name: "a folder without its full path", status: 400, headers: { "x-ferrolin-directory": "a" } },
])("$name is refused", async ({ status, headers }) => {
  // Node's own `get` sends the Host header as given, whereas the fetch standard counts Host among
  // the headers that callers may not set.
  const answer = await new Promise<number | undefined>((resolve, reject) => {
    const url = `${server.baseUrl}/database/health`;
    // Spread last, so that the row's value wins over a header of the same key.
    get(url, { headers: { ...server.headers, ...headers } }, (response) => {
      // The body isn't looked at, but it has to be drained, or the response would keep its
      // connection occupied.
      response.resume();
      resolve(response.statusCode);
    }).on("error", reject);
  });
  expect(answer).toBe(status);
});

test.each(["latin1", "utf8"] as const)(
  "accents of the password are known in %s",
  async (encoding) => {
    // The é is the single byte E9 in latin1 and the pair C3 A9 in UTF-8, so the same twelve
    // characters arrive as 12 or 13 bytes and give two different headers. Both have to be
    // accepted, since clients differ in the encoding they use.
    const Authorization = `Basic ${Buffer.from("ferrolin:clé", encoding).toString("base64")}`;
    const { ok } = await fetch(`${server.baseUrl}/global/health`, { headers: { Authorization } });
    expect(ok).toBe(true);
  },
);

test("a taken port is told in words", async () => {
  const port = Number(new URL(server.baseUrl).port);
  // `listen` opens its log and database before it tries the port, so even this failing start needs
  // places of its own, apart from those of the running server.
  const places = makePlaces();
  await expect(listen({ port, hostname: "127.0.0.1" }, places.env)).rejects.toThrow("déjà utilisé");
  places.remove();
});

test("our pages may read every answer, refusals and the headers of long lists too", async () => {
  // Browsers send a preflight without credentials, so it has to succeed without them. The private
  // network header is how a browser asks whether a page may reach an address in the local network.
  const preflight = await fetch(`${server.baseUrl}/api/session.list`, {
    method: "OPTIONS",
    headers: { Origin: pageOrigin, "Access-Control-Request-Private-Network": "true" },
  });
  expect(preflight.status).toBe(204);
  expect(Object.fromEntries(preflight.headers)).toMatchObject({
    "access-control-allow-origin": pageOrigin,
    "access-control-allow-headers": expect.stringContaining("x-ferrolin-directory"),
    "access-control-allow-private-network": "true",
  });
  // Sent without credentials, hence 401. The origin header must be there all the same, since a
  // browser otherwise hides even the status from the page.
  const refused = await fetch(`${server.baseUrl}/nowhere`, { headers: { Origin: pageOrigin } });
  expect(refused.status).toBe(401);
  expect(refused.headers.get("access-control-allow-origin")).toBe(pageOrigin);
  // With this header a browser would open its own password dialog over the page.
  expect(refused.headers.get("www-authenticate")).toBeNull();
});

test("every window hears of a provider that one of them adds", async () => {
  const heard = await follow(server);
  const own = { npm: "@ai-sdk/openai-compatible", name: "Atelier", models: {} } as const;
  const config = { provider: { atelier: { ...own, options: { baseURL: "http://localhost:1" } } } };
  await server.client.global.config.update({ config });
  // The update was sent by one client, while this stream hears it as another window would.
  await heard.until(({ payload }) => payload.type === "global.disposed");
  heard.stop();
});

test("an enormous request is refused in words, and the server stays up", async () => {
  // 100 MiB of text, to go far beyond what a request may hold.
  const query = "x".repeat(100 * 1024 * 1024);
  await expect(server.client.find.files({ query })).rejects.toMatchObject({
    name: "BadRequestError",
    message: expect.stringContaining("trop grand"),
    cause: { status: 400 },
  });
  // A refusal alone doesn't show that the process survived, so a normal request follows it.
  expect(await server.client.global.health()).toMatchObject({ data: { healthy: true } });
});

test("files are read in the working folder only, links followed", async () => {
  writeFileSync(join(server.root, "secret.txt"), "secret");
  symlinkSync(join(server.root, "secret.txt"), join(server.directory, "lien.txt"));
  writeFileSync(join(server.directory, "relevé.csv"), "date;montant");
  writeFileSync(join(server.directory, "pièce.pdf"), "%PDF");
  // Three ways out of the folder: climbing up, a link that lies inside but points outside, and an
  // absolute path. The link shows that comparing the text of paths isn't enough; its target has to
  // be resolved first.
  for (const path of ["../secret.txt", "lien.txt", join(server.root, "secret.txt")]) {
    await expect(server.client.file.read({ path })).rejects.toThrow("pas dans le dossier");
  }
  // Opening a named pipe for reading blocks until something writes to it, so it has to be refused
  // by its kind and not by a failed read. Node has no call that makes one, hence the command.
  execFileSync("mkfifo", [join(server.directory, "tuyau")]);
  await expect(server.client.file.read({ path: "tuyau" })).rejects.toThrow("pas un fichier");
  expect(await server.client.file.read({ path: "relevé.csv" })).toMatchObject({
    data: { type: "text", content: "date;montant" },
  });
  expect(await server.client.file.read({ path: "pièce.pdf" })).toMatchObject({
    data: {
      type: "binary",
      encoding: "base64",
      content: btoa("%PDF"),
      mimeType: "application/pdf",
    },
  });
  // Node writes no byte order mark here, so the encoding has to be found from the bytes: eight
  // characters become sixteen bytes, every second one zero.
  writeFileSync(join(server.directory, "export.txt"), Buffer.from("Débit\t12", "utf16le"));
  expect(await server.client.file.read({ path: "export.txt" })).toMatchObject({
    data: { type: "text", content: "Débit\t12" },
  });
  // In RTF `\'fb` is a byte in hexadecimal, which is û in the Western Windows code page. The
  // control words and the closing `\par` leave nothing behind in the text.
  writeFileSync(join(server.directory, "bail.rtf"), "{\\rtf1 Loyer d\\'fb\\par}");
  expect(await server.client.file.read({ path: "bail.rtf" })).toMatchObject({
    data: { type: "text", content: "Loyer dû" },
  });
  // It begins with the signature of a ZIP archive but has no directory at its end, so it can't be
  // unpacked. That comes back as data with a refusal, not as a failed request.
  writeFileSync(join(server.directory, "ventes.xlsx"), "PK\x03\x04xl/workbook.xml");
  expect(await server.client.file.read({ path: "ventes.xlsx" })).toMatchObject({
    data: { refusal: expect.stringContaining("endommagé") },
  });
  const scan = sharp({ create: { width: 8, height: 8, channels: 3, background: "white" } }).tiff();
  // As it is when a photo was sent on under the name of another format.
  writeFileSync(join(server.directory, "scan.png"), await scan.toBuffer());
  // The bytes are TIFF despite the name, so the content decides and the picture comes back
  // converted to JPEG.
  expect(await server.client.file.read({ path: "scan.png" })).toMatchObject({
    data: { mimeType: "image/jpeg" },
  });
  // Three pictures are joined as the pages of one TIFF. A single page became a JPEG above; several
  // become a PDF, so that none is lost, which the page count of 3 confirms.
  const sheets = await Promise.all([1, 2, 3].map(() => scan.clone().png().toBuffer()));
  const fax = sharp(sheets, { join: { animated: true } });
  await fax.tiff().toFile(join(server.directory, "fax.tif"));
  const { data } = await server.client.file.read({ path: "fax.tif" });
  expect(data).toMatchObject({ mimeType: "application/pdf" });
  expect((await PDFDocument.load(data.content)).getPageCount()).toBe(3);
  // Typed without its accent, the word still finds the file, and the name comes back as it is on
  // disk.
  expect(await server.client.find.files({ query: "piece" })).toMatchObject({ data: ["pièce.pdf"] });
});

test("pages hear of files that others change in an open company's folder, also in one made anew", async () => {
  const program = join(import.meta.dirname, "testing/tool-server.mjs");
  // The watcher runs only when its variable is "true", so this test needs a server with an
  // environment of its own.
  const watching = await openServer(
    makePlaces({ FERROLIN_EXPERIMENTAL_FILEWATCHER: "true", VOR_EVOVUZ_BIN: program }),
  );
  const heard = await follow(watching);
  const books = { name: "vor-evovuz" };
  // The first round ends by deleting the folder and making it again, so the second shows that a
  // watch can be set up on the new folder under the old path.
  for (const name of ["first.md", "second.md"]) {
    await watching.client.mcp.connect(books);
    await watching.fetch("/database/mcp-call", { tool: "set_database", args: { dsn: "x" } });
    let version = 0;
    // Watching may begin a moment after the call returns, and a single write could come before it.
    // Repeated writes with changing text leave a later one to be heard.
    const writing = setInterval(() => {
      version += 1;
      writeFileSync(join(watching.directory, name), `Version ${version}`);
    }, 100);
    // The names differ between the rounds, so an event about `first.md` can't end the wait for
    // `second.md`.
    await heard.until(
      ({ directory, payload }) =>
        directory === watching.directory &&
        payload.type === "file.watcher.updated" &&
        payload.properties.file === name,
    );
    // Stopped before the folder goes, as a write into a missing folder would throw inside the
    // timer.
    clearInterval(writing);
    await watching.client.mcp.disconnect(books);
    rmSync(watching.directory, { recursive: true });
    mkdirSync(watching.directory);
  }
  heard.stop();
  await watching.close();
});

test("a folder keeps the text under which it was first named", async () => {
  const { baseUrl, headers } = server;
  const directory = "C:\\Sociétés\\Œuvres";
  const client = createFerrolinClient({ baseUrl, headers, directory, throwOnError: true });
  const { data: session } = await client.session.create();
  // The same folder with forward slashes and one at the end. It has to lead to the same project,
  // whose path keeps the backslashes of the first request.
  const { data: project } = await client.project.current({ directory: "C:/Sociétés/Œuvres/" });
  expect([session.directory, project.worktree]).toEqual([directory, directory]);
  expect(session.projectID).toBe(project.id);
});

test("a company's conversations, with their files, follow it to another home", async () => {
  const { baseUrl, headers, root } = server;
  const homeOf = (account: string) => join(root, account, "tolvo-agent/companies/123456789");
  // The space in the former name matters: it stays a space in the message text but becomes `%20`
  // in the file's address, so both spellings have to be rewritten.
  const [former, now] = [homeOf("Jean Paul"), homeOf("anne")];
  const clientOf = (directory: string) =>
    createFerrolinClient({ baseUrl, headers, directory, throwOnError: true });
  mkdirSync(join(former, "pieces"), { recursive: true });
  writeFileSync(join(former, "pieces/a.csv"), "a;b");
  const { data: session } = await clientOf(former).session.create();
  const url = pathToFileURL(join(former, "pieces/a.csv")).href;
  const heard = await follow(server);
  server.answers("Lu.");
  await clientOf(former).session.prompt({
    sessionID: session.id,
    agent: "comptable",
    model: { providerID: "test", modelID: "scripted" },
    parts: [
      { type: "text", text: `Lis ${former}/pieces/a.csv` },
      { type: "file", url, filename: "a.csv", mime: "text/csv" },
    ],
  });
  // The turn has to be over before the rename, or it could still work with files under the old
  // path.
  await heard.until(({ payload }) => payload.type === "session.idle");
  heard.stop();
  renameSync(join(root, "Jean Paul"), join(root, "anne"));

  // The server isn't told of the rename; listing from the new folder has to be enough to bring the
  // sessions along.
  const { data: sessions } = await clientOf(now).session.list();
  expect(sessions).toMatchObject([{ id: session.id, directory: now }]);
  const { data: messages } = await clientOf(now).session.messages({ sessionID: session.id });
  const told = JSON.stringify(messages);
  expect(told).toContain(`Lis ${now}/pieces/a.csv`);
  expect(told).not.toMatch(/Jean( |%20)Paul/);
});

test("sessions are listed by their latest activity, archived ones apart", async () => {
  const { client } = server;
  const heard = await follow(server);
  const { data: old } = await client.session.create();
  const { data: recent } = await client.session.create({ metadata: { own: 1 } });
  const ids = async (args = {}) => (await client.session.list(args)).data.map(({ id }) => id);
  // Earlier tests left sessions in the same folder, so the limit of 2 cuts the list down to the
  // pair made here, the later one first.
  expect(await ids({ limit: 2 })).toEqual([recent.id, old.id]);

  await client.session.update({ sessionID: recent.id, time: { archived: 5 } });
  expect(await ids({ archived: true })).toEqual([recent.id]);
  expect(await ids()).not.toContain(recent.id);
  // An `archived` of 0 takes the mark away. The record equals the one first created, `updated`
  // included, so archiving and bringing back don't count as activity.
  const { data: back } = await client.session.update({
    sessionID: recent.id,
    time: { archived: 0 },
  });
  expect(back).toEqual(recent);

  expect(await client.session.delete({ sessionID: old.id })).toMatchObject({ data: true });
  await heard.until(({ payload }) => payload.type === "session.deleted");
  await expect(client.session.get({ sessionID: old.id })).rejects.toMatchObject({
    cause: { status: 404 },
  });
  heard.stop();
});

test("a conversation is told as it goes, and read back page by page", async () => {
  const { client } = server;
  const { data: session } = await client.session.create();
  const heard = await follow(server);
  for (const answer of ["Bonjour à vous.", "Au revoir."]) {
    server.answers(answer);
    // Emptied so that the idle event of the first answer can't end the wait for the second.
    heard.events.length = 0;
    await client.session.prompt({
      sessionID: session.id,
      agent: "comptable",
      model: { providerID: "test", modelID: "scripted" },
      parts: [{ type: "text", text: "Bonjour" }],
    });
    await heard.until(({ payload }) => payload.type === "session.idle");
  }
  heard.stop();
  // Two turns make four messages. A limit of 3 gives the second to the fourth and a cursor; asking
  // before that cursor gives the first alone, and no further cursor.
  const { data: newest, response } = await client.session.messages({
    sessionID: session.id,
    limit: 3,
  });
  const before = response.headers.get("x-next-cursor") ?? "";
  const { data: oldest, response: last } = await client.session.messages({
    sessionID: session.id,
    limit: 3,
    before,
  });
  expect(last.headers.get("x-next-cursor")).toBeNull();
  expect(
    [...oldest, ...newest].map(({ info, parts }) => [
      info.role,
      parts.map((part) => "text" in part && part.text),
    ]),
  ).toEqual([
    ["user", ["Bonjour"]],
    ["assistant", ["Bonjour à vous."]],
    ["user", ["Bonjour"]],
    ["assistant", ["Au revoir."]],
  ]);
  expect(await client.session.status()).toMatchObject({ data: { [session.id]: { type: "idle" } } });
});
