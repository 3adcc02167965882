/*
 * Checks which bank account a statement lands on when exports carry only a bank's name and printed
 * statements also carry an IBAN. Statements are built from short tuples, brought in through one
 * shared desk, then judged by the first question they raise and by a full list of accounts with
 * movement counts. Because those lists are compared whole, a scenario needs books without
 * leftovers, and `desk.restart()` separates scenarios within a test. The order in which statements
 * arrive is part of each case.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";

const desk = await openFreshBookkeeping();
const [main, savings] = ["FR7630004000031234567890143", "FR1420041010050500013M02606"];
const banque = "Banque de l’Ouest";

type Told = readonly [day: string, label: string, amount: number];

/**
 * The sign of the amount moves into `sens` and the amount itself stays positive: -800 becomes
 * DEBIT with 800, and zero would count as CREDIT. The day is given as month and day, since the
 * year comes from the desk.
 */
const line = ([day, libelle, montant]: Told, type = "MOUVEMENT") => ({
  type,
  date_operation: `${desk.year}-${day}`,
  libelle,
  sens: montant < 0 ? "DEBIT" : "CREDIT",
  montant: Math.abs(montant),
});

/**
 * Passing `printed` replaces the default entirely, so a caller that adds an IBAN has to repeat
 * `banque`.
 */
const bring = (movements: readonly Told[], printed: object = { banque }, balances: Told[] = []) => {
  // Only the first two balances are used, as opening and closing; without balances both are
  // undefined and the filter below drops them.
  const [first, last] = balances.map((one) => line(one, "SOLDE"));
  const lines = movements.map((one) => line(one));
  const operations = [first, ...lines, last].filter((one) => one !== undefined);
  return desk.bring("RELEVE_BANCAIRE", { ...printed, operations });
};

/** What is asked about a statement first, with the account that is chosen for it beforehand. */
async function asked(id: string): Promise<string | undefined> {
  const [question] = await desk.questionsOf(id);
  const { bank_account_id } = question?.resolution_schema?.prefill ?? {};
  // Another code than `iban_missing` at the head of the list means that the account isn't the
  // first thing in doubt, so the code itself is returned, or undefined when there is no question.
  if (question?.code !== "iban_missing") return question?.code;
  if (bank_account_id === undefined) return "which account";
  return bank_account_id === "new" ? "a new account" : "the known account";
}

/**
 * Left without an account, it accepts whatever the question suggests, which may be "new"; tests
 * use this to confirm the proposal they have just checked.
 */
async function choose(document_id: string, bank_account_id?: string) {
  const [question] = await desk.questionsOf(document_id);
  const chosen = question?.resolution_schema?.prefill?.bank_account_id;
  const resolution = { bank_account_id: bank_account_id ?? chosen };
  const answer = { document_id, code: "iban_missing", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", answer);
}

/** Each account with its IBAN and how many movements count there. */
const accounts = async () =>
  (
    await desk.books.rows<{ told: string }>(
      `SELECT concat_ws(' ', account.label, iban, count(txn.id)) AS told
       FROM bank_account account LEFT JOIN bank_transaction txn ON bank_account_id = account.id
       GROUP BY account.id ORDER BY account.created_at, account.id`,
    )
  ).map(({ told }) => told);

const march: readonly Told[] = [
  ["03-05", "LOYER", -800],
  ["03-09", "VIR STUDIO", 450.25],
  ["03-20", "GARAGE DUPIN", -61.3],
];
/**
 * Same days and amounts as in March under longer labels, such as "PRLV/VIR/CB LOYER LYON" for
 * "LOYER", so a match can't rest on equal text.
 */
const asPrinted = march.map(([day, label, sum]): Told => [day, `PRLV/VIR/CB ${label} LYON`, sum]);
const april: readonly Told[] = [
  ["04-05", "LOYER", -800],
  ["04-22", "VIR HOTEL", 300],
];
const saved: readonly Told[] = [
  ["03-06", "VIR DE COMPTE COURANT", 500],
  ["03-12", "VIR DE COMPTE COURANT", 200],
];

test("an account that is known by exports bears the IBAN of its first printed statement", async () => {
  const first = await bring(march);
  expect(await asked(first)).toBe("a new account");
  await choose(first);
  const printed = await bring(asPrinted, { banque, iban: main });
  expect(await asked(printed)).toBe("bank_statement_duplicate");
  // Three movements of the export and three of the printed copy: those of a suspected duplicate
  // count on the account while its question is open.
  expect(await accounts()).toEqual([`${banque} ${main} 6`]);

  // Of another month nothing shows it but the name of the bank.
  await desk.restart();
  await choose(await bring(march));
  const next = await bring(april, { banque, iban: main });
  // The shared bank name is enough to suggest the account, not to decide it, so the answer has to
  // be confirmed before the IBAN is written there.
  expect(await asked(next)).toBe("the known account");
  await choose(next);
  expect(await accounts()).toEqual([`${banque} ${main} 5`]);
  // The account now has both the IBAN and movements, so the printed March is placed by IBAN and
  // goes straight to the duplicate question.
  expect(await asked(await bring(asPrinted, { banque, iban: main }))).toBe(
    "bank_statement_duplicate",
  );
});

test("an IBAN that was typed for a second account by mistake goes to the one that it is of", async () => {
  await choose(await bring(march));
  const params = { label: "Compte courant", iban: main };
  await desk.books.done("entity_action", { entity: "bank_account", action: "CREATE", params });
  const printed = await bring(asPrinted, { banque, iban: main });
  // The account made by hand does have this IBAN, but `accountWith` passes over one without
  // movements, so the one that holds March is proposed.
  expect(await asked(printed)).toBe("the known account");
  // Confirming removes the empty account first, because `bearIban` writes the IBAN only where no
  // other account has it.
  await choose(printed);
  expect(await asked(printed)).toBe("bank_statement_duplicate");
  expect(await accounts()).toEqual([`${banque} ${main} 6`]);
});

test("two accounts at one bank stay two, whichever prints its IBAN", async () => {
  // An account without an IBAN reads as bank and count alone, because `concat_ws` skips nulls.
  const both = [`${banque} ${main} 3`, `${banque} 2`];
  await bring(march, { banque, iban: main });
  const exported = await bring(saved);
  expect(await asked(exported)).toBe("a new account");
  await choose(exported);
  expect(await accounts()).toEqual(both);

  // The other way round: the printed statement shows that the export was of another account.
  await desk.restart();
  await bring(april, { banque, iban: main });
  const early = await bring(saved);
  expect(await asked(early)).toBe("unreconciled_inflow");
  const late = await bring(march, { banque, iban: main });
  expect(await asked(late)).toBe("unreconciled_inflow");
  // Nobody touched the earlier export: bringing the printed March alone reopened the question of
  // its account.
  expect(await asked(early)).toBe("a new account");

  await desk.restart();
  await choose(await bring(march));
  const printed = await bring(saved, { banque, iban: savings });
  expect(await asked(printed)).toBe("a new account");
  await choose(printed);
  // Accounts are listed in order of creation, so the export's account comes first, still without
  // an IBAN although the later statement printed one.
  expect(await accounts()).toEqual([`${banque} 3`, `${banque} ${savings} 2`]);
});

test("exports of two accounts at one bank go on where their last ones ended", async () => {
  // The balances follow from the movements: 1000 - 800 + 450.25 - 61.30 = 588.95, and for the
  // savings below 2000 + 500 + 200 = 2700.
  await bring(march, { banque, iban: main }, [
    ["03-01", "Ancien solde", 1000],
    ["03-31", "Nouveau solde", 588.95],
  ]);
  const first = await bring(saved, { banque }, [
    ["03-01", "Ancien solde", 2000],
    ["03-31", "Nouveau solde", 2700],
  ]);
  await choose(first);
  // It opens at 2700, where the savings export closed and not the main account at 588.95, so no
  // account has to be chosen.
  const next = await bring([["04-15", "VIR DE COMPTE COURANT", 100]], { banque }, [
    ["04-01", "Ancien solde", 2700],
    ["04-30", "Nouveau solde", 2800],
  ]);
  expect(await asked(next)).toBe("unreconciled_inflow");
  expect(await accounts()).toEqual([`${banque} ${main} 3`, `${banque} 3`]);
});

test("exports of two accounts at one bank are told apart by what each month brings, once they were told", async () => {
  // A rent and a fee that recur each month mark the main account; a transfer on the 12th marks the
  // savings.
  const mainIn = (month: string): Told[] => [
    [`${month}-05`, "LOYER", -800],
    [`${month}-28`, "COTISATION COMPTE PRO", -12],
  ];
  const savedIn = (month: string): Told[] => [[`${month}-12`, "VIR DE COMPTE COURANT", 200]];
  await bring(mainIn("03"), { banque, iban: main });
  await bring(savedIn("03"), { banque, iban: savings });
  // What neither has had yet may be of either.
  const unlike = await bring([["04-02", "VIR HOTEL", 300]]);
  const [question] = await desk.questionsOf(unlike);
  expect(question?.description).toBe("De quel compte est ce relevé\u00a0?");
  for (const month of ["04", "05"]) {
    await bring(mainIn(month));
    await bring(savedIn(month));
  }
  // Three months of two movements and three of one; the hotel transfer, whose question stays
  // unanswered, counts on neither.
  expect(await accounts()).toEqual([`${banque} ${main} 6`, `${banque} ${savings} 3`]);
});

test("a month that an account without an IBAN lacks is asked for, and a quiet one counts", async () => {
  const missing = async () => {
    const answer = await desk.books.done("workflow_status", { read_only: true, scope: "global" });
    // The match runs to the closing quote of the JSON string, and no match gives an empty list,
    // which joins to an empty text.
    return JSON.stringify(answer.presentation).match(/PayPal.: [^"]*/g) ?? [];
  };
  await choose(await bring(march, { banque: "PayPal" }));
  const june = march.map(([day, ...told]): Told => [day.replace("03", "06"), ...told]);
  await bring(june, { banque: "PayPal" });
  expect((await missing()).join()).toMatch(/avril.*mai/);
  // Without movements, two equal balances are what shows that May was covered.
  await bring([], { banque: "PayPal" }, [
    ["05-01", "Solde", 90],
    ["05-31", "Solde", 90],
  ]);
  expect((await missing()).join()).not.toMatch(/mai/);
});

test("a card that is debited once a month counts once, whichever paper comes first", async () => {
  const printed = { banque, iban: main };
  const bought: readonly Told[] = [
    ["03-08", "CB PAPETERIE", -61.6],
    ["03-19", "CB HOTEL", -150],
    ["03-25", "CB TRAIN", -50],
  ];
  // The single debit equals the three purchases: 61.60 + 150 + 50 = 261.60.
  const debited: readonly Told[] = [...april, ["04-06", "DEBIT DIFFERE CARTE 4411", -261.6]];
  // Takes the first choice that the question offers and returns its description, read before the
  // answer is given.
  const firstAnswer = async (document_id: string) => {
    const [question] = await desk.questionsOf(document_id);
    const { code, resolution_schema, description } = question ?? {};
    const resolution = { action: resolution_schema?.choices?.[0]?.value };
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
    return description;
  };
  const told = () =>
    desk.books.rows("SELECT count(*)::int AS count, sum(amount) AS amount FROM bank_transaction");

  await bring(debited, printed);
  expect(await firstAnswer(await bring(bought, printed))).toContain("DEBIT DIFFERE");
  // The debit stands for the purchases: two April movements and the debit make -800 + 300 - 261.60
  // = -761.60.
  expect(await told()).toEqual([{ count: 3, amount: -761.6 }]);

  await desk.restart();
  await bring(bought, printed);
  expect(await firstAnswer(await bring(debited, printed))).toContain("figure déjà");
  // Here the purchases stand and the debit is left out, so there are five movements with the same
  // sum.
  expect(await told()).toEqual([{ count: 5, amount: -761.6 }]);
});

test("an amount that two papers of the same days tell otherwise is shown", async () => {
  const printed = { banque, iban: main };
  const photograph = march.map(
    ([day, label, sum]): Told => [day, label, sum === -61.3 ? -31.3 : sum],
  );
  await bring(photograph, printed);
  const [question] = await desk.questionsOf(await bring(march, printed));
  expect(question?.code).toBe("bank_statement_duplicate");
  // The newly brought amount comes before the one already recorded, 61.30 and then 31.30; the two
  // movements that agree aren't displayed.
  expect(question?.details?.display).toEqual([
    { label: `20/03/${desk.year}`, value: expect.stringMatching(/61,30.*31,30/) },
  ]);
});
