import type { McpToolResult } from "../data/calls/answers";
import { refuseFailedRead } from "../data/calls/answers";
import { type Fields, isRecord } from "../foundation/values";
import { invalidateTolvoSettingsQueries, loadTolvoSettingsQuery } from "./query-cache";
import { PERIODS_SETTINGS_SQL } from "./tables/periods";
import type { SettingsMcp } from "./tool-caller";

type Call = SettingsMcp["mcpCall"];
type Rows = readonly Fields[];

const COMPANY_SQL = `SELECT name, legal_form, address->>'street' AS address_street,
  metadata->'company'->'representatives'->0->>'full_name' AS dirigeant,
  tax_id_secondary, vat_number, naf_code, creation_date::text FROM company LIMIT 1`;
const FISCAL_SQL = `SELECT regime_imposition, regime_fiscal, categorie_activite, caisse_retraite,
  assujetti_tva, regime_tva, closing_month, zone_geo FROM fiscal_settings LIMIT 1`;
const ASSETS_SQL =
  "SELECT metadata->'fixed_asset_defaults' AS defaults FROM fiscal_settings LIMIT 1";
const EXERCISES_SQL = `SELECT id, start_date::text, end_date::text, stage FROM period
  WHERE type = 'EXERCICE' ORDER BY start_date DESC`;
const BANKS_SQL = `SELECT id, label, bank_name, iban, bic, fec_account, is_active FROM bank_account
  ORDER BY is_active DESC, label`;

const recordsIn = (list: unknown): Rows => (Array.isArray(list) ? list.filter(isRecord) : []);

/** A refusal is no empty list: a tab would say that the company has nothing. */
async function ask(call: Call, tool: string, args: Fields): Promise<McpToolResult> {
  const answer = await call(tool, args);
  refuseFailedRead(answer, "Lecture impossible.");
  return answer;
}

const query = async (call: Call, sql: string): Promise<Rows> =>
  recordsIn((await ask(call, "query", { sql })).rows);

async function loadSettingsPeriodsRows(call: Call): Promise<Rows> {
  const [periods, { contexts, output }] = await Promise.all([
    query(call, PERIODS_SETTINGS_SQL),
    ask(call, "work_contexts", { read_only: true, include_closed: true }),
  ]);
  const known = recordsIn(contexts ?? (isRecord(output) ? output.contexts : undefined));
  const closable = new Set(
    known.filter((context) => context.closable === true).map(({ period_id }) => String(period_id)),
  );
  return periods.map((period) => ({ ...period, closable: closable.has(String(period.id)) }));
}

/** What the company's tabs show, by the tab or part of it. */
const loads = {
  async company(call: Call) {
    const [companyRows, fiscalRows] = await Promise.all([
      query(call, COMPANY_SQL),
      query(call, FISCAL_SQL),
    ]);
    return { companyRows, fiscalRows };
  },
  "qualification/field-schema": (call: Call) =>
    ask(call, "qualification_action", { action: "FIELD_SCHEMA", params: {} }),
  "qualification/rules": (call: Call) =>
    ask(call, "qualification_action", { action: "LIST_RULES", params: {} }),
  "fixed-assets": (call: Call) => query(call, ASSETS_SQL),
  vehicles: async (call: Call) =>
    recordsIn((await ask(call, "ik_action", { action: "LIST_VEHICLES" })).vehicles),
  banks: (call: Call) => query(call, BANKS_SQL),
  periods: loadSettingsPeriodsRows,
  exercises: (call: Call) => query(call, EXERCISES_SQL),
};

type Loads = typeof loads;
export type CompanyRead = keyof Loads;
export type CompanyRows<Name extends CompanyRead> = Awaited<ReturnType<Loads[Name]>>;

const names = Object.keys(loads) as CompanyRead[];
const keyOf = (folder: string, name: CompanyRead) => ["settings", folder, ...name.split("/")];

/** Reads through the settings' cache; rejects where the company can't be read, or none is shown. */
export async function readCompany<Name extends CompanyRead>(
  { currentWorkdir, mcpCall }: SettingsMcp,
  name: Name,
): Promise<CompanyRows<Name>> {
  const load = loads[name] as (call: Call) => ReturnType<Loads[Name]>;
  return await loadTolvoSettingsQuery(keyOf(currentWorkdir() ?? "", name), async () =>
    load(mcpCall),
  );
}

/** For after a change of one's own: every tab that shows this reads it again. */
export function forgetCompany({ currentWorkdir }: SettingsMcp, name: CompanyRead): void {
  invalidateTolvoSettingsQueries(keyOf(currentWorkdir() ?? "", name));
}

/** So that each tab has its content at once. */
export function warmCompany(caller: SettingsMcp): void {
  if (!caller.currentSiren()) return;
  for (const name of names) readCompany(caller, name).catch(() => {});
}
