/*
 * Shows a picker dialog in which typed text is matched against entries, and opens the one chosen.
 * The function that useQuickOpen returns puts a new QuickOpen on the dialog stack at each call,
 * and QuickOpen builds its own search from the scope it was given. The list hands the typed text
 * to that search, groups what comes back and draws each entry by its kind. A choice closes the
 * dialog first, then leads to a session's address or passes a tab to the caller's openTab.
 */
import { useNavigate, useParams } from "@solidjs/router";
import { Match, Show, Switch } from "solid-js";
import { analyticsTab } from "../../data/tabs";
import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { relativeTime } from "../../history/relative-time";
import { CutName } from "../../kit/cut-name/cut-name";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogMenu } from "../../kit/dialog/tolvo-dialog";
import { FileIcon } from "../../kit/icons/file-icon";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { resolveIcon } from "../../kit/icons/outline-icons";
import { List } from "../../kit/list/list";
import { useFile } from "../../state/files/context";
import { sessionTitle } from "../../state/sessions/appearance";
import type { PanelTabs } from "../side-panel/panel-tabs";
import { type EntryPiece, isFile, listRules, type OpenEntry } from "./entries";
import { createEntrySearch, type SearchScope } from "./find-entries";
import "./quick-open.css";

interface QuickOpenProps {
  readonly scope: SearchScope;
  readonly panelTabs: PanelTabs;
  readonly openTab: (tab: string) => void;
}

/** Opens the field in which anything of the company is found. */
export function useQuickOpen(panelTabs: PanelTabs, openTab: (tab: string) => void) {
  const dialog = useDialog();
  // The dialog stack is taken from context while the calling component is set up, so this inner
  // function can run later, from a key or a click, where context can no longer be read.
  return (scope: SearchScope) =>
    dialog.show(
      () => <QuickOpen scope={scope} panelTabs={panelTabs} openTab={openTab} />,
      undefined,
      { isLoaded: true },
    );
}

function QuickOpen(props: QuickOpenProps) {
  const { t } = useLanguage();
  const dialog = useDialog();
  const command = useCommand();
  const file = useFile();
  const navigate = useNavigate();
  const params = useParams<{ dir: string }>();
  // The search keeps the entries it has read in its own closure, so making it here ties them to
  // one opening: a dialog opened later starts with nothing kept. The scope is read once, at this
  // moment.
  const find = createEntrySearch(props.panelTabs, props.scope);
  const placeholder = () =>
    props.scope === "all" ? t("palette.search.placeholder") : t("session.header.searchFiles");

  // Without an entry nothing happens, and the dialog stays open.
  function open(entry: OpenEntry | undefined) {
    if (!entry) return;
    dialog.close();
    const { kind, id, title, icon } = entry;
    // A session is an address under the present folder: dir "abc" and id "ses_1" give
    // /abc/session/ses_1. Everything else becomes a tab; pieces and files share file.tab, since
    // the id of both is a path.
    if (kind === "session") navigate(`/${params.dir}/session/${id}`);
    else props.openTab(kind === "analytics" ? analyticsTab(id, title, icon) : file.tab(id));
  }

  /** The next search takes the place of this one. */
  function beginAnew(event: KeyboardEvent) {
    // Other keys go through untouched; for this one the browser's own action is held back, and the
    // text in the field is selected so that the next letter replaces it.
    if (!command.asksForSearch(event)) return;
    event.preventDefault();
    if (event.target instanceof HTMLInputElement) event.target.select();
  }

  return (
    <TolvoDialog variant="picker" label={placeholder()}>
      <TolvoDialogMenu>
        <List
          items={find}
          key={({ id }) => id}
          groupBy={({ group }) => group}
          {...listRules}
          search={{ placeholder: placeholder(), autofocus: true, hideIcon: true }}
          emptyMessage={t("palette.empty")}
          loadingMessage={t("common.loading")}
          onKeyEvent={beginAnew}
          onSelect={open}
        >
          {(entry) => <Row entry={entry} />}
        </List>
      </TolvoDialogMenu>
    </TolvoDialog>
  );
}

/**
 * The branches exclude one another, and the first that matches wins. A file without piece details
 * falls back to its path, and a session without a time of change shows none.
 */
function Row(props: { entry: OpenEntry }) {
  const { t } = useLanguage();
  return (
    <Switch>
      <Match when={isFile(props.entry)}>
        <FileIcon node={{ path: props.entry.id, type: "file" }} mono />
        <Show when={props.entry.piece} fallback={<Path path={props.entry.id} />}>
          {(piece) => <Piece piece={piece()} />}
        </Show>
      </Match>
      <Match when={props.entry.kind === "analytics"}>
        <OutlineIcon name={resolveIcon(props.entry.icon) ?? "list"} />
        <span class="quick-open-title">{props.entry.title}</span>
      </Match>
      <Match when={props.entry.kind === "session"}>
        <OutlineIcon name="message-circle" />
        <span class="quick-open-title">{sessionTitle(props.entry.title, t)}</span>
        <Show when={props.entry.updated}>
          {(time) => <small>{relativeTime(time(), Date.now(), t)}</small>}
        </Show>
      </Match>
    </Switch>
  );
}

/**
 * The fields come as finished text from the search. An unknown amount is an empty string there, so
 * its span is still drawn, with nothing in it.
 */
function Piece(props: { piece: EntryPiece }) {
  return (
    <span class="quick-open-piece">
      <CutName>{props.piece.name}</CutName>
      <span>{props.piece.thirdParty}</span>
      <span>{props.piece.day}</span>
      <span>{props.piece.amount}</span>
    </span>
  );
}

/** Where a file is, then its name, which is the last to give way. */
function Path(props: { path: string }) {
  // For "a/b.pdf" the last slash is at 1, so the name starts at 2 and the parts are "a/" and
  // "b.pdf". Without a slash, -1 + 1 gives 0: the folder part is empty and the whole path is the
  // name.
  const nameAt = () => props.path.lastIndexOf("/") + 1;
  return (
    <span class="quick-open-path">
      <span>{props.path.slice(0, nameAt())}</span>
      <CutName>{props.path.slice(nameAt())}</CutName>
    </span>
  );
}
