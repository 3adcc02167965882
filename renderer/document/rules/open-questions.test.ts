/*
 * Checks which questions openQuestions lets through on a fixed day, 2027-01-03, for pieces due
 * before, on and after it or on no day at all. Codes are turned into short words, so a case reads
 * as the list of what is asked.
 */
import { expect, test } from "vitest";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { openQuestions } from "./open-questions";

const missing = { code: "no_match" };
/**
 * Details with a display name a possible payment, which keeps the question even before the due
 * day.
 */
const found = { code: "no_match", details: { display: [{ label: "3 janv.", value: "VIR" }] } };
const approval = { code: "accounting_validation_pending" };
const own = { nature: "FACTURE_CLIENT", generated: true };
const bill = { nature: "FACTURE_FOURNISSEUR", generated: false };

test.each([
  ["an own invoice before its due day", own, "2027-02-02", [missing, approval], ["next step"]],
  ["a bill on its due day", bill, "2027-01-03", [missing, approval], ["approval"]],
  ["a movement that may pay it", own, "2027-02-02", [found], ["payment"]],
  ["a late invoice", own, "2027-01-02", [missing, approval], ["payment", "approval"]],
  ["one that names no day", bill, null, [missing], ["payment"]],
])("%s", (_, { nature, generated }, due_date, blocking_reasons, asked) => {
  const piece = {
    document: { nature, due_date, blocking_reasons },
    source_file: { metadata: { generated } },
  } as unknown as DocumentDetail;
  // isNextStep is looked at first, because a marked approval keeps its code.
  const names = openQuestions(piece, "2027-01-03").map(({ code, isNextStep }) =>
    isNextStep ? "next step" : code === "no_match" ? "payment" : "approval",
  );
  expect(names).toEqual(asked);
});
