/*
 * Answers a call that takes no parameters with the sorted names of the catalogue, read through the
 * tool's own transaction.
 */
import { z } from "zod";
import { reads, type SimpleTool } from "../core/tool";
import { tableNames } from "./catalogue";

export const databaseTables = {
  name: "database_tables",
  description: "Lists the tables and views of the company's database.",
  domain: "workflow",
  operation: reads({
    label: "Tables de la base de données",
    params: z.object({}),
    run: async (_, { tx }) => ({ tables: await tableNames(tx) }),
  }),
} as const satisfies SimpleTool;
