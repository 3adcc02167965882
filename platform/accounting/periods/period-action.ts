/*
 * Declares the tool that changes accounting periods, as a table from action name to label,
 * parameter schema and handler. A handler works inside the transaction it is given and reports
 * what it did through detail.
 */
import { z } from "zod";
import { boolean, text } from "../core/fields";
import { notFound } from "../core/refusal";
import { type ActionTool, changes, later } from "../core/tool";

export const periodAction: ActionTool = {
  name: "period_action",
  description: "Closes, reopens and prepares accounting periods, and settles their open questions.",
  domain: "workflow",
  actions: {
    SET_MANAGED_EXTERNALLY: changes({
      label: "Gestion de la période modifiée",
      params: z.object({ period_id: text, value: boolean }),
      run: async ({ period_id, value }, { tx, detail }) => {
        // An update that finds no such period becomes a refusal, so no detail is reported for it.
        if (!(await tx.update("period", period_id, { managed_externally: value }))) {
          throw notFound("Cette période n’existe pas.");
        }
        detail(value ? "Suivie en dehors de l’application" : "Suivie dans l’application");
      },
    }),
    CLOSE: later("Période clôturée"),
  },
};
