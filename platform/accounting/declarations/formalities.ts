import type { Reader } from "../core/database";
import { loadLaw } from "../core/law";
import { companyOn, loadCompany } from "../pieces/company-facts";
import type { Section } from "../printing/document";
import type { FiscalSettingsRecord } from "../records/company";
import { formatAmount, toCents, total } from "../records/money";
import { loadCells } from "./cells";
import type { Filing } from "./filing";
import { ownersProfit, purchaseDeeds, takings } from "./owners-income";
import { printForm } from "./printed-form";

interface Recipient {
  /** None where opening balances hold a sum without saying whose it was. */
  readonly name: string | null;
  readonly number: string | null;
  readonly amount: number;
}

/** The proof of a formality: what the books know of it, ready to be copied. */
export async function formalitySections(tx: Reader, filing: Filing): Promise<Section[][]> {
  const title: Section = { kind: "heading", level: 1, text: filing.label };
  switch (filing.code) {
    case "DAS2": {
      const limit = (await loadLaw(tx))("undeclared_fees", filing.end_date);
      const paid = await tx.all<Recipient & { readonly is_taken_over: boolean }>(
        `SELECT name, number, amount, is_taken_over FROM fees_paid($1) WHERE amount > 0
         ORDER BY amount DESC, name`,
        [filing.period_id],
      );
      // Who got less since may have got more before.
      const isPart = paid.some(({ is_taken_over }) => is_taken_over);
      return [
        [
          title,
          text(
            isPart
              ? `Honoraires, commissions et courtages payés dans l’exercice. Ceux de vos soldes de départ sont sans leur TVA, et parfois sans nom\u00a0: additionnez ce que chacun a reçu avant et depuis. Sont à déclarer les bénéficiaires de plus de ${euros(limit)} en tout, TVA comprise.`
              : `Honoraires, commissions et courtages payés dans l’exercice, TVA comprise, aux bénéficiaires qui ont reçu plus de ${euros(limit)}.`,
          ),
          ...((await purchaseDeeds(tx, filing.period_id)) > 0
            ? [
                text(
                  "À l’achat d’un immeuble, l’essentiel de ce que reçoit le notaire est fait de droits et de taxes qu’il reverse\u00a0: ne déclarez que ses honoraires, d’après son décompte.",
                ),
              ]
            : []),
          recipients(isPart ? paid : paid.filter(({ amount }) => amount > limit)),
        ],
      ];
    }
    case "DECLOYER":
      return [
        [
          title,
          text("Loyers des locaux professionnels comptabilisés dans l’exercice, par bailleur."),
          recipients(await rentsPaid(tx, filing)),
        ],
      ];
    case "REVENU_DIRIGEANT": {
      const company = companyOn(await loadCompany(tx), filing.end_date);
      if (!company?.paysIncomeTax) {
        return [[title, ...(await directorsIncome(tx, filing.end_date.slice(0, 4)))]];
      }
      const regime = await regimeOf(tx, filing.period_id);
      return [
        [
          title,
          ...(regime === "MICRO"
            ? await takings(tx, filing.period_id)
            : await ownersProfit(tx, filing.period_id, regime === "RN" ? "2058A" : "2033B")),
        ],
      ];
    }
    default:
      return annualAccounts(tx, filing, title);
  }
}

/** People declare by calendar years, whenever their company closes. */
async function directorsIncome(tx: Reader, year: string): Promise<Section[]> {
  const runs = await tx.first("SELECT 1 WHERE extract(year FROM current_date) = $1", [year]);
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
  return [
    text(
      `Rémunérations et dividendes comptabilisés en ${year}, salaires du personnel compris. Seule la part versée au dirigeant est à déclarer, avec les montants de ses bulletins de paie.`,
    ),
    ...(accounts.length === 0 ? [text("Aucune somme n’est comptabilisée.")] : []),
    ...(runs
      ? [
          text(
            `L’année ${year} n’est pas terminée\u00a0: préparez ce document à nouveau en janvier.`,
          ),
        ]
      : []),
    {
      kind: "table",
      columns: [
        { label: "Compte", align: "left" },
        { label: "Montant", align: "right" },
      ],
      rows: accounts.map(({ label, amount }) => ({ cells: [label, euros(amount)] })),
    },
  ];
}

type Regime = FiscalSettingsRecord["regime_fiscal"];

async function regimeOf(tx: Reader, periodId: string): Promise<Regime> {
  const exercise = await tx.first<{ regime: Regime }>(
    `SELECT regime_fiscal AS regime FROM period, settings_on(end_date) WHERE period.id = $1`,
    [periodId],
  );
  return exercise?.regime ?? null;
}

/** The balance sheet and income statement of an exercise, as they are published. */
export async function publishedAccounts(tx: Reader, periodId: string) {
  const forms =
    (await regimeOf(tx, periodId)) === "RN" ? ["2050", "2051", "2052", "2053"] : ["2033A", "2033B"];
  const cells = await loadCells(tx, periodId, forms);
  // The tax result is no part of the accounts.
  const published = cells.filter(
    ({ form_code, display_order }) => form_code !== "2033B" || display_order < 400,
  );
  return { forms, cells: published };
}

/** What goes to the registry: the accounts, and what has to lie beside them. */
async function annualAccounts(tx: Reader, { period_id }: Filing, title: Section) {
  const { forms, cells } = await publishedAccounts(tx, period_id);
  return [
    [
      title,
      text(
        "À joindre au dépôt\u00a0: les comptes annuels ci-après, leur annexe si la société doit en établir une, et la décision qui les approuve et affecte le résultat.",
      ),
    ],
    ...forms.map((code) =>
      printForm(
        `Comptes annuels (${code})`,
        cells.filter(({ form_code }) => form_code === code),
      ),
    ),
  ];
}

function rentsPaid(tx: Reader, filing: Filing): Promise<Recipient[]> {
  return tx.all(
    `SELECT name, number, sum(movement) AS amount FROM (
       SELECT coalesce(party.name, CASE WHEN nature IS DISTINCT FROM 'OPENING_BALANCES' THEN header.label END) AS name,
         party.registration_number AS number, line.movement
       FROM form_lines($1, false) line JOIN journal_entry_header header ON header.id = header_id
       LEFT JOIN document ON document.id = source_doc_id
       -- Told by its lease, a payment has no piece: with one lessor there is no doubt who got it.
       LEFT JOIN LATERAL (
         SELECT min(third_party_id) AS party FROM commitment
         WHERE type = 'LEASE' AND header.source_txn_id IS NOT NULL HAVING count(DISTINCT third_party_id) = 1
       ) AS lessor ON true
       -- Another program's entry names him beside its charge, or in its text.
       LEFT JOIN LATERAL (
         SELECT min(third_party_id) AS party FROM journal_entry_line beside
         WHERE beside.header_id = header.id HAVING count(DISTINCT third_party_id) = 1
       ) AS billed ON true
       LEFT JOIN third_party party
         ON party.id = coalesce(line.third_party_id, document.third_party_id, billed.party, lessor.party)
       WHERE account_code LIKE '6132%') AS rent
     GROUP BY name, number HAVING sum(movement) > 0 ORDER BY amount DESC, name`,
    [filing.period_id],
  );
}

const text = (text: string): Section => ({ kind: "paragraph", text });
const euros = (amount: number) => formatAmount(toCents(amount));

function recipients(found: readonly Recipient[]): Section {
  if (found.length === 0) return text("Personne\u00a0: il n’y a rien à déclarer.");
  return {
    kind: "table",
    columns: [
      { label: "Bénéficiaire", align: "left" },
      { label: "SIREN", align: "left" },
      { label: "Montant", align: "right" },
    ],
    rows: [
      ...found.map(({ name, number, amount }) => ({
        cells: [name ?? "Compris dans les soldes de départ", number ?? "", euros(amount)],
      })),
      {
        style: "total",
        cells: ["Total", "", formatAmount(total(found.map(({ amount }) => amount)))],
      },
    ],
  };
}
