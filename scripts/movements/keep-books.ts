/*
 * Plays a made-up company's bookkeeping against a set of test books and collects how well the
 * proposals matched the truth. For each month it hands in the papers that have come, answers the
 * questions they raise, imports the bank statements, has the open movements judged and told, and
 * approves the period's entries. Papers and statements share one way in, which writes a file,
 * imports it, annotates it and answers what blocks it. The maps from papers to document ids and
 * from transaction ids to movements are filled on the way in, and judging and telling both depend
 * on them.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Answer } from "../../platform/accounting/core/tool";
import { roleOf } from "../../platform/accounting/proposals/items";
import type { Blocking } from "../../platform/accounting/records/blockings";
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import {
  monthlyRegime,
  openTestBooks,
  type TestBooks,
} from "../../platform/accounting/testing/books";
import { type Begun, beginBooks } from "./begin-books";
import { type Judged, judge, otherSideOf, type Proposed, partsOf } from "./judge";
import { cent } from "./papers";
import { type Story, storyFrom } from "./story";
import type { Movement, Paper, Told } from "./told";

const accounts = {
  usual: { iban: "FR7630006000011234567890189", name: "" },
  savings: { iban: "FR7610107001011234567890129", name: "livret " },
  blocked: { iban: "FR7611315000011234567890138", name: "dépôt de capital " },
};
const context = { reason: "Tenue courante des livres" };

/** What a statement lists at once. */
interface Listed {
  /**
   * Only the first entry of likely is judged, and an empty list counts as nothing proposed.
   */
  readonly movements: readonly { readonly txn_id: string; readonly likely: readonly Proposed[] }[];
}

/** "These are two": the first four are said of what came before too. */
const apart = ["keep", "none", "other", "apart", "expense", "usual"];

/** Brings the papers of each month, looks at what is proposed for its movements, and then tells the truth. */
export async function keepCompany(
  number: number,
  { months = 5, isJudged = false } = {},
): Promise<readonly Judged[]> {
  const story = storyFrom(number, months);
  const books = await openTestBooks(monthlyRegime.siren, { isJudged });
  try {
    // The await matters here: a bare return of the promise would let the finally block close the
    // books while the keeper is still working.
    return await new Keeper(books, story).keep();
  } finally {
    await books.close();
  }
}

const directItem = ({ is, amount }: Told) => ({
  role: "DIRECT",
  amount_eur: amount,
  metadata: { direct_category: is },
});

class Keeper {
  /**
   * Document id of each paper brought so far, keyed by the paper object itself. A paper found here
   * is not imported again, and a payment is told only once its papers are here.
   */
  private readonly papers = new Map<Paper, string>();
  /**
   * The truth behind each bank transaction, by its id in the books. Statements fill it, and a
   * listed transaction missing from it is neither judged nor told.
   */
  private readonly movements = new Map<string, Movement>();
  /**
   * Papers for which a payment has been told. A refund is held back until its paper is in here.
   */
  private readonly paid = new Set<Paper>();
  private readonly judged: Judged[] = [];
  /**
   * A placeholder until keep has awaited beginBooks; its exercise is the period approved each
   * month, and its debts are looked up by party.
   */
  private begun: Begun = { exercise: "", debts: new Map() };

  constructor(
    private readonly books: TestBooks,
    private readonly story: Story,
  ) {}

  async keep(): Promise<readonly Judged[]> {
    this.begun = await beginBooks(this.books, this.story);
    for (const month of this.story.company.months) {
      // What came in the first days of the next month is handed in with it.
      const handedIn = addDays(endOfMonth(month), 5);
      // Days compare as text, so a paper whose comes is "never" sorts after each date and is never
      // brought. For March 2025 the limit is 2025-04-05, and a paper that comes on the 6th waits
      // for April's round.
      for (const paper of this.story.papers) {
        if (paper.comes <= handedIn && !this.papers.has(paper)) await this.bring(paper);
      }
      await this.answerSince();
      // All three statements go in before anything is explained, so that a transfer between two
      // accounts can find its other side within the same month.
      for (const account of ["usual", "savings", "blocked"] as const)
        await this.bringStatement(month, account);
      await this.explain();
      await this.act("accounting_action", "APPROVE_PERIOD_ENTRIES", {
        period_id: this.begun.exercise,
      });
    }
    return this.judged;
  }

  private async bring(paper: Paper): Promise<void> {
    const id = await this.read(paper.file, paper.nature, paper.data);
    this.papers.set(paper, id);
  }

  /**
   * What the file holds is only filler; the content that counts is passed as extract_json when the
   * document is annotated. The two counts grow as papers and movements are added, so papers of the
   * same file name still get different text.
   */
  private async read(file: string, nature: Paper["nature"], extract_json: object): Promise<string> {
    const path = join(this.books.folder, "..", file);
    await writeFile(path, `${file} ${this.papers.size} ${this.movements.size}`);
    const { id } = await this.act("document_action", "IMPORT", { path });
    const told = { document_id: id, nature, extract_json };
    const { blockings } = await this.act("document_action", "ANNOTATE", told);
    await this.answer(String(id), blockings as readonly Blocking[]);
    return String(id);
  }

  /** As somebody who knows that each paper tells of something of its own. */
  private async answer(document_id: string, asked: readonly Blocking[]): Promise<void> {
    // The order of apart decides, not the order of the choices: offered "usual" and "none", the
    // answer is "none". Questions of the two skipped sections, and those offering none of the
    // known values, stay open.
    for (const { code, section, resolution_schema } of asked) {
      if (section === "reconciliation" || section === "accounting") continue;
      const values = resolution_schema?.choices?.map(({ value }) => value) ?? [];
      const action = apart.find((value) => values.includes(value));
      const answer = { document_id, code, resolution: { action } };
      if (action) await this.act("document_action", "RESOLVE_BLOCKING", answer);
    }
  }

  /** A later paper may bring one into question that is there already, and who has two tills is asked about each. */
  private async answerSince(): Promise<void> {
    const answered = new Set<string>();
    // One document is answered per round and the list is then read afresh, since an answer may
    // change what is asked elsewhere.
    for (;;) {
      const open = await this.books.rows<{ id: string; asked: readonly Blocking[] }>(
        `SELECT id, blocking_reasons AS asked FROM document
         WHERE jsonb_path_query_array(blocking_reasons, '$[*].resolution_schema.choices[*].value') ?| $1 ORDER BY created_at, id`,
        [apart.slice(0, 4)],
      );
      // A document counts as answered only together with the wording of its questions. If a later
      // paper changes a description, the text differs and the document is taken up again.
      const textOf = ({ id, asked }: (typeof open)[number]) =>
        [id, ...asked.map(({ description }) => description)].join(" ");
      const next = open.find((one) => !answered.has(textOf(one)));
      if (!next) return;
      // Noted before answering, so a question that stays open with the same words cannot keep the
      // loop going for ever.
      answered.add(textOf(next));
      await this.answer(next.id, next.asked);
    }
  }

  private async bringStatement(month: Day, on: keyof typeof accounts): Promise<void> {
    // Here month is the first day of its month, and a movement that names no account belongs to
    // the usual one.
    const own = this.story.movements.filter(
      ({ day, account = "usual" }) => account === on && day >= month && day <= endOfMonth(month),
    );
    if (own.length === 0) return;
    // The direction moves from the sign into sens: -30 becomes a DEBIT of 30.
    const operations = own.map(({ day, label, amount }) => ({
      type: "MOUVEMENT",
      date_operation: day,
      libelle: label,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    }));
    const { iban, name } = accounts[on];
    const file = `Relevé ${name}${month}.pdf`;
    const id = await this.read(file, "RELEVE_BANCAIRE", { iban, operations });
    const rows = await this.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
      [id],
    );
    // Rows and movements are paired by position, which holds because both follow the order of the
    // operations. A differing count would tie truths to the wrong transactions, so the run stops
    // instead.
    if (rows.length !== own.length) throw new Error(`${rows.length} of ${own.length} movements`);
    for (const [index, movement] of own.entries()) {
      this.movements.set(rows[index]?.id ?? "", movement);
    }
  }

  /** Those whose piece may still come stay open. */
  private async explain(): Promise<void> {
    // Ends the loop although some movements stay open. The set is new on each call, so a movement
    // left open this month is judged and tried again in the next.
    const looked = new Set<string>();
    for (;;) {
      const list = await this.act("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
      const { movements } = list as unknown as Listed;
      const open = movements.filter(({ txn_id }) => !looked.has(txn_id));
      if (open.length === 0) return;
      // Turned round, from document id to paper, because proposals name documents by their id.
      const papers = new Map([...this.papers].map(([paper, id]) => [id, paper]));
      const known = { papers, movements: this.movements, debts: this.begun.debts };
      for (const { txn_id, likely } of open) {
        looked.add(txn_id);
        const movement = this.movements.get(txn_id);
        if (!movement) continue;
        const company = this.story.number;
        this.judged.push({ company, ...judge(movement, likely[0], known) });
      }
      // Telling comes after the whole listing has been judged; the next listing then shows what is
      // proposed once these truths are known.
      for (const { txn_id } of open) {
        const movement = this.movements.get(txn_id);
        if (movement) await this.tell(txn_id, movement);
      }
    }
  }

  private async tell(txn_id: string, movement: Movement): Promise<void> {
    const { purpose, amount } = movement;
    const explain = (action: string, params: object) =>
      this.act("reconciliation_action", action, { txn_id, ...params });
    const justification = "Relevé";
    const group = (items: readonly object[]) => explain("CREATE_GROUP", { items, justification });
    if ("isTransfer" in purpose) {
      // Without an other side yet, nothing is told and the transfer stays open. When both are in,
      // the side that paid out tells the pair and the receiving side does nothing.
      const txn_id_2 = otherSideOf(movement, this.movements);
      // Told on one side it is told on both.
      if (txn_id_2 && amount < 0) {
        const pair = { txn_id_1: txn_id, txn_id_2, justification };
        await this.act("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
      }
    } else if ("is" in purpose && purpose.and) {
      await group(partsOf(amount, purpose).map(directItem));
    } else if ("is" in purpose) {
      await explain("MATCH_DIRECT", { category: purpose.is, justification });
    } else if ("settles" in purpose) {
      const debt = this.begun.debts.get(purpose.settles.party);
      await group([{ role: "PAYMENT", amount_eur: Math.abs(amount), ...debt }]);
    } else if (purpose.pays.some(({ paper }) => paper.comes === "never")) {
      // One paper that never comes is enough to give up the whole movement.
      await explain("MARK_TXN_LOST", { reason: "Ticket perdu" });
    } else if (
      purpose.pays.every(({ paper }) => this.papers.has(paper) && this.takes(paper, amount))
    ) {
      // Reached only when each paper is in the books and any refund follows a payment; otherwise
      // no branch applies and the movement stays open.
      const { pays, fee = 0, before, owed } = purpose;
      const debt = owed && this.begun.debts.get(owed.party);
      for (const { paper } of pays) this.paid.add(paper);
      // A single paper takes what is left after the other items: 98.50 received with a fee of 1.50
      // gives 100, less any sum in before or owed. With several papers each keeps its own amount.
      const items = pays.map((part) => ({
        role: roleOf(part.paper),
        document_id: this.papers.get(part.paper),
        // What a foreign one comes to is what was paid of it.
        amount_eur:
          pays.length === 1
            ? cent(Math.abs(amount) + fee - ((before ?? owed)?.amount ?? 0))
            : part.amount,
      }));
      // The fee goes in negative, so that the items add up to what the bank shows: 100 and -1.50
      // make 98.50.
      await group([
        ...items,
        ...(before ? [directItem(before)] : []),
        ...(owed ? [{ role: "PAYMENT", amount_eur: owed.amount, ...debt }] : []),
        ...(fee > 0 ? [{ role: "FEE", amount_eur: -fee }] : []),
      ]);
    }
  }

  /** Money comes back only of what was paid: what a shop gave back may wait for the first payout of its month. */
  private takes(paper: Paper, amount: number): boolean {
    // Money going out on a customer's invoice, or coming in on a supplier's, is a refund.
    const isRefund =
      (paper.nature === "FACTURE_CLIENT" && amount < 0) ||
      (paper.nature === "FACTURE_FOURNISSEUR" && amount > 0);
    return !isRefund || this.paid.has(paper);
  }

  private act(tool: string, action: string, params: object): Promise<Answer> {
    return this.books.done(tool, { action, params, context });
  }
}
