import type { Blocking } from "../../../platform/accounting/records/blockings";
import type { Day } from "../../../platform/accounting/records/days";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import type { DocumentRecord } from "../../../platform/accounting/records/pieces";

/** A question as the screen of its piece asks it. */
export type OpenQuestion = Blocking & {
  /** Nothing is wrong: it is only what comes next. */
  readonly isNextStep?: boolean;
};

/** A movement that may be the payment is told whatever the day. */
const missesPayment = ({ code, details }: Blocking) => code === "no_match" && !details?.display;

const isEarly = ({ due_date }: DocumentRecord, today: Day) =>
  due_date !== null && today <= due_date;

/** Whether nobody has paid yet, and nobody had to. */
export const awaitsPayment = (document: DocumentRecord, today: Day) =>
  isEarly(document, today) && document.blocking_reasons.some(missesPayment);

/** What is asked by now: an invoice greets its author with nothing that can't be there before its due day. */
export function openQuestions(
  { document, source_file }: Pick<DocumentDetail, "document" | "source_file">,
  today: Day,
): readonly OpenQuestion[] {
  const { blocking_reasons: all, nature } = document;
  if (!isEarly(document, today)) return all;
  const isOwnInvoice = nature.endsWith("_CLIENT") && source_file?.metadata.generated === true;
  return all
    .filter((question) => !missesPayment(question))
    .map((question) =>
      isOwnInvoice && question.code === "accounting_validation_pending"
        ? { ...question, isNextStep: true }
        : question,
    );
}
