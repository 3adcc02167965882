/*
 * Checks the path of a statement line from its stored record to an editable row and back. Records
 * go through `editedOperations`, rows are changed by spreading new values over them, and
 * `writtenOperation` turns them into records again. A row carries its stored record along, so an
 * untouched one can give back the very same object. Corrections, grouping by poste and blank
 * balance rows build on that, and the table at the end prints whole lists as short strings to
 * compare them.
 */
import { expect, test } from "vitest";
import {
  arranged,
  balanceName,
  type EditedOperation,
  editedOperations,
  editsOf,
  isOperationRight,
  newOperation,
  withEdits,
  withNewPoste,
  withPosteNamed,
  writtenOperation,
  writtenOperations,
} from "./operations";

/**
 * The amount is text and its sign is in `sens`, so the row shows "-62,40". `date_valeur` and
 * `label` repeat other columns and have to follow when those are changed.
 */
const paid = {
  type: "MOUVEMENT",
  date_operation: "2026-11-02",
  date_valeur: "2026-11-04",
  libelle: "CB",
  montant: "62.4",
  sens: "DEBIT",
  devise: "USD",
  label: "CB",
};
const odd = { libelle: "Solde initial", montant: "illisible" };

test("only what was changed is written over", () => {
  const [first, second] = editedOperations([odd, paid], new Set([0]));
  if (!first || !second) throw new Error("Two lines were read");
  expect([first.isLocked, second.amount]).toEqual([true, "-62,40"]);
  expect([first, second].map(writtenOperation)).toEqual([odd, paid]);
  // `toBe` asks for the same object, not an equal one: `editsOf` and `isOperationRight` tell an
  // unchanged row by identity. The row passes as right though its amount can't be read and it has
  // no date.
  expect(writtenOperation(first)).toBe(odd);
  expect(isOperationRight(first)).toBe(true);
  // A minus printed before a debit must not turn it into a credit: the sign is dropped first, then
  // set again from `sens`.
  const signed = { ...paid, montant: -62.4 };
  const [same] = editedOperations([signed], new Set());
  expect([same?.amount, same && writtenOperation(same)]).toEqual(["-62,40", signed]);

  const change = (more: object) => writtenOperation({ ...second, ...more });
  expect(change({ label: "CB GARE" })).toEqual({ ...paid, libelle: "CB GARE", label: "CB GARE" });
  // Amounts are compared as numbers, so "-62,4" for "-62,40" is no change and the stored object
  // comes back.
  expect(writtenOperation({ ...second, amount: "-62,4" })).toBe(paid);
  const date = "2026-11-03";
  expect(change({ date })).toEqual({ ...paid, date_operation: date, date_valeur: date });
  expect(change({ amount: "5,5" })).toEqual({ ...paid, montant: 5.5, sens: "CREDIT" });
});

test("corrections are taken up on lines that others changed meanwhile, and those without a line are told", () => {
  const line = (libelle: string, montant: number) => ({
    ...paid,
    libelle,
    label: libelle,
    montant,
  });
  const balance = { type: "SOLDE", libelle: "Solde final", montant: 9 };
  const read = (...lines: object[]) => editedOperations([...lines, balance], new Set());
  const stored = read(line("A", 1), line("A", 1), line("B", 2), line("C", 3));
  const [first, , second, third, last] = stored;
  if (!first || !second || !third || !last) throw new Error("Five lines were read");
  const typed = { ...newOperation("PRINCIPAL"), label: "D" };
  const rows = [first, { ...second, amount: "-20" }, { ...third, amount: "-30" }, typed, last];
  // Through JSON the stored records lose their identity, so `withEdits` has to find their lines by
  // content.
  const left = JSON.parse(JSON.stringify(editsOf(rows, stored)));

  // The left out "A" takes away just one of the two equal lines, "C" is found at its new place,
  // and "D" joins before the final balance. No line equals the old "B" any more, so its correction
  // ends up in `lost`.
  const now = withEdits(read(line("N", 7), line("A", 1), line("A", 1), line("C", 3)), left);
  expect(now.rows.map(({ label, amount }) => `${label} ${amount}`)).toEqual([
    "Solde initial ",
    "N -7,00",
    "A -1,00",
    "C -30",
    "D ",
    "Solde final 9,00",
  ]);
  expect(now.lost).toMatchObject([{ label: "B", amount: "-20" }]);
});

test("a new line has to be whole, and is left out while it is blank", () => {
  const line = newOperation("PRINCIPAL");
  expect(isOperationRight({ ...line, label: "CB" })).toBe(false);
  expect(writtenOperations([line])).toEqual([]);
  const whole = { ...line, date: "2026-11-03", label: "CB", amount: "-3" };
  expect(isOperationRight(whole)).toBe(true);
  expect(writtenOperation(whole)).toEqual({
    type: "MOUVEMENT",
    poste: "PRINCIPAL",
    date_operation: "2026-11-03",
    libelle: "CB",
    montant: 3,
    sens: "DEBIT",
  });
});

test("what was shown though the reading left it out is written too", () => {
  const line = { type: "MOUVEMENT", date_operation: "2026-11-03", libelle: "VIR", montant: 88 };
  const dollars = { ...line, sens: "CREDIT", currency: "USD" };
  const unnamed = { type: "SOLDE", date_operation: "2026-11-30", montant: 88, sens: "CREDIT" };
  const stored = [{ ...unnamed, libelle: "Ancien solde" }, line, dollars, unnamed];
  // The second line is shown as a credit for want of a `sens`, so that is written. The last
  // balance gets its name from its place, which differs from what its record alone would give. The
  // dollars lack a rate, so they aren't whole and stay as stored.
  const rows = editedOperations(stored, new Set());
  expect(writtenOperations(rows)).toEqual([
    stored[0],
    { ...line, sens: "CREDIT" },
    dollars,
    { ...unnamed, libelle: "Solde final" },
  ]);
  const [, , foreign] = rows;
  if (!foreign) throw new Error("Four lines were read");
  expect(writtenOperation({ ...foreign, rate: "0,9" })).toEqual({ ...dollars, taux_change: 0.9 });
  // Without a rate the line passes only while it is unchanged; a new label makes it typed, and
  // then it has to be whole.
  expect(isOperationRight({ ...foreign, label: "VIR CLIENT" })).toBe(false);
});

test("a new line is in the currency of its neighbours", () => {
  const [paid] = editedOperations(
    [
      {
        type: "MOUVEMENT",
        libelle: "CB",
        montant: 5,
        sens: "DEBIT",
        currency: "USD",
        taux_change: 0.9,
      },
    ],
    new Set(),
  );
  // `arranged` adds blank balances around the movement. The last of them is filled in below, and
  // must have taken over currency and rate just like a new line.
  const rows = arranged(paid ? [paid] : []);
  const typed = { date: "2026-11-03", label: "VIR", amount: "10" };
  for (const line of [newOperation("PRINCIPAL", rows), rows.at(-1) ?? newOperation("")]) {
    expect(writtenOperation({ ...line, ...typed })).toMatchObject({
      currency: "USD",
      taux_change: 0.9,
      montant: 10,
    });
  }
});

type Rows = readonly EditedOperation[];

test.each<[string, string, (rows: Rows) => Rows, string]>([
  ["postes stand together", "A a, B b, A c", arranged, "A: initial a c final, B: initial b final"],
  [
    "balances stand at the ends, whatever the bank calls them",
    "A a, A Ancien solde, A b, A Solde du 15, A Nouveau solde",
    arranged,
    "A: initial=Ancien solde a b intermédiaire=Solde du 15 final=Nouveau solde",
  ],
  [
    "a lone final balance is no initial one",
    "A Solde final",
    arranged,
    "A: initial final=Solde final",
  ],
  [
    "a lone balance behind the movements is the final one, also when lines are added",
    "A a, A Solde",
    (rows) => arranged([...arranged(rows), newOperation("A")]),
    "A: initial a  final=Solde",
  ],
  ["an empty statement can be filled", "", arranged, "PRINCIPAL: initial final"],
  [
    "a new poste has a name of its own",
    "Nouveau poste a",
    (rows) => withNewPoste(withNewPoste(rows)),
    "Nouveau poste: initial a final, Nouveau poste 2: initial final, Nouveau poste 3: initial final",
  ],
  [
    "a poste that takes another's name joins it, with its balances",
    "A Solde, A a, B Solde final, B b",
    (rows) => withPosteNamed(rows, "B", " A "),
    "A: initial=Solde a b final=Solde final",
  ],
  [
    "a poste keeps its name when none is typed",
    "A a",
    (rows) => withPosteNamed(rows, "A", " "),
    "A: initial a final",
  ],
])("%s", (_, lines, change, expected) => {
  // Each "poste libelle" pair becomes a record, a balance if its text has "solde" in it. Empty
  // text gives no records at all.
  const stored = lines.split(", ").flatMap((line) => {
    const [, poste = "", libelle = ""] = /^(Nouveau poste|\w) (.*)$/.exec(line) ?? [];
    const type = /solde/i.test(libelle) ? "SOLDE" : "MOUVEMENT";
    return line ? { type, poste, libelle, date_operation: "2026-11-02", montant: 1 } : [];
  });
  const rows = change(editedOperations(stored, new Set()));
  const told = rows.map((row, place) => {
    const libelle = row.stored?.libelle;
    const name = balanceName(rows, place).replace("Solde ", "");
    // A balance reads "initial=Ancien solde", or just "initial" when it was added blank. A blank
    // movement leaves nothing but its space, hence the two spaces before "final=Solde" above.
    const said = row.isBalance ? [name, libelle] : [libelle];
    const head =
      rows[place - 1]?.poste === row.poste ? " " : `${place > 0 ? ", " : ""}${row.poste}: `;
    return head + said.filter(Boolean).join("=");
  });
  expect(told.join("")).toBe(expected);
  // Rows added blank are not written, and regrouping or renaming loses no stored line.
  expect(writtenOperations(rows)).toHaveLength(stored.length);
});
