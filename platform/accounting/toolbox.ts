import { databaseHealth } from "./connection/database-health";
import { setDatabase } from "./connection/set-database";
import type { Tool } from "./core/tool";
import { periodAction } from "./periods/period-action";
import { query } from "./reading/query";

/** Every tool that this server offers. */
export const tools: readonly Tool[] = [setDatabase, databaseHealth, query, periodAction];
