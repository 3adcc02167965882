/*
 * Changes a source of sales: its name, its kind, what it counts, or that it is the same as another
 * one. The patch is parsed and an answer checked against its question before the first write.
 * Joining ends the patch there; otherwise an answer about invoices or deposits is stored and
 * followed by a recount, since it changes what is counted.
 */
import { z } from "zod";
import type { Reader } from "../core/database";
import { choice, day, optional, parse, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { recountInvoices } from "../document-action/count-once";
import {
  answersTo,
  depositsCounted,
  invoicesCounted,
  longestName,
  type SourceKind,
  salesShared,
  sourceKinds,
} from "../records/sales-sources";
import { correctSource, joinSources, tellSource } from "../takings/sales-source";
import { type EntityKind, unknownRecord } from "./kind";

const sourceAnswers = [...invoicesCounted, ...depositsCounted, ...salesShared] as const;

const patchFields = z.object({
  name: text.pipe(z.string().max(longestName, "Nom trop long")).optional(),
  kind: choice(Object.keys(sourceKinds) as [SourceKind, ...SourceKind[]]).optional(),
  answer: z
    .object({
      about: text.describe(
        "`invoices`: which of the company's own invoices it counts too. `deposits`: whether it counts them on the day they are paid. Else the id of another one: whether that one has the same sales.",
      ),
      answer: choice(sourceAnswers).describe(
        "Of `invoices`: all, paid (those paid there or by card) or none. Of `deposits`: counted or apart. Of another one: same or other.",
      ),
      since: optional(day).describe("Without it the former answer was a mistake, from the start."),
      before: choice(sourceAnswers)
        .optional()
        .describe("What was so until that day, where the former answer was a mistake."),
    })
    .optional(),
  same_as: text.optional().describe("The id of another one that is the same: its papers go there."),
});

type Told = NonNullable<z.output<typeof patchFields>["answer"]>;

/** An answer to another question would end this one for good. */
async function refuseUnfit(tx: Reader, { about, answer, before = answer }: Told): Promise<void> {
  // Without a `before` the answer itself stands in for it, so one test covers both. The schema
  // lets `paid` through for any question, and this is where it is held against the one asked.
  const fitting = answersTo(about);
  if (!fitting.includes(answer) || !fitting.includes(before)) {
    const msg = `Réponses possibles\u00a0: ${fitting.join(", ")}`;
    throw new Refusal("Cette réponse est celle d’une autre question.", {
      validation_errors: [{ loc: ["answer", "answer"], msg }],
    });
  }
  // This compares the list itself, not its content: answersTo has to hand out the same
  // salesShared, or the search for the other source would be skipped.
  if (fitting !== salesShared) return;
  if (!(await tx.first("SELECT FROM sales_source WHERE id = $1", [about]))) throw unknownRecord();
}

/** What adds up the company's sales comes with its first paper; its owner says what it counts, and puts it right. */
export const salesSource = {
  patchFields,
  patch: async (id, patch, call) => {
    const { tx } = call;
    const { answer, same_as, ...fields } = parse(patchFields, patch);
    if (answer) await refuseUnfit(tx, answer);
    if (!(await correctSource(tx, id, fields))) throw unknownRecord();
    if (same_as) {
      if (!(await joinSources(tx, id, same_as))) throw unknownRecord();
      // After the join the papers are with same_as, so that one is recounted and not the id that
      // was patched.
      return recountInvoices(call, same_as);
    }
    if (!answer) return;
    const { before, ...last } = answer;
    const { about } = last;
    // The former answer goes in first and has no day, the new one follows with its `since`. For
    // `none` before 1 March and `all` from then on, two answers are passed in that order.
    await tellSource(tx, id, ...(before ? [{ about, answer: before }] : []), last);
    if (about === "invoices" || about === "deposits") await recountInvoices(call, id);
  },
} satisfies EntityKind;
