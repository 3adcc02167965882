/*
 * Runs AnalyticsFiles on a folder in memory, a plain record of texts by full path that the tests
 * read and change directly, as another program would change the disk. The toast is mocked, so a
 * test can press its button for the way back or check that none was shown. The last tests call the
 * header and title functions on plain texts.
 */
import { expect, test, vi } from "vitest";
import { folderInMemory } from "../testing/folder";
import { AnalyticsFiles, analyticsDisplayTitle } from "./files";
import { readFrontmatter, setFrontmatterField } from "./frontmatter";
import { applyFolderOrder, applyOrder, byFolder, moveEntryInOrder } from "./order";

/**
 * Vitest lifts vi.mock above the imports, so the mock that its factory uses has to be created by
 * vi.hoisted, before them too.
 */
const { showToast } = vi.hoisted(() => ({ showToast: vi.fn() }));
vi.mock("../../kit/toast/toast", () => ({ showToast }));

test("files are listed with their folder, renamed and moved without touching their text", async () => {
  // The header of b is broken YAML on purpose: its title then falls back to the file's name and
  // its folder to the one on disk. The field "own" stands for whatever else the order file holds
  // and has to outlive a change.
  const files: Record<string, string> = {
    "/c/views/a.mdx": "---\ntitle: Balance\ntype: view\nextra: 1\n---\n# Corps\ntitle: autre",
    "/c/views/Pilotage/b.mdx": "---\ntitle: [\n---\nabîmé",
    "/c/views/.order.json": '{"files":["views/Pilotage/b.mdx"],"folders":["Vide"],"own":1}',
  };
  const views = new AnalyticsFiles(folderInMemory(files), "/c", "views");
  const { entries, folders } = await views.scan();
  expect(entries.map(({ title, folder }) => [title, folder])).toEqual([
    ["Balance", ""],
    ["b", "Pilotage"],
  ]);
  const order = await views.order();
  const allFolders = applyFolderOrder(folders, order.folders);
  // "Vide" has no files and is known from the order file alone; "Pilotage" was found on disk and
  // follows the named ones.
  expect(allFolders).toEqual(["Vide", "Pilotage"]);
  const sorted = byFolder(applyOrder(entries, order.files), allFolders);
  expect(sorted.map(({ name }) => name)).toEqual(["b", "a"]);
  // After sorting, a stands right below b, but b lies in "Pilotage" and a in no folder. A move
  // never crosses folders, so there is nothing to do.
  expect(moveEntryInOrder(sorted, "views/a.mdx", "up")).toBeUndefined();

  const [balance] = entries;
  if (!balance) throw new Error("No view was found.");
  await views.rename(balance, 'Balance "âgée"');
  // No entry lies in "Vide", so only its name in the order file changes.
  await views.renameFolder("Vide", "Suivi", entries);
  expect(files["/c/views/a.mdx"]).toBe(
    '---\ntitle: "Balance \\"âgée\\""\ntype: view\nextra: 1\n---\n# Corps\ntitle: autre',
  );
  expect(JSON.parse(files["/c/views/.order.json"] ?? "")).toMatchObject({
    folders: ["Suivi"],
    own: 1,
  });
});

test("a view that was written since it was listed keeps its new text when it is renamed", async () => {
  const files: Record<string, string> = {
    "/c/views/a.mdx": "---\ntitle: A\n---\nAvant",
    "/c/views/b.mdx": "---\ntitle: B\n---\n",
  };
  const views = new AnalyticsFiles(folderInMemory(files), "/c", "views");
  const [a, b] = (await views.scan()).entries;
  if (!a || !b) throw new Error("No view was found.");
  // Changed behind the back of the listed entries, which still hold the old texts: a is rewritten
  // and b is gone.
  files["/c/views/a.mdx"] = "---\ntitle: A\n---\nAprès";
  delete files["/c/views/b.mdx"];
  // The icon of the missing b gives false, and the check below shows that no file was created for
  // it.
  expect([await views.rename(a, "C"), await views.changeIcon(b, "Receipt")]).toEqual([true, false]);
  expect(files).toEqual({ "/c/views/a.mdx": '---\ntitle: "C"\n---\nAprès' });
});

test("a deleted view comes back as it was when it was deleted", async () => {
  const files: Record<string, string> = { "/c/views/a.mdx": "---\ntitle: A\n---\nAvant" };
  const views = new AnalyticsFiles(folderInMemory(files), "/c", "views");
  const [view] = (await views.scan()).entries;
  if (!view) throw new Error("No view was found.");
  // The way back has to bring this text, not the one that the entry got from the scan.
  files["/c/views/a.mdx"] = "Après";
  await views.remove(view);
  expect(files).toEqual({});
  showToast.mock.lastCall?.[0].actions[0].onClick();
  // The button starts the write without handing back its promise, so the test polls until the text
  // is there.
  await vi.waitFor(() => expect(files).toEqual({ "/c/views/a.mdx": "Après" }));
});

test("what ships takes the place of one's own text with a way back, and fills an empty place without", async () => {
  const files: Record<string, string> = { "/c/views/a.mdx": "À moi" };
  const views = new AnalyticsFiles(folderInMemory(files), "/c", "views");
  const row = { name: "a", title: "A", folder: "", content: "D’origine" };
  await views.restore(row);
  expect(files).toEqual({ "/c/views/a.mdx": row.content });
  showToast.mock.lastCall?.[0].actions[0].onClick();
  await vi.waitFor(() => expect(files).toEqual({ "/c/views/a.mdx": "À moi" }));
  // Forgets the toast of the first restore, which would otherwise fail the last check.
  showToast.mockClear();
  await views.restore({ ...row, name: "b" });
  expect(files["/c/views/b.mdx"]).toBe(row.content);
  expect(showToast).not.toHaveBeenCalled();
});

test("orders that are changed at the same time are both kept", async () => {
  const files: Record<string, string> = {};
  const views = new AnalyticsFiles(folderInMemory(files), "/c", "views");
  // Neither call waits for the other. If both read the empty order before either wrote, the later
  // write would drop the other's field.
  await Promise.all([views.saveOrder({ files: ["a"] }), views.saveOrder({ folders: ["F"] })]);
  expect(await views.order()).toEqual({ files: ["a"], folders: ["F"] });
});

test("a folder that can't be kept is no silence", async () => {
  // Reading works as usual and each write is refused, so the message has to come from the failed
  // save.
  const full = {
    ...folderInMemory({}),
    writeTextFile: () => Promise.reject(new Error("Disque plein")),
  };
  await new AnalyticsFiles(full, "/c", "views").createFolder("Suivi");
  expect(showToast).toHaveBeenCalledWith(expect.objectContaining({ description: "Disque plein" }));
});

test("a header takes new lines below its title, and a text without one gets it", async () => {
  expect(setFrontmatterField("---\ntitle: A\n---\nB", "icon", "Receipt")).toBe(
    "---\ntitle: A\nicon: Receipt\n---\nB",
  );
  expect(await readFrontmatter(setFrontmatterField("Texte", "title", "A"))).toMatchObject({
    title: "A",
  });
});

test.each([
  ["below the mark that some editors put first", "\ufeff---\r\ntitle: A\r\n---\r\nB", "A"],
  ["with a blank behind its last line", "---\ntitle: A\n--- \nB", "A"],
  ["that is empty", "---\n---\nB", "Sans titre"],
])("a header %s is changed and gets no second one", async (_, text, title) => {
  const changed = setFrontmatterField(text, "icon", "Receipt");
  expect(await readFrontmatter(changed)).toMatchObject({ title, icon: "Receipt" });
  // One opening and one closing mark: a second header would make it four.
  expect(changed.match(/---/g)).toHaveLength(2);
});

test.each([
  ["Bilan", "template", "Bilan (template)"],
  ["Bilan (Template) ", "template", "Bilan (Template) "],
  ["Bilan", "report", "Exercice 2025 · Bilan"],
  ["Bilan de l’Exercice 2025", "report", "Bilan de l’Exercice 2025"],
] as const)("%s, a %s, is listed as %s", (title, mdxType, shown) => {
  expect(analyticsDisplayTitle({ title, mdxType, period: "Exercice 2025" })).toBe(shown);
});
