/*
 * Builds the printable sections that tell a company's owners or managers what to declare as
 * personal income for an exercise. The path depends on who is taxed and how: accounts of pay and
 * dividends by calendar year, takings under the micro regime, or the profit read from the cells of
 * the filed form. For the activities SCI and BNC that profit is then moved from what was billed to
 * what was paid, with corrections from untilPaid. Amounts stay signed cents until they are
 * printed, so a table's total is a plain sum of its rows.
 */
import type { Reader } from "../core/database";
import type { AnnualRegime } from "../periods/missing-work";
import { companyOn, loadCompany } from "../pieces/company-facts";
import { paragraph, paragraphs, type Section } from "../printing/document";
import { type Day, formatDay } from "../records/days";
import {
  abs,
  add,
  type Cents,
  formatAmount,
  negate,
  subtract,
  toCents,
  total,
} from "../records/money";
import { monthLabel } from "../records/months";
import { inEuros } from "../records/texts";
import { amountIn, loadCells } from "./cells";
import type { Filing } from "./filing";
import { paidBeyond } from "./paid-beyond";
import { salesAcross } from "./regime-change";
import { namesOf, type Remark } from "./remark";
import { purchaseDeeds, untilPaid, worksPaid } from "./until-paid";

/**
 * The amount is signed: a total adds rows as they stand, so whatever lowers the income has to come
 * in negative already.
 */
type Row = readonly [label: string, amount: Cents];

/** `sum` is what they come to, if that is told. */
const amounts = (title: string, rows: readonly Row[], sum?: string): Section => ({
  kind: "table",
  columns: [
    { label: title, align: "left" },
    { label: "Montant", align: "right" },
  ],
  rows: [
    ...rows
      .filter(([, amount]) => amount !== 0)
      .map(([label, amount]) => ({ cells: [label, formatAmount(amount)] })),
    ...(sum
      ? [
          {
            style: "total",
            cells: [sum, formatAmount(add(...rows.map(([, amount]) => amount)))],
          } as const,
        ]
      : []),
  ],
});

/** What an exercise means for the income of whoever owns or manages the company. */
export async function ownersIncome(
  tx: Reader,
  { period_id, end_date }: Pick<Filing, "period_id" | "end_date">,
): Promise<Section[]> {
  // The facts are taken on the last day of the exercise, so a later change of tax regime doesn't
  // alter an older document. If no company is found, the path is that of one that pays its own
  // tax. The year is that of the closing: an exercise ending on 2024-06-30 gives "2024".
  const company = companyOn(await loadCompany(tx), end_date);
  if (!company?.paysIncomeTax) return directorsIncome(tx, end_date.slice(0, 4));
  // Whatever is neither "MICRO" nor "RN", null included, is read from form 2033B.
  const regime = await annualReturn(tx, period_id);
  return regime === "MICRO"
    ? takings(tx, period_id)
    : ownersProfit(tx, period_id, regime === "RN" ? "2058A" : "2033B");
}

/** How the company declares the result of an exercise. */
export async function annualReturn(
  tx: Reader,
  periodId: string,
): Promise<AnnualRegime["annual_return"]> {
  // Null stands both for a period that isn't found and for one whose settings name no regime.
  return (await annualRegime(tx, periodId))?.annual_return ?? null;
}

/**
 * The settings are those in force on the period's last day. Callers have to expect no row for an
 * unknown id.
 */
export const annualRegime = (tx: Reader, periodId: string) =>
  tx.first<AnnualRegime>(
    `SELECT regime_fiscal AS annual_return, regime_imposition = 'IS' AS corporate_tax
     FROM period, settings_on(end_date) WHERE period.id = $1`,
    [periodId],
  );

/** People declare by calendar years, whenever their company closes. */
async function directorsIncome(tx: Reader, year: string): Promise<Section[]> {
  // The database's clock decides, and a row comes back just for the current year. That row's mere
  // presence is the answer, and it brings the note to prepare the document again in January.
  const today = await tx.first("SELECT 1 WHERE extract(year FROM current_date) = $1", [year]);
  const isRunning = today !== undefined;
  // An exercise that doesn't follow the calendar touches two years, so both that cover the year
  // are read and the entry date then picks the lines. For 2024, the exercises July 2023 to June
  // 2024 and July 2024 to June 2025 both match, but an entry of October 2023 is dropped. On
  // accounts 457 negative movements count as zero, so that a decided dividend doesn't cancel its
  // own payment. Accounts that come to zero are left out.
  const accounts = await tx.all<{ label: string; amount: number }>(
    `SELECT account_code || ' ' || account.label AS label, sum(paid) AS amount
     FROM period exercise CROSS JOIN form_lines(exercise.id, false) line
     JOIN journal_entry_header header ON header.id = header_id
     JOIN ref_account account ON code = account_code,
     -- Dividends are income once they are paid, not when they are decided.
     LATERAL (SELECT CASE WHEN account_code LIKE '457%' THEN greatest(movement, 0)
       ELSE movement END AS paid) AS income
     WHERE type = 'EXERCICE' AND $1 BETWEEN extract(year FROM start_date) AND extract(year FROM end_date)
       AND account_code ~ '^(641|644|646|457)' AND extract(year FROM entry_date) = $1
     GROUP BY account_code, account.label HAVING sum(paid) <> 0 ORDER BY account_code`,
    [year],
  );
  // With no account found, the table still follows the sentence that says so, without rows.
  return [
    paragraph(
      `Rémunérations et dividendes comptabilisés en ${year}, salaires du personnel compris. Seule la part versée au dirigeant est à déclarer, avec les montants de ses bulletins de paie.`,
    ),
    ...paragraphs(
      accounts.length === 0 && "Aucune somme n’est comptabilisée.",
      isRunning &&
        `L’année ${year} n’est pas terminée\u00a0: préparez ce document à nouveau en janvier.`,
    ),
    {
      kind: "table",
      columns: [
        { label: "Compte", align: "left" },
        { label: "Montant", align: "right" },
      ],
      rows: accounts.map(({ label, amount }) => ({ cells: [label, inEuros(amount)] })),
    },
  ];
}

/** Where the company pays no tax itself, its whole profit is its owners' income, whatever they took out. */
async function ownersProfit(
  tx: Reader,
  periodId: string,
  form: "2058A" | "2033B",
): Promise<Section[]> {
  // The activity is read as of the period's end, and that same day later limits which surplus
  // payments are told.
  const settings = await tx.first<{ activity: string; until: Day }>(
    `SELECT categorie_activite AS activity, end_date AS until FROM period, settings_on(end_date) WHERE period.id = $1`,
    [periodId],
  );
  // Each form has one case for a profit and another for a loss. The empty defaults just satisfy
  // the type checker, as both lists hold two codes.
  const [profit = "", loss = ""] = form === "2058A" ? ["XN", "XO"] : ["370", "372"];
  const cells = await loadCells(tx, periodId, [form]);
  // The loss case holds a positive figure, so it is negated before adding: a profit of 0 and a
  // loss of 3,000 give a result of -3,000.
  const [won, lost] = [toCents(amountIn(cells, profit)), toCents(-amountIn(cells, loss))];
  const result = add(won, lost);
  // A result of exactly zero counts as a profit and cites the profit case.
  const isLoss = result < 0;
  const place = `(${form}, case ${isLoss ? loss : profit})`;
  // This row keeps its sign, because the tables for SCI and BNC go on adding corrections to it.
  const told: Row = [`Résultat d’après les comptes ${place}`, result];
  // If no settings are found, the activity is undefined and the default applies, which is why the
  // two named cases can read settings.until without a check.
  switch (settings?.activity) {
    case "SCI":
      return [
        ...(await rentsReceived(tx, periodId, told)),
        ...paragraphs(await paidTooMuch(tx, settings.until)),
      ];
    case "BNC":
      return [
        ...(await feesReceived(tx, periodId, told)),
        ...paragraphs(await paidTooMuch(tx, settings.until)),
      ];
    // Here the result is told without corrections for payment dates. The word for profit or loss
    // carries the sign, so the amount is printed as an absolute value. A zero result leaves the
    // table without rows, since amounts drops zeros and no total is asked for.
    default:
      return [
        paragraph(
          "Résultat fiscal de l’exercice, imposé au nom de l’exploitant ou des associés, chacun pour sa part. Il se reporte sur la déclaration de revenus complémentaire (2042 C PRO), quelles que soient les sommes prélevées.",
        ),
        amounts("Résultat", [[`${isLoss ? "Déficit" : "Bénéfice"} ${place}`, abs(result)]]),
      ];
  }
}

/**
 * Starts from the booked result and undoes what rents may not deduct, then deducts works that the
 * books had spread as assets.
 */
async function rentsReceived(tx: Reader, periodId: string, result: Row): Promise<Section[]> {
  const paid = await untilPaid(tx, periodId);
  const works = await worksPaid(tx, periodId);
  const deeds = await purchaseDeeds(tx, periodId);
  // With a result of 5,000, depreciation of 3,000, works of 2,000 and 500 of rents not yet
  // received, the total is 5,000 + 3,000 - 2,000 - 500 = 5,500. Deeds of zero show no row.
  const rows: readonly Row[] = [
    result,
    ["Amortissements, que les loyers ne déduisent pas", paid.depreciation],
    ["Frais d’actes de l’achat d’un immeuble, qui s’ajoutent à son prix", deeds],
    ["Travaux au registre des immobilisations, payés dans l’année", negate(works)],
    ...ofOtherYears(paid),
  ];
  return [
    paragraph(
      "Les loyers sont imposés au nom des associés, chacun pour sa part, une fois encaissés et sans déduire d’amortissement. Cette part se reporte du formulaire 2072 de la société sur la déclaration de revenus fonciers (2044).",
    ),
    amounts("Revenu", rows, "Loyers encaissés, moins les charges payées"),
    ...paragraphs(
      works > 0 &&
        "Les travaux d’un logement loué se déduisent en entier l’année de leur paiement. Rajoutez-les au revenu s’ils agrandissent le bâtiment, ou améliorent un local professionnel.",
      deeds > 0 &&
        "Retirez du revenu les frais d’actes qui ne viennent pas de l’achat, comme ceux d’une procédure contre un locataire.",
    ),
  ];
}

async function feesReceived(tx: Reader, periodId: string, result: Row): Promise<Section[]> {
  // Unlike for rents, depreciation isn't added back here: just the two corrections for payment
  // dates follow the result.
  const rows = [result, ...ofOtherYears(await untilPaid(tx, periodId))];
  return [
    paragraph(
      "Une activité libérale est imposée sur ce qu’elle a encaissé, moins ce qu’elle a payé, quelles que soient les sommes prélevées. Ce montant se reporte de la déclaration 2035 sur la déclaration de revenus complémentaire (2042 C PRO).",
    ),
    amounts("Revenu", rows, "Recettes encaissées, moins les dépenses payées"),
    paragraph(
      "Les dépenses y comptent en entier. Rajoutez au revenu la part privée de ce qui vous sert aussi à titre personnel (voiture, téléphone, logement), si les comptes ne l’ont pas déjà retirée.",
    ),
  ];
}

/**
 * The sign chooses the label. An invoice of 1,200 still unpaid gives sales of -1,200 and lowers
 * the income, while a bill of 300 still unpaid gives costs of 300 and raises it again. A zero gets
 * the second label of its pair, which doesn't show because amounts filters that row out.
 */
const ofOtherYears = ({ sales, costs }: { sales: Cents; costs: Cents }): readonly Row[] => [
  [
    sales < 0
      ? "Recettes pas encore encaissées"
      : "Recettes d’une autre année, encaissées dans celle-ci",
    sales,
  ],
  [costs < 0 ? "Dépenses d’avant, payées depuis" : "Dépenses pas encore payées", costs],
];

/**
 * Surpluses of tills, awaited ones and given-up ones are all counted here, although
 * paidBeyondRemark leaves them out. Without a surplus the result is false, which paragraphs takes
 * as nothing to print.
 */
async function paidTooMuch(tx: Reader, until: Day): Promise<Remark> {
  const beyond = await paidBeyond(tx, until);
  const sum = formatAmount(total(beyond.map(({ amount }) => amount)));
  return (
    beyond.length > 0 &&
    `Ce que des clients ont payé de plus que leurs factures y compte (${namesOf(beyond)}\u00a0: ${sum}). Retirez-en ce que vous leur rendez.`
  );
}

/** The smallest businesses are taxed on what came in without its VAT, whatever they spent. */
export async function takings(tx: Reader, periodId: string): Promise<Section[]> {
  const { sold, sales, goods, services } = await untilPaid(tx, periodId);
  // Sales is a signed correction: 10,000 sold with -1,500 not yet received makes 8,500. With goods
  // of 3,000 and some services, the second row shows the remaining 5,500, so both rows add up to
  // what was received even if some of it has no known kind.
  const received = add(sold, sales);
  // What no piece tells apart is mostly work, but for a shop.
  const ofGoods = services === 0 && goods !== 0 ? received : goods;
  // Without a change of regime the defaults leave taxed_twice at 0, so the empty date isn't
  // formatted.
  const { since = "", taxed_twice = 0 } = (await salesAcross(tx, periodId)) ?? {};
  const { begun, until, unbilled } = await yearOf(tx, periodId);
  return [
    paragraph(
      "Au régime micro, les recettes encaissées dans l’année se déclarent sans leur TVA et sans déduire de charges\u00a0: l’administration applique elle-même un abattement, qui dépend de leur nature. Elles se reportent sur la déclaration de revenus complémentaire (2042 C PRO), dans des cases à part si vous avez choisi le versement libératoire.",
    ),
    amounts("Recettes encaissées", [
      ["Ventes de marchandises", ofGoods],
      ["Prestations de services", subtract(received, ofGoods)],
    ]),
    ...paragraphs(
      // Only their owner knows what these were, and another share of each kind is taxed.
      unbilled > 0 &&
        goods !== 0 &&
        services !== 0 &&
        `${formatAmount(toCents(unbilled))} viennent de ventes d’avant ces comptes et sont comptés en prestations de services\u00a0: déplacez ce qui vient de marchandises.`,
      await paidTooMuch(tx, until),
      // Statements of the year may be missing.
      sales < 0 &&
        `Ventes facturées dont le règlement n’est pas connu ici\u00a0: ${formatAmount(abs(sales))}. Elles ne sont pas comptées\u00a0: ajoutez ce que vous en avez reçu dans l’année.`,
      begun !== null &&
        `Les comptes commencent ici en ${monthLabel(begun)}\u00a0: ajoutez les recettes encaissées avant, depuis le début de l’année, s’il y en a eu.`,
      taxed_twice > 0 &&
        `${formatAmount(toCents(taxed_twice))} de ces recettes viennent de ventes facturées avant le ${formatDay(since)}, déjà imposées au régime réel\u00a0: retirez-les de ce que vous déclarez.`,
    ),
  ];
}

interface MicroYear {
  /** The month in which the books of an older company begin, unless that is its first one. */
  readonly begun: Day | null;
  /**
   * Last day of the exercise, up to which customers' surplus payments are looked for.
   */
  readonly until: Day;
  /** Euros that came in for sales of before the books. */
  readonly unbilled: number;
}

async function yearOf(tx: Reader, periodId: string): Promise<MicroYear> {
  // The first approved entry is taken back to the first of its month. In an exercise from 1
  // January, a first entry on 17 April gives 1 April and is told, but one on 17 January gives 1
  // January, which isn't after the start, and yields null. A company created on 10 April gets null
  // for April too. Unbilled adds up just incoming movements, by their bank date within the
  // exercise.
  const found = await tx.first<MicroYear>(
    `SELECT end_date AS until, CASE WHEN day > start_date AND day <= end_date
         AND day > (SELECT creation_date FROM company) THEN day END AS begun,
       (SELECT coalesce(sum(item.amount), 0) FROM reconciliation_item item
        JOIN reconciliation_group settled ON settled.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
        WHERE item.metadata->>'direct_category' = 'avant_reprise' AND txn.amount > 0
          AND value_date BETWEEN start_date AND end_date) AS unbilled
     FROM period CROSS JOIN LATERAL (
       SELECT date_trunc('month', min(entry_date))::date AS day FROM journal_entry_header
       WHERE decision = 'APPROVED') AS first
     WHERE id = $1`,
    [periodId],
  );
  // Both subqueries are aggregates and give a row even for empty books, so this throws for an
  // unknown period id, not for missing entries.
  if (!found) throw new Error("A return has its exercise");
  return found;
}
