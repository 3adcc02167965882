/*
 * Drives workspaces through the client of a running server, with real git and real files, from the
 * refusal before the first commit to the traces of a killed program. Nearly all tests share one
 * server and one company folder, so their order counts: the first makes the commit without which
 * later calls of create() would be refused. Tests take away the workspaces they make, because
 * others compare whole lists of them. The git helper works in the company's folder, and so shows
 * what a branch holds once its workspace is gone.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import { follow, makePlaces, openServer, type TestServer } from "../testing/open-server";

const program = join(import.meta.dirname, "../testing/tool-server.mjs");
let server: TestServer;
/**
 * Name and address come with each call, so commits work where git has none set. A git that fails
 * throws, which ends the test.
 */
const git = (...args: string[]) =>
  execFileSync(
    "git",
    ["-c", "user.name=A", "-c", "user.email=a@b", "-C", server.directory, ...args],
    {
      encoding: "utf8",
    },
  );
beforeAll(async () => {
  server = await openServer(makePlaces({ VOR_EVOVUZ_BIN: program }));
  // Pages hear of a folder that is put under git while they show it.
  const heard = await follow(server);
  await server.client.project.current();
  git("init", "--quiet", "--initial-branch", "main");
  await server.client.project.current();
  await heard.until(
    ({ payload }) => payload.type === "project.updated" && payload.properties.vcs === "git",
  );
  heard.stop();
  mkdirSync(join(server.directory, "pieces"));
  writeFileSync(join(server.directory, "pieces/a.csv"), "pièce");
  // The first test's `git add --all` skips what is named here: a new workspace has notes.md but no
  // pieces folder, and its pieces must be read from the company's folder.
  writeFileSync(join(server.directory, ".gitignore"), "pieces/\n*.tmp\n");
  writeFileSync(join(server.directory, "notes.md"), "une");
});
afterAll(() => server.close());

async function create() {
  const { data } = await server.client.worktree.create();
  return data;
}
const remove = (directory: string) =>
  server.client.worktree.remove({ worktreeRemoveInput: { directory } });

test("a workspace needs a commit, has what is in it, and the company's pieces and books", async () => {
  await expect(create()).rejects.toThrow("pas encore de commit");
  git("add", "--all");
  git("commit", "--quiet", "--message", "Début");
  const { directory, branch } = await create();
  const read = async (path: string) => (await server.client.file.read({ directory, path })).data;
  expect(await read("notes.md")).toMatchObject({ content: "une" });
  expect(await read("pieces/a.csv")).toMatchObject({ content: "pièce" });
  expect(await server.client.find.files({ directory, query: "a.csv" })).toMatchObject({
    data: ["pieces/a.csv"],
  });
  // Pages name a piece by where it would lie.
  server.answers("Lu.");
  const { data: session } = await server.client.session.create({ directory });
  const url = pathToFileURL(join(directory, "pieces/a.csv")).href;
  await server.client.session.prompt({
    sessionID: session.id,
    agent: "comptable",
    model: { providerID: "test", modelID: "scripted" },
    parts: [{ type: "file", url: `${url}?start=1`, mime: "text/csv" }],
  });
  const { data: messages } = await server.client.session.messages({ sessionID: session.id });
  expect(messages[0]?.parts).toMatchObject([
    { url: `${pathToFileURL(join(server.directory, "pieces/a.csv")).href}?start=1` },
  ]);
  await server.client.session.delete({ sessionID: session.id });
  // A workspace lies at folder/project/name/company, so three steps up is the folder of all
  // workspaces, outside both this one and the company's folder.
  await expect(read("../../../ferrolin.db")).rejects.toThrow("pas dans le dossier");
  expect(await server.client.vcs.get({ directory })).toMatchObject({ data: { branch } });
  expect(await server.client.project.current({ directory })).toMatchObject({
    data: { worktree: server.directory, vcs: "git", sandboxes: [directory] },
  });
  await server.fetch("/database/mcp-call", { tool: "set_database", args: { dsn: "x" } });
  const headers = { "x-ferrolin-directory": directory };
  // The database was set without the header, for the company's folder; a call from the workspace
  // must still find it.
  expect(await server.fetch("/database/mcp-call", { tool: "query" }, headers)).toMatchObject({
    body: { database: "x", folder: server.directory, workspace: directory },
  });
  await remove(directory);
});

test("files and conversations outlive their workspace, ignored files too", async () => {
  const { directory, branch } = await create();
  const { data: session } = await server.client.session.create({ directory });
  writeFileSync(join(directory, "notes.md"), "deux");
  writeFileSync(join(directory, "calcul.tmp"), "42");
  // Tracked changes come first, from `git diff`, then files git doesn't track. Git ignores
  // calcul.tmp, but in a workspace changes() lists ignored files too, since a removal commits
  // them.
  expect((await server.client.file.status({ directory })).data).toEqual([
    { file: "notes.md", status: "modified" },
    { file: "calcul.tmp", status: "added" },
  ]);
  await remove(directory);
  expect(existsSync(join(directory, ".."))).toBe(false);
  expect([git("show", `${branch}:notes.md`), git("show", `${branch}:calcul.tmp`)]).toEqual([
    "deux",
    "42",
  ]);
  const { data: sessions } = await server.client.session.list();
  expect(sessions).toMatchObject([{ id: session.id, directory: server.directory }]);
  expect((await server.client.worktree.list()).data).toEqual([]);
});

test("a workspace that git no longer knows is never called unchanged", async () => {
  const { directory } = await create();
  const link = join(directory, ".git");
  const text = readFileSync(link);
  rmSync(link);
  // GIT_DIR names the missing link itself, so git fails instead of searching the folders above. An
  // empty list here would pass for "nothing changed".
  await expect(server.client.file.status({ directory })).rejects.toThrow("git a refusé");
  writeFileSync(link, text);
  await remove(directory);
});

test("a reset gives the company's files back, and the branch still knows the others", async () => {
  const { directory, branch } = await create();
  writeFileSync(join(directory, "idée.md"), "à garder");
  writeFileSync(join(server.directory, "notes.md"), "trois");
  git("commit", "--quiet", "--all", "--message", "Suite");
  await server.client.worktree.reset({ worktreeResetInput: { directory } });
  expect((await server.client.file.status({ directory })).data).toEqual([]);
  expect(existsSync(join(directory, "idée.md"))).toBe(false);
  // The reset first commits idée.md, then adds a commit with the company's files and two parents:
  // the branch's old end, then the company's HEAD. `^` is the first parent, which still has the
  // file.
  expect(git("show", `${branch}^:idée.md`)).toBe("à garder");
  await remove(directory);
});

test("nothing but a workspace of the company is ever deleted or reset", async () => {
  const { directory } = await create();
  const own = join(server.root, "à-moi");
  git("worktree", "add", "--quiet", own);
  // Three levels below the folder of workspaces and under the right project, like a true one: only
  // the list of known workspaces tells it apart.
  const inside = join(directory, "../à-côté");
  git("worktree", "add", "--quiet", inside);
  mkdirSync(join(directory, "views"));
  for (const other of [server.directory, own, inside, join(directory, "views"), server.root, "/"]) {
    const worktreeResetInput = { directory: other };
    await expect(remove(other)).rejects.toThrow("reste tel quel");
    await expect(server.client.worktree.reset({ worktreeResetInput })).rejects.toThrow("tel quel");
    expect(existsSync(other)).toBe(true);
  }
  // What git can't keep on the branch stays where it is.
  execFileSync("git", ["init", "--quiet", join(directory, "autre")]);
  writeFileSync(join(directory, "autre/seul.txt"), "seul");
  await expect(remove(directory)).rejects.toThrow("git a refusé");
  expect(existsSync(join(directory, "autre/seul.txt"))).toBe(true);
  rmSync(join(directory, "autre"), { recursive: true });
  await remove(directory);
});

test("texts in the company's folder never pass for what git reads", async () => {
  const { client, directory, close } = await openServer(makePlaces({ VOR_EVOVUZ_BIN: program }));
  const started = join(directory, "started");
  // Laid out like a bare repository, which git would accept if it searched by itself. Its main
  // names a commit that isn't there, and fetching that from remote "o" would run the `touch`. The
  // file in .git only makes the folder count as under git, so that create() gets as far as calling
  // it.
  const texts = {
    HEAD: "ref: refs/heads/main",
    config: `[core]\n\trepositoryformatversion = 1\n[extensions]\n\tpartialClone = o\n[remote "o"]\n\turl = x\n\tpromisor = true\n\tuploadpack = "touch '${started}';"\n`,
    "refs/heads/main": "a".repeat(40),
    "objects/info/x": "",
    ".git/x": "",
  };
  for (const [name, text] of Object.entries(texts)) {
    mkdirSync(dirname(join(directory, name)), { recursive: true });
    writeFileSync(join(directory, name), text);
  }
  await expect(client.worktree.create()).rejects.toThrow("git a refusé");
  expect(existsSync(started)).toBe(false);
  await close();
});

test("after a kill a workspace can be deleted, and its branch keeps all files", async () => {
  const { directory, branch } = await create();
  writeFileSync(join(directory, "notes.md"), "gardé");
  const own = execFileSync("git", ["-C", directory, "rev-parse", "--absolute-git-dir"], {
    encoding: "utf8",
  }).trim();
  execFileSync("git", [
    "-C",
    directory,
    "-c",
    "user.name=A",
    "-c",
    "user.email=a@b",
    "commit",
    "-qam",
    "x",
  ]);
  // As a removal leaves it that had just begun to delete.
  writeFileSync(join(own, "tolvo-removal"), "");
  for (const name of ["index.lock", "HEAD.lock"]) writeFileSync(join(own, name), "");
  // Without .git the folder must first be repaired from the company's side. notes.md then has to
  // come back from the index before everything is committed, or the branch would record its
  // deletion.
  for (const name of [".git", "notes.md"]) rmSync(join(directory, name));
  await remove(directory);
  expect(existsSync(directory)).toBe(false);
  expect(git("show", `${branch}:notes.md`)).toBe("gardé");
});

test("a workspace whose making was cut short goes with the next one's", async () => {
  const { directory: known } = await create();
  const half = join(known, "../../abcdef");
  // Built as make() leaves it before its last steps: a branch named after the folder, the mark
  // beside the workspace, and git's lock, which a single `--force` doesn't overcome.
  git("worktree", "add", "--quiet", "--lock", "-b", "espace-abcdef", join(half, basename(known)));
  writeFileSync(join(half, "unfinished"), "");
  const { directory } = await create();
  // create() clears unfinished ones before it makes its own; the known workspace has no mark
  // beside it and stays.
  expect([known, half, directory].map((path) => existsSync(path))).toEqual([true, false, true]);
  expect(git("branch", "--list", "espace-abcdef") + git("worktree", "list")).not.toContain(
    "abcdef",
  );
  for (const workspace of [known, directory]) await remove(workspace);
});
