import { toldOrThrow } from "../data/calls/answers";
import { queryRows } from "../data/calls/tool-calls";
import {
  ASSETS_SQL,
  BANKS_SQL,
  COMPANY_SQL,
  EXERCISES_SQL,
  FISCAL_SQL,
  PERIODS_SETTINGS_SQL,
} from "./company-sql";
import { invalidateTolvoSettingsQueries, loadTolvoSettingsQuery } from "./query-cache";
import type { SettingsMcp } from "./tool-caller";

type Call = SettingsMcp["mcpCall"];

async function loadSettingsPeriodsRows(call: Call) {
  const [periods, answer] = await Promise.all([
    queryRows(call, PERIODS_SETTINGS_SQL),
    call("work_contexts", { read_only: true, include_closed: true }),
  ]);
  const closable = new Set(
    toldOrThrow(answer).contexts.flatMap((context) => (context.closable ? context.period_id : [])),
  );
  return periods.map((period) => ({ ...period, closable: closable.has(period.id) }));
}

/** What the company's tabs show, by the tab or part of it. */
const loads = {
  async company(call: Call) {
    const [companyRows, fiscalRows] = await Promise.all([
      queryRows(call, COMPANY_SQL),
      queryRows(call, FISCAL_SQL),
    ]);
    return { companyRows, fiscalRows };
  },
  "qualification/field-schema": async (call: Call) =>
    toldOrThrow(await call("qualification_action", { action: "FIELD_SCHEMA" })).fields,
  "qualification/rules": async (call: Call) =>
    toldOrThrow(await call("qualification_action", { action: "LIST_RULES" })).rules,
  "fixed-assets": (call: Call) => queryRows(call, ASSETS_SQL),
  vehicles: async (call: Call) =>
    toldOrThrow(await call("ik_action", { action: "LIST_VEHICLES" })).vehicles,
  banks: (call: Call) => queryRows(call, BANKS_SQL),
  periods: loadSettingsPeriodsRows,
  exercises: (call: Call) => queryRows(call, EXERCISES_SQL),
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
