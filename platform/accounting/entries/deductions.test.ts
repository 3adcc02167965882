/*
 * Brings purchase invoices into one set of books and compares the lines of their first entry,
 * written as account and signed amount, debits positive and credits negative. The table shares one
 * body: the invoice comes in, its blocking question is answered where the row has one, a car is
 * registered where the first expected line is on an account in 2, and the entry is read. The tests
 * after it set a rate by hand or read the questions that an invoice raises. The desk is opened
 * once for the whole run, so what a test changes about the company stays for those after it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

/**
 * Assigned before the first test runs, so only the body of a test may read it, not the rows of the
 * table.
 */
let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * The price with tax comes first, then pairs of net amount and rate: `taxed(132, [120, "10.00"])`
 * has 12 of VAT. Nothing here adds them up, so a new row has to give amounts that agree.
 */
const taxed = (ttc: number, ...detail: readonly (readonly [ht: number, rate: string])[]) => ({
  montants: {
    ttc,
    has_taxes: true,
    detail_ht: detail.map(([montant_ht, taux_tva]) => ({ montant_ht, taux_tva })),
  },
});
/**
 * The amount is net, and the rate is text with two decimals. Rows at another rate than 20.00 have
 * to pass it, as those of the hotel night do.
 */
const line = (accounting_category: string, montant_ht: number, taux_tva = "20.00") => ({
  accounting_category,
  montant_ht,
  taux_tva,
});
const atHome = { rent_details: { local_type: "domicile" } };

/** Data of the bill, what is asked with its answer, and the entry. */
test.each<[string, object, [code: string, resolution: object] | undefined, string[]]>([
  [
    "a home office: a fifth is the company's, whoever the bill names",
    { ...atHome, montants: { ttc: 1000, has_taxes: false } },
    ["qualification_pending", { rule_key: "bureau_domicile", rate: 20 }],
    ["6132 200", "455 800", "401 -1000"],
  ],
  [
    "a car on a garage bill: its VAT is a part of the price, that of the service isn't",
    {
      accounting_category: "entretien_reparation",
      ...taxed(24_120, [20_100, "20.00"]),
      lignes_economiques: [
        line("immo_corporelle_vehicule", 20_000),
        line("entretien_reparation", 100),
      ],
    },
    ["qualification_pending", { rule_key: "vehicule_tourisme", rate: 100 }],
    ["2182 24000", "615 100", "4458 20", "401 -24120"],
  ],
  [
    "what a client and a partner pay back, they pay back with its VAT",
    {
      ...taxed(360, [300, "20.00"]),
      lignes_economiques: [line("debours_client", 200), line("depense_personnelle_associe", 100)],
    },
    undefined,
    ["467 240", "455 120", "401 -360"],
  ],
  [
    "a small gift for a client is goods: its VAT waits for no payment",
    { accounting_category: "dons", ...taxed(60, [50, "20.00"]) },
    undefined,
    ["6238 50", "44566 10", "401 -60"],
  ],
  [
    "a hotel night on a restaurant bill",
    {
      accounting_category: "restaurant_affaires",
      ...taxed(132, [120, "10.00"]),
      lignes_economiques: [
        line("hebergement", 100, "10.00"),
        line("restaurant_affaires", 20, "10.00"),
      ],
    },
    undefined,
    ["6256 130", "4458 2", "401 -132"],
  ],
  [
    "VAT of another country never comes back",
    {
      accounting_category: "hebergement",
      sender: { nom: "Hotel Sacher", country_code: "AT", tax_id: "ATU12345678" },
      ...taxed(600, [500, "20.00"]),
    },
    [
      "tva_treatment_undetermined",
      {
        fiscal_categories: [
          { category_type: "type_operation_tva", value: "autres_non_imposables" },
        ],
      },
    ],
    ["6256 600", "401 -600"],
  ],
  [
    "unless the supplier is registered in France",
    {
      accounting_category: "petit_materiel",
      sender: { nom: "Werkzeug GmbH", country_code: "DE", tax_id: "FR40303265045" },
      ...taxed(120, [100, "20.00"]),
    },
    undefined,
    ["6063 100", "44566 20", "401 -120"],
  ],
  [
    "petrol for a car",
    {
      accounting_category: "carburant_vehicule",
      fuel_details: { vehicle_type: "vp", fuel_type: "gazole" },
      ...taxed(120, [100, "20.00"]),
    },
    undefined,
    ["6061 104", "44566 16", "401 -120"],
  ],
  [
    "electricity for a car",
    {
      accounting_category: "carburant_vehicule",
      fuel_details: { vehicle_type: "vp", fuel_type: "electrique" },
      ...taxed(120, [100, "20.00"]),
    },
    undefined,
    ["6061 100", "44566 20", "401 -120"],
  ],
])("%s", async (_, data, question, lines) => {
  const id = await desk.invoice(data);
  // Rows without a question go straight to their entry. For the home office the answer of 20
  // splits 1,000 into 200 on 6132 and 800 on 455.
  if (question) {
    const [code, resolution] = question;
    const answer = { document_id: id, code, resolution };
    await desk.done("document_action", "RESOLVE_BLOCKING", answer);
  }
  // Only the row of the car starts so. The asset is created at 24,000, its net price of 20,000
  // with the 4,000 of VAT that doesn't come back, and names the invoice as its source. It has to
  // be there before the entry is read.
  if (lines[0]?.startsWith("2")) {
    await desk.books.done("entity_action", {
      entity: "fixed_asset",
      action: "CREATE",
      params: {
        label: "Clio",
        acquisition_date: `${desk.year}-03-12`,
        acquisition_amount: 24_000,
        account_code: "2182",
        useful_life_months: 60,
        source_doc_id: id,
      },
    });
  }
  // The order of the lines counts, and so does each amount. Every row adds up to zero: for petrol,
  // 104 and 16 make the 120 owed on 401, as a fifth of the 20 of VAT stays in the cost.
  expect((await desk.entriesOf(id))[0]?.lines).toEqual(lines);
});

test("a rate set on a phone bill splits its VAT too", async () => {
  const id = await desk.invoice({ accounting_category: "telecom", ...taxed(120, [100, "20.00"]) });
  // Half of the net 100 stays on 626 and half of the VAT of 20 on 4458. The other halves, 50 and
  // 10, go together to 455 as 60.
  const choice = { doc_id: id, rule_key: "standard", rate: 50, tva_deductible: true };
  await desk.done("qualification_action", "SET_RATE", choice);
  expect((await desk.entriesOf(id))[0]?.lines).toEqual(["626 50", "455 60", "4458 10", "401 -120"]);
});

test("petrol without its vehicle is asked for it", async () => {
  // The same bill as in the table but without `fuel_details`, which decides there whether 16 or 20
  // of the VAT comes back.
  const id = await desk.invoice({
    accounting_category: "carburant_vehicule",
    ...taxed(120, [100, "20.00"]),
  });
  const [asked] = await desk.questionsOf(id);
  expect(asked?.details?.context?.errors).toEqual([
    "fuel_details.vehicle_type: Valeur obligatoire",
  ]);
});

test("a sole trader is asked for the private share of his phone, though his business bears his name", async () => {
  const phone = { accounting_category: "telecom", ...taxed(120, [100, "20.00"]) };
  // Brings in a phone bill and gives the codes of all its questions. What is passed is laid over
  // the common data, so each call can name its own supplier.
  const askedOf = async (data: object) =>
    (await desk.questionsOf(await desk.invoice({ ...phone, ...data }))).map(({ code }) => code);
  // This has to be awaited before the legal form changes below, as it stands for the company that
  // isn't a sole trader's.
  const company = await askedOf({ sender: { nom: "Mobil’Com" } });
  const identity = { siren: monthlyRegime.siren, forme_juridique: "Entrepreneur individuel" };
  await desk.books.done("init_company", identity);
  // The second bill comes in only here, once the new legal form is stored. Other questions may
  // stand beside the expected one in either list.
  expect([company, await askedOf({ sender: { nom: "Mobil’Com Pro" } })]).toEqual([
    expect.not.arrayContaining(["qualification_pending"]),
    expect.arrayContaining(["qualification_pending"]),
  ]);
});
