import { type JSX, type ParentProps, Show } from "solid-js";
import { Accordion, StickyAccordionHeader } from "../../kit/accordion/accordion";
import { FileIcon } from "../../kit/icons/file-icon";
import { Icon } from "../../kit/icons/icon";
import { getFilename } from "../../sync/requests/path-names";
import { useData } from "../data";
import { getRelativeDirectory } from "./paths";

/** A long directory loses its beginning and keeps its end, which is nearer to the file. */
export function DirectoryLabel(props: { path: string }) {
  const data = useData();
  return (
    <Show when={props.path.includes("/")}>
      <span data-slot="file-directory">
        <bdi>{getRelativeDirectory(props.path, data.directory)}</bdi>
      </span>
    </Show>
  );
}

interface FileItemProps {
  /** Tells the file from the others of its list. */
  value: string;
  path: string;
  actions?: JSX.Element;
}

/** One file of a list: where it is, what became of it, and its contents once it is opened. */
export function FileItem(props: ParentProps<FileItemProps>) {
  return (
    <Accordion.Item value={props.value}>
      <StickyAccordionHeader>
        <Accordion.Trigger>
          <div data-slot="file-trigger">
            <FileIcon node={{ path: props.path, type: "file" }} />
            <DirectoryLabel path={props.path} />
            <span data-slot="file-name">{getFilename(props.path)}</span>
            <span data-slot="file-actions">
              {props.actions}
              <Icon name="chevron-grabber-vertical" size="small" />
            </span>
          </div>
        </Accordion.Trigger>
      </StickyAccordionHeader>
      <Accordion.Content>{props.children}</Accordion.Content>
    </Accordion.Item>
  );
}

/** The one file of a card, open from the start. */
export function ToolFileAccordion(props: ParentProps<Omit<FileItemProps, "value">>) {
  const value = () => props.path || "tool-file";
  return (
    <Accordion multiple data-scope="apply-patch" defaultValue={[value()]}>
      <FileItem {...props} value={value()} />
    </Accordion>
  );
}
