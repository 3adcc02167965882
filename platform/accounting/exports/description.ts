import { formatDay } from "../records/days";
import { formatAmount, total } from "../records/money";
import { columns, fixedReference, type LegalLine } from "./entries-file";
import { missingNumbers } from "./numbering";

interface Described {
  readonly company: { readonly name: string; readonly siren: string };
  readonly start: string;
  readonly end: string;
  readonly filename: string;
  readonly lines: readonly LegalLine[];
}

/** The law asks for it beside the file: what each field and each code means. */
export function describe({ company, start, end, filename, lines }: Described): string {
  const unique = (values: readonly string[]) => [...new Set(values)].sort();
  const entries = new Set(lines.map(({ header_id }) => header_id)).size;
  const numbers = lines.map(({ ecriture_num }) => ecriture_num);
  const perJournal = hasSeriesByJournal(lines);
  const missing = perJournal ? "" : missingNumbers(numbers);
  const fixed = unique(lines.filter(({ piece_ref }) => !piece_ref).map(fixedReference));
  const currencies = unique(
    lines.flatMap(({ currency }) => (currency && currency !== "EUR" ? currency : [])),
  );
  const text = [
    `Descriptif du fichier des écritures comptables ${filename}`,
    "",
    `Société : ${company.name}, SIREN ${company.siren}`,
    `Écritures du ${formatDay(start)} au ${formatDay(end)}`,
    `Lignes : ${lines.length}`,
    `Écritures : ${entries}`,
    `Total au débit : ${formatAmount(total(lines.map(({ debit }) => debit)))}`,
    `Total au crédit : ${formatAmount(total(lines.map(({ credit }) => credit)))}`,
    "",
    "FORME",
    "Texte en UTF-8 sans marque d’ordre, champs de longueur variable séparés par une tabulation, lignes terminées par CR LF. La première ligne porte les noms des champs.",
    "Dates : année, mois, jour (AAAAMMJJ). Montants en euros, virgule décimale, deux décimales.",
    "",
    "CHAMPS",
    ...columns.map(([name, meaning], index) => `${index + 1}. ${name} : ${meaning}`),
    "",
    "CODES",
    ...unique(
      lines.map(({ journal_code, journal_label }) => `Journal ${journal_code} : ${journal_label}`),
    ),
    ...(fixed.length > 0
      ? [`Sans pièce justificative, PieceRef porte une valeur fixe : ${fixed.join(", ")}.`]
      : []),
    ...(currencies.length > 0 ? [`Devises (ISO 4217) : ${currencies.join(", ")}.`] : []),
    "Lettrage : les lignes d’un même compte et d’un même tiers qui portent le même code se soldent.",
    "",
    "NUMÉROTATION",
    perJournal
      ? "Les écritures sont numérotées par journal."
      : "Les écritures sont numérotées en une seule série pour l’exercice, dans l’ordre de leur validation.",
    ...(missing
      ? [
          `Numéros absents : ${missing}. L’écriture qui solde les comptes de charges et de produits ne figure pas dans ce fichier.`,
        ]
      : []),
    "Les écritures d’à-nouveaux sont celles du journal AN. Elles portent le numéro de leur validation.",
    "",
  ];
  return text.join("\r\n").replaceAll(/[\u00a0\u202f]/g, " ");
}

/** Books that another program began may number each journal for itself. */
function hasSeriesByJournal(lines: readonly LegalLine[]): boolean {
  const owner = new Map<string, string>();
  return lines.some(({ ecriture_num, header_id }) => {
    const known = owner.get(ecriture_num);
    owner.set(ecriture_num, known ?? header_id);
    return known !== undefined && known !== header_id;
  });
}
