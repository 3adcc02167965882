/*
 * Turns the text of an accounting entries file into lines with checked days, accounts and signed
 * amounts in cents. The text is first split into a sheet: separator, column names and quoting are
 * found from its first line, and lines broken by a stray separator or line end are mended. Each
 * row is then read by column name, so the order of columns doesn't matter where names are given.
 * The first thing that can't be read throws a `Refusal`, and no lines are returned.
 */
import { unreadable } from "../../unreadable.mjs";
import { Refusal } from "../core/refusal";
import type { Day } from "../records/days";
import { isOfOurTime } from "../records/days";
import { type Cents, negate, subtract, toCents } from "../records/money";

/** A line of an entries file as its program meant it. */
export interface FileLine {
  /** Where it stands in the file, from 1. */
  readonly at: number;
  /**
   * In capitals, "OD" where the file gives none.
   */
  readonly journal: string;
  readonly journalLabel: string;
  readonly number: string;
  readonly date: Day;
  readonly account: string;
  readonly accountLabel: string;
  readonly party: string;
  /**
   * The entry's number where the piece has no reference of its own.
   */
  readonly reference: string;
  readonly pieceDate: Day | null;
  readonly label: string;
  /** Debits count up, credits down. */
  readonly amount: Cents;
  readonly lettering: string;
  readonly letteredOn: Day | null;
  readonly approvedOn: Day | null;
  /**
   * Null for euros, for an amount of zero and for anything but a code of three letters.
   */
  readonly foreign: { readonly currency: string; readonly amount: Cents } | null;
}

/**
 * Also gives the places of the columns in a file without names, so its order matters.
 */
const legalOrder = [
  ...["journalcode", "journallib", "ecriturenum", "ecrituredate", "comptenum", "comptelib"],
  ...["compauxnum", "compauxlib", "pieceref", "piecedate", "ecriturelib", "debit", "credit"],
  ...["ecriturelet", "datelet", "validdate", "montantdevise", "idevise"],
];

/** Other names that programs give these columns. */
const otherNames: Readonly<Record<string, string>> = {
  compteauxnum: "compauxnum",
  compteauxlib: "compauxlib",
  journallibelle: "journallib",
  comptelibelle: "comptelib",
  ecriturelibelle: "ecriturelib",
  ecriturelettrage: "ecriturelet",
  datelettrage: "datelet",
  datevalidation: "validdate",
  devise: "idevise",
};

const known = new Set([...legalOrder, "montant", "sens"]);

function columnName(text: string): string {
  // NFD parts accents from their letters, and the filter then drops them with quotes, spaces and
  // signs: "Écriture Date" becomes "ecrituredate".
  const plain = text
    .normalize("NFD")
    .replace(/[^A-Za-z]/g, "")
    .toLowerCase();
  return otherNames[plain] ?? plain;
}

interface Sheet {
  readonly names: readonly string[];
  /**
   * `at` is kept beside the fields, since blank and joined lines make the index differ from the
   * place in the file.
   */
  readonly rows: readonly { readonly at: number; readonly fields: readonly string[] }[];
}

/**
 * Returns the refusal and leaves the throw to the caller, so that TypeScript sees that the code
 * ends there.
 */
function refuse(at: number, reason: string): Refusal {
  return new Refusal(`Ligne ${at} du fichier\u00a0: ${reason} Rien n’a été importé.`);
}

export function readEntries(text: string): FileLine[] {
  if (/^\s*<\?xml/.test(text)) {
    throw new Refusal("Ce fichier est au format XML. Exportez-le en texte, puis recommencez.");
  }
  const sheet = readSheet(text);
  const { names, rows } = sheet;
  for (const needed of ["ecrituredate", "comptenum"]) {
    if (!names.includes(needed)) {
      throw new Refusal("Ce fichier n’a pas les colonnes d’un fichier des écritures comptables.");
    }
  }
  // Decided once for the whole file, before any amount is read: "120,000" alone can't tell whether
  // it means 120 or 120 thousand.
  const threeDecimals = hasThreeDecimals(sheet);
  return rows.flatMap(({ at, fields }) => {
    // A column that is missing has index -1 and reads as empty, like a field left out at the end
    // of a row.
    const field = (name: string) => fields[names.indexOf(name)]?.trim() ?? "";
    const line = readLine(at, field, (name) => readAmount(at, field(name), threeDecimals));
    // Lines without amount say nothing that the books could hold.
    return line.amount === 0 ? [] : [line];
  });
}

function readLine(
  at: number,
  field: (name: string) => string,
  amount: (name: string) => Cents,
): FileLine {
  const date = readDay(field("ecrituredate"));
  if (!date) throw refuse(at, `la date «\u00a0${field("ecrituredate")}\u00a0» n’existe pas.`);
  const account = readAccount(at, field("comptenum"));
  const number = field("ecriturenum");
  const accountLabel = field("comptelib") || account.code;
  // The account's label names the party only where the account itself holds one, as "411DUPONT"
  // does.
  const party = field("compauxlib") || field("compauxnum") || (account.party ? accountLabel : "");
  const foreignAmount = amount("montantdevise");
  const currency = field("idevise").toUpperCase();
  return {
    at,
    journal: field("journalcode").toUpperCase() || "OD",
    journalLabel: field("journallib") || field("journalcode") || "Opérations diverses",
    number,
    date,
    account: account.code,
    accountLabel,
    party,
    reference: field("pieceref") || number,
    pieceDate: readDay(field("piecedate")),
    label: field("ecriturelib") || party || accountLabel,
    amount: amountOf(at, field("sens"), amount),
    lettering: field("ecriturelet"),
    letteredOn: readDay(field("datelet")),
    approvedOn: readDay(field("validdate")),
    foreign:
      foreignAmount !== 0 && /^[A-Z]{3}$/.test(currency) && currency !== "EUR"
        ? { currency, amount: foreignAmount }
        : null,
  };
}

/** Some programs write the third party into the account: "411DUPONT", "411000000012". */
function readAccount(at: number, text: string): { code: string; party: boolean } {
  const code = text.toUpperCase().replace(/[^0-9A-Z]/g, "");
  if (!/^[1-8]\d/.test(code)) throw refuse(at, `le compte «\u00a0${text}\u00a0» n’existe pas.`);
  // "411DUPONT" is cut to 411. Fewer than three digits before the letter would leave no usable
  // account, so such a code stays whole.
  const inside = /^(4[012]\d*)[A-Z]/.exec(code)?.[1];
  if (inside && inside.length >= 3) return { code: inside, party: true };
  // A long number keeps its code and is only marked as a party's: "411000000012" has a digit other
  // than zero far behind, "411000000000" doesn't.
  return { code, party: /^4[012]\d{8,}[1-9]/.test(code) };
}

function amountOf(at: number, side: string, amount: (name: string) => Cents): Cents {
  const sense = side.toUpperCase();
  // A filled side means one amount column with a sign of its own: -100 on C gives +100. With no
  // side, debit less credit counts.
  if (sense) {
    if (/^(D|\+?1)$/.test(sense)) return amount("montant");
    if (/^(C|-1)$/.test(sense)) return negate(amount("montant"));
    throw refuse(at, `le sens «\u00a0${sense}\u00a0» n’est ni un débit ni un crédit.`);
  }
  return subtract(amount("debit"), amount("credit"));
}

const amountColumns = ["debit", "credit", "montant"];

const compact = (amount: string) => amount.replace(/[\s\u00a0\u202f'€]/g, "");

/** "120,000" is 120 in a file that also has "0,000" or "1234,500": these can't be thousands. */
function hasThreeDecimals({ names, rows }: Sheet): boolean {
  const places = amountColumns.map((name) => names.indexOf(name)).filter((place) => place >= 0);
  // A group of thousands follows one to three digits that don't begin with zero. So "0,000",
  // "1234,500" or ",500" show that three digits behind the sign are decimals here.
  return rows.some(({ fields }) =>
    places.some((place) =>
      /^[+-]?(0\d*|\d{4,})?[.,]\d{3}[+-]?$/.test(compact(fields[place] ?? "")),
    ),
  );
}

/** "1 234,56", "1,234.56", "1.234", "0000069,6000", "100,00-" */
function readAmount(at: number, text: string, threeDecimals: boolean): Cents {
  const [, before, digits = "", behind] = /^([+-]?)([\d.,]*)([+-]?)$/.exec(compact(text)) ?? [];
  // "1.234" is 1234 unless the file has three decimals, then it is 1.234. "1,234.56" doesn't
  // match, as its last group has two digits.
  const isWhole = /^[1-9]\d{0,2}((\.\d{3})+|(,\d{3})+)$/.test(digits) && !threeDecimals;
  const decimal = isWhole ? null : /[.,](\d*)$/.exec(digits);
  // The last separator starts the decimals, and earlier ones go if three digits follow: "1,234.56"
  // gives "1234" and "56". A separator left over fails the next check.
  const whole = digits.slice(0, decimal?.index).replace(/[.,](?=\d{3})/g, "");
  // At most twelve digits after leading zeros; `before` is undefined where the text holds other
  // signs. An empty field passes and counts as zero.
  if (before === undefined || !/^0*\d{0,12}$/.test(whole)) {
    throw refuse(at, `le montant «\u00a0${text}\u00a0» ne se lit pas.`);
  }
  const amount = toCents(`${whole || 0}.${decimal?.[1] ?? 0}`);
  // A minus in front or behind means the same, and both together still make one minus.
  return before === "-" || behind === "-" ? negate(amount) : amount;
}

function readDay(text: string): Day | null {
  // Ten signs hold a day in either order, so a time behind it is cut off. "31/01/2025" gives
  // "31012025", which is then turned round to 2025-01-31.
  const digits = text.slice(0, 10).replace(/\D/g, "");
  const french = /^\d{2}\D\d{2}\D\d{4}/.test(text);
  const day = french
    ? `${digits.slice(4)}-${digits.slice(2, 4)}-${digits.slice(0, 2)}`
    : `${digits.slice(0, 4)}-${digits.slice(4, 6)}-${digits.slice(6, 8)}`;
  return isOfOurTime(day) ? day : null;
}

function readSheet(text: string): Sheet {
  // "\r\r\n" counts as one line end. Numbers are given before blank lines are dropped, so that
  // refusals name the true place.
  const lines = text
    .split(/\r*\n|\r+/)
    .map((line, index) => ({ at: index + 1, line }))
    .filter(({ line }) => line.trim() !== "");
  const [first] = lines;
  if (!first) throw new Refusal(unreadable.empty);
  const knownIn = (separator: string) =>
    first.line.split(separator).filter((name) => known.has(columnName(name))).length;
  // The separator that yields the most known names wins; on a tie the earlier one stays.
  const separator = ["\t", "|", ";", ","].reduce((best, one) =>
    knownIn(one) > knownIn(best) ? one : best,
  );
  // Fewer than three known names are taken for data or for another kind of file.
  const named = knownIn(separator) >= 3;
  // Parted by commas, amounts stand in quotation marks, also where names don't.
  const quoted = named && (separator === "," || /^\s*"/.test(first.line));
  const split = (line: string) => (quoted ? splitQuoted(line, separator) : line.split(separator));
  if (named) {
    // Some programs put one separator more behind each line.
    const closed = first.line.endsWith(separator) ? separator : "";
    const open = ({ at, line }: { at: number; line: string }) => ({
      at,
      line: closed && line.endsWith(closed) ? line.slice(0, -closed.length) : line,
    });
    const names = split(open(first).line).map(columnName);
    return { names, rows: mended(names, lines.slice(1).map(open), separator, split) };
  }
  // Without names the legal order is the only one that makes sense.
  const plain = ["\t", "|", ";"].find((one) => {
    const fields = first.line.split(one);
    // Places 3, 9 and 15 are the days of entry, piece and approval in the legal order. All three
    // must be readable, or the columns would be a guess.
    return fields.length >= 18 && [3, 9, 15].every((place) => readDay(fields[place]?.trim() ?? ""));
  });
  if (!plain) {
    throw new Refusal("Ce fichier n’a pas les colonnes d’un fichier des écritures comptables.");
  }
  return { names: legalOrder, rows: mended(legalOrder, lines, plain, (line) => line.split(plain)) };
}

function splitQuoted(line: string, separator: string): string[] {
  const fields = [""];
  let inside = false;
  for (let index = 0; index < line.length; index += 1) {
    const letter = line.charAt(index);
    // A mark that belongs to the text is written twice.
    const isText = inside && line.startsWith('""', index);
    if (isText) index += 1;
    // Inside an unquoted text it stands for inches.
    const isQuote = letter === '"' && !isText && (inside || !fields.at(-1)?.trim());
    if (isQuote) inside = !inside;
    else if (letter === separator && !inside) fields.push("");
    else fields[fields.length - 1] += letter;
  }
  return fields;
}

/** A separator or a line's end inside a text parts a line wrongly: both are mended here. */
function mended(
  names: readonly string[],
  lines: readonly { readonly at: number; readonly line: string }[],
  separator: string,
  split: (line: string) => string[],
): Sheet["rows"] {
  const rows: { at: number; fields: readonly string[] }[] = [];
  for (let index = 0; index < lines.length; index += 1) {
    const { at, line } = lines[index] ?? { at: 0, line: "" };
    let fields = split(line);
    const next = lines[index + 1];
    // Joined only if both lines are short and together give the exact number of fields: "Ven" ends
    // a line of 11, "te" begins one of 8, and 11 + 8 - 1 = 18. The next line is then used up.
    if (next && fields.length < names.length && split(next.line).length < names.length) {
      const joined = split(`${line} ${next.line}`);
      if (joined.length === names.length) {
        fields = joined;
        index += 1;
      }
    }
    // Some programs leave out what is empty at the end.
    if (fields.length < names.length - 4) throw refuse(at, "il lui manque des champs.");
    rows.push({ at, fields: withoutSurplus(at, names, fields, separator) });
  }
  return rows;
}

/**
 * Tried in this order, and the first that fits wins, so a surplus that could belong to several
 * texts goes to the entry's label.
 */
const texts = ["ecriturelib", "comptelib", "compauxlib", "pieceref", "journallib"];

/** The surplus belongs into the text that leaves days, accounts and amounts in their places. */
function withoutSurplus(
  at: number,
  names: readonly string[],
  fields: readonly string[],
  separator: string,
): readonly string[] {
  const surplus = fields.length - names.length;
  if (surplus <= 0) return fields;
  for (const name of texts) {
    const place = names.indexOf(name);
    if (place < 0) continue;
    const end = place + surplus + 1;
    // With "Ven" and "te" as fields 10 and 11 and a surplus of one, fields 10 to 11 become "Ven
    // te". A tab turns into a space, other separators stay as written.
    const text = fields.slice(place, end).join(separator === "\t" ? " " : separator);
    const joined = [...fields.slice(0, place), text, ...fields.slice(end)];
    const field = (column: string) => joined[names.indexOf(column)]?.trim() ?? "";
    const amounts = amountColumns.map(field);
    // A wrong guess leaves the columns between the text and the surplus shifted, which shows in
    // the day, the account or the amounts. At least one amount must be filled, as empty ones would
    // fit anywhere.
    const fits =
      readDay(field("ecrituredate")) !== null &&
      /^[1-8]\d/.test(field("comptenum")) &&
      amounts.every((amount) => /^[\d\s.,+-]*$/.test(amount)) &&
      amounts.some((amount) => amount !== "");
    if (fits) return joined;
  }
  throw refuse(at, "elle a trop de champs.");
}
