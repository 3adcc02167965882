/*
 * Backs the server settings with a sorted list, a single form and the actions on both. The form
 * signal holds the typed values, or undefined when no form is open, and edited tells a change from
 * an addition. Submitting builds a connection, checks that the server answers, and only then adds
 * it or replaces the old one. Servers are identified by their address, so changing the address
 * means moving the active and default choices along.
 */
import { useNavigate } from "@solidjs/router";
import { createMemo, createSignal } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { useGlobal } from "../../sync/bundles/global";
import { ServerConnection } from "../../sync/connections/connection";
import { useServer } from "../../sync/connections/context";
import { useCheckServerHealth } from "../../sync/connections/health";
import { useDefaultServer } from "./default-server";
import {
  connectionOf,
  emptyForm,
  formOf,
  type HttpConnection,
  looksComplete,
  type ServerFormValues,
  saysTheSame,
} from "./form";
import { listServersByHealth } from "./order";
import { useSwitchServer } from "./switch-server";

/** The servers of a window: which one it uses, and the form that adds or changes one. */
export function useServerManagementController(options: { onSelect: () => void }) {
  const server = useServer();
  const { servers } = useGlobal();
  const check = useCheckServerHealth();
  const navigate = useNavigate();
  const switchServer = useSwitchServer();
  const { t } = useLanguage();
  const { defaultKey, setDefault } = useDefaultServer();
  const [form, setForm] = createSignal<ServerFormValues>();
  /** The server that the form changes; none while it adds one. */
  const [edited, setEdited] = createSignal<HttpConnection>();
  const [error, setError] = createSignal<string>();
  const [busy, setBusy] = createSignal(false);

  // Compares by identity, so a copy with the same address is not the current one.
  const isCurrent = (connection: ServerConnection) => connection === server.current;
  const sortedItems = createMemo(() =>
    listServersByHealth(
      server.list,
      server.current ? ServerConnection.key(server.current) : "",
      servers.health,
    ),
  );

  // Sets all three together, so no error or edited server lingers from the previous form.
  // Undefined values close it.
  function openForm(values: ServerFormValues | undefined, connection?: HttpConnection) {
    setError(undefined);
    setEdited(connection);
    setForm(values);
  }
  const resetForm = () => openForm(undefined);

  // The caller hears of the selection only if the switch went through.
  function select(connection: ServerConnection) {
    if (switchServer(connection)) options.onSelect();
  }

  function add(connection: HttpConnection) {
    options.onSelect();
    server.add(connection);
    navigate("/");
  }

  async function change(old: HttpConnection, next: HttpConnection) {
    // The active key is read before the new server is added, so it can be set again whatever
    // adding does to it.
    const [oldKey, newKey, active] = [old.http.url, next.http.url, server.key];
    server.add(next);
    // With a new address the order matters: the new server is added, the active key moves if it
    // was the old one, and only then is the old one removed.
    if (newKey !== oldKey) {
      server.setActive(active === oldKey ? newKey : active);
      server.remove(oldKey);
      if (defaultKey() === oldKey) await setDefault(newKey);
    }
    resetForm();
  }

  async function submitForm() {
    const values = form();
    if (!values || busy()) return;
    const old = edited();
    // A new server without a password drops the proposed user name; an edited one keeps it.
    const connection = connectionOf(values, !old);
    // No address, or nothing changed, closes the form without a check.
    if (!connection || (old && saysTheSame(old, connection))) return resetForm();
    setError(undefined);
    setBusy(true);
    const { healthy } = await check(connection.http);
    setBusy(false);
    // Who went back meanwhile wants none of it.
    if (form() !== values) return;
    // On failure the form stays open with its values, ready to be corrected.
    if (!healthy) setError(t("dialog.server.add.error"));
    else if (old) await change(old, connection);
    else add(connection);
  }

  return {
    defaultKey,
    setDefault,
    isCurrent,
    sortedItems,
    status: (connection: ServerConnection) => servers.health[ServerConnection.key(connection)],
    select,
    form,
    edited,
    error,
    busy,
    startAdd: () => openForm(emptyForm),
    startEdit: (connection: HttpConnection) => openForm(formOf(connection), connection),
    resetForm,
    submitForm,
    handleFormChange(field: keyof ServerFormValues, text: string) {
      const values = form();
      // Edits are ignored during the check, so a different form() afterwards means that the form
      // was closed or reopened.
      if (!values || busy()) return;
      setForm({ ...values, [field]: text });
      setError(undefined);
      // Its answer is shared with the submit that often follows. The password stays here until then.
      if (field === "url" && looksComplete(text)) {
        // Started from the empty form, so neither password nor user name goes into this early
        // check, only the address.
        const url = connectionOf({ ...emptyForm, url: text }, true)?.http.url;
        if (url) void check({ url });
      }
    },
    async handleRemove(key: string) {
      // Leaves the current server's page before that server is removed.
      if (key === server.key) navigate("/");
      server.remove(key);
      // The default must not go on pointing at a server that is gone.
      if (defaultKey() === key) await setDefault(null);
    },
  };
}

export type ServerManagement = ReturnType<typeof useServerManagementController>;
