/*
 * Plays three months of a small company's bookkeeping through the tools and compares the books
 * with figures worked out by hand. A table of pieces and a list of bank movements feed
 * playQuarter, which sets up the company, imports and annotates the documents and reconciles them
 * with the statement. The three tests share one set of books and must run in order: the first
 * takes its steps back, the second plays them again and approves the documents, and the third
 * needs those approved entries.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { monthlyRegime, openTestBooks, type TestBooks } from "./testing/books";
import { recorder } from "./testing/recorder";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
});
afterAll(() => books.close());

const context = { reason: "Premier trimestre" };
const agent = { actor: "LLM" } as const;
type Step = TestBooks["done"];

const lumen = { nom: "Atelier Lumen", registration_number: monthlyRegime.siren };
const iban = "FR7630006000011234567890189";

const vatAt = (taux_tva: string, ht: number, ttc: number) => ({
  ttc,
  has_taxes: true,
  detail_ht: [{ montant_ht: ht, taux_tva }],
});

/**
 * more is spread last, so a piece can replace the sender, as the German software invoice does to
 * add its country.
 */
const bought = (nom: string, numero_facture: string, more: object) => ({
  numero_facture,
  sender: { nom },
  receiver: lumen,
  ...more,
});

const sold = (nom: string, numero_facture: string, more: object) => ({
  numero_facture,
  sender: lumen,
  receiver: { nom },
  ...more,
});

/** A piece by piece account of the quarter; days are completed by the year. */
const pieces = {
  goods: [
    "FACTURE_FOURNISSEUR",
    bought("Verrerie du Nord", "V-104", {
      date_facture: "01-12",
      accounting_category: "achat_marchandises",
      montants: vatAt("20.00", 1000, 1200),
    }),
  ],
  returned: [
    "AVOIR_FOURNISSEUR",
    bought("Verrerie du Nord", "A-12", {
      date_facture: "01-20",
      accounting_category: "achat_marchandises",
      montants: vatAt("20.00", 100, 120),
    }),
  ],
  rent: [
    "FACTURE_FOURNISSEUR",
    bought("SCI des Quais", "L-01", {
      date_facture: "01-15",
      accounting_category: "loyer",
      rent_details: { local_type: "commercial" },
      montants: vatAt("20.00", 500, 600),
    }),
  ],
  design: [
    "FACTURE_CLIENT",
    sold("Hôtel Bellevue", "FA-1", {
      date_facture: "01-31",
      accounting_category: "prestation_services",
      montants: vatAt("20.00", 3000, 3600),
    }),
  ],
  lamps: [
    "FACTURE_CLIENT",
    sold("Boutique Clarté", "FA-2", {
      date_facture: "03-10",
      accounting_category: "vente_marchandises",
      montants: vatAt("20.00", 800, 960),
    }),
  ],
  ticket: [
    "FRAIS",
    {
      date_frais: "02-11",
      emetteur: "Bazar Central",
      accounting_category: "fournitures_non_stockables",
      settlement_channel: "manager_personal_455",
      montants: vatAt("20.00", 55, 66),
    },
  ],
  software: [
    "FACTURE_FOURNISSEUR",
    bought("Pixelwerk GmbH", "2211", {
      sender: { nom: "Pixelwerk GmbH", country_code: "DE" },
      date_facture: "03-05",
      accounting_category: "abonnement_logiciel",
      intra_eu: true,
      reverse_charge: true,
      montants: { ttc: 100, has_taxes: false },
    }),
  ],
  pay: [
    "BULLETIN_PAIE",
    {
      periode: "03-31",
      employe: "Léo Roux",
      salaire_brut: 2000,
      cotisations_salariales: 440,
      cotisations_patronales: 800,
      prelevement_source: 60,
      net_a_payer: 1500,
    },
  ],
} as const satisfies Record<string, readonly [nature: string, data: object]>;

/**
 * Negative amounts leave the account. Together they make 5058, the closing balance that the
 * statement declares, so a change here must also change that figure and the expected balance of
 * 512.
 */
const movements = [
  ["01-05", "VIR APPORT ANA PETIT", 5000],
  ["01-22", "PRLV VERRERIE DU NORD V-104", -1080],
  ["02-05", "PRLV SCI DES QUAIS", -600],
  ["02-28", "VIR HOTEL BELLEVUE FA-1", 3600],
  ["03-10", "CB PIXELWERK", -100],
  ["03-15", "CB 4471 INCONNU", -250],
  ["03-31", "FRAIS TENUE DE COMPTE", -12],
  ["03-31", "VIR SALAIRE LEO ROUX", -1500],
] as const;

/**
 * Gives the year, cut from the start of the first exercise that the fiscal setup answers with, or
 * an empty text if there is none.
 */
async function setUp(step: Step): Promise<string> {
  await step("init_company", { ...lumen, siren: monthlyRegime.siren, name: lumen.nom });
  const regime = { ...monthlyRegime, regime_tva: "TRIMESTRIEL" };
  const { exercises } = await step("init_fiscal_config", regime);
  await step("entity_action", {
    entity: "bank_account",
    action: "CREATE",
    params: { label: "Compte courant", iban },
  });
  // The year before this one is wholly past, whenever the test runs.
  return (exercises as { start_date: string }[])[0]?.start_date.slice(0, 4) ?? "";
}

/**
 * Puts the year before top-level values that are wholly a month and a day: with 2024, 01-12
 * becomes 2024-01-12. An invoice number such as V-104 stays, and so does whatever lies in nested
 * objects.
 */
function inYear(year: string, data: object): object {
  const completed = Object.entries(data).map(([key, value]) => [
    key,
    typeof value === "string" && /^\d\d-\d\d$/.test(value) ? `${year}-${value}` : value,
  ]);
  return Object.fromEntries(completed);
}

/**
 * Imports a file and then annotates it, both as the agent. The PDF holds nothing but the name, so
 * the figures of the piece come from extract_json alone.
 */
async function bring(step: Step, name: string, nature: string, extract_json: object) {
  const path = join(books.folder, "..", `${name}.pdf`);
  await writeFile(path, name);
  const { id } = await step(
    "document_action",
    { action: "IMPORT", params: { path }, context },
    agent,
  );
  const params = { document_id: id, nature, extract_json };
  await step("document_action", { action: "ANNOTATE", params, context }, agent);
  return String(id);
}

/** Everything up to the approval; ids of the pieces by name. */
async function playQuarter(step: Step) {
  const year = await setUp(step);
  const ids = new Map<string, string>();
  for (const [name, [nature, data]] of Object.entries(pieces)) {
    ids.set(name, await bring(step, name, nature, inYear(year, data)));
  }
  // The sign becomes a direction: -1080 is a DEBIT of 1080. Zero counts as CREDIT, as for the
  // opening balance.
  const line = (type: string, day: string, libelle: string, amount: number) => ({
    type,
    date_operation: `${year}-${day}`,
    libelle,
    sens: amount < 0 ? "DEBIT" : "CREDIT",
    montant: Math.abs(amount),
  });
  const statement = await bring(step, "statement", "RELEVE_BANCAIRE", {
    banque: "Banque du Port",
    iban,
    operations: [
      line("SOLDE", "01-01", "Solde initial", 0),
      ...movements.map(([day, label, amount]) => line("MOUVEMENT", day, label, amount)),
      line("SOLDE", "03-31", "Solde final", 5058),
    ],
  });
  ids.set("statement", statement);

  // Read after the statement is brought in, since the ids of its movements are needed below.
  const found = await books.rows<{ id: string; label: string }>(
    "SELECT id, label FROM bank_transaction",
  );
  // Takes the first movement whose label contains the word, so a word should fit one label alone.
  // An unknown word gives undefined.
  const movement = (word: string) => found.find(({ label }) => label.includes(word))?.id;
  const reconcile = (action: string, params: object) =>
    step("reconciliation_action", {
      action,
      params: { justification: "Relevé", ...params },
      context,
    });
  const pay = (name: string, word: string, amount: number) =>
    reconcile("RECONCILE_DOC", {
      doc_id: ids.get(name),
      lignes: [{ type: "TXN", txn_id: movement(word), amount }],
    });
  // The payment of 1080 settles the invoice of 1200 less the credit note of 120. Both amounts are
  // given without sign; the role tells which one is taken off.
  await reconcile("CREATE_GROUP", {
    txn_id: movement("VERRERIE"),
    items: [
      { role: "PAYMENT", document_id: ids.get("goods"), amount_eur: 1200 },
      { role: "CREDIT_NOTE", document_id: ids.get("returned"), amount_eur: 120 },
    ],
  });
  await pay("rent", "QUAIS", 600);
  await pay("design", "BELLEVUE", 3600);
  await pay("software", "PIXELWERK", 100);
  await pay("pay", "SALAIRE", 1500);
  await reconcile("MATCH_DIRECT", { txn_id: movement("APPORT"), category: "apport_associe" });
  await reconcile("MATCH_DIRECT", { txn_id: movement("FRAIS"), category: "services_bancaires" });
  // The unknown card payment shows up twice in the expected results: as the 250 on 471, and as the
  // one reason still open on the statement.
  await step("bank_action", {
    action: "RESOLVE_SUPPORTING_DOCUMENT",
    params: { txn_id: movement("INCONNU"), resolution_action: "POST_TO_471" },
  });
  // The statement has no payment for the lamps, so their 960 stay on 411.
  await step("document_action", {
    action: "SKIP_BLOCKING",
    params: { document_id: ids.get("lamps"), code: "no_match", reason: "Payée en avril" },
  });
  return { ids, year };
}

// The recorder's step is handed to playQuarter in place of books.done, so that the same calls can
// be taken back. Approvals come after playQuarter and are not part of this test.
test("the steps of a quarter, undone from the last to the first, leave no trace", async () => {
  const { step, takeBack } = await recorder(books);
  await playQuarter(step);
  await takeBack();
});

test("the first quarter of a small company comes out as worked by hand", async () => {
  const { ids, year } = await playQuarter(books.done);
  // The statement is among the ids too, and is approved with the pieces.
  for (const document_id of ids.values()) {
    const params = { document_id, code: "accounting_validation_pending" };
    await books.done("document_action", { action: "RESOLVE_BLOCKING", params });
  }

  const balance = await books.rows<{ account: string; balance: number }>(
    `SELECT account_code AS account, sum(debit - credit) AS balance
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE decision = 'APPROVED' AND entry_date BETWEEN $1 AND $2
     GROUP BY account_code ORDER BY account_code`,
    [`${year}-01-01`, `${year}-03-31`],
  );
  // The figures add up to zero, as balanced entries must. Accounts back at zero have to be listed
  // too, because toEqual fails on a missing account as on an extra one. 421, for instance, is 2000
  // gross less 440, 60 and the 1500 paid.
  expect(Object.fromEntries(balance.map(({ account, balance }) => [account, balance]))).toEqual({
    401: 0, // all paid: goods less what went back, rent, ticket, software
    411: 960, // the lamps
    421: 0,
    431: -1240, // 440 of the employee, 800 of the employer
    4421: -60,
    44566: 311, // goods 200 − 20, rent 100 once paid, ticket 11, software 20
    44571: -760, // design 600 once paid, lamps 160
    4452: -20, // software, owed by the buyer
    4458: 0, // nothing waits for its payment any more
    455: -66, // the ticket that the manager paid
    4561: -5000,
    471: 250, // the card payment that nobody knows
    512: 5058, // the statement's last line
    6061: 55,
    607: 900,
    6132: 500,
    627: 12,
    641: 2000,
    645: 800,
    651: 100,
    706: -3000,
    707: -800,
  });

  const [vat] = await books.rows(
    `SELECT sum(CASE WHEN account_code ~ '^(4457|4452)' THEN credit - debit END) AS owed,
       sum(CASE WHEN account_code LIKE '4456%' THEN debit - credit END) AS deductible,
       sum((fiscal_metadata->>'base_ht')::numeric) AS base
     FROM journal_entry_line`,
  );
  // Owed is 600 + 160 on the sales and 20 on the software; the base is 3000 + 800 + 100.
  expect(vat).toEqual({ owed: 780, deductible: 311, base: 3900 }); // 469 to pay

  // The cross join gives one row for each open reason and drops documents without any, so a single
  // row shows that nothing else is waiting.
  const open = await books.rows(
    `SELECT nature, stage, blocking->>'code' AS code FROM document
     CROSS JOIN jsonb_array_elements(blocking_reasons) AS blocking`,
  );
  expect(open).toEqual([
    { nature: "RELEVE_BANCAIRE", stage: "done", code: "supporting_document_missing" },
  ]);
});

/**
 * Writes a header and two lines by plain SQL, past the tools. The header claims 10 on both sides,
 * so a credit of 9 leaves the lines unbalanced. The day picks the exercise; outside of one,
 * nothing is inserted.
 */
const anEntry = (day: string, credit: number) => `WITH header AS (
  INSERT INTO journal_entry_header
    (exercise_id, journal_code, entry_date, label, total_debit, total_credit)
  SELECT id, 'OD', date '${day}', 'Directe', 10, 10 FROM period
  WHERE type = 'EXERCICE' AND date '${day}' BETWEEN start_date AND end_date RETURNING id)
  INSERT INTO journal_entry_line (header_id, line_no, account_code, debit, credit)
  SELECT id, 1, '471', 10, 0 FROM header UNION ALL SELECT id, 2, '512', 0, ${credit} FROM header`;

test("whatever a tool does, the database keeps the books sound", async () => {
  const [exercise] = await books.rows<{ id: string; day: string }>(
    `SELECT id, start_date AS day FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1`,
  );
  const day = exercise?.day ?? "";
  // The balanced entry goes first: it shows that the statement itself passes, so the refusal after
  // it is due to the 9.
  await books.prepare(anEntry(day, 10));
  await expect(books.prepare(anEntry(day, 9))).rejects.toThrow("n’est pas équilibrée");
  // These need approved rows to act on, which the test before leaves behind; the line on 607 comes
  // from the goods.
  for (const change of [
    "UPDATE journal_entry_header SET label = 'Autre' WHERE decision = 'APPROVED'",
    "DELETE FROM journal_entry_header WHERE decision = 'APPROVED'",
    "UPDATE journal_entry_line SET debit = debit + 1 WHERE debit > 0 AND account_code = '607'",
  ]) {
    await expect(books.prepare(change)).rejects.toThrow("approved_entries_immutable");
  }
  // Closed only after the checks above, because the same entry that passed there must now be
  // refused on account of the closing.
  await books.prepare("UPDATE period SET stage = 'closed', closed_at = now() WHERE id = $1", [
    exercise?.id,
  ]);
  await expect(books.prepare(anEntry(day, 10))).rejects.toThrow("clôturé");

  const [entry] = await books.rows<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE decision = 'APPROVED' LIMIT 1",
  );
  const params = { header_id: entry?.id, date_piece: day };
  const reversal = { action: "REVERSE_ENTRY", params, context };
  expect(await books.call("accounting_action", reversal)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("période clôturée"),
  });
});
