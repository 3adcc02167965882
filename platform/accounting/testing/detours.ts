import { isRecord } from "../../unknown";
import { mergeData } from "../entities/source-file";
import type { Data } from "../pieces/facts";
import type { Blocking } from "../records/blockings";
import { openBookkeeping } from "./bookkeeper";
import { balancesOf, linesOf } from "./books-lines";
import { type MonthlyPaper, type PaperName, papers, printed, type Told } from "./monthly-papers";

/** Which paper, what was read wrong of it, and what its owner answered meanwhile. */
export type Misreading = readonly [paper: PaperName, wrong: Data, answered?: Told];

/**
 * When it is put right: before the next paper of the same party comes, or after it; then maybe by another
 * reading, or by deleting the paper and bringing it in anew.
 */
export const moments = [
  "at once",
  "later",
  "by another reading",
  "by a new paper",
  "once it was approved",
] as const;
export type Moment = (typeof moments)[number];

/** "deposit, read with ttc 1200, answered advance_to_deduct deduct" */
export function inWords([name, wrong, answered = {}]: Misreading): string {
  const right = leaves(papers[name].data);
  const read = leaves(wrong).filter((leaf) => !right.includes(leaf));
  return [
    name,
    ...(read.length > 0 ? [`read with ${read.join(", ")}`] : []),
    ...leaves(answered).map((leaf) => `answered ${leaf}`),
  ].join(", ");
}

function leaves(value: unknown, name = ""): string[] {
  if (typeof value !== "object" || value === null) return [`${name} ${value}`];
  const isList = Array.isArray(value);
  return Object.entries(value).flatMap(([key, part]) => leaves(part, isList ? name : key));
}

/** The fields that a misreading changed, as they are printed. */
function rightFields(data: Data, wrong: Data): Data {
  const fields = Object.entries(wrong).map(([key, value]) => {
    const right = data[key];
    return [key, isRecord(value) && isRecord(right) ? rightFields(right, value) : (right ?? null)];
  });
  return Object.fromEntries(fields);
}

/** Someone who takes ways through the books and compares where they end. */
export async function openDetours() {
  const desk = await openBookkeeping();
  const { books, done } = desk;
  const pc = {
    label: "PC",
    acquisition_date: `${desk.year}-01-05`,
    acquisition_amount: 1800,
    account_code: "2183",
    useful_life_months: 36,
  };
  await books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params: pc });
  const restart = await books.keep();

  /** Equipment is recorded as its question proposes it. */
  async function recordAsset(source_doc_id: string, { details }: Blocking) {
    const params = { ...details?.context, useful_life_months: 36, source_doc_id };
    await books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params });
  }

  async function answer(document_id: string, question: Blocking, told: Told) {
    const { code, resolution_schema } = question;
    // Of the equipment that may have been sold it is the first.
    const [first] = code === "asset_sold_pending" ? (resolution_schema?.choices ?? []) : [];
    const own = told[code] ?? first?.value;
    if (own !== undefined) {
      const resolution = typeof own === "string" ? { action: own } : own;
      await done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
    } else if (code === "immobilisation_pending") await recordAsset(document_id, question);
    else if (code === "no_match") await desk.skipPayment(document_id);
  }

  /** Answers what is asked about any piece; what nobody can answer stays open. */
  async function settle(told: Told = {}) {
    const asked = new Set<string>();
    const next = async () => {
      const open = await books.rows<{ id: string; questions: readonly Blocking[] }>(
        `SELECT id, blocking_reasons AS questions FROM document
         WHERE blocking_reasons IS NOT NULL ORDER BY created_at, id`,
      );
      return open
        .flatMap(({ id, questions }) => questions.map((question) => ({ id, question })))
        .find(({ id, question }) => !asked.has(id + question.code));
    };
    for (let found = await next(); found; found = await next()) {
      asked.add(found.id + found.question.code);
      await answer(found.id, found.question, told);
    }
  }

  async function bring(paper: MonthlyPaper, later = 0, wrong: Data = {}) {
    const data = mergeData(paper.data, wrong);
    return desk.bring(paper.nature, printed(data, desk.year, later));
  }

  /** As the screens do it: the data field by field, a share in its row. */
  async function putRight(id: string, { data, told }: MonthlyPaper, wrong: Data) {
    if (Object.keys(wrong).length > 0) {
      return desk.correct(id, printed(rightFields(data, wrong), desk.year));
    }
    const { memo: _, ...share } = Object(told?.qualification_pending);
    return done("qualification_action", "SET_RATE", { doc_id: id, ...share });
  }

  /** Another reading of a paper that is in the books already. */
  async function read(document_id: string, { nature, data, told }: MonthlyPaper) {
    const annotation = { document_id, nature, extract_json: printed(data, desk.year) };
    await done("document_action", "ANNOTATE", annotation, "LLM");
    await settle(told);
  }

  async function begin({ before, told }: MonthlyPaper) {
    await restart();
    if (before) await bring(before);
    await settle(told);
  }

  const straight = new Map<string, readonly string[]>();

  /** The books when a paper was read right, and the next one of its party came. */
  async function straightLine(name: PaperName, measure: typeof linesOf) {
    const known = straight.get(name + measure.name);
    if (known) return known;
    const paper: MonthlyPaper = papers[name];
    await begin(paper);
    await bring(paper);
    await settle(paper.told);
    await bring(paper.next ?? paper, 1);
    await settle(paper.told);
    const lines = await measure(books);
    straight.set(name + measure.name, lines);
    return lines;
  }

  return {
    desk,
    settle,
    bring,
    restart,
    read,
    /** Ways from these books and back. They go on in the same ones as long as nothing differs. */
    async fromHere() {
      const before = await linesOf(books);
      const restore = await books.keep();
      return async (way: () => Promise<unknown>) => {
        const left = await way().then(
          async () => differences(before, await linesOf(books)),
          (error) => [String(error)],
        );
        if (left.length > 0) await restore();
        return left;
      };
    },
    close: books.close,
    /** What stays behind of a misreading once it was put right, and the next paper of its party came. */
    async leftBy([name, wrong, answered]: Misreading, when: Moment): Promise<string[]> {
      const measure = when === "once it was approved" ? balancesOf : linesOf;
      const expected = await straightLine(name, measure);
      const paper: MonthlyPaper = papers[name];
      const next = paper.next ?? paper;
      const told = { ...paper.told, ...answered };
      await begin(paper);
      const id = await bring(paper, 0, wrong);
      await settle(told);
      const isLate = when !== "at once" && when !== "once it was approved";
      if (isLate) {
        await bring(next, 1);
        await settle(told);
      }
      if (when === "once it was approved") {
        await desk.approve(id);
        const taken = { document_id: id, date_piece: `${desk.year}-12-31` };
        await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
      }
      if (when === "by a new paper") {
        await books.done("entity_action", { entity: "document", action: "DELETE", params: { id } });
        await bring(paper);
      } else if (when === "by another reading") await read(id, paper);
      else await putRight(id, paper, wrong);
      await settle(paper.told);
      if (!isLate) {
        await bring(next, 1);
        await settle(paper.told);
      }
      return differences(expected, await measure(books));
    },
  };
}

export type Detours = Awaited<ReturnType<typeof openDetours>>;

/** What one list has more than the other, line by line. */
function differences(expected: readonly string[], found: readonly string[]): string[] {
  const more = (one: readonly string[], other: readonly string[], sign: string) => {
    const left = [...other];
    return one.flatMap((line) => {
      const place = left.indexOf(line);
      if (place >= 0) left.splice(place, 1);
      return place < 0 ? [`${sign} ${line}`] : [];
    });
  };
  return [...more(expected, found, "−"), ...more(found, expected, "+")];
}
