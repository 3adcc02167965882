/*
 * Builds the printable proof of formalities that are filed by hand: fees paid, rents by lessor,
 * the owner's income, or the annual accounts. The code of the filing chooses the part, each part
 * reads the books through the given transaction, and formalitySections puts the title on the first
 * page. Fees and rents share one shape of recipient and one table. The published accounts can also
 * be had as bare cells, without the printing.
 */
import type { Reader } from "../core/database";
import { loadLaw } from "../core/law";
import { paragraph, paragraphs, type Section } from "../printing/document";
import { formatAmount, total } from "../records/money";
import { inEuros } from "../records/texts";
import { loadCells } from "./cells";
import type { Filing } from "./filing";
import { annualReturn, ownersIncome } from "./owners-income";
import { printForm } from "./printed-form";
import { purchaseDeeds } from "./until-paid";

/**
 * Someone who got fees or rents, with the sum of the exercise.
 */
interface Recipient {
  /** None where opening balances hold a sum without saying whose it was. */
  readonly name: string | null;
  /**
   * Printed as the SIREN; the cell stays empty where it isn't known.
   */
  readonly number: string | null;
  /**
   * For fees it includes VAT, except what comes from opening balances. For rents it is what stands
   * on 6132, so VAT booked on its own account is not in it.
   */
  readonly amount: number;
}

/** The proof of a formality: what the books know of it, ready to be copied. Each part begins on a page. */
export async function formalitySections(tx: Reader, filing: Filing): Promise<Section[][]> {
  // Without any part the title still gets a page. The other parts keep their own pages and have no
  // title added.
  const [first = [], ...others] = await partsOf(tx, filing);
  return [[{ kind: "heading", level: 1, text: filing.label }, ...first], ...others];
}

async function partsOf(tx: Reader, filing: Filing): Promise<Section[][]> {
  switch (filing.code) {
    case "DAS2":
      return [await feesPaid(tx, filing)];
    case "DECLOYER":
      return [
        [
          paragraph(
            "Loyers des locaux professionnels comptabilisés dans l’exercice, par bailleur.",
          ),
          recipients(await rentsPaid(tx, filing)),
        ],
      ];
    case "REVENU_DIRIGEANT":
      return [await ownersIncome(tx, filing)];
    default:
      // Any code not named above gets the annual accounts, so a new formality needs its own case.
      return annualAccounts(tx, filing);
  }
}

/**
 * Normally lists who got more than the limit: at 2400, someone with 2400 is left out and one with
 * 2520 stays. Once opening balances are among the fees everyone is listed, since a recipient may
 * stand there twice, as with 1800 before and 720 since, and pass the limit only in sum.
 */
async function feesPaid(tx: Reader, { period_id, end_date }: Filing): Promise<Section[]> {
  // The limit is that of the last day of the exercise, not of today.
  const limit = (await loadLaw(tx))("undeclared_fees", end_date);
  const paid = await tx.all<Recipient & { readonly is_taken_over: boolean }>(
    `SELECT name, number, amount, is_taken_over FROM fees_paid($1) WHERE amount > 0
     ORDER BY amount DESC, name`,
    [period_id],
  );
  // Who got less since may have got more before.
  const isPart = paid.some(({ is_taken_over }) => is_taken_over);
  const hasDeeds = (await purchaseDeeds(tx, period_id)) > 0;
  return [
    paragraph(
      isPart
        ? `Honoraires, commissions et courtages payés dans l’exercice. Ceux de vos soldes de départ sont sans leur TVA, et parfois sans nom\u00a0: additionnez ce que chacun a reçu avant et depuis. Sont à déclarer les bénéficiaires de plus de ${inEuros(limit)} en tout, TVA comprise.`
        : `Honoraires, commissions et courtages payés dans l’exercice, TVA comprise, aux bénéficiaires qui ont reçu plus de ${inEuros(limit)}.`,
    ),
    ...paragraphs(
      hasDeeds &&
        "À l’achat d’un immeuble, l’essentiel de ce que reçoit le notaire est fait de droits et de taxes qu’il reverse\u00a0: ne déclarez que ses honoraires, d’après son décompte.",
    ),
    recipients(isPart ? paid : paid.filter(({ amount }) => amount > limit)),
  ];
}

/** The balance sheet and income statement of an exercise, as they are published. */
export async function publishedAccounts(tx: Reader, periodId: string) {
  // Any annual return other than RN takes the two forms of the simplified one.
  const forms =
    (await annualReturn(tx, periodId)) === "RN"
      ? ["2050", "2051", "2052", "2053"]
      : ["2033A", "2033B"];
  // The cut at 400 holds for 2033B alone; the other forms keep all their cells, whatever their
  // order.
  const cells = await loadCells(tx, periodId, forms);
  // The tax result is no part of the accounts.
  const published = cells.filter(
    ({ form_code, display_order }) => form_code !== "2033B" || display_order < 400,
  );
  // The forms go along with the cells because annualAccounts prints one part for each, in this
  // order.
  return { forms, cells: published };
}

/** What goes to the registry: the accounts, and what has to lie beside them. */
async function annualAccounts(tx: Reader, { period_id }: Filing): Promise<Section[][]> {
  const { forms, cells } = await publishedAccounts(tx, period_id);
  return [
    [
      paragraph(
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

/**
 * Finds the lessor from the surest source to the weakest: the line, its document, the one third
 * party of the entry, then the one lessor of all leases if a bank payment is behind it. Several
 * candidates give none rather than a guess. Then the entry's label serves as name, but not for
 * opening balances, where it stays null. Rents are summed by name and number, so a lessor whose
 * rent was wholly taken back drops out.
 */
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

function recipients(found: readonly Recipient[]): Section {
  // A table with nothing but a total of 0 would look unfinished, so a sentence says that nobody is
  // concerned.
  if (found.length === 0) return paragraph("Personne\u00a0: il n’y a rien à déclarer.");
  // The total adds up the rows that are shown: recipients left out by the limit are not in it.
  return {
    kind: "table",
    columns: [
      { label: "Bénéficiaire", align: "left" },
      { label: "SIREN", align: "left" },
      { label: "Montant", align: "right" },
    ],
    rows: [
      ...found.map(({ name, number, amount }) => ({
        cells: [name ?? "Compris dans les soldes de départ", number ?? "", inEuros(amount)],
      })),
      {
        style: "total",
        cells: ["Total", "", formatAmount(total(found.map(({ amount }) => amount)))],
      },
    ],
  };
}
