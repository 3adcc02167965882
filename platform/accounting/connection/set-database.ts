import { z } from "zod";
import { refreshPeriods } from "../changes/refresh-periods";
import { verbatim } from "../core/fields";
import { Refusal } from "../core/refusal";
import { plain, type SimpleTool } from "../core/tool";
import { completeRestored } from "../invoicing/lost-invoices";
import { nameLines } from "../made-records/purchased-equipment";
import { repairFiles } from "./stored-files";

export const setDatabase = {
  name: "set_database",
  description: "Connects this folder's company to its database.",
  domain: "workflow",
  operation: plain({
    label: "Base de données ouverte",
    params: z.object({ dsn: verbatim }),
    run: async ({ dsn }, call) => {
      const { company } = call;
      // Without an address the company only lets go of its database.
      if (!isAddress(dsn)) {
        await company.disconnect();
        if (dsn === "") return {};
        throw new Refusal("L’adresse de la base de données n’est pas valable.");
      }
      await company.connect(dsn);
      // What cannot be brought up to date must not keep the company closed. One after the other is
      // quicker: the second finds a connection that is warm.
      await refreshPeriods(company).catch(console.error);
      await repairFiles(company).catch(console.error);
      await company.database.write((tx) => nameLines(tx)).catch(console.error);
      return { invoices_back: await completeRestored(call).catch(noneBack) };
    },
  }),
} as const satisfies SimpleTool;

function noneBack(error: unknown): readonly string[] {
  console.error(error);
  return [];
}

function isAddress(text: string): boolean {
  return URL.canParse(text) && /^postgres(ql)?:$/.test(new URL(text).protocol);
}
