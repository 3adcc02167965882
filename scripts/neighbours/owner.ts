import type { Blocking } from "../../platform/accounting/records/blockings";
import { openBookkeeping } from "../../platform/accounting/testing/bookkeeper";
import { BrokenBooks } from "../../platform/accounting/testing/judge";
import { statement, type Telling } from "../../platform/accounting/testing/tellings";
import type { Pair } from "./pairs";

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
  /** Pieces whose payment it asks for before they are approved. */
  readonly waiting: number;
  /** Pieces that were put aside though nobody was asked about them. */
  readonly aside: number;
  readonly held: Held;
  /** A rule of the books that this broke. */
  readonly broken: string | undefined;
}

/** In which order papers come, and whether the statement is there before them. */
export const ways = {
  "as written": { isTurned: false, isPaidFirst: false },
  "as written, after the statement": { isTurned: false, isPaidFirst: true },
  "turned round": { isTurned: true, isPaidFirst: false },
  "turned round, after the statement": { isTurned: true, isPaidFirst: true },
} as const;

export type Way = keyof typeof ways;

interface Question {
  readonly id: string;
  readonly question: Blocking;
}

interface Likely {
  readonly doubtful?: true;
  readonly items?: readonly object[];
}

const onPayments = ["no_match", "ambiguous_match", "partial_payment"];

const sumsHeld = `SELECT coalesce(sum(debit - credit), 0)::float8 AS sum,
    coalesce(sum(debit - credit) FILTER (WHERE account_code LIKE '445%'), 0)::float8 AS vat
  FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
  WHERE decision <> 'REJECTED' AND account_code ~ '^(6|7|445)'`;

/** A company whose owner is in a hurry: whatever is asked, he takes the first answer. */
export async function openHurried() {
  const desk = await openBookkeeping();
  const { books, done } = desk;
  const restart = await books.keep();

  const questions = () =>
    books.rows<Question>(
      `SELECT id, question FROM document, jsonb_array_elements(blocking_reasons) AS question
       ORDER BY created_at, id`,
    );

  /** Gives the pieces that he was asked about. */
  async function answer(asked: Asked[]): Promise<readonly string[]> {
    const seen = new Map<string, string>();
    const keyOf = ({ id, question: { code, about = [] } }: Question) =>
      [id, code, ...about].join(" ");
    const next = async () =>
      (await questions()).find(
        (one) => one.question.resolution_schema?.layout === "choice" && !seen.has(keyOf(one)),
      );
    for (let found = await next(); found; found = await next()) {
      const { id, question } = found;
      seen.set(keyOf(found), id);
      const { code, description, resolution_schema: schema } = question;
      const [first] = schema?.choices ?? [];
      if (!first) continue;
      asked.push({ question: description, answer: first.label });
      const resolution = { [schema?.choice_key ?? "action"]: first.value };
      await done("document_action", "RESOLVE_BLOCKING", { document_id: id, code, resolution });
    }
    return [...seen.values()];
  }

  /** Takes the first proposal for each movement that isn't doubtful. */
  async function pay(): Promise<void> {
    const { movements } = await done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
    for (const { txn_id, likely } of movements as { txn_id: string; likely: Likely[] }[]) {
      const items = likely.find(({ doubtful }) => !doubtful)?.items;
      const group = { txn_id, items, justification: "Relevé" };
      if (items) await done("reconciliation_action", "CREATE_GROUP", group);
    }
  }

  async function tellAll(told: readonly Telling[]): Promise<Played> {
    await restart();
    const asked: Asked[] = [];
    const about: string[] = [];
    for (const one of told) {
      await one.tell(desk);
      about.push(...(await answer(asked)));
    }
    await pay();
    about.push(...(await answer(asked)));
    const waiting = (await questions()).filter(({ question: { code } }) =>
      onPayments.includes(code),
    );
    // What is approved may ask anew.
    for (let round = 0; round < 2; round += 1) {
      await desk.approveAll();
      about.push(...(await answer(asked)));
    }
    const aside = await books.rows(
      "SELECT id FROM document WHERE stage = 'rejected' AND id <> ALL ($1)",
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
      waiting: waiting.length,
      aside: aside.length,
      held: held ?? { sum: 0, vat: 0 },
      broken,
    };
  }

  return {
    close: books.close,
    play({ papers, moved }: Pair, way: Way): Promise<Played> {
      const { isTurned, isPaidFirst } = ways[way];
      const payments = moved.length > 0 ? [statement(...moved.toSorted())] : [];
      const told = isTurned ? papers.toReversed() : papers;
      return tellAll(isPaidFirst ? [...payments, ...told] : [...told, ...payments]);
    },
    /** What the books hold of papers that come to them one by one, each into empty ones. */
    async alone(papers: readonly Telling[]): Promise<Held> {
      let [sum, vat] = [0, 0];
      for (const one of papers) {
        const { held } = await tellAll([one]);
        sum += held.sum;
        vat += held.vat;
      }
      return { sum, vat };
    },
  };
}
