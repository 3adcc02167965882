import { Database } from "../../platform/accounting/core/database";
import { openBookkeeping } from "../../platform/accounting/testing/bookkeeper";
import { BrokenBooks } from "../../platform/accounting/testing/judge";
import { type Chance, chanceFrom } from "../company/chance";
import { comparedWithPapers } from "./compared-with-papers";
import { examinedAgain } from "./examined-again";
import { stepsOf } from "./steps";
import { type Trade, trades } from "./trades";

/** Each step has its own luck, so that it does the same when others before it are left out. */
type Way = readonly (readonly [step: string, seed: number])[];

interface Broken {
  /** Of the rule, or of the tool that failed by its own fault. */
  readonly name: string;
  readonly story: string;
  readonly after: number;
}

export interface Find extends Broken {
  readonly trade: string;
  readonly way: string;
}

interface Walk {
  readonly seed: number;
  readonly until: number;
  report(find: Find): void;
  count(steps: number): void;
}

const longest = 72;

const entries = `
  SELECT concat_ws(' ', entry_date, journal_code, left(decision, 1), header.label, '|', (
    SELECT string_agg(concat_ws(' ', account_code, trim_scale(debit - credit)), ', ' ORDER BY line_no)
    FROM journal_entry_line WHERE header_id = header.id)) AS entry
  FROM journal_entry_header header ORDER BY created_at, entry_date`;

export const written = (way: Way) => way.map((step) => step.join(":")).join(" ");
export const readWay = (text: string): Way =>
  text.split(" ").map((step) => {
    const [name = "", seed] = step.split(":");
    return [name, Number(seed)];
  });

function tradeNamed(name: string): Trade {
  const trade = trades[name];
  if (trade) return trade;
  throw new Error(`Trades are ${Object.keys(trades).join(", ")}.`);
}

/** With `isExaminedAgain`, steps take half as long again. */
export async function openCompany(trade: string, isExaminedAgain: boolean) {
  const kind = tradeNamed(trade);
  const desk = await openBookkeeping();
  await desk.books.done("init_fiscal_config", kind.settings);
  const restart = await desk.books.keep();
  const steps = stepsOf(kind);
  const database = new Database(desk.books.address);

  /** Goes from empty books until a rule breaks, or a tool by its own fault. */
  async function take(way: Way, onStep: () => void = () => undefined): Promise<Broken | undefined> {
    await restart();
    for (const [after, [name, seed]] of way.entries()) {
      onStep();
      // Most refusals are right: an owner tries what isn't possible, too.
      const work = steps[name]?.[1]({ desk, trade: kind, chance: chanceFrom(seed) });
      const told = await work?.catch(String);
      const story = JSON.stringify(told) ?? "";
      if (story.includes("erreur interne")) return { name: "internal_error", story, after };
      const broken = await desk.books.hold().catch((error: unknown) => error);
      if (broken instanceof BrokenBooks) return { name: broken.rule, story: broken.message, after };
      if (broken) throw broken;
      const differences = await database.read(comparedWithPapers);
      if (differences.length > 0) {
        return { name: "papers_and_money", story: differences.join("\n"), after };
      }
      const otherwise = isExaminedAgain ? await examinedAgain(database) : [];
      if (otherwise.length > 0) {
        return { name: "examined_again", story: otherwise.join("\n"), after };
      }
    }
    return undefined;
  }

  /** Leaves out what the same rule breaks without, half of the way first and single steps at last. */
  async function shorten(way: Way, broken: Broken): Promise<Broken & { readonly way: Way }> {
    let found = { ...broken, way: way.slice(0, broken.after + 1) };
    for (
      let size = Math.ceil(found.way.length / 2);
      size > 0;
      size = size > 1 ? Math.ceil(size / 2) : 0
    ) {
      for (let place = found.way.length - 1 - size; place >= 0; place -= size) {
        const shorter = found.way.toSpliced(place, size);
        const again = await take(shorter);
        if (again?.name === broken.name)
          found = { ...again, way: shorter.slice(0, again.after + 1) };
      }
    }
    return found;
  }

  /**
   * Each way does without a third of the steps, so that the others meet more often. Short ones leave clear what each party
   * owes, in long ones more comes together.
   */
  function wayFrom(chance: Chance): Way {
    const known = Object.entries(steps).filter(() => !chance.happens(33));
    const choices = known.flatMap(([name, [often]]) => Array(often).fill(name));
    return Array.from({ length: chance.between(6, longest) }, () => [
      chance.oneOf(choices as [string, ...string[]]),
      chance.between(1, 1_000_000),
    ]);
  }

  return {
    take,
    entries: () => desk.books.rows<{ entry: string }>(entries),
    async walk({ seed, until, report, count }: Walk) {
      // With one seed, each trade goes ways of its own.
      const own = 1_000_003 * Object.keys(trades).indexOf(trade);
      for (let number = seed; Date.now() < until; number += 1) {
        const way = wayFrom(chanceFrom(number * 7919 + own));
        let steps = 0;
        const broken = await take(way, () => {
          steps += 1;
        });
        count(steps);
        if (!broken) continue;
        const found = await shorten(way, broken);
        report({ ...found, trade, way: written(found.way) });
      }
    },
  };
}
