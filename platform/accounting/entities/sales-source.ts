import { z } from "zod";
import { choice, day, optional, parse, text } from "../core/fields";
import { recountInvoices } from "../document-action/count-once";
import {
  depositsCounted,
  invoicesCounted,
  type SourceKind,
  salesShared,
  sourceKinds,
} from "../records/sales-sources";
import { correctSource, joinSources, tellSource } from "../takings/sales-source";
import { type EntityKind, unknownRecord } from "./kind";

const sourceAnswers = [...invoicesCounted, ...depositsCounted, ...salesShared] as const;

const patchFields = z.object({
  name: text.optional(),
  kind: choice(Object.keys(sourceKinds) as [SourceKind, ...SourceKind[]]).optional(),
  answer: z
    .object({
      about: text.describe(
        "`invoices`: which of the company's own invoices it counts too. `deposits`: whether it counts them on the day they are paid. Else the id of another one: whether that one has the same sales.",
      ),
      answer: choice(sourceAnswers),
      since: optional(day).describe("Without it the former answer was a mistake, from the start."),
      before: choice(sourceAnswers)
        .optional()
        .describe("What was so until that day, where the former answer was a mistake."),
    })
    .optional(),
  same_as: text.optional().describe("The id of another one that is the same: its papers go there."),
});

/** What adds up the company's sales comes with its first paper; its owner says what it counts, and puts it right. */
export const salesSource = {
  patchFields,
  patch: async (id, patch, call) => {
    const { tx } = call;
    const { answer, same_as, ...fields } = parse(patchFields, patch);
    if (!(await correctSource(tx, id, fields))) throw unknownRecord();
    if (same_as) {
      if (!(await joinSources(tx, id, same_as))) throw unknownRecord();
      return recountInvoices(call, same_as);
    }
    if (!answer) return;
    const { before, ...last } = answer;
    const { about } = last;
    await tellSource(tx, id, ...(before ? [{ about, answer: before }] : []), last);
    if (about === "invoices" || about === "deposits") await recountInvoices(call, id);
  },
} satisfies EntityKind;
