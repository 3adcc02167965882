/*
 * Builds the open questions on one bank statement from its facts and from a `StatementPlace`
 * worked out beforehand. `statementDataQuestions` goes through the balances, the former balance, a
 * twin statement, movements told twice and the account in doubt, and returns the questions in that
 * order. A twin puts the whole statement in question, so while there is one, neither the former
 * balance nor single movements are asked about. The balance check works poste by poste where a
 * statement has several with balances of their own.
 */
import { type Doubled, type ToldThere, toldTwice } from "../made-records/doubled-movements";
import { type AccountDoubt, newAccount } from "../made-records/which-account";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Operation, StatementFacts } from "../pieces/facts";
import { type Day, formatDay } from "../records/days";
import { groupBy } from "../records/group";
import { abs, add, type Cents, formatAmount, noCents, subtract, toCents } from "../records/money";
import { balancesIn } from "../records/statement-balances";
import { type FormerBalance, formerBalanceQuestions } from "./former-balance";

/** Another statement, with the account and the days that it tells. */
export interface TwinStatement {
  readonly id: string;
  /**
   * Document, account, first and last day in one text. `isStillTwin` compares it as a whole, so it
   * no longer matches once the other statement's days have changed.
   */
  readonly span: string;
  /** A movement there that is all of this one together. */
  readonly debit?: { readonly label: string; readonly day: Day; readonly amount: number };
}

/** Where a statement belongs. */
export interface StatementPlace {
  readonly doubt: AccountDoubt | undefined;
  /** Another statement of the same days. */
  readonly twin: TwinStatement | undefined;
  /** Movements that another one tells too. */
  readonly doubled: Doubled;
  readonly former: FormerBalance | undefined;
}

const reject = { value: "reject", label: "Écarter ce relevé" };
/**
 * Shared by the questions on a whole statement and on single movements, so its words and value
 * have to fit both.
 */
const keep = { value: "keep", label: "Garder les deux" };

/** Open questions on what was read from a statement. */
export function statementDataQuestions(facts: StatementFacts, place: StatementPlace): Raised[] {
  const questions: Raised[] = [];
  const gap = balanceGap(facts);
  if (gap) {
    questions.push(
      raise(
        "balance_mismatch",
        `Le solde final${gap.of} diffère de ${formatAmount(abs(gap.amount))} du solde initial augmenté des mouvements.`,
        { details: { targets: [["operations"]] } },
      ),
    );
  }
  if (!place.twin) questions.push(...formerBalanceQuestions(facts, place.former, place.doubled));
  const doubled = [...place.doubled];
  if (place.twin) {
    const { id, span, debit } = place.twin;
    // Only movements whose amounts differ between the two statements are displayed, and only then
    // does the text ask for corrections.
    const misread = doubled.filter(([, { hasOtherAmount }]) => hasOtherAmount);
    const told = debit
      ? `«\u00a0${debit.label}\u00a0», débité le ${formatDay(debit.day)} sur un autre relevé, compte déjà tous ces mouvements (${formatAmount(abs(toCents(debit.amount)))}).`
      : "Un autre relevé couvre déjà ces jours pour ce compte.";
    const toCorrect =
      " Les montants ci-dessous y sont autres\u00a0: corrigez ceux qui ont été mal lus.";
    questions.push(
      raise("bank_statement_duplicate", misread.length > 0 ? told + toCorrect : told, {
        about: [id, span],
        details: {
          context: { other_document_id: id },
          ...(misread.length > 0 && { display: misread.map(shown) }),
        },
        // Where nothing stands on both, it may be that of a card which is debited at once.
        ...(debit || place.doubled.size > 0 ? choices(reject, keep) : choices(keep, reject)),
      }),
    );
  }
  if (doubled.length > 0 && !place.twin) {
    questions.push(
      raise(
        "duplicate_movements",
        doubled.length > 1
          ? `${doubled.length} mouvements figurent déjà sur un autre relevé de ce compte.`
          : "Un mouvement figure déjà sur un autre relevé de ce compte.",
        {
          about: doubled.map(([operation]) => toldTwice(operation)),
          details: {
            display: doubled.map(shown),
          },
          ...choices({ value: "drop", label: "Ne les compter qu’une fois" }, keep),
        },
      ),
    );
  }
  if (place.doubt) questions.push(accountQuestion(place.doubt, facts));
  return questions;
}

/**
 * The name on the other statement is added only where it differs from the label here.
 */
const shown = ([{ date, label, amount }, { name }]: readonly [Operation, ToldThere]) => ({
  label: date ? formatDay(date) : "",
  value: `${label} (${formatAmount(amount)})${name === label ? "" : `, déjà «\u00a0${name}\u00a0»`}`,
});

/**
 * Typed by the reasons for doubt, so a new reason without a text fails to compile. `several` and
 * `unknown` take no name, and can be asked when none is known.
 */
const accountWords: Readonly<Record<AccountDoubt["because"], (name: string) => string>> = {
  new_iban: (name) =>
    `Cet IBAN est nouveau. Est-ce celui du compte «\u00a0${name}\u00a0», connu sans IBAN jusqu’ici\u00a0?`,
  alike: (name) =>
    `Les relevés de «\u00a0${name}\u00a0» racontent les mêmes mouvements, ou s’arrêtent où celui-ci commence. Est-ce le même compte\u00a0?`,
  other_movements: (name) =>
    `Un autre relevé de «\u00a0${name}\u00a0» couvre déjà ces jours, avec d’autres mouvements. Celui-ci est-il d’un autre compte\u00a0?`,
  several: () => "De quel compte est ce relevé\u00a0?",
  unknown: () => "Ce relevé n’a pas d’IBAN valable et aucun compte bancaire ne lui correspond.",
};

/**
 * A likely account is merely filled in beforehand: the field stays required, and `newAccount` is
 * offered as one more value, labelled with the bank when it is known.
 */
function accountQuestion(
  { because, name = "", likely }: AccountDoubt,
  { bank }: StatementFacts,
): Raised {
  return raise("iban_missing", accountWords[because](name), {
    // Whoever wants to choose again has not answered this.
    about: ["account"],
    details: { targets: [["iban"]] },
    resolution_schema: {
      layout: "fields",
      ...(likely && { prefill: { bank_account_id: likely } }),
      fields: {
        bank_account_id: {
          type: "string",
          label: "Compte bancaire",
          required: true,
          besides: {
            value: newAccount,
            label: `Nouveau compte${bank ? ` «\u00a0${bank}\u00a0»` : ""}`,
          },
        },
      },
    },
  });
}

/** Closing balance less opening balance and movements, of the first poste where they differ. */
function balanceGap({ operations }: StatementFacts) {
  // Postes lacking an opening or a closing balance drop out here; their lines come back below,
  // with those of the main one.
  const postes = [...groupBy(operations, ({ poste }) => poste).values()].filter(
    (lines) => balancesOf(lines).length === 2,
  );
  // When no poste has both balances, all lines together serve as the main one.
  const [main = operations, ...others] = postes;
  const apart = new Set(others.flat());
  const gaps = [main, ...others].map((lines) => {
    const own = gapOf(lines);
    // Lines that no balances of their own surround may be among those of the main ones.
    const isWhole = lines !== main || own === 0;
    // Say the main poste opens at 100, closes at 170 and has movements of 50: its own gap is 20.
    // If a line of 20 stands in a poste without balances, counting it too brings the gap to 0.
    // Lines of postes with balances of their own stay out, as they would be counted twice.
    return {
      of: others.length > 0 ? ` du poste «\u00a0${lines[0]?.poste}\u00a0»` : "",
      amount: isWhole ? own : gapOf(operations.filter((line) => !apart.has(line))),
    };
  });
  return gaps.find(({ amount }) => amount !== 0);
}

/**
 * Opening 100, movements 50 and -30, closing 125: the gap is 125 - 120 = 5. Without both balances
 * it is zero, so a statement that prints none raises no question.
 */
function gapOf(operations: readonly Operation[]): Cents {
  const [opening, closing] = balancesOf(operations);
  if (!opening || !closing) return noCents;
  const movements = operations.filter(({ type }) => type === "movement");
  return subtract(
    closing.printed,
    add(opening.printed, ...movements.map(({ printed }) => printed)),
  );
}

/**
 * Gives both balances or nothing, never one alone; the length test in `balanceGap` counts on that.
 */
function balancesOf(operations: readonly Operation[]) {
  const { opening, closing } = balancesIn(operations);
  return opening && closing ? [opening, closing] : [];
}
