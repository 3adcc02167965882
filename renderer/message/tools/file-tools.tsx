import { createEffect, createMemo, createSignal, For, type JSX, Show } from "solid-js";
import { useFileComponent } from "../../foundation/file-component";
import { type Fields, isRecord } from "../../foundation/values";
import type { TextKey } from "../../i18n/dictionary";
import { useI18n } from "../../i18n/ui";
import { Accordion } from "../../kit/accordion/accordion";
import { getFilename } from "../../sync/requests/path-names";
import { DiffChanges } from "../../viewers/diffs/diff-changes";
import { type DiffView, resolveFileDiff } from "../../viewers/diffs/file-diff";
import { BasicTool, ToolTitle } from "./basic-tool";
import { DiagnosticsDisplay, getDiagnostics } from "./diagnostics";
import { DirectoryLabel, FileItem, ToolFileAccordion } from "./file-accordion";
import { type PatchFileEntry, patchFiles } from "./patch-files";
import type { ToolRendererProps } from "./props";
import { fileCount, textIn } from "./tool-info";
import "./file-tools.css";

type FileDiff = DiffView["fileDiff"];

/** A diff without the whole file has no hidden lines to open. */
const separators = ({ isPartial }: FileDiff) => (isPartial ? "simple" : "line-info-basic");

interface FileTitleProps {
  title: string;
  path: string;
  status: ToolRendererProps["status"];
  changes?: JSX.Element;
}

function FileTitle(props: FileTitleProps) {
  return (
    <ToolTitle title={props.title} status={props.status}>
      <span data-slot="file-name">{getFilename(props.path)}</span>
      <DirectoryLabel path={props.path} />
      <span data-slot="file-actions">{props.changes}</span>
    </ToolTitle>
  );
}

export function EditTool(props: ToolRendererProps) {
  const i18n = useI18n();
  const File = useFileComponent();
  const change = (): Fields | undefined =>
    isRecord(props.metadata.filediff) ? props.metadata.filediff : undefined;
  const path = () => textIn(change() ?? {}, "file") ?? textIn(props.input, "filePath") ?? "";
  const contents = (side: "before" | "after", name: string) => ({
    name: path(),
    contents: textIn(change() ?? {}, side) ?? textIn(props.input, name) ?? "",
  });

  const fileDiff = createMemo(() => {
    const source = change();
    if (!source) return undefined;
    const [patch, before, after] = [
      textIn(source, "patch"),
      textIn(source, "before"),
      textIn(source, "after"),
    ];
    try {
      return resolveFileDiff({ file: path(), patch, before, after });
    } catch {
      // The two texts say it too.
      return undefined;
    }
  });
  const counts = () => {
    const { additions, deletions } = change() ?? {};
    return { additions: Number(additions ?? 0), deletions: Number(deletions ?? 0) };
  };

  return (
    <div data-component="edit-tool">
      <BasicTool
        {...props}
        trigger={
          <FileTitle
            title={i18n.t("ui.messagePart.title.edit")}
            path={textIn(props.input, "filePath") ?? ""}
            status={props.status}
            changes={<DiffChanges changes={counts()} />}
          />
        }
      >
        <Show when={path()}>
          <ToolFileAccordion path={path()} actions={<DiffChanges changes={counts()} />}>
            <Show
              when={fileDiff()}
              fallback={
                <File
                  mode="diff"
                  before={contents("before", "oldString")}
                  after={contents("after", "newString")}
                  virtualize={false}
                />
              }
            >
              {(diff) => (
                <File
                  mode="diff"
                  fileDiff={diff()}
                  hunkSeparators={separators(diff())}
                  virtualize={false}
                />
              )}
            </Show>
          </ToolFileAccordion>
        </Show>
        <DiagnosticsDisplay
          diagnostics={getDiagnostics(props.metadata.diagnostics, textIn(props.input, "filePath"))}
        />
      </BasicTool>
    </div>
  );
}

export function WriteTool(props: ToolRendererProps) {
  const i18n = useI18n();
  const File = useFileComponent();
  const path = () => textIn(props.input, "filePath") ?? "";
  const content = () => textIn(props.input, "content");

  return (
    <div data-component="write-tool">
      <BasicTool
        {...props}
        trigger={
          <FileTitle
            title={i18n.t("ui.messagePart.title.write")}
            path={path()}
            status={props.status}
          />
        }
      >
        <Show when={path() && content()}>
          {(contents) => (
            <ToolFileAccordion path={path()}>
              <File mode="text" file={{ name: path(), contents: contents() }} overflow="scroll" />
            </ToolFileAccordion>
          )}
        </Show>
        <DiagnosticsDisplay diagnostics={getDiagnostics(props.metadata.diagnostics, path())} />
      </BasicTool>
    </div>
  );
}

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
  const files = createMemo(() => patchFiles(props.metadata.files));
  const single = () => (files().length === 1 ? files()[0] : undefined);

  // All but deleted files begin open; from then on the user decides.
  const [expanded, setExpanded] = createSignal<string[]>();
  createEffect(() => {
    if (expanded() || files().length === 0) return;
    setExpanded(files().flatMap(({ type, filePath }) => (type === "delete" ? [] : [filePath])));
  });

  const diffOf = ({ view }: PatchFileEntry) => (
    <File
      mode="diff"
      fileDiff={view.fileDiff}
      hunkSeparators={separators(view.fileDiff)}
      virtualize={false}
    />
  );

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
