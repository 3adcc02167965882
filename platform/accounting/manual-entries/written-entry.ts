import type { entryKinds } from "../annotation/categories";
import { Refusal } from "../core/refusal";
import type { PrintedDocument, TableRow } from "../printing/document";
import { type Day, formatDay } from "../records/days";
import { abs, add, type Cents, formatAmount, subtract, toCents, toEuros } from "../records/money";
import type { CountedStock } from "../records/stock";

/** What a company that existed before brings along: it opens its exercise, and is a piece of its own nature. */
export const openingKind = "soldes_depart";

/**
 * They move a charge (6) or an income (7) into its own year: the next one begins by taking them back. Each debits or
 * credits what it moves.
 */
const accruals = new Map<string, { readonly moved: RegExp; readonly isDebited: boolean }>([
  ["charge_a_payer", { moved: /^6/, isDebited: true }],
  ["produit_a_recevoir", { moved: /^7/, isDebited: false }],
  ["charge_constatee_avance", { moved: /^6/, isDebited: false }],
  ["produit_constate_avance", { moved: /^7/, isDebited: true }],
] satisfies [(typeof entryKinds)[number], unknown][]);

export const isAccrual = (kind: string) => accruals.has(kind);

interface WrittenLine {
  readonly compte: string;
  readonly libelle: string;
  readonly debit: number | null;
  readonly credit: number | null;
  readonly tiers_name: string | null;
  /** The invoice that it ends without a payment. */
  readonly document_id?: string | null;
}

/** An entry as someone writes it by hand. */
export interface WrittenEntry {
  readonly type_od: string;
  readonly date_piece: Day;
  readonly libelle: string;
  readonly justification: string;
  readonly lignes: readonly WrittenLine[];
  /** What was counted, of which the lines are the difference to the books. */
  readonly stock?: readonly CountedStock[] | undefined;
}

const side = (lines: readonly WrittenLine[], name: "debit" | "credit"): Cents =>
  add(...lines.map((line) => toCents(line[name] ?? 0)));

/** Says which line is wrong, before the books would refuse the whole. */
export function checkLines({ type_od, lignes }: Pick<WrittenEntry, "type_od" | "lignes">): void {
  for (const [index, { debit, credit }] of lignes.entries()) {
    const filled = [debit, credit].filter((amount) => amount !== null && amount !== 0);
    if (filled.length === 1 && Number(filled[0]) > 0) continue;
    throw new Refusal(
      `Ligne ${index + 1}\u00a0: indiquez un montant positif, soit au débit, soit au crédit.`,
      { validation_errors: [{ loc: ["lignes", index], msg: "Un seul montant attendu" }] },
    );
  }
  const gap = subtract(side(lignes, "debit"), side(lignes, "credit"));
  if (gap !== 0) {
    throw new Refusal(`Les débits et les crédits diffèrent de ${formatAmount(abs(gap))}.`, {
      validation_errors: [{ loc: ["lignes"], msg: "Écriture déséquilibrée" }],
    });
  }
  refuseTurned(type_od, lignes);
}

/** The other way round it balances too, and a sale to be billed would come off the profit. */
function refuseTurned(kind: string, lines: readonly WrittenLine[]): void {
  const accrual = accruals.get(kind);
  const moved = lines.filter(({ compte }) => accrual?.moved.test(compte));
  const debited = subtract(side(moved, "debit"), side(moved, "credit"));
  if (!accrual || debited === 0 || debited > 0 === accrual.isDebited) return;
  const right = accrual.isDebited ? "débit" : "crédit";
  throw new Refusal(
    `Débit et crédit sont inversés\u00a0: mettez le compte ${moved[0]?.compte} au ${right}, et l’autre en face. Pour reprendre une régularisation, choisissez le type «\u00a0Autre\u00a0».`,
    { validation_errors: [{ loc: ["lignes"], msg: "Débit et crédit inversés" }] },
  );
}

/** The entry that takes this one back on a later day. */
export function mirrorOf(entry: WrittenEntry, day: Day): WrittenEntry {
  return {
    type_od: "extourne",
    date_piece: day,
    libelle: `Extourne ${entry.libelle}`,
    justification: `Extourne de l’écriture «\u00a0${entry.libelle}\u00a0» du ${formatDay(entry.date_piece)}.`,
    lignes: entry.lignes.map((line) => ({ ...line, debit: line.credit, credit: line.debit })),
  };
}

/** The paper behind the entry. */
export function voucherOf(
  entry: WrittenEntry,
  kind: string,
  head: Pick<PrintedDocument, "company" | "period" | "madeOn">,
): PrintedDocument {
  const euros = (amount: number | null) => (amount ? formatAmount(toCents(amount)) : "");
  const rows: TableRow[] = entry.lignes.map(({ compte, libelle, tiers_name, debit, credit }) => ({
    cells: [
      compte,
      [...new Set([libelle, tiers_name])].filter(Boolean).join(" · "),
      euros(debit),
      euros(credit),
    ],
  }));
  const total = euros(toEuros(side(entry.lignes, "debit")));
  return {
    ...head,
    title: entry.libelle,
    parts: [
      [
        { kind: "heading", level: 1, text: entry.libelle },
        {
          kind: "figures",
          items: [
            { label: "Date", value: formatDay(entry.date_piece) },
            { label: "Type", value: kind },
            { label: "Montant", value: total },
          ],
        },
        { kind: "paragraph", text: entry.justification },
        {
          kind: "table",
          columns: [
            { label: "Compte", align: "left" },
            { label: "Libellé", align: "left" },
            { label: "Débit", align: "right" },
            { label: "Crédit", align: "right" },
          ],
          rows: [...rows, { cells: ["Total", "", total, total], style: "total" }],
        },
      ],
    ],
  };
}
