/*
 * Plays an owner who keeps test books through the months of a made-up story, then sets what the
 * books hold beside what is true. Each month he brings the papers that have come, then the bank
 * statement, and then explains movements, answers questions and approves entries until nothing new
 * is asked; last he files the VAT returns. The maps of papers and payments, keyed by the ids that
 * the books gave, link rows of the books to the story, and the truth is worked out from them.
 * keepCompany opens and closes the books around one such run, and the protected methods let a
 * subclass play another owner.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Answer } from "../../platform/accounting/core/tool";
import { type ProposedItem, roleOf } from "../../platform/accounting/proposals/items";
import type { Blocking } from "../../platform/accounting/records/blockings";
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import {
  monthlyRegime,
  openTestBooks,
  type TestBooks,
} from "../../platform/accounting/testing/books";
import { beginBooks } from "../movements/begin-books";
import { storyFrom } from "./story";
import { type Payment, type Source, type Story, sumOf, type TellingPaper } from "./told";
import {
  answerTo,
  isTrue,
  type Known,
  type Open,
  owedBy,
  partsOf,
  soldUntil,
  vatDue,
} from "./truth";

const iban = "FR7630006000011234567890189";
const context = { reason: "Tenue courante des livres" };

export interface Month {
  readonly month: Day;
  /** VAT on sales: as declared, else as the books hold it in the end. */
  readonly vat: number;
  /**
   * What vatDue gives, one figure for each of two ways of counting. They aren't a range:
   * Kept.should adds up each way by itself over the months.
   */
  readonly due: readonly [number, number];
  /** Why its return couldn't be prepared when the month was over. */
  readonly refused: string | undefined;
  /**
   * What the month's own return asked to check; empty if none was ever prepared.
   */
  readonly remarks: readonly string[];
  /** What was read when it was over: remarks of all returns that could be prepared then, and why others couldn't. */
  readonly read: readonly string[];
}

export interface Held {
  readonly sold: number;
  readonly vat: number;
}

/** What somebody owes who pays later: as the books say, and in truth. */
export interface Owed {
  readonly party: string;
  readonly told: number;
  readonly truth: number;
}

export interface Asked {
  readonly code: string;
  readonly question: string;
  readonly answer: string;
  /**
   * Set for the planned mistake, and also where the truth itself had to be answered with something
   * untrue.
   */
  readonly isUntrue: boolean;
  /** When it was answered. */
  readonly month: Day;
  /** What else could have been said. */
  readonly others: readonly string[];
}

/** Who answers one question wrong also takes the first proposal for money where none is true. */
export interface Mistake {
  /** Among all that is asked; nothing where he knows all and only takes what is proposed. */
  readonly place?: number;
  /**
   * Has to be a choice of the question at that place, else nothing is told and the question goes
   * to the unanswered ones.
   */
  readonly value?: string;
}

export interface Kept {
  readonly company: number;
  readonly kind: string;
  readonly about: readonly string[];
  readonly months: readonly Month[];
  /** All that the books hold in the end, corrections too. */
  readonly end: Held;
  /**
   * One entry for each way of counting, to be compared with end.
   */
  readonly should: readonly Held[];
  readonly owed: readonly Owed[];
  readonly asked: readonly Asked[];
  /** Movements whose first proposal wasn't true, or that had none. */
  readonly byHand: readonly string[];
  /** Of these, what no piece took. */
  readonly left: readonly string[];
  /**
   * How many movements the statements brought, explained or not.
   */
  readonly moved: number;
  /** Asked, and no business of an owner who knows his sales: a test of this measure. */
  readonly unanswered: readonly string[];
}

/**
 * The proposals stand in the order of the books; without a mistake the owner looks at the first
 * one alone.
 */
interface OpenMovement {
  readonly txn_id: string;
  readonly likely: readonly { readonly for: string; readonly items?: readonly ProposedItem[] }[];
}

interface Question {
  readonly id: string;
  readonly question: Blocking;
}

/** In SQL: not what a return moved to what is owed. */
const isNoReturn =
  "NOT EXISTS (SELECT FROM document WHERE document.id = source_doc_id AND metadata ? 'settles')";

/**
 * When the return is prepared: nobody does so before he has the closing of the month's last week, which ends in the next
 * one.
 */
const isThere = ({ comes, source, tells }: TellingPaper, end: Day) =>
  comes <= addDays(end, source && tells.some(({ day }) => day <= end) ? 9 : 6);

/** What is asked of sales where the others ask of their money. */
const ofSales = /^(debits_sent_back|invoices_counted|deposits_counted)$/;

/** Somebody asked the same for ever gives up. */
const patience = 80;

export async function keepCompany(
  number: number,
  {
    months,
    isJudged = false,
    mistake,
  }: { readonly months?: number; readonly isJudged?: boolean; readonly mistake?: Mistake } = {},
): Promise<Kept> {
  const books = await openTestBooks(monthlyRegime.siren, { isJudged });
  try {
    // The await is needed here: without it the books would be closed while the owner still works
    // in them.
    return await new Owner(books, storyFrom(number, months), mistake).keep();
  } finally {
    await books.close();
  }
}

/** Tells the truth, takes first proposals where they are true, and files each month's VAT return. */
export class Owner {
  /**
   * By the id of the document. Statements aren't in it, only papers of the story.
   */
  protected readonly papers = new Map<string, TellingPaper>();
  /**
   * By the id of the bank movement, filled when a statement is read.
   */
  private readonly payments = new Map<string, Payment>();
  /**
   * By any id found in a paper's row. Papers of several sources can share an id, hence a set.
   */
  private readonly sources = new Map<string, Set<Source>>();
  private readonly asked: Asked[] = [];
  private readonly unanswered = new Set<string>();
  /**
   * Movements already noted in byHand. They are tried again in later rounds and months, but noted
   * once.
   */
  private readonly told = new Set<string>();
  private readonly byHand: string[] = [];
  /**
   * Movements that no piece has taken so far, with the last reason; an entry goes as soon as a
   * later try succeeds.
   */
  private readonly left = new Map<string, string>();
  /**
   * Figures as they were when the return was filed. A month in here isn't prepared again.
   */
  private readonly declared = new Map<Day, Pick<Month, "vat" | "due" | "remarks">>();
  /**
   * Stays even if the return can be prepared in a later month.
   */
  private readonly refused = new Map<Day, string>();
  private readonly shown = new Map<Day, string[]>();
  /**
   * The period that approve works on. begin sets it, so nothing can be approved before.
   */
  private exercise = "";
  private month: Day = "";

  constructor(
    protected readonly books: TestBooks,
    protected readonly story: Story,
    private readonly mistake?: Mistake,
  ) {}

  /**
   * Holds the maps themselves, so that papers and payments read later are known without any
   * update.
   */
  private readonly known: Known = {
    papers: this.papers,
    payments: this.payments,
    // Also the papers that haven't been brought yet, unlike the map above.
    all: () => this.story.papers,
    sourcesOf: (id) => [...(this.sources.get(id) ?? [])],
  };

  /**
   * Runs once for an Owner, since its lists and maps are never emptied.
   */
  async keep(): Promise<Kept> {
    const { company, papers } = this.story;
    await this.begin();
    const brought = new Set<TellingPaper>();
    for (const month of company.months) {
      this.month = month;
      await this.tellChange(month);
      for (const paper of papers) {
        // All papers are gone through every month, so one that came too late for its own month is
        // brought in a following one.
        if (!isThere(paper, endOfMonth(month)) || brought.has(paper)) continue;
        brought.add(paper);
        await this.bring(paper);
      }
      // After the papers, so that the movements find the pieces they pay.
      await this.bringStatement(month);
      // What is told or approved may ask anew, and free what was paid.
      for (let before = -1; before < this.asked.length; ) {
        // Ends after a round without a new answer. If five were given before and a round makes it
        // seven, another round follows; if that one stays at seven, the month is done.
        before = this.asked.length;
        await this.explain();
        await this.answer();
        await this.approve();
        await this.answer();
      }
      await this.declare(month);
    }
    const end = endOfMonth(company.months.at(-1) ?? "");
    const told = [...this.papers.values()];
    // Accounts beginning with 70 hold sales and those with 44571 the VAT collected on them. The
    // sums are taken after the last return, so corrections made in later months are in them.
    return {
      company: this.story.number,
      kind: this.story.kind,
      about: this.story.about,
      months: await Promise.all(company.months.map((month) => this.judge(month))),
      end: {
        sold: await this.sum("^70", "true"),
        vat: await this.sum("^44571", isNoReturn),
      },
      should: ([0, 1] as const).map((way) => ({
        sold: soldUntil(told, end, papers)[way],
        vat: company.months.reduce((sum, month) => sum + vatDue(told, month, papers)[way], 0),
      })),
      owed: await this.owed(),
      asked: this.asked,
      byHand: this.byHand,
      left: [...this.left.values()],
      moved: this.payments.size,
      unanswered: [...this.unanswered],
    };
  }

  protected async begin(): Promise<void> {
    const { company } = this.story;
    // Only the company is set up here; papers and movements come month by month.
    const begun = await beginBooks(this.books, { number: 0, company, papers: [], movements: [] });
    this.exercise = begun.exercise;
  }

  protected async bring(paper: TellingPaper): Promise<void> {
    // The paper must be in the map before the questions it raises are answered, as the truth is
    // looked up by its id.
    this.papers.set(await this.read(paper.file, paper.nature, paper.data), paper);
    await this.answer();
    if (this.story.approvesEach) await this.approve();
  }

  /**
   * The file itself holds just a name and two counts. What the paper says comes with ANNOTATE, as
   * if it had been read from it.
   */
  private async read(file: string, nature: string, extract_json: object): Promise<string> {
    const path = join(this.books.folder, "..", file);
    await writeFile(path, `${file} ${this.papers.size} ${this.payments.size}`);
    const { id } = await this.act("document_action", "IMPORT", { path });
    await this.act("document_action", "ANNOTATE", { document_id: id, nature, extract_json });
    return String(id);
  }

  private async bringStatement(month: Day): Promise<void> {
    // Days are written year first, so comparing them as text puts them in order.
    const own = this.story.payments.filter(({ day }) => day >= month && day <= endOfMonth(month));
    const operations = own.map(({ day, label, amount }) => ({
      type: "MOUVEMENT",
      date_operation: day,
      libelle: label,
      sens: "CREDIT",
      montant: amount,
    }));
    // It also tells that nothing moved after the last movement.
    const balance = {
      type: "SOLDE",
      date_operation: endOfMonth(month),
      libelle: "Nouveau solde",
      sens: "CREDIT",
      montant: sumOf(this.story.payments.filter(({ day }) => day <= endOfMonth(month))),
    };
    const id = await this.read(`Relevé ${month}.pdf`, "RELEVE_BANCAIRE", {
      iban,
      operations: [...operations, balance],
    });
    // The order by extract_index ties each row to the payment at the same place in own. The
    // balance line must not become a movement, and the count is checked before the two are linked.
    const rows = await this.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
      [id],
    );
    if (rows.length !== own.length) throw new Error(`${rows.length} of ${own.length} movements`);
    for (const [index, payment] of own.entries()) {
      this.payments.set(rows[index]?.id ?? "", payment);
    }
  }

  /**
   * The open questions are read anew after each one, because an answer can close others or raise
   * new ones.
   */
  protected async answer(): Promise<void> {
    const passed = new Set<string>();
    for (;;) {
      const open = await this.books.rows<Question>(
        `SELECT id, question FROM document, jsonb_array_elements(blocking_reasons) AS question
         WHERE question #> '{resolution_schema,choices}' IS NOT NULL ORDER BY created_at, id`,
      );
      // Each question is tried once in a call, known by its document and its wording. It is marked
      // before anything can skip it, else the loop would find it again for ever.
      const next = open.find(
        ({ id, question }) =>
          !passed.has(`${id} ${question.description}`) && this.isAnswered(question),
      );
      // The limit holds for all answers of the whole story, not for one call.
      if (!next || this.asked.length >= patience) return;
      const { id, question } = next;
      passed.add(`${id} ${question.description}`);
      await this.learnSources();
      const { code, description, resolution_schema: schema, section } = question;
      // Money is told movement by movement.
      if (section === "reconciliation" && !ofSales.test(code)) continue;
      const truth = answerTo(id, question, this.known);
      // Counts only questions that got an answer: place 3 is the fourth of them.
      const isMistaken = this.mistake?.place === this.asked.length;
      const told = isMistaken ? this.mistake?.value : truth?.value;
      const chosen = schema?.choices?.find(({ value }) => value === told);
      if (!chosen) {
        this.unanswered.add(`${code}: ${description}`);
        continue;
      }
      // Noted before the books are called, so an answer they refuse is in here as well as among
      // the unanswered.
      this.asked.push({
        ...{ code, question: description, answer: chosen.label, month: this.month },
        isUntrue: isMistaken || truth?.isUntrue === true,
        others: (schema?.choices ?? []).flatMap(({ value }) => (value === told ? [] : value)),
      });
      const resolution = { [schema?.choice_key ?? "action"]: chosen.value };
      const { status, message } = await this.books.call("document_action", {
        action: "RESOLVE_BLOCKING",
        params: { document_id: id, code, resolution },
        context,
      });
      if (status !== "OK") this.unanswered.add(`refused, ${code}: ${message}`);
    }
  }

  /** Whoever measures something else may leave some of them. */
  protected isAnswered(_: Blocking): boolean {
    return true;
  }

  /** Who was asked before knows where he said it, and that his new program counts otherwise. */
  protected async tellChange(month: Day): Promise<void> {
    const told = await this.books.rows<{ id: string }>(
      `SELECT id FROM sales_source WHERE answers @> '[{"about": "invoices"}]'`,
    );
    for (const { id } of told) {
      const [source] = this.known.sourcesOf(id);
      // Told only in the month in which the change takes effect; since leaves the earlier months
      // under the former answer.
      if (source?.changed?.on !== month) continue;
      const answer = { about: "invoices", answer: source.habit, since: month };
      const params = { id, patch: { answer } };
      await this.books.done("entity_action", { entity: "sales_source", action: "PATCH", params });
      await this.answer();
    }
  }

  /** All ids that stand in the row of a paper. */
  private async learnSources(): Promise<void> {
    // Turns the row into pairs of column and value, so that every column whose name ends in _id is
    // found without naming it.
    const rows = await this.books.rows<{ paper: string; id: string }>(
      `SELECT document.id AS paper, value AS id FROM document, jsonb_each_text(to_jsonb(document))
       WHERE key ~ '_id$' AND value IS NOT NULL`,
    );
    for (const { paper, id } of rows) {
      const source = this.papers.get(paper)?.source;
      if (source) this.sources.set(id, (this.sources.get(id) ?? new Set()).add(source));
    }
  }

  /** One after the other, as in the window: what one pays isn't open for the next. */
  private async explain(): Promise<void> {
    // A movement that stays open is listed again, so it is looked at once in a call; the next
    // round gives it another chance.
    const looked = new Set<string>();
    for (;;) {
      const answer = await this.act("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
      const { movements } = answer as unknown as { readonly movements: readonly OpenMovement[] };
      const open = movements.filter(({ txn_id }) => !looked.has(txn_id));
      if (open.length === 0) return;
      const taken = new Set<string>();
      for (const { txn_id, likely } of open) {
        const [first] = this.mistake ? this.trueFirst(txn_id, likely) : likely;
        const pieces = first?.items?.flatMap(({ document_id }) => document_id ?? []) ?? [];
        // The list is out of date for a movement that wants a piece just taken, or that had no
        // proposal while others were being paid. If A proposes invoice 1, B invoice 2 and C
        // invoice 1 again, A and B are told and C waits for a new list. The first of a list never
        // waits, so each list gets something done.
        if (taken.size > 0 && (pieces.length === 0 || pieces.some((id) => taken.has(id)))) break;
        for (const id of pieces) taken.add(id);
        looked.add(txn_id);
        await this.tell(txn_id, first);
      }
    }
  }

  /** Who looks through them finds a true one further down. */
  private trueFirst(txn_id: string, likely: OpenMovement["likely"]): OpenMovement["likely"] {
    const payment = this.payments.get(txn_id);
    const found = likely.find(
      ({ items }) => payment && items && isTrue(payment, items, this.known),
    );
    // Without a true one the list stays as it is, and its first proposal gets taken, true or not.
    return found ? [found] : likely;
  }

  private async tell(txn_id: string, first: OpenMovement["likely"][0] | undefined): Promise<void> {
    const payment = this.payments.get(txn_id);
    if (!payment) return;
    const { day, label, amount, fee } = payment;
    const group = async (items: readonly object[]) => {
      const params = { txn_id, items, justification: "Relevé" };
      const told = { action: "CREATE_GROUP", params, context };
      return this.books.call("reconciliation_action", told);
    };
    // With a mistake the proposal is taken unchecked. If the books refuse it, the movement is
    // explained by hand below.
    if (first?.items && (this.mistake || isTrue(payment, first.items, this.known))) {
      const { status } = await group(first.items);
      if (status === "OK") {
        this.left.delete(txn_id);
        return;
      }
    }
    const name = `${day} ${amount.toFixed(2)} ${label}`;
    if (!this.told.has(txn_id)) this.byHand.push(`${name}: ${first?.for ?? "nothing"}`);
    this.told.add(txn_id);
    // Read for each movement, because the one before may have paid some of these pieces.
    const open = await this.books.rows<Open>(
      `SELECT id, left_to_pay AS left FROM v_open_doc_balance JOIN document USING (id)
       WHERE left_to_pay > 0 AND counts(document)`,
    );
    const parts = partsOf(payment, open, this.known);
    const items = parts?.map((part) => ({
      role: roleOf(this.papers.get(part.id)),
      document_id: part.id,
      amount_eur: part.amount,
    }));
    // What a service kept back is an item of its own with a negative amount: a fee of 3.50 gives
    // -3.50 beside the pieces.
    const kept = fee > 0 ? [{ role: "FEE", amount_eur: -fee }] : [];
    // Where partsOf finds nothing, the books aren't called and the movement is left.
    const answer = items && (await group([...items, ...kept]));
    if (answer?.status === "OK") this.left.delete(txn_id);
    else this.left.set(txn_id, `${name}: ${answer?.message ?? "no piece takes it"}`);
  }

  protected approve(): Promise<Answer> {
    const params = { period_id: this.exercise };
    return this.act("accounting_action", "APPROVE_PERIOD_ENTRIES", params);
  }

  /** With it those before it that couldn't be. */
  private async declare(until: Day): Promise<void> {
    const { months } = this.story.company;
    const read: string[] = [];
    // The same list is filled below, so it is complete without being stored again.
    this.shown.set(until, read);
    // If March was refused, April tries March again and then itself. March's remarks are then
    // among what was read in April.
    for (const month of months.filter((one) => one <= until && !this.declared.has(one))) {
      const prepared = await this.prepare(month);
      if (prepared.status !== "OK") {
        read.push(String(prepared.message));
        // Refusals of earlier months are only read, not noted again here.
        if (month === until) this.refused.set(month, String(prepared.message));
        continue;
      }
      // Due and VAT are both fixed before the return is filed, from the papers known by now; later
      // ones don't change them.
      const due = vatDue([...this.papers.values()], month, this.story.papers);
      const vat = await this.vatOf(month);
      const remarks = prepared.to_check as readonly string[];
      read.push(...remarks);
      this.declared.set(month, { vat, due, remarks });
      const { declaration_id } = prepared;
      await this.act("fiscal_action", "SUBMIT", { declaration_id });
      await this.approve();
    }
  }

  protected async prepare(month: Day): Promise<Answer> {
    const [period] = await this.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
      [month],
    );
    const params = { period_id: period?.id, form_code: "CA3" };
    // The answer is given back as it is, because declare goes on to the next month when the status
    // isn't OK.
    return this.books.call("fiscal_action", { action: "PREPARE", params, context });
  }

  private async judge(month: Day): Promise<Month> {
    // A month never filed is measured as the books and papers stand in the end.
    const declared = this.declared.get(month) ?? {
      vat: await this.vatOf(month),
      due: vatDue([...this.papers.values()], month, this.story.papers),
      remarks: [],
    };
    const read = this.shown.get(month) ?? [];
    return { month, read, refused: this.refused.get(month), ...declared };
  }

  /** As the screens tell who owes. */
  private async owed(): Promise<readonly Owed[]> {
    // The truth decides who is listed. A party the books don't show as owing counts as 0 there, so
    // that a missing debt is seen as a difference.
    const truth = owedBy([...this.papers.values()], this.story.payments);
    const told = await this.books.rows<{ party: string; owed: number }>(
      `SELECT third_party_name AS party,
         sum(CASE direction WHEN 'CLIENT' THEN open_balance ELSE -open_balance END)::float8 AS owed
       FROM v_owed WHERE third_party_name = ANY ($1) GROUP BY third_party_name`,
      [[...truth.keys()]],
    );
    return [...truth].map(([party, owed]) => ({
      party,
      told: told.find((one) => one.party === party)?.owed ?? 0,
      truth: owed,
    }));
  }

  private vatOf(month: Day): Promise<number> {
    const isOfMonth = `entry_date BETWEEN '${month}' AND '${endOfMonth(month)}'`;
    return this.sum("^44571", `${isNoReturn} AND ${isOfMonth}`);
  }

  /**
   * Credit less debit, without rejected entries: 100 sold and 20 taken back give 80. The accounts
   * are a pattern passed as a parameter, but where is put into the SQL as it stands, so it must
   * come from this code and never from a paper's text.
   */
  private async sum(accounts: string, where: string): Promise<number> {
    const [found] = await this.books.rows<{ sum: number }>(
      `SELECT coalesce(sum(credit - debit), 0)::float8 AS sum
       FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE decision <> 'REJECTED' AND account_code ~ $1 AND ${where}`,
      [accounts],
    );
    return found?.sum ?? 0;
  }

  protected act(tool: string, action: string, params: object): Promise<Answer> {
    return this.books.done(tool, { action, params, context });
  }
}
