import {
  attributesOf,
  isElement,
  type MdxNode,
  parseMdx,
} from "../../../platform/accounting/records/view-file";
import type { Database } from "../../data/database";
import { EntityCrudDialog } from "../../forms/entities/entity-dialog";
import type { Sql } from "../../foundation/sql";
import type { Fields } from "../../foundation/values";
import { loadFactoryRows } from "../factory/factory";
import { buildEntityConfig, recordOfRow } from "./crud-config";

type FormView = "od" | "ik" | "factures" | "tiers" | "immobilisations";

/** A view as it ships: the company, or its agent, may have changed its own. */
async function loadForm(view: FormView) {
  const views = await loadFactoryRows("views");
  const { frontmatter, ast } = parseMdx(views.find(({ name }) => name === view)?.content ?? "");
  return { config: buildEntityConfig(frontmatter.crud ?? {}), nodes: ast.children };
}

/** The form of a view, filled in. */
export async function loadProposedForm(view: FormView, proposed: Fields, onSuccess?: () => void) {
  const { config } = await loadForm(view);
  return () => <EntityCrudDialog config={config} proposed={proposed} onSuccess={onSuccess} />;
}

const isNamed = (node: MdxNode, name: string) => isElement(node) && node.name === name;

/** The form that the pencil opens in the list of a view; nothing once the record is gone. */
export async function loadRecordForm(
  view: FormView,
  { query }: Database,
  id: string,
  onSuccess?: () => void,
) {
  const { config, nodes } = await loadForm(view);
  const list = nodes
    .filter(isElement)
    .find(({ children }) => children.some((node) => isNamed(node, "Table")));
  const rows: Sql<Fields> = (list && attributesOf(list).sql) ?? "";
  async function read() {
    const row = (await query(rows)).find((one) => one.id === id);
    return row && recordOfRow(row, config.fields);
  }
  const values = await read();
  const record = values && { id, values, read };
  return (
    record && (() => <EntityCrudDialog config={config} record={record} onSuccess={onSuccess} />)
  );
}
