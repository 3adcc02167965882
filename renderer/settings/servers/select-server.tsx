/*
 * Draws one dialog with two faces: a searchable list of servers, or the form that adds or edits
 * one. A single controller serves both, and whether its form() holds something decides which face
 * is drawn, so opening the form and going back change the controller and not the dialog. The list
 * and its menus call the controller to select, add, edit, remove or set a default, and what they
 * show is read back from it.
 */
import { Show } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { TolvoIconButton } from "../../kit/button/tolvo-icon-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog } from "../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { List } from "../../kit/list/list";
import { DropdownMenu } from "../../kit/menu/menus";
import { TolvoTag } from "../../kit/tag/tag";
import { ServerConnection } from "../../sync/connections/connection";
import { BackButton } from "../blocks/back-button";
import type { HttpConnection } from "./form";
import { type ServerManagement, useServerManagementController } from "./management";
import { ServerForm } from "./server-form";
import { ServerHealthIndicator, ServerRow } from "./server-row";

/** The agent servers that this window can work with. */
export default function DialogSelectServer() {
  const dialog = useDialog();
  const { t } = useLanguage();
  // Created once here and passed down, so that the buttons of the list and the Show below work on
  // the same form(). Closing the dialog is handed over as what follows a selection.
  const controller = useServerManagementController({ onSelect: dialog.close });

  const title = () => {
    // Has to come before edited(): with no form open, the line below would give the list the title
    // for adding or editing.
    if (!controller.form()) return t("dialog.server.title");
    return t(controller.edited() ? "dialog.server.edit.title" : "dialog.server.add.title");
  };

  return (
    <TolvoDialog
      title={title()}
      variant="picker"
      leading={
        controller.form() && (
          <BackButton label={t("common.goBack")} onClick={controller.resetForm} />
        )
      }
    >
      <Show when={controller.form()} fallback={<ServerConnectionList controller={controller} />}>
        <ServerForm controller={controller} />
      </Show>
    </TolvoDialog>
  );
}

/**
 * The wrapper adds a menu only to connections of type "http"; others can be selected but not
 * edited, removed or made default here. A row is dimmed on healthy === false alone, so a server
 * whose status is still undefined keeps its full strength.
 */
function ServerConnectionList(props: { controller: ServerManagement }) {
  const { t } = useLanguage();
  const { controller } = props;
  return (
    <>
      <List
        search={{ placeholder: t("dialog.server.search.placeholder") }}
        emptyMessage={t("dialog.server.empty")}
        noInitialSelection
        divider
        items={() => controller.sortedItems()}
        key={ServerConnection.key}
        filterKeys={["displayName", "http.url"]}
        onSelect={controller.select}
        itemWrapper={(conn, row) => (
          <div class="server-item">
            {row}
            <Show when={conn.type === "http" && conn}>
              {(http) => <ServerMenu controller={controller} conn={http()} />}
            </Show>
          </div>
        )}
      >
        {(conn) => (
          <>
            <ServerHealthIndicator health={controller.status(conn)} />
            <ServerRow
              conn={conn}
              status={controller.status(conn)}
              showCredentials
              dimmed={controller.status(conn)?.healthy === false}
              badge={
                ServerConnection.key(conn) === controller.defaultKey() && (
                  <TolvoTag>{t("dialog.server.status.default")}</TolvoTag>
                )
              }
            >
              <Show when={controller.isCurrent(conn)}>
                <OutlineIcon name="check" />
              </Show>
            </ServerRow>
          </>
        )}
      </List>
      <TolvoButton class="server-add" onClick={controller.startAdd}>
        <OutlineIcon name="plus" />
        {t("dialog.server.add.button")}
      </TolvoButton>
    </>
  );
}

function ServerMenu(props: { controller: ServerManagement; conn: HttpConnection }) {
  const { t } = useLanguage();
  const { controller } = props;
  // A function, since props.conn can change under an open menu and a key kept from before would
  // then point to the old address.
  const key = () => ServerConnection.key(props.conn);
  // Decides both the label and the effect of one entry: if this server is the default, choosing it
  // passes null and clears the default, otherwise it passes the key.
  const isDefault = () => controller.defaultKey() === key();
  return (
    <DropdownMenu>
      <DropdownMenu.Trigger
        as={TolvoIconButton}
        icon="ellipsis"
        class="server-menu"
        aria-label={t("common.moreOptions")}
      />
      <DropdownMenu.Portal>
        <DropdownMenu.Content>
          <DropdownMenu.Item onSelect={() => controller.startEdit(props.conn)}>
            {t("dialog.server.menu.edit")}
          </DropdownMenu.Item>
          <DropdownMenu.Item onSelect={() => controller.setDefault(isDefault() ? null : key())}>
            {t(isDefault() ? "dialog.server.menu.defaultRemove" : "dialog.server.menu.default")}
          </DropdownMenu.Item>
          <DropdownMenu.Separator />
          <DropdownMenu.Item
            data-tone="critical"
            onSelect={() => void controller.handleRemove(key())}
          >
            {t("dialog.server.menu.delete")}
          </DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu>
  );
}
