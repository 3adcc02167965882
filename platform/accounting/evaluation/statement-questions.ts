import { type Doubled, toldTwice } from "../made-records/doubled-movements";
import { newAccount } from "../made-records/statement-account";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Operation, StatementFacts } from "../pieces/facts";
import { isOfService } from "../records/bank-texts";
import { formatDay } from "../records/days";
import { groupBy } from "../records/group";
import { abs, add, type Cents, formatAmount, noCents, subtract } from "../records/money";
import { outerBalances } from "../records/statement-balances";
import { type FormerBalance, formerBalanceQuestions } from "./former-balance";

/** Another statement, with the account and the days that it tells. */
export interface TwinStatement {
  readonly id: string;
  readonly span: string;
}

/** Where a statement belongs. */
export interface StatementPlace {
  readonly accountId: string | undefined;
  /** Another statement of the same days. */
  readonly twin: TwinStatement | undefined;
  /** Movements that another one tells too. */
  readonly doubled: Doubled;
  readonly former: FormerBalance | undefined;
}

const reject = { value: "reject", label: "Écarter ce relevé" };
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
  if (place.twin) {
    questions.push(
      raise("bank_statement_duplicate", "Un autre relevé couvre déjà ces jours pour ce compte.", {
        about: [place.twin.id, place.twin.span],
        details: { context: { other_document_id: place.twin.id } },
        // Where nothing stands on both, it may be that of a card or a savings account.
        ...(place.doubled.size > 0 ? choices(reject, keep) : choices(keep, reject)),
      }),
    );
  }
  const doubled = [...place.doubled];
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
            display: doubled.map(([{ date, label, amount }, known]) => ({
              label: date ? formatDay(date) : "",
              value: `${label} (${formatAmount(amount)})${known === label ? "" : `, déjà «\u00a0${known}\u00a0»`}`,
            })),
          },
          ...choices({ value: "drop", label: "Ne les compter qu’une fois" }, keep),
        },
      ),
    );
  }
  if (!place.accountId) {
    questions.push(
      raise(
        "iban_missing",
        "Ce relevé n’a pas d’IBAN valable et aucun compte bancaire ne lui correspond.",
        {
          // Whoever wants to choose again has not answered this.
          about: ["account"],
          details: { targets: [["iban"]] },
          resolution_schema: {
            layout: "fields",
            // A wallet has no IBAN, and is none of the bank's accounts.
            ...(isOfService(facts.bank ?? "") && { prefill: { bank_account_id: newAccount } }),
            fields: {
              bank_account_id: {
                type: "string",
                label: "Compte bancaire",
                required: true,
                besides: {
                  value: newAccount,
                  label: `Nouveau compte${facts.bank ? ` «\u00a0${facts.bank}\u00a0»` : ""}`,
                },
              },
            },
          },
        },
      ),
    );
  }
  return questions;
}

/** Closing balance less opening balance and movements, of the first poste where they differ. */
function balanceGap({ operations }: StatementFacts) {
  const postes = [...groupBy(operations, ({ poste }) => poste).values()].filter(
    (lines) => balancesOf(lines).length === 2,
  );
  const [main = operations, ...others] = postes;
  const apart = new Set(others.flat());
  const gaps = [main, ...others].map((lines) => {
    const own = gapOf(lines);
    // Lines that no balances of their own surround may be among those of the main ones.
    const isWhole = lines !== main || own === 0;
    return {
      of: others.length > 0 ? ` du poste «\u00a0${lines[0]?.poste}\u00a0»` : "",
      amount: isWhole ? own : gapOf(operations.filter((line) => !apart.has(line))),
    };
  });
  return gaps.find(({ amount }) => amount !== 0);
}

function gapOf(operations: readonly Operation[]): Cents {
  const [opening, closing] = balancesOf(operations);
  if (!opening || !closing) return noCents;
  const movements = operations.filter(({ type }) => type === "movement");
  return subtract(
    closing.printed,
    add(opening.printed, ...movements.map(({ printed }) => printed)),
  );
}

function balancesOf(operations: readonly Operation[]) {
  const { opening, closing } = outerBalances(operations.filter(({ type }) => type === "balance"));
  return opening && closing ? [opening, closing] : [];
}
