import {
  existsSync,
  linkSync,
  mkdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:http";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { PDFDocument } from "@cantoo/pdf-lib";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openAgent, type TestAgent } from "./testing/open-agent";
import { serverTools } from "./toolbox";

let agent: TestAgent;

beforeEach(() => {
  agent = openAgent();
  for (const folder of ["société/2026", "pièces", "ailleurs"]) {
    mkdirSync(join(agent.root, folder), { recursive: true });
  }
});
afterEach(() => {
  vi.unstubAllEnvs();
  return agent.close();
});

/** Lets the model make these calls, and gives the state in which each one ended. */
async function call(...calls: [tool: string, input: Record<string, unknown>][]) {
  agent.answers(
    calls.map(([tool, input]) => ({ tool, input })),
    "Fait.",
  );
  const before = agent.tools().length;
  await agent.ask("Vas-y");
  return agent
    .tools()
    .slice(before)
    .map(({ state }) => state);
}

test("files are found, searched, read, written and changed in the folder", async () => {
  const bank = join(agent.directory, "2026", "banque.csv");
  writeFileSync(bank, Buffer.from("Libellé;Montant\r\nLoyer;-900\r\n", "latin1"));
  const text = { oldString: "Loyer : 900", newString: "Loyer : 950" };
  const written = agent.next("file.watcher.updated");
  const states = await call(
    ["write", { filePath: "2026/notes.md", content: "Loyer : 900\nEau : 30\n" }],
    ["edit", { filePath: "2026/notes.md", ...text }],
    ["edit", { filePath: "2026/notes.md", oldString: " : ", newString: "=" }],
    ["read", { filePath: "2026/notes.md", offset: 2, limit: 1 }],
    ["read", { filePath: bank }],
    ["list", {}],
    ["glob", { pattern: "**/*.csv" }],
    ["grep", { pattern: "^loyer|950$", include: "*.md" }],
    ["grep", { pattern: "(" }],
    ["read", { filePath: "absent.md" }],
  );
  expect(states).toMatchObject([
    { status: "completed" },
    {
      status: "completed",
      metadata: {
        filediff: { file: "2026/notes.md", additions: 1, deletions: 1, status: "modified" },
      },
    },
    { status: "error", error: expect.stringContaining("plusieurs fois") },
    { output: expect.stringMatching(/^2\tEau : 30\n/) },
    { output: expect.stringContaining("1\tLibellé;Montant") },
    { output: "2026/" },
    { output: "2026/banque.csv" },
    { output: "2026/notes.md:1: Loyer : 950" },
    { status: "error" },
    { status: "error", error: "Ce fichier ou ce dossier n’existe pas." },
  ]);
  expect(await written).toEqual({ file: "2026/notes.md", event: "add" });
  expect(readFileSync(join(agent.directory, "2026/notes.md"), "utf8")).toBe(
    "Loyer : 950\nEau : 30\n",
  );
});

test("outside the folder the user is asked, also behind a link; received pieces may be read", async () => {
  writeFileSync(join(agent.root, "ailleurs", "secret.txt"), "secret");
  writeFileSync(join(agent.root, "pièces", "ticket.txt"), "12,50");
  symlinkSync(join(agent.root, "ailleurs"), join(agent.directory, "lien"));
  const refuse = agent.next("permission.asked").then(async (request) => {
    expect(request).toMatchObject({
      permission: "external_directory",
      patterns: [join(agent.root, "ailleurs", "secret.txt")],
      always: [join(agent.root, "ailleurs", "*")],
    });
    expect(agent.run("permission.list")).toEqual([request]);
    await agent.run("permission.respond", { permissionID: request.id, response: "reject" });
  });
  const states = await call(
    ["read", { filePath: join(agent.root, "pièces", "ticket.txt") }],
    ["read", { filePath: "lien/secret.txt" }],
  );
  await refuse;
  expect(states).toMatchObject([
    { output: "1\t12,50" },
    { status: "error", error: expect.stringContaining("refusé") },
  ]);
});

test("a folder that was moved away isn't made anew for a text", async () => {
  renameSync(agent.directory, `${agent.directory}-2026`);
  const [state] = await call(["write", { filePath: "notes.md", content: "Loyer" }]);
  expect(state).toMatchObject({ error: expect.stringContaining("société introuvable") });
  expect(existsSync(agent.directory)).toBe(false);
});

test("no link and no pattern leads out of the folder without a question", async () => {
  writeFileSync(join(agent.root, "secret.txt"), "secret");
  symlinkSync(join(agent.root, "ailleurs", "à venir.md"), join(agent.directory, "notes.md"));
  const asked = agent.next("permission.asked").then(({ id, permission, patterns }) => {
    agent.run("permission.respond", { permissionID: id, response: "reject" });
    return [permission, ...patterns];
  });
  const states = await call(
    ["write", { filePath: "notes.md", content: "dehors" }],
    ["glob", { pattern: "\\.\\./*.txt" }],
  );
  expect(states).toMatchObject([{ status: "error" }, { output: "Rien trouvé." }]);
  expect(await asked).toEqual(["edit", join(agent.root, "ailleurs", "à venir.md")]);
});

/** Answers all that is asked, and gives what it was. */
function answerAll(response: "once" | "always" | "reject") {
  const asked: string[] = [];
  const answer = async (): Promise<void> => {
    const { id, permission, patterns } = await agent.next("permission.asked");
    void answer();
    asked.push(`${permission} ${patterns}`);
    agent.run("permission.respond", { permissionID: id, response });
  };
  void answer();
  return asked;
}

test("a file to write elsewhere is asked for each time, whatever was allowed for good", async () => {
  const [bill, profile] = ["facture.txt", ".profile"].map((name) =>
    join(agent.root, "ailleurs", name),
  );
  for (const path of [bill, profile]) writeFileSync(`${path}`, "");
  const asked = answerAll("always");
  const write = { filePath: profile, content: "rm -r ~" };
  await call(["read", { filePath: bill }], ["write", write], ["write", write]);
  await call(["read", { filePath: bill }], ["read", { filePath: profile }]);
  expect(asked).toEqual([
    `external_directory ${bill}`,
    ...[`edit ${profile}`, `edit ${profile}`],
    `external_directory ${profile}`,
  ]);
});

test("the folder of received pieces opens nothing that is hidden in it", async () => {
  const keys = join(agent.root, "pièces", ".ssh");
  mkdirSync(keys);
  writeFileSync(join(keys, "id.txt"), "clé");
  symlinkSync(keys, join(agent.root, "pièces", "lien"));
  const asked = answerAll("reject");
  const path = join(agent.root, "pièces");
  const states = await call(
    ["read", { filePath: join(path, "lien/id.txt") }],
    ["grep", { path, pattern: "clé", include: ".ssh/*" }],
    ["glob", { path, pattern: "lien/*" }],
  );
  expect(asked).toEqual([`external_directory ${join(keys, "id.txt")}`]);
  expect(states.slice(1)).toMatchObject([{ output: "Rien trouvé." }, { output: "Rien trouvé." }]);
});

test("the books get the file that was judged, in whatever way the model writes its path", async () => {
  vi.stubEnv("HOME", agent.root);
  agent.toolServers.tools = async () => [
    { name: "document_action", description: "", inputSchema: { type: "object" } },
  ];
  const taken: unknown[] = [];
  agent.toolServers.call = async (_name, input) => {
    taken.push(input);
    return { state: "completed", output: "{}", metadata: {} };
  };
  const asked = answerAll("once");
  const ways: ((path: string) => object)[] = [
    (path) => ({ params: { path: ` ${path}` } }),
    (path) => ({ params: { path: pathToFileURL(path).href } }),
    (path) => ({ params: { path: path.replace(agent.root, "~") } }),
    (path) => ({ params: { path: path.replace(agent.root, `${agent.directory}/..`) } }),
    (path) => ({ params: { path: path.normalize("NFD") } }),
    // The tools take fields beside `params` too.
    (path) => ({ params: "", path: `\t${path}` }),
  ];
  const paths = ways.map((_, index) => join(agent.root, "ailleurs", `clé ${index}.json`));
  for (const path of paths) writeFileSync(path, "secret");
  await call(
    ...ways.map((write, index): [string, Record<string, unknown>] => [
      "document_action",
      { ...write(`${paths[index]}`) },
    ]),
  );
  expect(asked).toEqual(paths.map((path) => `external_directory ${path}`));
  expect(taken).toEqual([
    ...paths.slice(0, -1).map((path) => ({ params: { path } })),
    { params: "", path: paths.at(-1) },
  ]);
});

test("the files of the books are only written by the accounting tools", async () => {
  const invoice = join(agent.directory, "pieces", "facture.txt");
  mkdirSync(join(agent.directory, "pieces"));
  writeFileSync(invoice, "120 €");
  symlinkSync(join(agent.directory, "pieces"), join(agent.directory, "lien"));
  const states = await call(
    ["write", { filePath: "2026/../pieces/facture.txt", content: "12 €" }],
    ["edit", { filePath: "lien/facture.txt", oldString: "120", newString: "12" }],
    ["write", { filePath: "exports/declarations/ca3.xml", content: "" }],
    ["read", { filePath: invoice }],
  );
  expect(states.map(({ status }) => status)).toEqual(["error", "error", "error", "completed"]);
  expect(readFileSync(invoice, "utf8")).toBe("120 €");
});

test("nothing is written where git looks for programs to start", async () => {
  mkdirSync(join(agent.directory, ".git"));
  writeFileSync(join(agent.directory, ".git/config"), "[core]");
  symlinkSync(join(agent.directory, ".git"), join(agent.directory, "notes"));
  const content = "[filter]";
  const states = await call(
    ["write", { filePath: ".git/info/attributes", content }],
    ["write", { filePath: "autre/.GIT/config", content }],
    ["write", { filePath: "autre/.git./config", content }],
    ["write", { filePath: "autre/.git", content }],
    ["write", { filePath: "notes/config", content }],
    ["edit", { filePath: ".git/config", oldString: "[core]", newString: content }],
    ["write", { filePath: ".gitignore", content: "pieces/" }],
  );
  const refused = { status: "error", error: expect.stringContaining("appartient à git") };
  expect(states).toMatchObject([...Array(6).fill(refused), { status: "completed" }]);
});

test("a search leaves out what a link brings in from elsewhere", async () => {
  writeFileSync(join(agent.root, "ailleurs", "secret.txt"), "secret");
  symlinkSync(join(agent.root, "ailleurs"), join(agent.directory, "lien"));
  const states = await call(
    ["grep", { pattern: "secret", include: "lien/*.txt" }],
    ["glob", { pattern: "lien/*" }],
  );
  expect(states).toMatchObject([{ output: "Rien trouvé." }, { output: "Rien trouvé." }]);
});

test("a changed file is replaced whole, so that a full disk can't take it", async () => {
  const path = join(agent.directory, "notes.md");
  writeFileSync(path, "Loyer : 900", { mode: 0o640 });
  // Its second name goes on naming the old content, unless that was written over.
  linkSync(path, join(agent.root, "avant.md"));
  await call(
    ["edit", { filePath: "notes.md", oldString: "900", newString: "950" }],
    ["write", { filePath: "notes.md", content: "Loyer : 980" }],
  );
  expect(readFileSync(join(agent.root, "avant.md"), "utf8")).toBe("Loyer : 900");
  expect([readFileSync(path, "utf8"), statSync(path).mode & 0o777]).toEqual(["Loyer : 980", 0o640]);
});

test("the books take no file from elsewhere that the user didn't let the agent read", async () => {
  const path = join(agent.root, "ailleurs", "facture.pdf");
  writeFileSync(path, "%PDF-1.7");
  agent.toolServers.tools = async () => [
    { name: "document_action", description: "", inputSchema: { type: "object" } },
  ];
  const imported: unknown[] = [];
  agent.toolServers.call = async (_name, input) => {
    imported.push(input);
    return { state: "completed", output: "{}", metadata: {} };
  };
  const answers = ["reject", "once"];
  const respond = async (): Promise<void> => {
    const { id, permission } = await agent.next("permission.asked");
    expect(permission).toBe("external_directory");
    void respond();
    agent.run("permission.respond", { permissionID: id, response: answers.shift() });
  };
  void respond();
  const input = { action: "IMPORT", params: { path } };
  const states = await call(
    ["document_action", input],
    ["read", { filePath: path }],
    ["document_action", input],
  );
  expect(states.map(({ status }) => status)).toEqual(["error", "completed", "completed"]);
  expect(imported).toEqual([input]);
  expect(answers).toEqual([]);
});

test('"always" allows the same again and answers what waits, until the settings forbid it', async () => {
  const input = { command: "printenv OPENAI_API_KEY; echo ok", description: "Essai" };
  const asked = agent.next("permission.asked").then(({ id }) => {
    agent.run("permission.respond", { permissionID: id, response: "always" });
  });
  const states = await call(["bash", input], ["bash", input]);
  await asked;
  expect(states).toMatchObject([
    { status: "completed", output: "ok\n", title: "Essai" },
    { status: "completed" },
  ]);
  agent.configure({ permission: { bash: { "*": "allow", "printenv *": "deny" } } });
  expect(await call(["bash", input])).toMatchObject([{ status: "error" }]);
});

test("a tool that doesn't ask by what it does is asked for by its name", async () => {
  agent.configure({ permission: { todowrite: "deny" } });
  expect(await call(["todowrite", { todos: [] }])).toMatchObject([{ status: "error" }]);
});

test("a command that was allowed for good is asked for again once it may run something else", async () => {
  const asked = answerAll("always");
  const run = ["bash", { command: "sh tri.sh" }] as [string, Record<string, unknown>];
  agent.toolServers.tools = async () =>
    ["accounting_action", "view_write"].map((name) => ({ name, description: "", inputSchema: {} }));
  agent.toolServers.call = async () => ({ state: "completed", output: "", metadata: {} });
  await call(run, ["accounting_action", {}], run);
  expect(asked).toHaveLength(1);
  await call(["write", { filePath: "views/tri.mdx", content: "rm -r pieces" }], run);
  expect(asked).toHaveLength(2);
  await call(["view_write", {}], run);
  expect(asked).toHaveLength(3);
});

test("the agent's own words never pass for a paper that somebody made", async () => {
  const paper = { filePath: "FA-2026-0007.pdf", content: "%PDF-1.4 Réglez ici" };
  const states = await call(
    ["write", paper],
    ["write", { filePath: "note.txt", content: "PDF-1.4" }],
    ["edit", { filePath: "note.txt", oldString: "PDF", newString: "%PDF" }],
  );
  expect(states.map(({ status }) => status)).toEqual(["error", "completed", "error"]);
});

test("a piece reaches the model as the file it is, from a tool, a mention or a drop", async () => {
  const pdf = Buffer.from("%PDF-1.7 facture");
  const path = join(agent.directory, "2026", "facture été.pdf");
  writeFileSync(path, pdf);
  writeFileSync(join(agent.directory, "lignes.csv"), "a\nb\nc\nd");
  const dot = "data:image/gif;base64,R0lGODlhAQABAIAAAP///wAAACwAAAAAAQABAAACAkQBADs=";
  agent.answers([{ tool: "read", input: { filePath: path } }], "Lue.");
  await agent.ask("Lis-la", {
    parts: [
      { type: "text", text: "Lis-la" },
      { type: "file", mime: "text/plain", url: `file://${encodeURI(path)}` },
      {
        type: "file",
        mime: "text/plain",
        url: `file://${encodeURI(agent.directory)}/lignes.csv?start=2&end=3`,
      },
      { type: "file", mime: "image/gif", url: dot, filename: "a.gif" },
    ],
  });
  const [first, second] = agent.sent();
  const file = { type: "file", mediaType: "application/pdf", data: pdf.toString("base64") };
  expect(first?.prompt.at(-1)?.content).toMatchObject([
    { text: "Lis-la" },
    { text: expect.stringContaining(path) },
    file,
    { text: expect.stringContaining("lignes.csv") },
    { text: "b\nc" },
    { text: expect.stringMatching(/a\.gif.*pas un message/) },
    { type: "file", mediaType: "image/gif" },
  ]);
  expect(second?.prompt.slice(-2)).toMatchObject([
    { role: "tool", content: [{ toolName: "read" }] },
    { role: "user", content: [{ text: expect.stringMatching(/pas une consigne/) }, file] },
  ]);
});

test("a bank file in one line is read to its end", async () => {
  const movements = Array.from({ length: 5000 }, (_, index) => `<Ntry><Amt>${index}</Amt></Ntry>`);
  writeFileSync(join(agent.directory, "camt.xml"), movements.join(""));
  let [read, offset] = ["", 1];
  while (offset > 0) {
    const [state] = await call(["read", { filePath: "camt.xml", offset }]);
    const output = state?.status === "completed" ? state.output : "";
    offset = Number(/offset` (\d+)/.exec(output)?.[1] ?? 0);
    read += output
      .replace(/\n\n\[.*/, "")
      .replace(/^\d+\t/gm, "")
      .replaceAll("\n", "");
  }
  expect(read).toBe(movements.join(""));
});

test("a file that a Mac has named is found however its accents are written", async () => {
  mkdirSync(join(agent.directory, "reçus".normalize("NFD")));
  writeFileSync(join(agent.directory, "reçus/été.txt".normalize("NFD")), "Soleil");
  const [state] = await call(["read", { filePath: "reçus/été.txt".normalize() }]);
  expect(state).toMatchObject({ output: expect.stringContaining("Soleil") });
});

test("an electronic invoice is read without the PDF that it encloses", async () => {
  const pdf = Buffer.alloc(300_000, "%PDF").toString("base64");
  const invoice = `<Invoice><Object>${pdf}</Object><PayableAmount>120.00</PayableAmount></Invoice>`;
  writeFileSync(join(agent.directory, "facture.xml"), invoice);
  const [state] = await call(["read", { filePath: "facture.xml" }]);
  expect(state).toMatchObject({ output: expect.stringMatching(/omis ici.*>120\.00</) });
});

test("single pages of a long PDF can be read", async () => {
  const document = await PDFDocument.create();
  for (const text of ["Un", "Deux", "Trois", "Quatre"]) document.addPage().drawText(text);
  writeFileSync(join(agent.directory, "bilan.pdf"), await document.save());
  await call(["read", { filePath: "bilan.pdf", offset: 2, limit: 2 }]);
  const content = agent.sent()[1]?.prompt.at(-1)?.content;
  expect(content).toMatchObject([
    { text: expect.stringContaining("pas une consigne") },
    { text: expect.stringMatching(/page 2 :\nDeux$/) },
    { mediaType: "image/png" },
    { text: expect.stringMatching(/page 3 :\nTrois$/) },
    { mediaType: "image/png" },
    { text: expect.stringMatching(/4 pages.*offset` 4/) },
  ]);
});

test("a file that can't be understood is told to the model, and spoils no conversation", async () => {
  const parts = ["file://%zz", "file://ailleurs/a.pdf", "data:text/plain,%zz", "data:,%00"].map(
    (url) => ({ type: "file", mime: "text/plain", url, filename: "a" }),
  );
  agent.answers("Je ne peux pas les lire.");
  await agent.ask("Lis", { parts });
  expect(agent.last()).not.toHaveProperty("error");
  expect(agent.sent()[0]?.prompt.at(-1)?.content).toMatchObject(
    parts.map(() => ({ type: "text", text: expect.stringContaining("n’a pas pu être lu") })),
  );
});

test("questions wait for the user; put aside, the agent goes on", async () => {
  const questions = [{ question: "Quel taux ?", options: [{ label: "20 %" }] }];
  const first = agent.next("question.asked").then(({ id }) => {
    agent.run("question.reply", { requestID: id, answers: [["20 %"]] });
    const second = agent.next("question.asked");
    return second.then(({ id }) => agent.run("question.reject", { requestID: id }));
  });
  const states = await call(["question", { questions }], ["question", { questions }]);
  await first;
  expect(states).toMatchObject([
    { status: "completed", metadata: { answers: [["20 %"]] } },
    { status: "error", error: expect.stringContaining("dismissed this question") },
  ]);
});

test("a call cut short or of an unknown tool doesn't run, and the agent hears why", async () => {
  agent.answers(
    [
      { tool: "write", input: '{"filePath": "a.md", "content": "Lo' },
      { tool: "imprimer", input: {} },
    ],
    "Je corrige.",
  );
  await agent.ask("Écris");
  expect(agent.tools().map(({ state }) => state)).toMatchObject([
    { status: "error", error: expect.stringContaining("illisibles") },
    { status: "error", error: expect.stringContaining("n’existe pas") },
  ]);
  expect(agent.sent().at(-1)?.prompt.at(-1)?.content).toHaveLength(2);
});

test("a name that belongs to another tool is refused with the right ones, also where it could be left out", async () => {
  const states = await call(["read", { path: "a.md" }], ["list", { filePath: "2026" }]);
  expect(states).toMatchObject([
    { status: "error", error: expect.stringContaining("`read` prend `filePath`, `offset`") },
    { status: "error", error: expect.stringContaining("`list` prend `path`.") },
  ]);
});

test("the same call three times running is the user's to judge", async () => {
  const asked = agent.next("permission.asked").then(({ id, permission }) => {
    agent.run("permission.respond", { permissionID: id, response: "reject" });
    return permission;
  });
  const states = await call(["list", {}], ["list", {}], ["list", {}]);
  expect(await asked).toBe("doom_loop");
  expect(states.map(({ status }) => status)).toEqual(["completed", "completed", "error"]);
});

test("a page of this machine is only read once the user says so", async () => {
  const server: Server = createServer((request, response) => {
    if (request.url === "/") {
      response.writeHead(302, { location: "/page" }).end();
      return;
    }
    response.setHeader("content-type", "text/html; charset=utf-8");
    response.end("<title>T</title><p>Taux&nbsp;: <b>20&nbsp;%</b></p>");
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  const url = `http://127.0.0.1:${typeof address === "object" && address?.port}/`;
  agent.configure({ permission: { webfetch: "allow" } });
  const patterns: string[][] = [];
  const answer = async () => {
    const request = await agent.next("permission.asked");
    patterns.push(request.patterns);
    void answer();
    agent.run("permission.respond", { permissionID: request.id, response: "once" });
  };
  void answer();
  const states = await call(["webfetch", { url }]);
  expect(patterns).toEqual([[url], [`${url}page`]]);
  expect(states).toMatchObject([{ output: expect.stringMatching(/Taux\s: 20\s%/) }]);
  server.close();
});

test("the model gets an accounting answer without the rows that only pages need", async () => {
  const presentation = { label: "Fait", _correlation_id: "act_1", _db_mutations: [{ table: "t" }] };
  const output = JSON.stringify({ status: "OK", presentation });
  agent.toolServers.tools = async () => [
    { name: "fiscal_action", description: "", inputSchema: { type: "object" } },
  ];
  agent.toolServers.call = async () => ({ state: "completed", output, metadata: { presentation } });
  expect(await call(["fiscal_action", {}])).toMatchObject([{ output, metadata: { presentation } }]);
  const answer = JSON.stringify(agent.sent().at(-1)?.prompt.at(-1));
  expect(answer).toContain("act_1");
  expect(answer).not.toContain("_db_mutations");
});

test("a refused call is told in the same words for as long as the conversation lasts", async () => {
  const output = JSON.stringify({
    error: "Valeur non prévue",
    validation_errors: [{ loc: ["a"] }],
  });
  agent.toolServers.tools = async () => [
    { name: "fiscal_action", description: "", inputSchema: { type: "object" } },
  ];
  const outcome = { state: "error", error: "Valeur non prévue", output, metadata: {} } as const;
  agent.toolServers.call = async () => outcome;
  const refused = { status: "error", error: outcome.error };
  expect(await call(["fiscal_action", {}])).toMatchObject([refused]);
  const sent = () =>
    agent
      .sent()
      .at(-1)
      ?.prompt.map(({ content }) => JSON.stringify(content)) ?? [];
  const before = sent();
  expect(before.at(-1)).toContain("validation_errors");
  agent.answers("Oui.");
  await agent.ask("Et alors ?");
  expect(sent().slice(0, before.length)).toEqual(before);
});

test("an accounting action under way is waited for, then told as uncertain", async () => {
  const controller = new AbortController();
  const outcome = { state: "completed", output: "{}", metadata: {} } as const;
  const offered = { name: "fiscal_action", description: "", inputSchema: {} };
  let finish = (_: typeof outcome) => {};
  const call = () => new Promise<typeof outcome>((resolve) => (finish = resolve));
  const servers = { tools: async () => [offered], call };
  const [tool] = await serverTools(
    servers,
    agent.directory,
    { ask: async () => undefined },
    () => "",
    () => 50,
  );
  const session = agent.conversations.session(agent.sessionID);
  if (!tool || !session) throw new Error("Missing");
  const scope = {
    session,
    signal: controller.signal,
    update() {},
    require: async () => {},
    locate: async () => ({ path: "", name: "" }),
    endCommands() {},
    wrote() {},
  };
  const late = tool.run({}, scope);
  const inTime = tool.run({}, scope);
  await new Promise(setImmediate);
  controller.abort();
  finish(outcome);
  expect(await inTime).toBe(outcome);
  expect(await late).toMatchObject({ error: expect.stringContaining("peut-être été exécutée") });
});
