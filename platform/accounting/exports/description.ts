/*
 * Gathers what the description beside the legal entries file has to say, then words it in French.
 * `Contents` takes the lines one at a time while the file is being written, so that no line has to
 * be kept. `describe` reads the totals and sets it left, which hold the whole file only once the
 * last line has gone through `add`. It leans on the columns of the file itself, so both name the
 * same fields in the same order.
 */
import { formatDay } from "../records/days";
import { add, formatAmount, noCents, toCents } from "../records/money";
import { columns, fixedReference, type LegalLine } from "./entries-file";
import { missingNumbers } from "./numbering";

interface Described {
  readonly company: { readonly name: string; readonly siren: string };
  readonly start: string;
  readonly end: string;
  readonly filename: string;
}

/** What the description says of the lines: they pass by once, ordered by the numbers of their entries. */
export class Contents {
  lines = 0;
  entries = 0;
  /**
   * Sums are kept in cents, as adding up euros such as 0.1 + 0.2 would drift from the amounts in
   * the file.
   */
  debit = noCents;
  credit = noCents;
  /** Books that another program began may number each journal for itself. */
  hasSeriesByJournal = false;
  readonly numbers: string[] = [];
  readonly byJournal = new Map<string, string[]>();
  readonly journals = new Set<string>();
  readonly fixedReferences = new Set<string>();
  readonly currencies = new Set<string>();
  /**
   * The entry of the line before. An entry is counted when this changes, so its lines must come
   * one after another: an entry that came back after another one would count twice.
   */
  private entry: string | undefined;

  add(line: LegalLine): void {
    this.lines += 1;
    this.debit = add(this.debit, toCents(line.debit));
    this.credit = add(this.credit, toCents(line.credit));
    this.journals.add(`Journal ${line.journal_code} : ${line.journal_label}`);
    if (!line.piece_ref) this.fixedReferences.add(fixedReference(line));
    if (line.currency && line.currency !== "EUR") this.currencies.add(line.currency);
    if (line.header_id === this.entry) return;
    this.entry = line.header_id;
    this.entries += 1;
    const own = this.byJournal.get(line.journal_code);
    if (own) own.push(line.ecriture_num);
    else this.byJournal.set(line.journal_code, [line.ecriture_num]);
    // Numbers come in order, so two entries with the same one are neighbours. OD 1 followed by VE
    // 1 shows that each journal counts for itself; the number is then kept once.
    if (this.numbers.at(-1) === line.ecriture_num) this.hasSeriesByJournal = true;
    else this.numbers.push(line.ecriture_num);
  }
}

/** The law asks for it beside the file: what each field and each code means. */
export function describe(contents: Contents, { company, start, end, filename }: Described): string {
  // Works on a copy and leaves the sets as they are. The sorting makes the text independent of the
  // order in which lines came.
  const sorted = (values: Iterable<string>) => [...values].sort();
  const perJournal = contents.hasSeriesByJournal;
  const missing = perJournal ? "" : missingNumbers(contents.numbers);
  // Entries since those of another program go on in one series, of which each journal has a part.
  const parts = [...contents.byJournal].flatMap(([journal, numbers]) => {
    // With OD 1, 4 and VE 1, 2, 3, 5 this tells "OD 2 à 3" and "VE 4". A journal without gaps
    // drops out, and any part that remains makes the text below speak of one series after the
    // takeover.
    const gaps = perJournal && missingNumbers(numbers);
    return gaps ? `${journal} ${gaps}` : [];
  });
  const fixed = sorted(contents.fixedReferences);
  const currencies = sorted(contents.currencies);
  const text = [
    `Descriptif du fichier des écritures comptables ${filename}`,
    "",
    `Société : ${company.name}, SIREN ${company.siren}`,
    `Écritures du ${formatDay(start)} au ${formatDay(end)}`,
    `Lignes : ${contents.lines}`,
    `Écritures : ${contents.entries}`,
    `Total au débit : ${formatAmount(contents.debit)}`,
    `Total au crédit : ${formatAmount(contents.credit)}`,
    "",
    "FORME",
    "Texte en UTF-8 sans marque d’ordre, champs de longueur variable séparés par une tabulation, lignes terminées par CR LF. La première ligne porte les noms des champs.",
    "Dates : année, mois, jour (AAAAMMJJ). Montants en euros, virgule décimale, deux décimales.",
    "",
    "CHAMPS",
    ...columns.map(([name, meaning], index) => `${index + 1}. ${name} : ${meaning}`),
    "",
    "CODES",
    ...sorted(contents.journals),
    ...(fixed.length > 0
      ? [`Sans pièce justificative, PieceRef porte une valeur fixe : ${fixed.join(", ")}.`]
      : []),
    ...(currencies.length > 0 ? [`Devises (ISO 4217) : ${currencies.join(", ")}.`] : []),
    "Lettrage : les lignes d’un même compte et d’un même tiers qui portent le même code se soldent.",
    "",
    "NUMÉROTATION",
    perJournal
      ? `Les écritures sont numérotées par journal${parts.length > 0 ? " jusqu’à la reprise des comptes dans Tolvo, puis en une seule série pour l’exercice, dans l’ordre de leur validation" : ""}.`
      : "Les écritures sont numérotées en une seule série pour l’exercice, dans l’ordre de leur validation.",
    ...(parts.length > 0 ? [`Numéros absents par journal : ${parts.join(" ; ")}.`] : []),
    ...(missing
      ? [
          `Numéros absents : ${missing}. L’écriture qui solde les comptes de charges et de produits ne figure pas dans ce fichier.`,
        ]
      : []),
    "Les écritures d’à-nouveaux sont celles du journal AN. Elles portent le numéro de leur validation.",
    "",
  ];
  // The empty last item gives the final line its CR LF. No-break spaces, wide or narrow, become
  // plain ones throughout, names and labels included.
  return text.join("\r\n").replaceAll(/[\u00a0\u202f]/g, " ");
}
