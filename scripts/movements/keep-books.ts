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
import { type Story, storyFrom } from "./company";
import { type Judged, judge, type Proposed } from "./judge";
import { cent } from "./papers";
import type { Movement, Paper } from "./told";

const iban = "FR7630006000011234567890189";
const context = { reason: "Tenue courante des livres" };

/** What a statement lists at once. */
interface Listed {
  readonly movements: readonly { readonly txn_id: string; readonly likely: readonly Proposed[] }[];
}

/** Brings the papers of each month, looks at what is proposed for its movements, and then tells the truth. */
export async function keepCompany(
  number: number,
  { months = 5, isJudged = false } = {},
): Promise<readonly Judged[]> {
  const story = storyFrom(number, months);
  const books = await openTestBooks(monthlyRegime.siren, { isJudged });
  try {
    return await new Keeper(books, story).keep();
  } finally {
    await books.close();
  }
}

class Keeper {
  private readonly papers = new Map<Paper, string>();
  private readonly movements = new Map<string, Movement>();
  private readonly judged: Judged[] = [];
  /** Those that the balances name. */
  private readonly parties = new Map<string, string>();
  private balances = "";
  private exercise = "";

  constructor(
    private readonly books: TestBooks,
    private readonly story: Story,
  ) {}

  async keep(): Promise<readonly Judged[]> {
    await this.open();
    for (const month of this.story.company.months) {
      // What came in the first days of the next month is handed in with it.
      const handedIn = addDays(endOfMonth(month), 5);
      for (const paper of this.story.papers) {
        if (paper.comes <= handedIn && !this.papers.has(paper)) await this.bring(paper);
      }
      await this.bringStatement(month);
      await this.explain();
      await this.act("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id: this.exercise });
    }
    return this.judged;
  }

  private async open(): Promise<void> {
    const { company } = this.story;
    const first = company.months[0];
    const isNew = company.balances === "none yet";
    await this.books.done("init_company", {
      siren: monthlyRegime.siren,
      name: company.name,
      dirigeant: company.manager,
      forme_juridique: company.isManagerSelfEmployed ? "SARL" : "SAS",
      date_creation: isNew ? first : "2015-05-04",
    });
    const { exercises } = await this.books.done("init_fiscal_config", {
      ...monthlyRegime,
      ...(company.isManagerSelfEmployed && { caisse_retraite: "SSI" }),
    });
    this.exercise = (exercises as { period_id: string }[])[0]?.period_id ?? "";
    await this.books.prepare("UPDATE company SET created_at = $1", [addDays(first, 5)]);
    const declaredElsewhere = await this.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND end_date < $1",
      [first],
    );
    for (const { id: period_id } of declaredElsewhere) {
      await this.act("period_action", "SET_MANAGED_EXTERNALLY", { period_id, value: true });
    }
    await this.bringBalances(first);
  }

  private async bringBalances(date_piece: Day): Promise<void> {
    const { company, movements } = this.story;
    if (company.balances !== "with names" && company.balances !== "in sums") return;
    const debts = movements.flatMap(({ kind, amount, purpose }) => {
      if (kind !== "Debts of before") return [];
      return [{ amount, ...("settles" in purpose && { tiers_name: purpose.settles.party }) }];
    });
    const line = (compte: string, amount: number, more: object = {}) => ({
      compte,
      debit: Math.max(amount, 0),
      credit: Math.max(-amount, 0),
      ...more,
    });
    const owed = debts.reduce((sum, { amount }) => sum + amount, 0);
    const lignes = [
      line("512", 12_000),
      ...debts.map(({ amount, ...more }) => line(amount > 0 ? "411" : "401", amount, more)),
      line("101", -cent(12_000 + owed)),
    ];
    this.balances = await this.read("Soldes.pdf", "OPENING_BALANCES", { date_piece, lignes });
    const code = "accounting_validation_pending";
    const document_id = this.balances;
    await this.act("document_action", "RESOLVE_BLOCKING", { document_id, code });
    const parties = await this.books.rows<{ id: string; name: string }>(
      "SELECT id, name FROM third_party",
    );
    for (const { id, name } of parties) this.parties.set(id, name);
  }

  private async bring(paper: Paper): Promise<void> {
    const id = await this.read(paper.file, paper.nature, paper.data);
    this.papers.set(paper, id);
  }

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
    for (const { code, section, resolution_schema } of asked) {
      if (section === "reconciliation" || section === "accounting") continue;
      const values = resolution_schema?.choices?.map(({ value }) => value) ?? [];
      const action = ["keep", "expense", "usual"].find((value) => values.includes(value));
      const answer = { document_id, code, resolution: { action } };
      if (action) await this.act("document_action", "RESOLVE_BLOCKING", answer);
    }
  }

  private async bringStatement(month: Day): Promise<void> {
    const own = this.story.movements.filter(({ day }) => day >= month && day <= endOfMonth(month));
    const operations = own.map(({ day, label, amount }) => ({
      type: "MOUVEMENT",
      date_operation: day,
      libelle: label,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    }));
    const file = `Relevé ${month}.pdf`;
    const id = await this.read(file, "RELEVE_BANCAIRE", { iban, operations });
    const rows = await this.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
      [id],
    );
    if (rows.length !== own.length) throw new Error(`${rows.length} of ${own.length} movements`);
    for (const [index, movement] of own.entries()) {
      this.movements.set(rows[index]?.id ?? "", movement);
    }
  }

  /** Those whose piece may still come stay open. */
  private async explain(): Promise<void> {
    const looked = new Set<string>();
    for (;;) {
      const list = await this.act("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
      const { movements } = list as unknown as Listed;
      const open = movements.filter(({ txn_id }) => !looked.has(txn_id));
      if (open.length === 0) return;
      const names = new Map([...this.papers].map(([paper, id]) => [id, paper]));
      for (const { txn_id, likely } of open) {
        looked.add(txn_id);
        const movement = this.movements.get(txn_id);
        if (movement)
          this.judged.push({
            company: this.story.number,
            ...judge(movement, likely[0], names, this.parties),
          });
      }
      for (const { txn_id } of open) {
        const movement = this.movements.get(txn_id);
        if (movement) await this.tell(txn_id, movement);
      }
    }
  }

  private async tell(txn_id: string, { purpose, amount }: Movement): Promise<void> {
    const justification = "Relevé";
    if ("is" in purpose) {
      const told = { txn_id, category: purpose.is, justification };
      await this.act("reconciliation_action", "MATCH_DIRECT", told);
      return;
    }
    if ("settles" in purpose) {
      const { party } = purpose.settles;
      const third_party_id = [...this.parties].find(([, name]) => name === party)?.[0];
      const items = [
        {
          role: "PAYMENT",
          document_id: this.balances,
          amount_eur: Math.abs(amount),
          metadata: { third_party_id },
        },
      ];
      await this.act("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
      return;
    }
    const { pays, fee = 0 } = purpose;
    if (pays.some(({ paper }) => paper.comes === "never")) {
      const lost = { txn_id, reason: "Ticket perdu" };
      await this.act("reconciliation_action", "MARK_TXN_LOST", lost);
      return;
    }
    if (pays.some(({ paper }) => !this.papers.has(paper))) return;
    const items: object[] = pays.map((part) => ({
      role: roleOf(part.paper),
      document_id: this.papers.get(part.paper),
      amount_eur: pays.length === 1 ? Math.abs(amount) + fee : part.amount,
    }));
    if (fee > 0) items.push({ role: "FEE", amount_eur: -fee });
    await this.act("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
  }

  private act(tool: string, action: string, params: object): Promise<Answer> {
    return this.books.done(tool, { action, params, context });
  }
}
