/*
 * Draws the cards of calls that edit or write one file. Both put a title line on a `BasicTool`
 * and, below it, the file in an accordion followed by the diagnostics for the path that was asked
 * for. An edit prefers the diff in the call's metadata and falls back to the texts in its input; a
 * write shows the content from its input. Values are read through functions and a memo, so a card
 * follows its props while the call goes on.
 */
import { createMemo, Show } from "solid-js";
import { useFileComponent } from "../../foundation/file-component";
import { type Fields, isRecord } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { DiffChanges } from "../../viewers/diffs/diff-changes";
import { resolveFileDiff } from "../../viewers/diffs/file-diff";
import { BasicTool } from "./basic-tool";
import { DiagnosticsDisplay, getDiagnostics } from "./diagnostics";
import { ToolFileAccordion } from "./file-accordion";
import { FileTitle, separators } from "./file-title";
import type { ToolRendererProps } from "./props";
import { textIn } from "./tool-info";
import "./file-tools.css";

/**
 * The body has two ways to draw: `fileDiff` when it resolves, otherwise the old and new text
 * handed to the file component, which compares them itself.
 */
export function EditTool(props: ToolRendererProps) {
  const i18n = useI18n();
  const File = useFileComponent();
  // Metadata comes from outside the type system, so a value that is no record counts as no diff.
  const change = (): Fields | undefined =>
    isRecord(props.metadata.filediff) ? props.metadata.filediff : undefined;
  // The path reported with the diff wins over the one asked for; with neither, the empty string
  // keeps the accordion away.
  const path = () => textIn(change() ?? {}, "file") ?? textIn(props.input, "filePath") ?? "";
  // Each side falls back by itself: without a `before` in the diff, `oldString` of the input takes
  // its place.
  const contents = (side: "before" | "after", name: string) => ({
    name: path(),
    contents: textIn(change() ?? {}, side) ?? textIn(props.input, name) ?? "",
  });

  // Resolving is memoised because the result is read more than once while drawing. A patch that
  // can't be resolved must not take the card down, so an exception ends in the fallback too.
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
  // Missing counts become 0, so the title line has numbers before the diff arrives.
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

/**
 * Path and content must both be there before a file is drawn. The condition yields its last
 * operand, so `contents()` in the body is the text and not the path.
 */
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
