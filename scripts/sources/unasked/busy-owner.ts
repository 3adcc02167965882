import type { Blocking } from "../../../platform/accounting/records/blockings";
import { type Day, endOfMonth, startOfMonth } from "../../../platform/accounting/records/days";
import { monthlyRegime, openTestBooks } from "../../../platform/accounting/testing/books";
import { chanceFrom } from "../../company/chance";
import { taxed } from "../../movements/papers";
import { Owner } from "../keep-books";
import { storyFrom } from "../story";
import { whoCounts } from "../table";
import type { Sale, Story, TellingPaper } from "../told";

export interface Unasked {
  readonly company: number;
  readonly kind: string;
  readonly returns: number;
  /** Those that could be prepared with sales twice, or without some, though nobody had asked about these. */
  readonly unasked: readonly string[];
}

export async function findUnasked(company: number): Promise<Unasked> {
  const books = await openTestBooks(monthlyRegime.siren, { isJudged: false });
  const story = storyFrom(company);
  try {
    const unasked = await new BusyOwner(books, withOthers(story)).look();
    return { company, kind: story.kind, returns: story.company.months.length, unasked };
  } finally {
    await books.close();
  }
}

/** What else a month brings: a bill that costs nothing, and one that was scanned twice. */
function withOthers(story: Story): Story {
  const chance = chanceFrom(story.number);
  const papers = story.papers.flatMap((paper): readonly TellingPaper[] => {
    if (paper.source || paper.nature !== "FACTURE_CLIENT" || !chance.happens(30)) return [paper];
    if (chance.happens(50)) return [paper, { ...paper, file: `Copie ${paper.file}` }];
    const { numero_facture, date_facture, accounting_category, sender, receiver } = paper.data;
    const data = {
      ...{ date_facture, accounting_category, sender, receiver },
      numero_facture: `${numero_facture}-G`,
      montants: taxed(0),
      description: "Reprise sous garantie",
    };
    return [paper, { ...paper, data, tells: [] }];
  });
  return { ...story, papers };
}

/** Leaves the questions of who counts a sale for the end, and tries his returns whenever a month is over. */
class BusyOwner extends Owner {
  private readonly found = new Map<Day, string>();
  private hasTime = false;

  async look(): Promise<readonly string[]> {
    const { company, papers } = this.story;
    await this.begin();
    for (const month of company.months) {
      const own = papers.filter(({ comes }) => startOfMonth(comes) === month);
      for (const paper of own) await this.bring(paper);
      await this.tryReturns(month);
    }
    this.hasTime = true;
    await this.answer();
    for (const month of company.months) await this.tellChange(month);
    await this.tryReturns(company.months.at(-1) ?? "");
    return [...this.found].map(([month, sales]) => `${month.slice(0, 7)}  ${sales}`);
  }

  protected override isAnswered({ code }: Blocking): boolean {
    return this.hasTime || !whoCounts.test(code) || code === "bills_listed";
  }

  private async tryReturns(until: Day): Promise<void> {
    await this.approve();
    for (const month of this.story.company.months) {
      if (month > until || this.found.has(month)) continue;
      const { status } = await this.prepare(month);
      const wrong = status === "OK" ? await this.wrongIn(month) : undefined;
      if (wrong) this.found.set(month, wrong);
    }
  }

  /** Sales that count twice since the papers of this month are there, or that none of them counts. */
  private async wrongIn(month: Day): Promise<string | undefined> {
    const counting = await this.books.rows<{ id: string; is_booked: boolean; is_deposit: boolean }>(
      `SELECT id, stage = 'done' AS is_booked, metadata #>> '{answers,invoices_counted,answer}' IS NOT DISTINCT FROM 'deposit' AS is_deposit
       FROM document WHERE counts(document)`,
    );
    const tellers = new Map<Sale, TellingPaper[]>();
    const booked = new Set<TellingPaper>();
    for (const { tells } of this.papers.values()) for (const sale of tells) tellers.set(sale, []);
    for (const { id, is_booked, is_deposit } of counting) {
      const paper = this.papers.get(id);
      if (paper && is_booked) booked.add(paper);
      for (const sale of paper?.tells ?? []) {
        // Of an invoice its deposit alone may be left, and a till that tells whole stays takes that one off.
        const isLeft = is_deposit && !sale.isFor;
        const isTakenOff = sale.isFor && paper?.source && !paper.source.countsDeposits;
        if (paper && !isLeft && !isTakenOff) tellers.get(sale)?.push(paper);
      }
    }
    // A week's closing may be still to come.
    const brought = new Set(this.papers.values());
    const toCome = this.story.papers.filter((paper) => !brought.has(paper));
    for (const [sale, all] of tellers) {
      // What waits for an answer holds up its own month, and is in no return.
      const papers = all.filter((paper) => booked.has(paper));
      const days = papers.map(({ day }) => day).toSorted();
      const last = days.at(-1) ?? sale.day;
      if (sale.isVoid || last < month || last > endOfMonth(month)) continue;
      const places = new Set(papers.map(({ source }) => source));
      const names = papers.map(({ data }) => data.numero_facture).join(", ");
      if (places.size > 1) return `${sale.amount.toFixed(2)} twice: ${names}`;
      if (all.length === 0 && !toCome.some(({ tells }) => tells.includes(sale)))
        return `${sale.amount.toFixed(2)} of ${sale.day} nowhere`;
    }
    return undefined;
  }
}
