/*
 * Answers what blocks the pieces. The open questions are flattened into pairs of document and
 * question, and each pair is settled by an offered choice, a made-up value or a skip. One step
 * goes through them all, the other picks a single one.
 */
import type { Answer } from "../../platform/accounting/core/tool";
import type { Blocking } from "../../platform/accounting/records/blockings";
import { inOrder, type Owner, type Step } from "./owner";

type Asked = readonly [document_id: string, question: Blocking];

/**
 * Pending validations are filtered out, as they are approved by steps of their own. A piece with
 * several other reasons yields one pair for each.
 */
async function asked({ desk }: Owner): Promise<readonly Asked[]> {
  const open = await desk.books.rows<{ id: string; questions: readonly Blocking[] }>(
    `SELECT id, blocking_reasons AS questions FROM document WHERE blocking_reasons IS NOT NULL ${inOrder}`,
  );
  return open.flatMap(({ id, questions }) =>
    questions
      .filter(({ code }) => code !== "accounting_validation_pending")
      .map((question): Asked => [id, question]),
  );
}

/** One of the answers that a question offers. */
function answer({ desk, chance }: Owner, [document_id, question]: Asked): Promise<Answer> {
  const { code, details, resolution_schema } = question;
  // Usually the fixed asset is created from the context of the question; otherwise the code falls
  // through to the general answers below.
  if (code === "immobilisation_pending" && chance.happens(80)) {
    const params = {
      ...details?.context,
      useful_life_months: 36,
      source_doc_id: document_id,
    };
    return desk.books.call("entity_action", { entity: "fixed_asset", action: "CREATE", params });
  }
  const resolve = (resolution: object) =>
    desk.call("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
  const [first, ...others] = resolution_schema?.choices ?? [];
  // Offered choices come first; a cost is made up only when there are none, and a question with
  // neither is skipped.
  if (first) return resolve({ action: chance.oneOf([first, ...others]).value });
  if (code === "second_hand_cost") return resolve({ cost: chance.oneOf([0, 100, 1000]) });
  return desk.call("document_action", "SKIP_BLOCKING", { document_id, code });
}

/** From top to bottom. */
export const answerAll: Step = async (owner) => {
  const answers: Answer[] = [];
  // The list is read once before the first answer, and answers go one after another, so questions
  // that an answer raises wait for another step.
  for (const one of await asked(owner)) answers.push(await answer(owner, one));
  return answers;
};

/** Whichever question catches the eye: the others stay open. */
export const answerOne: Step = async (owner) => {
  const [first, ...others] = await asked(owner);
  return first && answer(owner, owner.chance.oneOf([first, ...others]));
};
