/*
 * Mounts the edit, write and patch cards with a file component that prints its props instead of
 * drawing them, so that the tests can compare plain text. `draw` supplies the props that a card
 * needs and returns its host element; `drawnIn` then collects what was printed there. The cases
 * settle which source a diff is taken from, which diagnostics are listed and which files of a
 * patch begin open.
 */
import { expect, test, vi } from "vitest";
import { type FileComponentProps, FileComponentProvider } from "../../foundation/file-component";
import { showInSession } from "../testing/in-session";
import { EditTool, WriteTool } from "./file-tools";
import { PatchTool } from "./patch-tool";
import type { ToolRendererProps } from "./props";

/** Says what it was asked to draw. */
function Drawn(props: FileComponentProps) {
  const told = () => {
    // Absent parts are filtered out before joining, so a diff prints as separators, deleted lines
    // and added lines, and plain texts print without separators.
    const texts = [props.file, props.before, props.after].map((file) => file?.contents);
    const lines = props.fileDiff && [
      props.fileDiff.deletionLines.join(""),
      props.fileDiff.additionLines.join(""),
    ];
    return [props.hunkSeparators, ...texts, ...(lines ?? [])].filter(Boolean).join(" | ");
  };
  return <output>{told()}</output>;
}

/**
 * `fields` is spread last, so a case can replace any of the defaults.
 */
function draw(Tool: typeof EditTool, fields: Partial<ToolRendererProps>) {
  const { host } = showInSession(() => (
    <FileComponentProvider component={Drawn}>
      <Tool
        tool="edit"
        sessionID="ses"
        status="completed"
        input={{}}
        metadata={{}}
        defaultOpen
        {...fields}
      />
    </FileComponentProvider>
  ));
  return host;
}

const drawnIn = (host: Element) =>
  [...host.querySelectorAll("output")].map(({ textContent }) => textContent);

const patch = "@@ -40,1 +40,1 @@\n-avant\n+après\n";
/**
 * These texts differ from those in the patch, so the printed words tell which source was used.
 */
const input = { filePath: "/acme/views/q1.mdx", oldString: "ancien", newString: "nouveau" };

test.each([
  ["a patch of its middle", { filediff: { file: "a", patch } }, "simple | avant\n | après\n"],
  [
    "both texts",
    { filediff: { file: "a", before: "avant\n", after: "après\n" } },
    "line-info-basic | avant\n | après\n",
  ],
  ["what was asked, as long as nothing else is known", {}, "ancien | nouveau"],
])("an edit is drawn from %s", (_, metadata, expected) => {
  expect(drawnIn(draw(EditTool, { input, metadata }))).toEqual([expected]);
});

test("a written file names its place and the first errors in it", () => {
  const errors = [1, 2, 1, 1, 1].map((severity, line) => ({
    severity,
    message: `Faute ${line}`,
    range: { start: { line, character: 4 } },
  }));
  const host = draw(WriteTool, {
    input: { filePath: "/acme/views/q1.mdx", content: "# Titre" },
    metadata: { diagnostics: { "/acme/views/q1.mdx": errors } },
  });
  expect(drawnIn(host)).toEqual(["# Titre"]);
  expect(host.querySelector("[data-slot=file-directory]")?.textContent).toBe("/views/");
  expect([...host.querySelectorAll("li")].map(({ textContent }) => textContent)).toEqual([
    "Error [1:5] Faute 0",
    "Error [3:5] Faute 2",
    "Error [4:5] Faute 3",
  ]);
});

test("of the files of a patch only the deleted begin closed; unreadable ones are left out", async () => {
  // "copy" is no known type and e.md has no content at all, which leaves three files of five.
  const file = (filePath: string, type: string, rest = {}) => ({ filePath, type, patch, ...rest });
  const host = draw(PatchTool, {
    metadata: {
      files: [
        file("a.md", "add"),
        file("b.md", "delete"),
        file("c.md", "update", { additions: 1, deletions: 1 }),
        file("d.md", "copy"),
        { filePath: "e.md", type: "add" },
      ],
    },
  });
  expect(host.querySelector("[data-slot=basic-tool-tool-subtitle]")?.textContent).toBe("3 files");
  // The open files are set in an effect, so their bodies may come after the first render.
  await vi.waitFor(() => expect(drawnIn(host)).toHaveLength(2));
  const actions = [...host.querySelectorAll("[data-slot=file-trigger] [data-slot=file-actions]")];
  expect(actions.map(({ textContent }) => textContent)).toEqual(["Created", "Deleted", "+1-1"]);
});
