import type { ComponentProps, JSX } from "solid-js";
import { useDatabase } from "../../data/context";
import { EntityCrudDialog } from "../../forms/entities/entity-dialog";
import { createTask } from "../../forms/task";
import { type Fields, textOf } from "../../foundation/values";
import { useDialog } from "../../kit/dialog/stack";
import type { MdxCrudContext } from "./contexts";
import { buildEntityConfig, recordOfRow } from "./crud-config";
import type { createLiveSource } from "./live-source";
import { loadProposedForm, loadRecordForm } from "./shipped-form";

/**
 * Whose forms a view's file may describe, by tool or kind of record: no other action may hide behind them. The
 * agent writes such files too, and a choice could say "Euro" and mean another text: what invoices print is
 * entered in the form of the view that ships.
 */
const forms: ReadonlyMap<unknown, "own" | "factures" | "tiers" | "od"> = new Map([
  ["ik_action", "own"],
  ["commitment", "own"],
  ["fixed_asset", "own"],
  ["invoice_action", "factures"],
  ["third_party", "tiers"],
  // Opening balances bring customers along.
  ["od_manual_action", "od"],
]);

/** Opens the forms of a source's records, when its view describes them. */
export function createCrud(
  crud: Fields | undefined,
  { data: { refresh }, recordReader }: ReturnType<typeof createLiveSource>,
): MdxCrudContext | undefined {
  const form = forms.get(crud?.action ?? crud?.entity);
  if (!crud || !form) return undefined;
  const dialog = useDialog();
  const database = useDatabase();
  const config = buildEntityConfig(crud);
  if (form !== "own") {
    const opening = createTask();
    const show = (load: () => Promise<(() => JSX.Element) | undefined>) =>
      void opening.start(async () => {
        const loaded = await load();
        if (loaded) await dialog.show(loaded);
      });
    return {
      config,
      openCreate: () => show(() => loadProposedForm(form, {}, refresh)),
      openEdit: ({ id }) => show(() => loadRecordForm(form, database, textOf(id), refresh)),
      refresh,
    };
  }
  const open = (record?: ComponentProps<typeof EntityCrudDialog>["record"]) =>
    dialog.show(() => <EntityCrudDialog config={config} record={record} onSuccess={refresh} />);
  const openEdit = (row: Fields) => {
    const id = textOf(row.id);
    const read = recordReader(id);
    const values = recordOfRow(row, config.fields);
    return open({
      id,
      values,
      read: () => read().then((now) => now && recordOfRow(now, config.fields)),
    });
  };
  return { config, openCreate: () => open(), openEdit, refresh };
}
