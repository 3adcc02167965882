import type { JSX } from "solid-js";
import { getFilename } from "../../sync/requests/path-names";
import type { DiffView } from "../../viewers/diffs/file-diff";
import { ToolTitle } from "./basic-tool";
import { DirectoryLabel } from "./file-accordion";
import type { ToolRendererProps } from "./props";

type FileDiff = DiffView["fileDiff"];

/** A diff without the whole file has no hidden lines to open. */
export const separators = ({ isPartial }: FileDiff) => (isPartial ? "simple" : "line-info-basic");

interface FileTitleProps {
  title: string;
  path: string;
  status: ToolRendererProps["status"];
  changes?: JSX.Element;
}

/** The line of a call that changed one file. */
export function FileTitle(props: FileTitleProps) {
  return (
    <ToolTitle title={props.title} status={props.status}>
      <span data-slot="file-name">{getFilename(props.path)}</span>
      <DirectoryLabel path={props.path} />
      <span data-slot="file-actions">{props.changes}</span>
    </ToolTitle>
  );
}
