/*
 * Declares the tool through which tax returns are prepared, completed, read again and noted as
 * filed. Each action pairs a schema for its parameters with a short run that hands them to the
 * module doing the work, so no tax rule is decided here. Usually PREPARE comes first,
 * UPSERT_INPUTS fills in what the books can't tell, and SUBMIT notes the filing by the
 * declaration's id rather than by period and form.
 */
import { z } from "zod";
import {
  amount,
  boolean,
  choice,
  clearable,
  number,
  optional,
  text,
  verbatim,
} from "../core/fields";
import { type ActionTool, changes, reads } from "../core/tool";
import { chooseAnnualReturn } from "../periods/answers";
import { saveInputs } from "./inputs";
import { prepare } from "./prepare";
import { readRemarks } from "./remarks-now";
import { submit } from "./submit";

/**
 * Accepts whatever Date.parse can read. The refinement checks the text without converting it, so
 * submit receives it as it was written.
 */
const moment = verbatim.refine((value) => !Number.isNaN(Date.parse(value)), "Date inconnue");

export const fiscalAction = {
  name: "fiscal_action",
  description:
    "Prepares tax returns from the books (CA3, CA12, 2571, 2572, 2065, annual return, formalities) " +
    "and notes what the user filed; nothing is sent. PREPARE answers payable, the credit carried on, and due_date; its to_check lists what only the " +
    "user can know: ask, then give it with UPSERT_INPUTS by the cell_ref of the form; the prepared return " +
    "follows. LIST_REMARKS reads again what a prepared return has to have checked, as the books are now. Amounts are whole euros. The cell taux_reduit (1 or 0) says whether the reduced rate of corporate tax applies.",
  domain: "declarations",
  actions: {
    PREPARE: changes({
      label: "Déclaration préparée",
      params: z.object({
        period_id: text,
        form_code: text,
        regenerate: optional(boolean).describe(
          "For the correction of a return that was filed, or only noted as filed",
        ),
      }),
      // Left out, regenerate counts as false: a correction has to be asked for.
      run: ({ period_id, form_code, regenerate }, call) =>
        prepare(call, period_id, form_code, regenerate ?? false),
    }),
    LIST_REMARKS: reads({
      label: "Déclaration relue",
      params: z.object({
        declaration_id: text,
        is_to_be_filed: optional(boolean).describe("Also says what the books lack by now"),
      }),
      // Unless the caller says otherwise, an LLM is also told what the books lack by now, and
      // other callers aren't.
      run: ({ declaration_id, is_to_be_filed }, call) =>
        readRemarks(call, declaration_id, is_to_be_filed ?? call.caller.actor === "LLM"),
    }),
    SUBMIT: changes({
      label: "Déclaration déposée",
      params: z.object({
        declaration_id: text,
        submitted_at: optional(moment),
        payment_amount: optional(amount),
        acknowledgement_ref: optional(text),
      }),
      // All that is left beside the id is the receipt; each of its three fields may be missing, so
      // a filing can be noted without any proof.
      run: ({ declaration_id, ...receipt }, call) => submit(call, declaration_id, receipt),
    }),
    CONFIRM_LIASSE_REGIME: changes({
      label: "Régime de la liasse choisi",
      params: z.object({ period_id: text, regime_fiscal: choice(["RN", "RSI"]) }),
      // Needs the transaction alone, unlike the other actions, which pass on the whole call.
      run: ({ period_id, regime_fiscal }, { tx }) =>
        chooseAnnualReturn(tx, period_id, regime_fiscal),
    }),
    UPSERT_INPUTS: changes({
      label: "Déclaration complétée",
      params: z.object({
        period_id: text,
        form_code: text,
        inputs: z.array(
          z.object({ cell_ref: text, amount: clearable(number), text_value: clearable(text) }),
        ),
      }),
      run: ({ period_id, form_code, inputs }, call) =>
        saveInputs(call, period_id, form_code, inputs),
    }),
  },
} as const satisfies ActionTool;
