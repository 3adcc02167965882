import { useNavigate, useParams } from "@solidjs/router";
import { Match, Switch } from "solid-js";
import { analyticsTab } from "../../data/tabs";
import { useLanguage } from "../../foundation/language/context";
import { CutName } from "../../kit/cut-name/cut-name";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogMenu } from "../../kit/dialog/tolvo-dialog";
import { FileIcon } from "../../kit/icons/file-icon";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { resolveIcon } from "../../kit/icons/outline-icons";
import { List } from "../../kit/list/list";
import { useFile } from "../../state/files/context";
import type { PanelTabs } from "../side-panel/panel-tabs";
import type { OpenEntry } from "./entries";
import { createEntrySearch } from "./find-entries";

interface QuickOpenProps {
  readonly panelTabs: PanelTabs;
  readonly openTab: (tab: string) => void;
}

/** Opens the field in which anything of the company is found. */
export function useQuickOpen(panelTabs: PanelTabs, openTab: (tab: string) => void) {
  const dialog = useDialog();
  return () => dialog.show(() => <QuickOpen panelTabs={panelTabs} openTab={openTab} />);
}

function QuickOpen(props: QuickOpenProps) {
  const { t } = useLanguage();
  const dialog = useDialog();
  const file = useFile();
  const navigate = useNavigate();
  const params = useParams<{ dir: string }>();
  const find = createEntrySearch(props.panelTabs);

  function open(entry: OpenEntry | undefined) {
    if (!entry) return;
    dialog.close();
    const { kind, id, title, icon } = entry;
    if (kind === "session") navigate(`/${params.dir}/session/${id}`);
    else props.openTab(kind === "analytics" ? analyticsTab(id, title, icon) : file.tab(id));
  }

  return (
    <TolvoDialog variant="picker">
      <TolvoDialogMenu>
        <List
          items={find}
          key={({ id }) => id}
          groupBy={({ group }) => group}
          skipFilter={() => true}
          search={{ placeholder: t("palette.search.placeholder"), autofocus: true }}
          emptyMessage={t("palette.empty")}
          loadingMessage={t("common.loading")}
          onSelect={open}
        >
          {(entry) => <Row entry={entry} />}
        </List>
      </TolvoDialogMenu>
    </TolvoDialog>
  );
}

function Row(props: { entry: OpenEntry }) {
  const isFile = () => props.entry.kind === "file" || props.entry.kind === "piece";
  return (
    <Switch>
      <Match when={isFile()}>
        <FileIcon node={{ path: props.entry.id, type: "file" }} />
        <CutName>{props.entry.title}</CutName>
      </Match>
      <Match when={props.entry.kind === "analytics"}>
        <OutlineIcon name={resolveIcon(props.entry.icon) ?? "list"} />
        {props.entry.title}
      </Match>
      <Match when={props.entry.kind === "session"}>
        <OutlineIcon name="message-circle" />
        {props.entry.title}
      </Match>
    </Switch>
  );
}
