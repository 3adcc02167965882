/**
 * The rules of the legal entries file, read from its text alone: nothing here is shared with what
 * writes it. Each gives the lines that break it.
 */
const names =
  "JournalCode JournalLib EcritureNum EcritureDate CompteNum CompteLib CompAuxNum CompAuxLib " +
  "PieceRef PieceDate EcritureLib Debit Credit EcritureLet DateLet ValidDate Montantdevise Idevise";

type Row = Readonly<Record<string, string>>;
/**
 * Twelve of the 18 names remain; those of third parties, lettering and foreign currency may be
 * empty.
 */
const required = names
  .split(" ")
  .filter((name) => !/^(CompAux|EcritureLet|DateLet|Mont|Idev)/.test(name));

/**
 * Date.UTC rolls impossible days over: 20250230 becomes 2 March, whose month no longer matches.
 * Text of another form gives NaN, which equals nothing.
 */
const isDay = (text = "") => {
  const [, year, month, day] = /^(\d{4})(\d{2})(\d{2})$/.exec(text) ?? [];
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  return date.getUTCMonth() + 1 === Number(month) && date.getUTCDate() === Number(day);
};
/**
 * Dropping the comma turns 12,50 into 1250, so sums stay whole and can be compared with zero
 * exactly. This relies on two decimals, which a rule below checks.
 */
const cents = (text = "") => Number(text.replace(",", ""));

/**
 * Gives the names of the rules that fail, in the order of the checks; an empty list means that all
 * hold. Start and end must be written as YYYYMMDD, since they are compared as text with the file's
 * days.
 */
export function brokenRules(
  content: Uint8Array,
  filename: string,
  exercise: { readonly start: string; readonly end: string },
): string[] {
  const broken: string[] = [];
  const rule = (name: string, holds: boolean) => {
    if (!holds) broken.push(name);
  };
  // Bytes that are not UTF-8 throw here instead of naming a rule. ignoreBOM keeps the mark in the
  // text, without which the rule on it could not fail.
  const text = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(content);
  rule("the name is SIREN, FEC and closing day", /^\d{9}FEC\d{8}\.txt$/.test(filename));
  // Nine digits and FEC take the first 12 characters; the closing day is the next eight.
  rule("the name bears the closing day", filename.slice(12, 20) === exercise.end);
  rule("no byte order mark", !text.startsWith("\ufeff"));
  rule("every line ends with CR LF", !/[^\r]\n|\r[^\n]/.test(text) && text.endsWith("\r\n"));
  // The last CR LF is cut off first, or split would add an empty line at the end.
  const lines = text.slice(0, -2).split("\r\n");
  rule("no empty line", lines.every(Boolean));
  rule("the legal names stand first, parted by tabs", lines[0] === names.replaceAll(" ", "\t"));
  rule(
    "all lines have as many fields",
    lines.every((line) => line.split("\t").length === 18),
  );
  rule("no sign that parts fields stands in a text", !text.includes("|"));

  const rows: Row[] = lines.slice(1).map((line) => {
    const fields = line.split("\t");
    // A missing field becomes empty text, so a short line still yields a full row for the rules
    // below.
    return Object.fromEntries(names.split(" ").map((name, index) => [name, fields[index] ?? ""]));
  });
  // With no rows below the names, these tests all hold.
  const each = (name: string, test: (row: Row) => boolean) => rule(name, rows.every(test));
  each("required fields are filled", (row) => required.every((name) => row[name] !== ""));
  each("texts have no blanks around them", (row) =>
    Object.values(row).every((field) => field === field.trim()),
  );
  // DateLet may be empty, so a valid day takes its place; the other three may not.
  each("days exist", (row) =>
    [row.EcritureDate, row.PieceDate, row.ValidDate, row.DateLet || "20250101"].every(isDay),
  );
  each(
    "days lie in the exercise",
    ({ EcritureDate: day = "" }) => exercise.start <= day && day <= exercise.end,
  );
  each("amounts have a comma and two decimals", ({ Debit = "", Credit = "" }) =>
    [Debit, Credit].every((amount) => /^\d+,\d\d$/.test(amount)),
  );
  each("one side is filled", ({ Debit, Credit }) => (cents(Debit) === 0) !== (cents(Credit) === 0));
  each("accounts begin with three digits", ({ CompteNum = "" }) => /^[1-7]\d\d/.test(CompteNum));
  each("a third party has code and name", (row) => !row.CompAuxNum === !row.CompAuxLib);
  each("a lettering has code and day", (row) => !row.EcritureLet === !row.DateLet);
  each("a foreign amount has its currency", (row) => !row.Montantdevise === !row.Idevise);
  each("no currency is the euro", ({ Idevise }) => Idevise !== "EUR");
  // The comparison with zero binds tighter than ===: -100,00 needs a credit above zero, 100,00
  // must have none.
  each(
    "foreign amounts are negative at the credit",
    ({ Montantdevise = "", Credit }) =>
      Montantdevise === "" || Montantdevise.startsWith("-") === cents(Credit) > 0,
  );
  each("the reason is told in words", ({ EcritureLib = "" }) => /\p{L}{2}/u.test(EcritureLib));

  const entries = new Map<string, Row[]>();
  for (const row of rows) {
    const number = row.EcritureNum ?? "";
    entries.set(number, [...(entries.get(number) ?? []), row]);
  }
  const groups = [...entries.values()];
  const same = (name: string) =>
    groups.every((group) => new Set(group.map((row) => row[name])).size === 1);
  rule(
    "an entry has two lines at least",
    groups.every((group) => group.length > 1),
  );
  for (const name of ["JournalCode", "EcritureDate", "PieceRef", "PieceDate", "ValidDate"]) {
    rule(`an entry has one ${name}`, same(name));
  }
  rule(
    "every entry is balanced",
    groups.every(
      (group) => group.reduce((sum, row) => sum + cents(row.Debit) - cents(row.Credit), 0) === 0,
    ),
  );
  const order = rows.map(({ EcritureNum }) => Number(EcritureNum));
  // The first number must be 1, and a later one equals its predecessor or is one more: 1, 1, 2
  // holds, while 1, 3 and 2, 1 do not.
  rule(
    "numbers rise one by one",
    order.every(
      (number, index) => number - (order[index - 1] ?? 0) <= 1 && number >= (order[index - 1] ?? 1),
    ),
  );
  const labels = new Set(rows.map(({ JournalCode, JournalLib }) => `${JournalCode} ${JournalLib}`));
  // More pairs than codes means that one code bears two names.
  rule("a journal has one name", labels.size === new Set(rows.map((row) => row.JournalCode)).size);
  return broken;
}
