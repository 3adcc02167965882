import { readHeader, splitHeader } from "../../../platform/accounting/records/view-header";
import { EntityCrudDialog } from "../../forms/entities/entity-dialog";
import type { Fields } from "../../foundation/values";
import { loadFactoryRows } from "../factory/factory";
import { buildEntityConfig } from "../sources/crud";

/** The form of a view, filled in. It is the view as it ships: the company may have changed its own. */
export async function loadProposedForm(view: "od" | "factures", proposed: Fields) {
  const views = await loadFactoryRows("views");
  const { content = "" } = views.find(({ name }) => name === view) ?? {};
  const config = buildEntityConfig(readHeader(splitHeader(content).header).crud ?? {});
  return () => <EntityCrudDialog config={config} proposed={proposed} />;
}
