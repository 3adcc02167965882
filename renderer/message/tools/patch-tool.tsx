/*
 * Draws the card of a patch, which may touch several files. `patchFiles` reads the metadata;
 * exactly one file gets a title line with its name, while other counts get a line with the number
 * of files and an accordion of them. Both layouts share `diffOf` for the body and `PatchLabel` for
 * the word or counts beside a file. The accordion's open entries are held here as a list of file
 * paths.
 */
import { createEffect, createMemo, createSignal, For, Show } from "solid-js";
import { useFileComponent } from "../../foundation/file-component";
import type { TextKey } from "../../i18n/dictionary";
import { useI18n } from "../../i18n/ui";
import { Accordion } from "../../kit/accordion/accordion";
import { DiffChanges } from "../../viewers/diffs/diff-changes";
import { BasicTool, ToolTitle } from "./basic-tool";
import { FileItem, ToolFileAccordion } from "./file-accordion";
import { FileTitle, separators } from "./file-title";
import { type PatchFileEntry, patchFiles } from "./patch-files";
import type { ToolRendererProps } from "./props";
import { fileCount } from "./tool-info";
import "./file-tools.css";

/**
 * An undefined label makes `PatchLabel` show the counts of lines instead, which say more about an
 * update than a word.
 */
const labels: Readonly<Record<PatchFileEntry["type"], TextKey | undefined>> = {
  add: "ui.patch.action.created",
  delete: "ui.patch.action.deleted",
  move: "ui.patch.action.moved",
  update: undefined,
};

/** What became of a file: a word, or how much of it changed. */
function PatchLabel(props: { file: PatchFileEntry }) {
  const i18n = useI18n();
  return (
    <Show when={labels[props.file.type]} fallback={<DiffChanges changes={props.file.view} />}>
      {(label) => <span data-slot={`patch-${props.file.type}`}>{i18n.t(label())}</span>}
    </Show>
  );
}

export function PatchTool(props: ToolRendererProps) {
  const i18n = useI18n();
  const File = useFileComponent();
  // Memoised because the layout, the effect below and the list read it, and each run normalises
  // every diff again.
  const files = createMemo(() => patchFiles(props.metadata.files));
  // Undefined for none as well as for several, so both go to the layout with the accordion.
  const single = () => (files().length === 1 ? files()[0] : undefined);

  // All but deleted files begin open; from then on the user decides.
  const [expanded, setExpanded] = createSignal<string[]>();
  // Waits until files are known, then fills the list once: an added a.md and a deleted b.md give
  // ["a.md"]. An empty array is truthy, so closing all files doesn't open them again. Files that
  // arrive after that begin closed.
  createEffect(() => {
    if (expanded() || files().length === 0) return;
    setExpanded(files().flatMap(({ type, filePath }) => (type === "delete" ? [] : [filePath])));
  });

  // The separators depend on the same diff that is drawn, as a partial one has no hidden lines to
  // open.
  const diffOf = ({ view }: PatchFileEntry) => (
    <File
      mode="diff"
      fileDiff={view.fileDiff}
      hunkSeparators={separators(view.fileDiff)}
      virtualize={false}
    />
  );

  // Entries are identified by `filePath`, which must match the values set in the effect, while
  // `relativePath` is what the user reads. Without files the details are hidden, so there is no
  // empty accordion to open.
  return (
    <div data-component="apply-patch-tool">
      <Show
        when={single()}
        fallback={
          <BasicTool
            {...props}
            hideDetails={props.hideDetails || files().length === 0}
            trigger={
              <ToolTitle
                title={i18n.t("ui.tool.patch")}
                subtitle={fileCount(i18n.t, files().length)}
                status={props.status}
              />
            }
          >
            <Accordion
              multiple
              data-scope="apply-patch"
              value={expanded() ?? []}
              onChange={setExpanded}
            >
              <For each={files()}>
                {(file) => (
                  <FileItem
                    value={file.filePath}
                    path={file.relativePath}
                    actions={<PatchLabel file={file} />}
                  >
                    {diffOf(file)}
                  </FileItem>
                )}
              </For>
            </Accordion>
          </BasicTool>
        }
      >
        {(file) => (
          <BasicTool
            {...props}
            trigger={
              <FileTitle
                title={i18n.t("ui.tool.patch")}
                path={file().relativePath}
                status={props.status}
                changes={<DiffChanges changes={file().view} />}
              />
            }
          >
            <ToolFileAccordion path={file().relativePath} actions={<PatchLabel file={file()} />}>
              {diffOf(file())}
            </ToolFileAccordion>
          </BasicTool>
        )}
      </Show>
    </div>
  );
}
