import { isGoodsSold, isServiceSold } from "../core/accounts";
import type { Reader } from "../core/database";
import { isReversed } from "../core/reversed";
import type { Section } from "../printing/document";
import { type Day, formatDay } from "../records/days";
import {
  abs,
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  subtract,
  toCents,
  total,
} from "../records/money";
import { monthLabel } from "../records/months";
import { amountIn, loadCells } from "./cells";
import { paidBeyond } from "./paid-beyond";
import { salesAcross } from "./regime-change";
import { namesOf } from "./remark";

const text = (text: string): Section => ({ kind: "paragraph", text });

type Row = readonly [label: string, amount: Cents];

const amounts = (title: string, rows: readonly Row[], sum?: Row): Section => ({
  kind: "table",
  columns: [
    { label: title, align: "left" },
    { label: "Montant", align: "right" },
  ],
  rows: [
    ...rows
      .filter(([, amount]) => amount !== 0)
      .map(([label, amount]) => ({ cells: [label, formatAmount(amount)] })),
    ...(sum ? [{ style: "total", cells: [sum[0], formatAmount(sum[1])] } as const] : []),
  ],
});

/** Where the company pays no tax itself, its whole profit is its owners' income, whatever they took out. */
export async function ownersProfit(
  tx: Reader,
  periodId: string,
  form: "2058A" | "2033B",
): Promise<Section[]> {
  const settings = await tx.first<{ activity: string; until: Day }>(
    `SELECT categorie_activite AS activity, end_date AS until FROM period, settings_on(end_date) WHERE period.id = $1`,
    [periodId],
  );
  const activity = settings?.activity;
  const [profit = "", loss = ""] = form === "2058A" ? ["XN", "XO"] : ["370", "372"];
  const cells = await loadCells(tx, periodId, [form]);
  const [won, lost] = [toCents(amountIn(cells, profit)), toCents(-amountIn(cells, loss))];
  const result = add(won, lost);
  const isLoss = result < 0;
  const place = `(${form}, case ${isLoss ? loss : profit})`;
  if (activity !== "SCI" && activity !== "BNC") {
    return [
      text(
        "Résultat fiscal de l’exercice, imposé au nom de l’exploitant ou des associés, chacun pour sa part. Il se reporte sur la déclaration de revenus complémentaire (2042 C PRO), quelles que soient les sommes prélevées.",
      ),
      amounts("Résultat", [[`${isLoss ? "Déficit" : "Bénéfice"} ${place}`, abs(result)]]),
    ];
  }
  const { sales, costs, depreciation } = await untilPaid(tx, periodId);
  const works = activity === "SCI" ? await worksPaid(tx, periodId) : noCents;
  const deeds = activity === "SCI" ? await purchaseDeeds(tx, periodId) : noCents;
  const beyond = settings ? await paidBeyond(tx, settings.until) : [];
  const toGiveBack =
    beyond.length > 0
      ? [
          text(
            `Ce que des clients ont payé de plus que leurs factures y compte (${namesOf(beyond)}\u00a0: ${formatAmount(total(beyond.map(({ amount }) => amount)))}). Retirez-en ce que vous leur rendez.`,
          ),
        ]
      : [];
  const rows: readonly Row[] = [
    [`Résultat d’après les comptes ${place}`, result],
    ...(activity === "SCI"
      ? ([
          ["Amortissements, que les loyers ne déduisent pas", depreciation],
          ["Frais d’actes de l’achat d’un immeuble, qui s’ajoutent à son prix", deeds],
          ["Travaux au registre des immobilisations, payés dans l’année", negate(works)],
        ] as const)
      : []),
    [
      sales < 0
        ? "Recettes pas encore encaissées"
        : "Recettes d’une autre année, encaissées dans celle-ci",
      sales,
    ],
    [costs < 0 ? "Dépenses d’avant, payées depuis" : "Dépenses pas encore payées", costs],
  ];
  const income = add(...rows.map(([, amount]) => amount));
  return activity === "SCI"
    ? [
        text(
          "Les loyers sont imposés au nom des associés, chacun pour sa part, une fois encaissés et sans déduire d’amortissement. Cette part se reporte du formulaire 2072 de la société sur la déclaration de revenus fonciers (2044).",
        ),
        amounts("Revenu", rows, ["Loyers encaissés, moins les charges payées", income]),
        ...(works > 0
          ? [
              text(
                "Les travaux d’un logement loué se déduisent en entier l’année de leur paiement. Rajoutez-les au revenu s’ils agrandissent le bâtiment, ou améliorent un local professionnel.",
              ),
            ]
          : []),
        ...(deeds > 0
          ? [
              text(
                "Retirez du revenu les frais d’actes qui ne viennent pas de l’achat, comme ceux d’une procédure contre un locataire.",
              ),
            ]
          : []),
        ...toGiveBack,
      ]
    : [
        text(
          "Une activité libérale est imposée sur ce qu’elle a encaissé, moins ce qu’elle a payé, quelles que soient les sommes prélevées. Ce montant se reporte de la déclaration 2035 sur la déclaration de revenus complémentaire (2042 C PRO).",
        ),
        amounts("Revenu", rows, ["Recettes encaissées, moins les dépenses payées", income]),
        ...toGiveBack,
      ];
}

/** A notary's duties and fees are no cost of letting, in a year in which land or a building was bought. */
export async function purchaseDeeds(tx: Reader, periodId: string): Promise<Cents> {
  const deeds = await tx.first<{ paid: number | null }>(
    `WITH line AS MATERIALIZED (SELECT * FROM form_lines($1, true))
     SELECT sum(movement) AS paid FROM line
     WHERE account_code LIKE '6227%'
       AND EXISTS (SELECT FROM line WHERE account_code ~ '^21(1|3($|[^5]))' AND movement > 0)`,
    [periodId],
  );
  return toCents(deeds?.paid ?? 0);
}

/** What was paid in an exercise for works that are written off in the books: bathrooms, boilers, gardens. */
async function worksPaid(tx: Reader, periodId: string): Promise<Cents> {
  const works = await tx.first<{ paid: number | null }>(
    `SELECT sum((debit - credit) * payment.amount / document.amount) AS paid
     FROM period JOIN v_doc_payment payment ON true
     JOIN reconciliation_group settled ON settled.id = payment.group_id
     LEFT JOIN bank_transaction txn ON txn.id = txn_id
     JOIN document ON document.id = payment.doc_id AND document.amount > 0
     JOIN journal_entry_header header ON source_doc_id = document.id AND journal_code = 'AC'
       AND header.decision = 'APPROVED' AND NOT ${isReversed("header.id")}
     JOIN journal_entry_line line ON line.header_id = header.id AND account_code ~ '^(212|2135|215|2181)'
     WHERE period.id = $1 AND coalesce(value_date, header.entry_date) BETWEEN start_date AND end_date`,
    [periodId],
  );
  return toCents(works?.paid ?? 0);
}

/** The smallest businesses are taxed on what came in without its VAT, whatever they spent. */
export async function takings(tx: Reader, periodId: string): Promise<Section[]> {
  const { sold, sales, goods, services } = await untilPaid(tx, periodId);
  const received = add(sold, sales);
  // What no piece tells apart is mostly work, but for a shop.
  const ofGoods = services === 0 && goods !== 0 ? received : goods;
  const { since = "", taxed_twice = 0 } = (await salesAcross(tx, periodId)) ?? {};
  const begun = await booksBeganIn(tx, periodId);
  return [
    text(
      "Au régime micro, les recettes encaissées dans l’année se déclarent sans leur TVA et sans déduire de charges\u00a0: l’administration applique elle-même un abattement, qui dépend de leur nature. Elles se reportent sur la déclaration de revenus complémentaire (2042 C PRO).",
    ),
    amounts("Recettes encaissées", [
      ["Ventes de marchandises", ofGoods],
      ["Prestations de services", subtract(received, ofGoods)],
    ]),
    // Statements of the year may be missing.
    ...(sales < 0
      ? [
          text(
            `Ventes facturées dont le règlement n’est pas connu ici\u00a0: ${formatAmount(abs(sales))}. Elles ne sont pas comptées\u00a0: ajoutez ce que vous en avez reçu dans l’année.`,
          ),
        ]
      : []),
    ...(begun
      ? [
          text(
            `Les comptes commencent ici en ${monthLabel(begun)}\u00a0: ajoutez les recettes encaissées avant, depuis le début de l’année.`,
          ),
        ]
      : []),
    ...(taxed_twice > 0
      ? [
          text(
            `${formatAmount(toCents(taxed_twice))} de ces recettes viennent de ventes facturées avant le ${formatDay(since)}, déjà imposées au régime réel\u00a0: retirez-les de ce que vous déclarez.`,
          ),
        ]
      : []),
  ];
}

/** The month in which the books of a company begin that is older, unless that is the first one of the period. */
async function booksBeganIn(tx: Reader, periodId: string): Promise<Day | undefined> {
  const found = await tx.first<{ day: Day }>(
    `SELECT day FROM period CROSS JOIN LATERAL (
       SELECT date_trunc('month', min(entry_date))::date AS day FROM journal_entry_header
       WHERE decision = 'APPROVED') AS first
     WHERE id = $1 AND day > start_date AND day <= end_date
       AND day > (SELECT creation_date FROM company)`,
    [periodId],
  );
  return found?.day;
}

/** In SQL: what customers had paid twice until a day, and got back after it. It never was income. */
const returnedAfter = (day: string) => `
  SELECT coalesce(sum(least(received - billed, given_back)), 0) AS returned FROM (
    SELECT document.amount AS billed, sum(payment.amount) FILTER (WHERE value_date <= ${day}) AS received,
      -sum(payment.amount) FILTER (WHERE value_date > ${day} AND payment.amount < 0) AS given_back
    FROM v_doc_payment payment JOIN document ON document.id = doc_id AND nature = 'FACTURE_CLIENT'
    JOIN reconciliation_group settled ON settled.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
    GROUP BY document.id) AS sale
  WHERE received > billed AND given_back > 0`;

/**
 * What makes of a result, which counts what was billed, one that counts what was paid: 3 000 less for an invoice
 * that waits, 3 000 more in the year of its payment. VAT is left out on both sides.
 */
async function untilPaid(tx: Reader, periodId: string) {
  const sums = await tx.first<Record<Sum, number>>(
    `WITH line AS (
       -- A payout may be a sale less what its payer billed: that was spent, and received before. VAT that fell due
       -- with both leaves 4458 on the credit side for his bill.
       SELECT line.*, entry_date, CASE left(account_code, 2) WHEN '41' THEN true WHEN '40' THEN false
         ELSE bool_or(account_code ~ '^(41|487|70)') OVER entry
           AND NOT (account_code LIKE '4458%' AND balance < 0 AND bool_or(account_code LIKE '40%') OVER entry)
         END AS of_sale
       FROM form_lines($1, true) line JOIN journal_entry_header header ON header.id = header_id
       WINDOW entry AS (PARTITION BY header_id)
     ),
     -- Parts of bills that wait for their money, those of former years below zero once they were paid.
     waiting AS (
       SELECT account_code, of_sale, part * (CASE WHEN entry_date >= start_date THEN 1 ELSE 0 END
         - coalesce(paid, 0) / nullif(document.amount, 0)) AS amount
       FROM period JOIN journal_entry_header header ON entry_date <= end_date
         AND journal_code IN ('AC', 'VE') AND decision = 'APPROVED' AND NOT ${isReversed("header.id")}
       JOIN document ON document.id = source_doc_id
       CROSS JOIN LATERAL (
         SELECT account_code, debit - credit AS part,
           bool_or(account_code LIKE '41%') OVER () AS of_sale,
           bool_or(account_code ~ '^4(01|1)') OVER () AS is_counted
         FROM journal_entry_line WHERE header_id = header.id) AS billed
       CROSS JOIN LATERAL (
         SELECT sum(payment.amount) AS paid FROM v_doc_payment payment
         JOIN reconciliation_group settled ON settled.id = group_id
         LEFT JOIN bank_transaction txn ON txn.id = txn_id
         WHERE doc_id = document.id AND coalesce(value_date, entry_date)
           BETWEEN start_date AND end_date) AS payments
       WHERE period.id = $1 AND is_counted AND account_code ~ '^([12]|445[267]|70|757)'
         AND (entry_date >= start_date OR paid <> 0)
     ),
     owed AS (
       SELECT of_sale, balance AS amount FROM line, period
       WHERE period.id = $1 AND NOT (opening <> 0 AND entry_date = start_date)
         -- All that comes between a bill and its money, but for equipment, which is written off.
         AND account_code ~ '^(1688|3|40[1389]|41|42|43|4421|4458|44[78]|468|48[67])'
       UNION ALL
       -- VAT on goods is due with their delivery, the price of sold equipment counts apart, and a tenant's deposit
       -- (165) never was income.
       SELECT of_sale, amount FROM waiting WHERE account_code !~ '^70'
       UNION ALL
       SELECT true, CASE turn WHEN end_date THEN returned ELSE -returned END
       FROM period CROSS JOIN LATERAL (VALUES (start_date - 1), (end_date)) AS year (turn)
       CROSS JOIN LATERAL (${returnedAfter("turn")}) AS excess WHERE period.id = $1
     )
     SELECT
       (SELECT -sum(amount) FROM owed WHERE of_sale) AS sales,
       (SELECT -sum(amount) FROM owed WHERE NOT of_sale) AS costs,
       (SELECT sum(amount) FROM waiting WHERE ${isGoodsSold("account_code")}) AS goods_waiting,
       (SELECT sum(amount) FROM waiting WHERE ${isServiceSold("account_code")}) AS services_waiting,
       -- What a customer never paid was no income.
       -sum(movement) FILTER (WHERE is_turnover(account_code) OR account_code LIKE '654%') AS sold,
       -sum(movement) FILTER (WHERE ${isGoodsSold("account_code")}) AS goods,
       -sum(movement) FILTER (WHERE ${isServiceSold("account_code")} OR account_code LIKE '752%') AS services,
       sum(movement) FILTER (WHERE account_code ~ '^68[17]1') AS depreciation
     FROM line`,
    [periodId],
  );
  const sum = (name: Sum) => toCents(sums?.[name] ?? 0);
  return {
    sold: sum("sold"),
    sales: sum("sales"),
    costs: sum("costs"),
    goods: add(sum("goods"), sum("goods_waiting")),
    services: add(sum("services"), sum("services_waiting")),
    depreciation: sum("depreciation"),
  };
}

type Sum =
  `${"goods" | "services"}${"" | "_waiting"}` | "sold" | "sales" | "costs" | "depreciation";
