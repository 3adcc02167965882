import type { Blocking, BlockingCode } from "../records/blockings";
import type { WorkflowPresentation } from "../records/workflow";
import { openBookkeeping } from "./bookkeeper";
import { type Explain, openMovements, type Telling } from "./tellings";

export interface Twice {
  readonly one: Telling;
  readonly other: Telling;
  /** What the accounts hold when it counts once: "401 -600, 607 600". */
  readonly once: string;
  /** What the owner says of movements that nothing else explains. */
  readonly explain?: Explain;
}

/** Two things that aren't one. */
const apart = ["keep", "other"];

/** Whether it asks if two are one. */
const isDoubt = ({ resolution_schema }: Blocking) =>
  resolution_schema?.choices?.some(({ value }) => [...apart, "none"].includes(value)) ?? false;

const isOpen = ({ code }: Blocking) => code !== "accounting_validation_pending";

/** A company whose owner tells one thing in two ways, takes one of them back and tells it anew. */
export async function openTwiceTold() {
  const desk = await openBookkeeping();
  const { books, done } = desk;
  const restart = await books.keep();

  /** What they hold; those of the next year after "then". */
  async function accounts(): Promise<string> {
    const sums = (which: string) =>
      `SELECT string_agg(line, ', ' ORDER BY line) FROM (
         SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line
         FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
         WHERE decision <> 'REJECTED' AND entry_date ${which} $1
         GROUP BY account_code HAVING sum(debit - credit) <> 0) AS held`;
    const [held] = await books.rows<{ line: string }>(
      `SELECT concat_ws(' then ', (${sums("<=")}), (${sums(">")})) AS line`,
      [`${desk.year}-12-31`],
    );
    return held?.line ?? "";
  }

  const questions = () =>
    books.rows<{ id: string; question: Blocking }>(
      `SELECT id, question FROM document, jsonb_array_elements(blocking_reasons) AS question
       ORDER BY created_at, id`,
    );

  /** By the movement that the form shows first, if there is one. */
  async function pay(doc_id: string, code: string) {
    const found = await done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", { doc_id });
    const candidates = found.candidates as { txn_id: string; exact: boolean; amount_eur: number }[];
    const paid = candidates.find(({ exact }) => exact);
    if (!paid) return done("document_action", "SKIP_BLOCKING", { document_id: doc_id, code });
    const lignes = [{ type: "TXN", txn_id: paid.txn_id, amount: paid.amount_eur }];
    return done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  }

  /** Answers what is asked, as somebody who knows that both are one; `kept` is what he still takes for two. */
  async function settle({ explain }: Twice, kept?: BlockingCode) {
    const asked = new Set<string>();
    // The next likely one may be asked about by the same question.
    const keyOf = ({ id, question: { code, about } }: { id: string; question: Blocking }) =>
      [id, code, ...(about ?? [])].join(" ");
    const next = async () => (await questions()).find((one) => !asked.has(keyOf(one)));
    for (let found = await next(); found; found = await next()) {
      const { id, question } = found;
      const { code, resolution_schema } = question;
      asked.add(keyOf(found));
      if (isDoubt(question)) {
        const choice = resolution_schema?.choices?.find(
          ({ value }) => apart.includes(value) === (code === kept),
        );
        // A payout asks where it comes from, before anything else counts it.
        const [action, answer] = choice
          ? ["RESOLVE_BLOCKING", { resolution: { action: choice.value } }]
          : ["SKIP_BLOCKING", {}];
        await done("document_action", action, { document_id: id, code, ...answer });
      } else if (code === "no_match" || code === "ambiguous_match") await pay(id, code);
      else if (explain && code.startsWith("unreconciled")) {
        for (const open of await openMovements(desk, id)) await explain(desk, open);
      }
    }
  }

  /** Whether a question is open, or the plan names the piece. */
  async function isNamed(id: string): Promise<boolean> {
    if ((await questions()).some(({ question }) => isOpen(question))) return true;
    const { presentation } = await books.done("workflow_status", { scope: "global" });
    const { action_plan } = presentation as WorkflowPresentation;
    const { quick_actions, soon, later, watch } = action_plan;
    return [...quick_actions, ...soon, ...later, ...watch].some(({ caused_by }) =>
      caused_by.some(({ entity_ids }) => entity_ids.includes(id)),
    );
  }

  return {
    close: books.close,
    /** What is asked about two things that aren't one. */
    async doubts(one: Telling, other: Telling): Promise<string[]> {
      const found: string[] = [];
      for (const [first, second] of [
        [one, other],
        [other, one],
      ] as const) {
        for (const isApproved of [false, true]) {
          await restart();
          await first.tell(desk);
          if (isApproved) await desk.approveAll();
          await second.tell(desk);
          const asked = (await questions()).filter(({ question }) => isDoubt(question));
          found.push(...asked.map(({ question }) => question.description));
        }
      }
      return found;
    },
    /** Where the books differ from those of a company that was told once, and on which way there. */
    async differences(twice: Twice): Promise<string[]> {
      const { one, other, once } = twice;
      const alone = new Map<Telling, string>();
      const looks: { step: string; is: string; left?: Telling }[] = [];
      const look = async (step: string) => {
        await settle(twice);
        looks.push({ step, is: await accounts() });
      };

      async function play(order: string, first: Telling, second: Telling, isApproved: boolean) {
        const way = `${order}, ${isApproved ? "approved" : "open"}`;
        const approve = () => (isApproved ? desk.approveAll() : undefined);
        await restart();
        const ids = new Map([[first, await first.tell(desk)]]);
        await settle(twice);
        alone.set(first, await accounts());
        await approve();
        ids.set(second, await second.tell(desk));
        await look(`${way}: both`);
        for (const [name, told, left] of [
          ["first", first, second],
          ["second", second, first],
        ] as const) {
          await approve();
          const id = ids.get(told) ?? "";
          await told.takeBack(desk, id);
          await settle(twice);
          const is = await accounts();
          // What was reversed leaves its copies aside.
          const isGone = isApproved && is === "";
          if (is !== once && !isGone && !(await isNamed(id))) {
            looks.push({ step: `${way}: the ${name} taken back`, is, left });
          }
          ids.set(told, await told.tellAgain(desk, id));
          await look(`${way}: the ${name} told again`);
        }
      }

      async function playLate(order: string, first: Telling, second: Telling) {
        for (const how of ["unread", "misread"] as const) {
          await restart();
          const putRight = await first.late?.(desk, how);
          if (!putRight) return;
          await settle(twice);
          const ids = await second.tell(desk);
          // Under one number there are two totals until then.
          await settle(twice, "number_used_twice");
          for (const id of ids.split(" ")) {
            const asked = await desk.questionsOf(id);
            if (asked.some((question) => !isOpen(question))) await desk.approve(id);
          }
          await putRight();
          await look(`${order}: the first was ${how}`);
        }
      }

      for (const [order, first, second] of [
        ["as written", one, other],
        ["the other way round", other, one],
      ] as const) {
        for (const isApproved of [false, true]) await play(order, first, second, isApproved);
        await playLate(order, first, second);
      }
      await books.hold();
      return looks.flatMap(({ step, is, left }) =>
        is === once || (left && is === alone.get(left)) ? [] : `${step}: ${is}`,
      );
    },
  };
}
