import { accounts, billedAccounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import { isReversed } from "../core/reversed";
import { vatOfUnpaid } from "../entries/former-books";
import { linesEnding, type VatPart } from "../records/given-up";
import {
  add,
  type Cents,
  formatAmount,
  negate,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import { plainName } from "../records/names";

interface GivenLine {
  readonly compte: string;
  readonly debit?: number | null | undefined;
  readonly credit?: number | null | undefined;
  readonly tiers_name?: string | null | undefined;
  readonly document_id?: string | null | undefined;
}

interface Debt {
  readonly id: string;
  /** "la facture FA-2026-0012", "l’ancien solde de Dupuis". */
  readonly name: string;
  readonly party: string | null;
  readonly party_id: string | null;
  readonly is_former: boolean;
  /** On which its third party owes it. */
  readonly account: string;
  /** 1 where money comes in for it. */
  readonly sign: number;
  /** Unset for a piece that nobody has read. */
  readonly left: number | null;
  /** Its VAT is due with its payment. */
  readonly waits: boolean;
}

/** In SQL: what the entry that is written anew had ended of a debt before. */
const endedBefore = (debt: string) => `coalesce((
  SELECT sum(debit - credit) FROM journal_entry_line line
  JOIN journal_entry_header header ON header.id = header_id AND NOT ${isReversed("header.id")}
  WHERE source_doc_id = $2 AND ${debt}), 0)`;

/** What is owed on these pieces; "known" is the piece of the entry when it is written anew. */
async function findDebts(
  tx: Reader,
  named: readonly string[],
  known: string | undefined,
): Promise<readonly Debt[]> {
  if (named.length === 0) return [];
  const invoices = await tx.all<Debt>(
    `SELECT document.id,
       concat_ws(' ', 'la facture', coalesce(document.metadata->>'invoice_number', document.label)) AS name,
       party.name AS party, party.id AS party_id, false AS is_former, payment_sign(document) AS sign,
       coalesce(own.account, CASE WHEN nature LIKE '%_CLIENT' THEN $3 ELSE $4 END) AS account,
       left_to_pay - payment_sign(document) * ${endedBefore("settled_doc_id = document.id")} AS left,
       coalesce(waits, false) AS waits
     FROM document JOIN v_open_doc_balance balance ON balance.id = document.id
     LEFT JOIN third_party party ON party.id = document.third_party_id
     CROSS JOIN LATERAL (
       SELECT min(account_code) FILTER (WHERE account_code ~ '${billedAccounts}') AS account,
         bool_or(account_code = '${accounts.vatWaiting}') AS waits
       FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
       WHERE source_doc_id = document.id AND NOT ${isReversed("header.id")}) AS own
     WHERE document.id = ANY ($1) AND counts(document)
       AND nature ~ '^(FACTURE|ACOMPTE|AVOIR)_'`,
    [named, known ?? null, accounts.client, accounts.supplier],
  );
  const former = await tx.all<Debt>(
    `SELECT former.id, 'l’ancien solde de ' || former.third_party_name AS name, former.third_party_name AS party,
       former.third_party_id AS party_id, true AS is_former, former.account_code AS account, sign, sum(former.open_balance) - sign * ${endedBefore(
         "settled_doc_id = former.id AND line.third_party_id = former.third_party_id AND line.account_code = former.account_code",
       )} AS left, false AS waits
     FROM v_former_invoices former
     CROSS JOIN LATERAL (SELECT CASE direction WHEN 'CLIENT' THEN 1 ELSE -1 END AS sign) AS side
     WHERE former.id = ANY ($1) AND former.third_party_id IS NOT NULL
     GROUP BY former.id, former.third_party_id, former.third_party_name, former.account_code, sign`,
    [named, known ?? null],
  );
  return [...invoices, ...former];
}

/**
 * What an entry ends without a payment: an invoice that is given up, a discount on it, or a debt of before the
 * books. Refuses what isn't owed so.
 */
export async function findWrittenOff(
  tx: Reader,
  lines: readonly GivenLine[],
  known: string | undefined,
): Promise<readonly Debt[]> {
  const named = lines.flatMap(({ document_id }) => idOf(document_id) ?? []);
  const debts = await findDebts(tx, named, known);
  for (const [index, line] of lines.entries()) {
    if (!line.document_id) continue;
    const wrong = (field: string, text: string) =>
      new Refusal(`Ligne ${index + 1}\u00a0: ${text}`, {
        validation_errors: [{ loc: ["lignes", index, field], msg: "À corriger" }],
      });
    const own = debts.filter(({ id }) => id === idOf(line.document_id));
    const [first] = own;
    if (!first) throw wrong("document_id", "cette facture n’existe pas, ou ne compte plus.");
    const theirs = line.tiers_name ? own.filter((debt) => isOf(debt, line)) : own;
    const [debt, ...others] = theirs.filter(({ account }) => account === line.compte);
    if (theirs.length === 0) {
      throw wrong("tiers_name", `${first.name} est à ${first.party ?? "personne"}.`);
    }
    if (!debt) {
      throw wrong("compte", `${theirs[0]?.name} se solde sur le compte ${theirs[0]?.account}.`);
    }
    if (others.length > 0) throw wrong("tiers_name", "indiquez de qui est cet ancien solde.");
    const left = toCents(debt.left ?? 0);
    if (endedOf(lines, debt) > left) {
      throw wrong(
        line.debit ? "debit" : "credit",
        `sur ${debt.name}, il ne reste que ${formatAmount(left)} à régler.`,
      );
    }
  }
  return debts;
}

/** The lines of an entry that gives an invoice up, or a part of it. */
export async function suggestEnding(
  tx: Reader,
  invoice: string,
  { result, part }: { readonly result: string; readonly part: number | undefined },
) {
  const [id = "", party] = invoice.split(" ");
  const owed = await findDebts(tx, [id], undefined);
  const [debt, ...others] = owed.filter(({ party_id }) => !party || party_id === party);
  // Opening balances hold the debts of many.
  if (!debt || others.length > 0) return undefined;
  if (debt.left === null) throw new Refusal("Cette pièce n’a pas encore de montant.");
  const left = part && part < debt.left ? part : debt.left;
  const vat = await vatWithin(tx, debt, toCents(left));
  return linesEnding({ invoice, isSale: debt.sign > 0, left, vat, owed: debt.account, result });
}

const vatWithin = (
  tx: Reader,
  { id, party_id: party, account, sign, is_former }: Debt,
  part: Cents,
): Promise<readonly VatPart[]> =>
  is_former
    ? vatOfUnpaid(tx, { id, party, account, moved: sign > 0 ? part : negate(part) })
    : tx.all<VatPart>("SELECT account, amount FROM vat_within($1, $2)", [id, toEuros(part)]);

/** Opening balances hold the debts of many: forms tell whose it is behind their id. */
const idOf = (document_id: string | null | undefined) => document_id?.split(" ")[0];

const isOf = ({ party }: Debt, { tiers_name }: GivenLine) =>
  plainName(party ?? "") === plainName(tiers_name ?? "");

function endedOf(lines: readonly GivenLine[], debt: Debt): Cents {
  const own = lines.filter(
    (line) =>
      idOf(line.document_id) === debt.id &&
      line.compte === debt.account &&
      (!line.tiers_name || isOf(debt, line)),
  );
  const debited = add(
    ...own.map(({ debit, credit }) => subtract(toCents(debit ?? 0), toCents(credit ?? 0))),
  );
  return debt.sign > 0 ? negate(debited) : debited;
}

/** A voucher, a factor or a partner who got the money, and what is owed the other way: all of them are payments. */
const pays = /^(108|4(0|197|5|67)|5)/;

/** VAT that no return has counted yet can't be taken off one; a payment makes it due. */
export function waitingVatRemark(
  lines: readonly GivenLine[],
  debts: readonly Debt[],
): string | undefined {
  const waiting = debts.find(({ waits }) => waits);
  if (!waiting) return undefined;
  const { id, name, sign } = waiting;
  const isPayment = lines.some(
    ({ compte, document_id }) => pays.test(compte) && idOf(document_id) !== id,
  );
  if (isPayment) {
    const way =
      sign > 0
        ? `est due avec ce règlement\u00a0: passez sa part du compte ${accounts.vatWaiting} (débit) au compte ${accounts.vatCollected} (crédit)`
        : `se déduit avec ce règlement\u00a0: passez sa part du compte ${accounts.vatWaiting} (crédit) au compte ${accounts.vatOnPurchases} (débit)`;
    return lines.some(({ compte }) => compte === accounts.vatWaiting)
      ? undefined
      : `La TVA de ${name} ${way}.`;
  }
  const declared = lines.find(({ compte }) => /^445[67]/.test(compte));
  return (
    declared &&
    `La TVA de ${name} n’est due qu’à son règlement\u00a0: reprenez-la sur le compte ${accounts.vatWaiting}, et non ${declared.compte}.`
  );
}

/** VAT on goods was declared with their sale: it comes back once their customer knows that he can't deduct it. */
export function lostVatRemark(
  lines: readonly GivenLine[],
  debts: readonly Debt[],
): string | undefined {
  const lostOn = (accounts: RegExp) =>
    add(...lines.map(({ compte, debit }) => toCents((accounts.test(compte) && debit) || 0)));
  const [net, vat] = [lostOn(/^654/), lostOn(/^4457/)];
  if (net === 0 || vat === 0 || !debts.some(({ sign }) => sign > 0)) return undefined;
  return `Cette TVA ne vous revient que si la perte est définitive, et une fois envoyée au client une copie de sa facture avec ces mots\u00a0: «\u00a0Facture demeurée impayée pour la somme de ${formatAmount(net)} (prix hors taxe) et pour la somme de ${formatAmount(vat)} (TVA correspondante) qui ne peut faire l’objet d’une déduction (art. 272 du CGI).\u00a0» Gardez-en une preuve.`;
}

/** A loss or a discount of 120 is one of 100, and 20 of VAT that nobody pays. */
export async function forgottenVatRemark(
  tx: Reader,
  lines: readonly GivenLine[],
  debts: readonly Debt[],
): Promise<string | undefined> {
  if (lines.some(({ compte }) => compte.startsWith("445"))) return undefined;
  if (!lines.some(({ compte }) => /^[67]/.test(compte))) return undefined;
  for (const debt of debts) {
    const ended = endedOf(lines, debt);
    const parts = ended === 0 ? [] : await vatWithin(tx, debt, ended);
    if (parts.length === 0) continue;
    const told = parts.map(
      ({ account, amount }) => `${formatAmount(toCents(amount))} au compte ${account}`,
    );
    return `${debt.name} comprend de la TVA\u00a0: passez ${told.join(" et ")}, au lieu de la compter dans la perte ou l’escompte.`.replace(
      /^./,
      (first) => first.toUpperCase(),
    );
  }
  return undefined;
}
