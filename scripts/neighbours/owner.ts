import type { Blocking } from "../../platform/accounting/records/blockings";
import { openBookkeeping } from "../../platform/accounting/testing/bookkeeper";
import { BrokenBooks } from "../../platform/accounting/testing/judge";
import type { Telling } from "../../platform/accounting/testing/tellings";

export interface Asked {
  readonly question: string;
  readonly answer: string;
}

/** Costs and sales with their VAT, and this VAT alone. */
export interface Held {
  readonly sum: number;
  readonly vat: number;
}

export interface Played {
  readonly asked: readonly Asked[];
  /** Questions that came again after their answer. */
  readonly again: number;
  /** Pieces whose payment it asks for before they are approved. */
  readonly waiting: number;
  /** Pieces that were put aside though nobody was asked about them. */
  readonly aside: number;
  readonly held: Held;
  /** A rule of the books that this broke. */
  readonly broken: string | undefined;
}

export interface Question {
  readonly id: string;
  readonly question: Blocking;
}

type Choice = NonNullable<NonNullable<Blocking["resolution_schema"]>["choices"]>[number];

/** How somebody keeps his books. */
export interface Manner {
  /** What he answers, given which paper each piece is. */
  choose(asked: Question, paperOf: (id: string) => Telling | undefined): Choice | undefined;
  /** He approves what is ready after each paper, and not only at the end. */
  readonly approvesEach?: boolean;
}

const choicesOf = ({ question }: Question) => question.resolution_schema?.choices ?? [];

/** Whatever is asked, he takes the first answer. */
export const hurried: Manner = { choose: (asked) => choicesOf(asked)[0] };

interface Likely {
  readonly doubtful?: true;
  readonly items?: readonly object[];
}

const onPayments = ["no_match", "ambiguous_match", "partial_payment"];

/** Whoever is asked the same for ever gives up. */
const patience = 20;

const sumsHeld = `SELECT coalesce(sum(debit - credit), 0)::float8 AS sum,
    coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '445%'), 0)::float8 AS vat
  FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
  WHERE decision <> 'REJECTED' AND account_code ~ '^(6|7|445)'`;

/** A company that begins anew with each play. */
export async function openOwner() {
  const desk = await openBookkeeping();
  const { books, done } = desk;
  const restart = await books.keep();

  const questions = () =>
    books.rows<Question>(
      `SELECT id, question FROM document, jsonb_array_elements(blocking_reasons) AS question
       ORDER BY created_at, id`,
    );

  /** Takes the first proposal for each movement that isn't doubtful. */
  async function pay(): Promise<void> {
    const { movements } = await done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
    for (const { txn_id, likely } of movements as { txn_id: string; likely: Likely[] }[]) {
      const items = likely.find(({ doubtful }) => !doubtful)?.items;
      const group = { txn_id, items, justification: "Relevé" };
      if (!items) continue;
      const { status } = await desk.call("reconciliation_action", "CREATE_GROUP", group);
      // A payment may put aside what was proposed for the next one.
      if (status !== "OK") return pay();
    }
  }

  async function play(told: readonly Telling[], manner: Manner): Promise<Played> {
    await restart();
    const papers = new Map<string, Telling>();
    const asked: Asked[] = [];
    const answered = new Map<string, Set<string>>();
    let again = 0;

    async function answer(): Promise<void> {
      const left = new Set<string>();
      const keyOf = ({ id, question: { code, about = [] } }: Question) =>
        [id, code, ...about].join(" ");
      const next = async () =>
        (await questions()).find(
          (one) => one.question.resolution_schema?.layout === "choice" && !left.has(keyOf(one)),
        );
      for (let found = await next(); found; found = await next()) {
        const { id, question } = found;
        left.add(keyOf(found));
        const chosen = manner.choose(found, (piece) => papers.get(piece));
        if (!chosen || asked.length === patience) continue;
        const { code, description, resolution_schema: schema } = question;
        const about = (question.about ?? []).filter((one) => !one.includes(": "));
        const before = answered.get(`${id} ${code}`);
        if (before && about.every((one) => before.has(one))) again += 1;
        answered.set(`${id} ${code}`, new Set([...(before ?? []), ...about]));
        asked.push({ question: description, answer: chosen.label });
        const resolution = { [schema?.choice_key ?? "action"]: chosen.value };
        await done("document_action", "RESOLVE_BLOCKING", { document_id: id, code, resolution });
      }
    }

    for (const one of told) {
      papers.set(await one.tell(desk), one);
      await answer();
      if (!manner.approvesEach) continue;
      await pay();
      await answer();
      await desk.approveAll();
    }
    await pay();
    await answer();
    const waiting = (await questions()).filter(({ question: { code } }) =>
      onPayments.includes(code),
    );
    // What is approved may ask anew.
    for (let round = 0; round < 2; round += 1) {
      await desk.approveAll();
      await answer();
    }
    const about = [...answered.keys()].map((key) => key.split(" ")[0]);
    // A till's paper asks for the invoices beside it.
    const aside = await books.rows(
      `SELECT id FROM document WHERE stage = 'rejected' AND id <> ALL ($1)
         AND coalesce(metadata #>> '{answers,invoices_counted,about,0}' <> ALL ($1), true)`,
      [about],
    );
    const [held] = await books.rows<Held>(sumsHeld);
    const broken = await books.hold().then(
      () => undefined,
      (error: unknown) => {
        if (error instanceof BrokenBooks) return error.rule;
        throw error;
      },
    );
    return {
      asked,
      again,
      waiting: waiting.length,
      aside: aside.length,
      held: held ?? { sum: 0, vat: 0 },
      broken,
    };
  }

  return {
    close: books.close,
    play,
    /** What the books hold of papers that come to them one by one, each into empty ones. */
    async alone(papers: readonly Telling[]): Promise<Held> {
      let [sum, vat] = [0, 0];
      for (const one of papers) {
        const { held } = await play([one], hurried);
        sum += held.sum;
        vat += held.vat;
      }
      return { sum, vat };
    },
  };
}

export type Owner = Awaited<ReturnType<typeof openOwner>>;
