/*
 * Answers a health check by trying the folder, then a trivial query. Failures come back as a
 * result, not as an exception.
 */
import { z } from "zod";
import { checkFolder } from "../core/files";
import { Refusal } from "../core/refusal";
import { plain, type SimpleTool } from "../core/tool";

export const databaseHealth = {
  name: "database_health",
  description: "Tells whether the company's database answers, and whether its folder is there.",
  domain: "workflow",
  operation: plain({
    label: "État de la base de données",
    params: z.object({}),
    run: async (_, { company }) => {
      try {
        // Goes first: if it throws, the database is not asked.
        await checkFolder(company.folder);
        await company.database.read((tx) => tx.all("SELECT 1"));
        return { healthy: true };
      } catch (error) {
        // Only the message of a Refusal is shown; other errors get a general sentence.
        const reason =
          error instanceof Refusal ? error.message : "La base de données ne répond pas.";
        return { healthy: false, error: reason };
      }
    },
  }),
} as const satisfies SimpleTool;
