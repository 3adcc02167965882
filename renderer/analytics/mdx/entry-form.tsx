import { readHeader, splitHeader } from "../../../platform/accounting/records/view-header";
import type { ProposedEntry } from "../../../platform/accounting/records/workflow-actions";
import { EntityCrudDialog } from "../../forms/entities/entity-dialog";
import { loadFactoryRows } from "../factory/factory";
import { buildEntityConfig } from "../sources/crud";

/** The form of the view of entries made by hand, as it ships: the company may have changed its own. */
export async function loadEntryForm(entry: ProposedEntry) {
  const views = await loadFactoryRows("views");
  const { content = "" } = views.find(({ name }) => name === "od") ?? {};
  const config = buildEntityConfig(readHeader(splitHeader(content).header).crud ?? {});
  return () => <EntityCrudDialog config={config} proposed={{ ...entry }} />;
}
