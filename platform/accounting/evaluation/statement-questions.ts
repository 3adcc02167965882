import { choices, type Raised, raise } from "../pieces/blocking";
import type { Operation, StatementFacts } from "../pieces/facts";
import { formatDay } from "../records/days";
import { add, type Cents, formatAmount, noCents, subtract } from "../records/money";
import { mainPoste, outerBalances } from "../records/statement-balances";

/** Where a statement belongs. */
export interface StatementPlace {
  readonly accountId: string | undefined;
  /** Another statement of the same days. */
  readonly twin: string | undefined;
  /** Movements that another one tells too. */
  readonly doubled: readonly Operation[];
}

/** Open questions on what was read from a statement. */
export function statementDataQuestions(facts: StatementFacts, place: StatementPlace): Raised[] {
  const questions: Raised[] = [];
  const gap = balanceGap(facts);
  if (gap) {
    questions.push(
      raise(
        "balance_mismatch",
        `Le solde final${gap.of} diffère de ${formatAmount(Math.abs(gap.amount) as Cents)} du solde initial augmenté des mouvements.`,
        { details: { targets: [["operations"]] } },
      ),
    );
  }
  if (place.twin) {
    questions.push(
      raise("bank_statement_duplicate", "Un autre relevé couvre déjà ces jours pour ce compte.", {
        details: { context: { other_document_id: place.twin } },
        ...choices(
          { value: "reject", label: "Écarter ce relevé" },
          { value: "keep", label: "Garder les deux" },
        ),
      }),
    );
  }
  const { doubled } = place;
  if (doubled.length > 0 && !place.twin) {
    questions.push(
      raise(
        "duplicate_suspect",
        doubled.length > 1
          ? `${doubled.length} mouvements figurent déjà sur un autre relevé de ce compte.`
          : "Un mouvement figure déjà sur un autre relevé de ce compte.",
        {
          details: {
            display: doubled.map(({ date, label, amount }) => ({
              label: date ? formatDay(date) : "",
              value: `${label} (${formatAmount(amount)})`,
            })),
          },
          ...choices(
            { value: "drop", label: "Ne les compter qu’une fois" },
            { value: "keep", label: "Garder les deux" },
          ),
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
          details: { targets: [["iban"]] },
          resolution_schema: {
            layout: "fields",
            fields: {
              bank_account_id: { type: "string", label: "Compte bancaire", required: true },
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
  const postes = [...new Set(operations.map(posteOf))]
    .map((poste) => operations.filter((line) => posteOf(line) === poste))
    .filter((poste) => balancesOf(poste).length === 2);
  // Lines that no balances of their own surround are among those of the main ones.
  const [main = operations, ...others] = postes;
  const apart = new Set(others.flat());
  const gaps = [main, ...others].map((poste) => {
    const [opening, closing] = balancesOf(poste);
    if (!opening || !closing) return { of: "", amount: noCents };
    const lines = poste === main ? operations.filter((line) => !apart.has(line)) : poste;
    const movements = lines.filter(({ type }) => type === "movement");
    const expected = add(opening.printed, ...movements.map(({ printed }) => printed));
    return {
      of: others.length > 0 ? ` du poste «\u00a0${posteOf(closing)}\u00a0»` : "",
      amount: subtract(closing.printed, expected),
    };
  });
  return gaps.find(({ amount }) => amount !== 0);
}

const posteOf = ({ item = mainPoste }: Operation) => item;

function balancesOf(operations: readonly Operation[]) {
  const { opening, closing } = outerBalances(operations.filter(({ type }) => type === "balance"));
  return opening && closing ? [opening, closing] : [];
}
