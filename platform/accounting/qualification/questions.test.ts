/*
 * Brings invoices, receipts and sales into one set of books, answers the questions they raise, and
 * checks the wording asked, the ledger lines that follow and, at times, the boxes of the VAT
 * return. One desk serves the whole run, so vehicles, remembered answers and settings pile up from
 * test to test, and the order of the tests matters. Many tests answer a first document and then
 * bring a second like it, which must be booked without an answer. Ledger lines are written as
 * account and amount, with credits negative. The last tests change the company's VAT regime and
 * trade, which everything after them would inherit.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * Looks at the first question alone, so a test also relies on the order in which questions are
 * raised. French text puts no-break spaces before its punctuation, and turning them into plain
 * ones lets the patterns below be typed with ordinary spaces. Without a question the result is
 * undefined.
 */
const asked = async (id: string) =>
  (await desk.questionsOf(id))[0]?.description.replace(/\s/g, " ");

/**
 * The code names the question that is being answered, and the shape of the resolution depends on
 * it: an action, a rule with its rate, or totals. A refused answer rejects the promise, which the
 * test of the till relies on.
 */
const answer = (document_id: string, code: string, resolution: object) =>
  desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });

/**
 * The company itself, put as sender on what it sells and as receiver on what it buys.
 */
const us = { nom: "Atelier Lumen" };

/** Who is on the other side, what was bought or sold, the question with its answer, and the entry. */
test.each([
  [
    "FOURNISSEUR",
    ["Soft Ireland", "IE", "abonnement_logiciel"],
    /la TVA de cet abonnement \(60,00 €\) et la déduisez aussitôt. Est-ce exact/,
    "usual",
    ["651 300", "44566 60", "4452 -60", "401 -300"],
    "services_non_etabli_283_2",
  ],
  [
    "FOURNISSEUR",
    ["Lampen GmbH", "DE", "achat_marchandises"],
    /de cet achat \(60,00 €\)/,
    "usual",
    ["607 300", "44566 60", "4452 -60", "401 -300"],
    "acquisition_intracom",
  ],
  [
    "FOURNISSEUR",
    ["Taxi Roma", "IT", "deplacements"],
    /faite à l’étranger/,
    "exempt",
    ["6251 300", "401 -300"],
    null,
  ],
  [
    "FOURNISSEUR",
    ["Carteo Ltd", "IE", "services_bancaires"],
    /dit-elle «.autoliquidation.»/,
    "exempt",
    ["627 300", "401 -300"],
    null,
  ],
  [
    "CLIENT",
    ["Galerie GmbH", "DE", "vente_marchandises"],
    /doit lui-même la TVA/,
    "usual",
    ["707 -300", "411 300"],
    "livraison_intracom",
  ],
  [
    "CLIENT",
    ["Studio Inc", "US", "vente_marchandises"],
    /hors de l’Union européenne/,
    "usual",
    ["707 -300", "411 300"],
    "export_hors_ue",
  ],
  [
    "CLIENT",
    ["Museum AG", "CH", "prestation_services"],
    /hors de l’Union européenne/,
    "usual",
    ["706 -300", "411 300"],
    "prestation_etranger",
  ],
] as const)("%s %s: its VAT is proposed", async (side, party, text, action, lines, operation) => {
  const [nom, country_code, accounting_category] = party;
  const other = { nom, country_code };
  // The paper shows 300 without VAT, so the 60 in the first two rows is worked out here: 20% of
  // 300. It is booked as deductible on 44566 and as owed on 4452, which cancel out, and the
  // supplier is still owed 300.
  const id = await desk.bring(`FACTURE_${side}`, {
    numero_facture: nom,
    date_facture: `${desk.year}-04-10`,
    accounting_category,
    ...(side === "CLIENT" ? { sender: us, receiver: other } : { sender: other, receiver: us }),
    montants: { ttc: 300, has_taxes: false },
  });
  expect(await asked(id)).toMatch(text);
  await answer(id, "tva_treatment_undetermined", { action });
  expect(await desk.entriesOf(id)).toMatchObject([{ lines }]);
  // An aggregate without GROUP BY returns one row even when nothing matches, and max skips nulls.
  // An entry whose lines carry no operation therefore gives null, as the two exempt purchases
  // expect, while one marked line is enough to give its name.
  const [told] = await desk.books.rows(
    `SELECT max(fiscal_metadata->>'type_operation_tva') AS operation FROM journal_entry_line
     JOIN journal_entry_header header ON header.id = header_id WHERE source_doc_id = $1`,
    [id],
  );
  expect(told).toEqual({ operation });
});

// The foreign VAT is once left to be inferred and once stated: 500 − 420.17 = 79.83, which is 19%
// of the net amount and so no French rate.
test.each([{}, { tva: 79.83 }])(
  "VAT by a rate of another country is no debt here: %j",
  async (told) => {
    // The keys of the row go into the seller's name, which makes two sellers of the two rows. An
    // answer remembered for the first can't settle the second.
    const id = await desk.invoice({
      accounting_category: "petit_materiel",
      sender: { nom: `Foto ${Object.keys(told)} GmbH`, country_code: "DE" },
      montants: { ttc: 500, has_taxes: true, detail_ht: [{ montant_ht: 420.17 }], ...told },
    });
    expect(await asked(id)).toMatch(/celle de son pays/);
    await answer(id, "tva_treatment_undetermined", { action: "exempt" });
    // VAT that can't be recovered here belongs to the cost, so the full 500 goes to 6063 and no
    // VAT account appears.
    expect(await desk.entriesOf(id)).toMatchObject([{ lines: ["6063 500", "401 -500"] }]);
  },
);

/**
 * A bill of 265 plus 20%, 53, makes 318. What is passed last is spread last, so a test can add a
 * description or vehicle details, or replace a default.
 */
const repair = (nom: string, more: object) =>
  desk.invoice({
    sender: { nom },
    accounting_category: "entretien_reparation",
    montants: { ttc: 318, has_taxes: true, detail_ht: [{ montant_ht: 265, taux_tva: "20.00" }] },
    ...more,
  });
/**
 * The same bill booked both ways: for a car the VAT stays in the cost, 265 + 53 = 318, and
 * otherwise the 53 is set apart on 4458.
 */
const [kept, deducted] = [
  ["615 318", "401 -318"],
  ["615 265", "4458 53", "401 -318"],
];

test("a company whose vehicles are all of one kind isn't asked which one was repaired", async () => {
  // Must come before the vehicle is recorded below, since the test is about a question that is
  // already open and that the new asset settles.
  const open = await repair("Garage Morel", { description: "Révision" });
  expect(await asked(open)).toMatch(/tourisme ou un utilitaire/);
  const source_doc_id = await desk.invoice({
    numero_facture: "Clio",
    sender: { nom: "Concession du Port" },
    accounting_category: "immo_corporelle_vehicule",
    montants: {
      ttc: 12_000,
      has_taxes: true,
      detail_ht: [{ montant_ht: 10_000, taux_tva: "20.00" }],
    },
  });
  // The purchase gets its own answer first. As a passenger car it gives no VAT back, which is why
  // the asset below is entered at 12,000, the price with its 2,000 of VAT.
  const resolution = { rule_key: "vehicule_tourisme", rate: 100 };
  await answer(source_doc_id, "qualification_pending", resolution);
  const clio = {
    label: "Clio",
    acquisition_date: `${desk.year}-03-12`,
    acquisition_amount: 12_000,
    account_code: "2182",
    useful_life_months: 60,
    source_doc_id,
  };
  const params = { entity: "fixed_asset", action: "CREATE", params: clio };
  await desk.books.done("entity_action", params);
  // Nobody has answered for the repair itself. Recording a car as the company's vehicle was enough
  // to book it with its VAT kept in the cost.
  expect(await desk.entriesOf(open)).toMatchObject([{ lines: kept }]);
});

// Leases for both kinds go through here, and the later test of a garage's first bill needs the
// company to have both by then. Run alone, that test would start from other books.
test("whoever leases a vehicle tells once which it is", async () => {
  const rent = (numero_facture: string, nom: string) =>
    desk.invoice({
      numero_facture,
      sender: { nom },
      accounting_category: "credit_bail_vehicule",
      montants: { ttc: 360, has_taxes: true, detail_ht: [{ montant_ht: 300, taux_tva: "20.00" }] },
    });
  // The rule's key doubles as the lessor's name, so that the answer given for the van isn't taken
  // up for the car. Of the 360, the 60 of VAT is set apart for the van and stays in the cost for
  // the car.
  for (const [rule_key, lines] of [
    ["credit_bail_utilitaire", ["6122 300", "4458 60", "401 -360"]],
    ["credit_bail_tourisme", ["6122 360", "401 -360"]],
  ] as const) {
    const first = await rent("1", rule_key);
    // The category of a lease has no wording of its own among the questions, so this is the
    // general one, without the "pour" that a repair gets.
    expect(await asked(first)).toMatch(/voiture de tourisme ou un utilitaire/);
    await answer(first, "qualification_pending", { rule_key, rate: 100, memo: true });
    // The second bill is brought while this list is built, hence after the answer, and must be
    // booked by what was remembered. The first shows that the answer also booked the bill it was
    // given for.
    for (const id of [first, await rent("2", rule_key)]) {
      expect(await desk.entriesOf(id)).toMatchObject([{ lines }]);
    }
  }
});

// Three ways to know without asking: the vehicle type read from the bill, "vp" for a car and "vu"
// for a van, or words that speak of something other than a vehicle, whose VAT is deducted as
// usual.
test.each([
  ["a car", { description: "4 pneus", repair_details: { vehicle_type: "vp" } }, kept],
  ["a van", { description: "4 pneus", repair_details: { vehicle_type: "vu" } }, deducted],
  ["a boiler", { description: "Vidange de la chaudière" }, deducted],
])("the repair of %s asks nothing", async (name, more, lines) => {
  // A supplier of its own for each row keeps the outcome down to the bill's content, not to an
  // answer remembered from another garage.
  const id = await repair(`Atelier de ${name}`, more);
  expect(await desk.entriesOf(id)).toMatchObject([{ lines }]);
});

// The company has vehicles of both kinds by now.
test("of a repair that names no kind of vehicle a garage's first bill is asked about", async () => {
  const first = await repair("Garage Lenoir", { description: "Révision" });
  expect(await asked(first)).toMatch(/pour une voiture de tourisme ou un utilitaire/);
  const resolution = { rule_key: "entretien_tourisme", rate: 100, memo: true };
  await answer(first, "qualification_pending", resolution);
  // The second bill has another description but the same garage and category. It is these that the
  // remembered answer goes by, not the words of the bill.
  for (const id of [first, await repair("Garage Lenoir", { description: "Freins" })]) {
    expect(await desk.entriesOf(id)).toMatchObject([{ lines: kept }]);
  }
});

/**
 * A receipt of 110 holds 10 of VAT at 10%. For carrying people it is lost and the cost is 110; for
 * the road, a toll for instance, it comes back on 44566 and the cost is 100.
 */
const [lost, back] = [
  ["6251 110", "401 -110"],
  ["6251 100", "44566 10", "401 -110"],
];
/**
 * Without further details it names neither a ticket nor a toll, which is the undecided case that
 * the second test below needs.
 */
const trip = (emetteur: string, day: string, more: object = {}) =>
  desk.bring("FRAIS", {
    date_frais: `${desk.year}-05-${day}`,
    emetteur,
    accounting_category: "deplacements",
    montants: { ttc: 110, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "10.00" }] },
    ...more,
  });

// The kind of transport as read, or a telling word in the description, picks between the two trip
// rules, so the entry is there without an answer.
test.each([
  ["a train, as its reader told", { transport_details: { transport_type: "train" } }, lost],
  ["a ticket", { description: "Billet Nantes – Paris" }, lost],
  ["a toll", { description: "Péage" }, back],
])("the receipt for %s asks nothing", async (name, more, lines) => {
  const id = await trip(`Guichet (${name})`, "15", more);
  expect(await desk.entriesOf(id)).toMatchObject([{ lines }]);
});

test("of a trip that names neither a ticket nor a toll a seller's first receipt is asked about", async () => {
  const first = await trip("Guichet du Centre", "15");
  expect(await asked(first)).toMatch(/un billet, .* un parking/);
  const resolution = { rule_key: "deplacement_route", rate: 100, memo: true };
  await answer(first, "qualification_pending", resolution);
  // Another day makes this a second receipt from the same seller, booked by the answer to the
  // first. Had the answer not been remembered, its entry would be missing or lack the 44566 line.
  for (const id of [first, await trip("Guichet du Centre", "16")]) {
    expect(await desk.entriesOf(id)).toMatchObject([{ lines: back }]);
  }
});

// A word such as "Fourgon" moves the proposal from the car to the van, while a description that
// says nothing of the kind gets the car. Where no VAT can come back the choice changes nothing, so
// the rule is applied without a question and there is no suggestion to read.
test.each([
  ["Fourgon utilitaire d’occasion", true, "vehicule_utilitaire"],
  ["Break familial", true, "vehicule_tourisme"],
  // Sold under the margin scheme, its invoice shows none.
  ["Fourgon d’occasion", false, undefined],
])("%s, with VAT to win back: %s, is proposed as %s", async (description, has_taxes, proposed) => {
  const detail_ht = [{ montant_ht: 10_000, taux_tva: has_taxes ? "20.00" : "0.00" }];
  const id = await desk.invoice({
    numero_facture: description,
    description,
    sender: { nom: "Garage du Port" },
    accounting_category: "immo_corporelle_vehicule",
    montants: { ttc: has_taxes ? 12_000 : 10_000, has_taxes, detail_ht },
  });
  // Searched by its code because other questions may stand before it. When it is absent the
  // optional chaining below gives undefined, which the third row expects.
  const question = (await desk.questionsOf(id)).find(
    ({ code }) => code === "qualification_pending",
  );
  expect(question?.details?.suggested_rule_key).toBe(proposed);
});

test("a till's VAT in one sum is asked for rate by rate", async () => {
  const sale = {
    numero_facture: "Z-9",
    date_facture: `${desk.year}-06-01`,
    sender: us,
    receiver: { nom: "Bistrot" },
    accounting_category: "vente_produits_finis",
  };
  // 105.50 on 1,400 is about 7.5%, which is no single rate but a mix. The books can't split it
  // alone, so the net amount of each rate is asked for.
  const montants = { ttc: 1505.5, has_taxes: true, tva: 105.5 };
  const id = await desk.bring("FACTURE_CLIENT", {
    ...sale,
    montants: { ...montants, detail_ht: [{ montant_ht: 1400 }] },
  });
  expect(await asked(id)).toMatch(/montant HT de chaque taux/);
  // These totals add up, 1400 + 105.50 = 1505.50, and are refused all the same: one sum still
  // doesn't tell how much was sold at which rate.
  const totals = { montant_ht: 1400, montant_tva: 105.5, montant_ttc: 1505.5 };
  await expect(answer(id, "tva_mismatch", totals)).rejects.toThrow(/plusieurs taux/);
  // 630 at 10% gives 63.00 and 770 at 5.5% gives 42.35, together 105.35. The total has to follow,
  // which is why the correction says 1505.35 and not the 1505.50 of the first reading.
  const detail_ht = [
    { montant_ht: 630, taux_tva: "10.00" },
    { montant_ht: 770, taux_tva: "5.50" },
  ];
  await desk.correct(id, {
    ...sale,
    montants: { ...montants, ttc: 1505.35, tva: 105.35, detail_ht },
  });
  expect((await desk.entriesOf(id))[0]?.lines).toEqual(
    expect.arrayContaining(["701 -1400", "411 1505.35"]),
  );
});

test("what a till took without VAT is asked about: tips are the staff's, gift cards are owed, and sales are told once", async () => {
  // The taxed part is 1000 + 100 and 250 + 50, which makes 1400. The 30 left of the 1430 bears no
  // VAT, and what it is can't be seen from the report.
  const report = (day: string, nom: string, accounting_category = "vente_produits_finis") =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture: `Z-${day}`,
      date_facture: `${desk.year}-05-${day}`,
      sender: us,
      receiver: { nom },
      accounting_category,
      montants: {
        ttc: 1430,
        has_taxes: true,
        montant_non_taxable: 30,
        detail_ht: [
          { montant_ht: 1000, taux_tva: "10.00" },
          { montant_ht: 250, taux_tva: "20.00" },
        ],
      },
    });
  const restaurant = await report("01", "Clients du restaurant");
  expect(await asked(restaurant)).toMatch(/^30,00 € .* sans TVA/);
  await answer(restaurant, "untaxed_takings", { action: "tips" });
  const [booked] = await desk.entriesOf(restaurant);
  // Tips pass through the till to the staff, so they are a debt on 421 and no revenue. The
  // customer's side still shows the whole 1430.
  expect(booked?.lines).toContain("421 -30");
  expect(booked?.lines).toContain("411 1430");

  const salon = await report("06", "Clients du salon", "prestation_services");
  await answer(salon, "untaxed_takings", { action: "gift_cards" });
  // A gift card sold is a service still owed, so its 30 waits on 4197 as a debt to the customer.
  expect((await desk.entriesOf(salon))[0]?.lines).toContain("4197 -30");

  // Both reports are in before the answer is given. The second is thus an open question that the
  // answer to the first must settle, while the third, brought in the loop, must not raise one at
  // all.
  const [first, second] = [await report("02", "Boutique"), await report("03", "Boutique")];
  await answer(first, "untaxed_takings", { action: "sale" });
  for (const id of [first, second, await report("04", "Boutique")]) {
    // The defaults stand in for a missing entry: its lines are then empty, and the test fails on
    // the absent 411 line rather than on reading undefined.
    const [{ lines = [] } = {}] = await desk.entriesOf(id);
    expect(lines.join()).not.toContain("421");
    expect(lines).toContain("411 1430");
  }
  // Of a flat above a shop.
  expect(await asked(await report("05", "Agence du Port", "revenus_immeubles"))).not.toMatch(
    /sans TVA/,
  );
});

test("the VAT of a foreign subscription is asked about once, until something about it changes", async () => {
  // The bill shows 29 without VAT, and the VAT to be declared by the buyer is 20% of it, 5.80. The
  // month is a parameter, since the same seller bills again and again.
  const bill = (month: string, more: object = {}) =>
    desk.bring("FRAIS", {
      date_frais: `${desk.year}-${month}-05`,
      emetteur: "Cloud Oy",
      country_code: "FI",
      accounting_category: "abonnement_logiciel",
      settlement_channel: "manager_personal_455",
      montants: { ttc: 29, has_taxes: false, montant_non_taxable: 29 },
      ...more,
    });
  const first = await bill("06");
  expect(await asked(first)).toContain("la TVA de cet abonnement (5,80 €)");
  await answer(first, "tva_treatment_undetermined", { action: "usual" });
  const next = await bill("07");
  // What remains is the ordinary validation of the entry. The whole list of codes is compared, so
  // a second question about VAT would fail here whatever its place.
  expect((await desk.questionsOf(next)).map(({ code }) => code)).toEqual([
    "accounting_validation_pending",
  ]);
  expect((await desk.entriesOf(next))[0]?.lines).toContain("44566 5.8");
  // The same seller, but small equipment in place of a subscription: the earlier answer doesn't
  // cover it and VAT is asked about again.
  expect(await asked(await bill("08", { accounting_category: "petit_materiel" }))).toContain("TVA");
});

test.each([
  ["CH", "usual", "prestation_services", "prestation_etranger"],
  ["CH", "usual", "vente_marchandises", "export_hors_ue"],
  ["BE", "exempt", "prestation_services", "autres_non_imposables"],
])(
  "a customer in %s is asked about once, and each invoice stands in the same box: %s, %s",
  async (country_code, action, accounting_category, operation) => {
    // The category is part of the customer's name, because two rows share the same country and
    // would otherwise share a customer and his remembered answer.
    const sell = (month: string) =>
      desk.bring("FACTURE_CLIENT", {
        numero_facture: `${country_code}-${accounting_category}-${month}`,
        date_facture: `${desk.year}-${month}-12`,
        accounting_category,
        sender: us,
        receiver: { nom: `Alpina ${accounting_category}`, country_code },
        montants: { ttc: 900, has_taxes: false },
      });
    const first = await sell("06");
    await answer(first, "tva_treatment_undetermined", { action });
    const next = await sell("07");
    expect((await desk.questionsOf(next)).map(({ code }) => code)).not.toContain(
      "tva_treatment_undetermined",
    );
    // DISTINCT folds both invoices into one row if their revenue lines carry the same operation.
    // Had the second been put in another box than the first, two rows would come back. Lines
    // outside the 70 accounts are left out, as they say nothing about the kind of sale.
    const told = await desk.books.rows(
      `SELECT DISTINCT fiscal_metadata->>'type_operation_tva' AS operation
       FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE source_doc_id = ANY ($1) AND account_code LIKE '70%'`,
      [[first, next]],
    );
    expect(told).toEqual([{ operation }]);
  },
);

test("what a web shop sent abroad beside its taxed sales is told once as exported", async () => {
  // 1000 plus 200 of VAT plus 350 without VAT makes 1550. The customer is the same for shop and
  // till, so the description is what tells them apart at the end.
  const report = (month: string, description = "Ventes du site") =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture: `W-${month}`,
      date_facture: `${desk.year}-${month}-28`,
      sender: us,
      receiver: { nom: "Clients de passage" },
      description,
      accounting_category: "vente_marchandises",
      montants: {
        ttc: 1550,
        has_taxes: true,
        montant_non_taxable: 350,
        detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }],
      },
    });
  // Reads the CA3 of the month that starts on the given day and keeps the filled boxes among 08, A
  // and E. Sorting by box lets the result be compared as a list.
  const boxes = (month: string) =>
    desk.books.rows(
      `SELECT cell_ref AS box, amount FROM period, form_cell_values(period.id, 'CA3')
       WHERE type = 'TVA' AND start_date = $1 AND amount <> 0 AND cell_ref ~ '^([AE].|08)_' ORDER BY 1`,
      [`${desk.year}-${month}-01`],
    );
  const first = await report("10");
  await answer(first, "untaxed_takings", { action: "export" });
  // Brought without an answer: its 350 must reach the export box by what was said of October.
  await report("11");
  await desk.approveAll();
  for (const month of ["10", "11"]) {
    // The taxed 1000 appears twice, as sales in A1 and as the base at 20% in 08 with its tax of
    // 200. The 350 stands in E1 alone and adds no tax.
    expect(await boxes(month)).toEqual([
      { box: "08_BASE_HT", amount: 1000 },
      { box: "08_TAXE", amount: 200 },
      { box: "A1_BASE_HT", amount: 1000 },
      { box: "E1_BASE_HT", amount: 350 },
    ]);
  }
  // The till beside it sends nothing abroad.
  expect(await asked(await report("12", "Clôture de caisse"))).toContain("sans TVA");
});

test("what is paid for a customer and paid back by him is neither a cost nor a sale, and bears no VAT here", async () => {
  const bill = await desk.invoice({
    accounting_category: "debours_client",
    sender: { nom: "Reklama Ltd", country_code: "IE" },
    reverse_charge: true,
    montants: { ttc: 1500, has_taxes: false },
  });
  // Marked as reverse charge and yet without a 4452 or 44566 line: the VAT is for the customer who
  // pays the bill back. The 1500 waits on 467 until he does.
  expect((await desk.entriesOf(bill))[0]?.lines).toEqual(["467 1500", "401 -1500"]);
  const sale = (numero_facture: string, nom: string, montants: object) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: `${desk.year}-03-20`,
      accounting_category: "prestation_services",
      sender: us,
      receiver: { nom },
      montants,
    });
  const detail_ht = [{ montant_ht: 1000, taux_tva: "20.00" }];
  const beside = { ttc: 2700, has_taxes: true, montant_non_taxable: 1500, detail_ht };
  const alone = { ttc: 1500, has_taxes: false };
  const parts = ["706 -1000", "467 -1500", "4458 -200", "411 2700"];
  // Untaxed money beside taxed lines and an invoice wholly without VAT raise questions of
  // different codes, but share the answers. The customer is the same throughout, and every invoice
  // must still follow the answer given to it.
  for (const [number, montants, code, action, lines] of [
    ["D-1", beside, "untaxed_takings", "disbursed", parts],
    ["D-2", alone, "untaxed_sale", "disbursed", ["467 -1500", "411 1500"]],
    ["D-4", alone, "untaxed_sale", "gift_cards", ["4197 -1500", "411 1500"]],
  ] as const) {
    const id = await sale(number, "Galerie du Port", montants);
    await answer(id, code, { action });
    expect((await desk.entriesOf(id))[0]?.lines).toEqual(lines);
  }

  // Who lets rooms is asked about tourist tax first, and who pays for his customers about that.
  const [question] = await desk.questionsOf(await sale("D-3", "Galerie du Nord", beside));
  expect(question?.resolution_schema?.choices?.[0]?.value).toBe("disbursed");

  // A builder says once that he owes the VAT of what is done for him.
  await answer(await sale("B-1", "Bâti Sud", alone), "untaxed_sale", {
    action: "owed_by_customer",
  });
  // Another amount for the same customer, to show that the remembered answer goes by who is billed
  // and not by the sum.
  const next = await sale("B-2", "Bâti Sud", { ttc: 1700, has_taxes: false });
  expect((await desk.entriesOf(next))[0]?.lines).toEqual(["706 -1700", "411 1700"]);
});

test("who left the first day on monthly returns is led to the franchise by the first sale", async () => {
  const sell = (numero_facture: string, accounting_category: string) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: `${desk.year}-06-10`,
      sender: us,
      receiver: { nom: "Mairie" },
      accounting_category,
      montants: { ttc: 900, has_taxes: false },
    });
  const id = await sell("S-1", "prestation_services");
  expect(await asked(id)).toContain("« Franchise en base »");
  // Whoever has just said that care is exempt owes VAT on the creams that are sold with it.
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, ventes_exonerees: true });
  // The lookahead makes the pattern fail if the franchise is mentioned after "sans TVA": the
  // question stays, but without that way out.
  expect(await asked(await sell("S-2", "vente_marchandises"))).toMatch(/sans TVA(?!.*Franchise)/);
  const franchise = { ...monthlyRegime, assujetti_tva: false, regime_tva: "FRANCHISE" };
  await desk.books.done("init_fiscal_config", franchise);
  // The same first sale is looked at again after each change of settings, so open questions have
  // to follow the regime of the moment and not the one they were raised under.
  expect(await asked(id)).not.toContain("sans TVA");
  // Whoever has tried both knows it.
  await desk.books.done("init_fiscal_config", monthlyRegime);
  expect(await asked(id)).not.toContain("Franchise");
});

// The last column is a rule's key where a question is expected, and ledger lines where the trade
// settles the matter. The first row deducts VAT on a repair marked "vp", which the company of the
// earlier tests couldn't.
test.each<[trade: string, of: string, bill: object, proposed: string | readonly string[]]>([
  [
    "45.20A",
    "parts for a customer's car",
    { accounting_category: "entretien_reparation", repair_details: { vehicle_type: "vp" } },
    ["615 100", "4458 20", "401 -120"],
  ],
  [
    "49.32Z",
    "the car that its driver works with",
    { accounting_category: "deplacements", description: "Location véhicule" },
    "credit_bail_utilitaire",
  ],
  [
    "62.02A",
    "a car for a trip",
    { accounting_category: "deplacements", description: "Location véhicule" },
    ["6251 120", "401 -120"],
  ],
])("a company of trade %s and the VAT on %s", async (activite_principale, nom, bill, proposed) => {
  // Changes the trade of the shared company and leaves it so, which is why each row sets its own
  // before bringing the bill.
  await desk.books.done("init_company", { siren: monthlyRegime.siren, activite_principale });
  const id = await desk.invoice({ numero_facture: nom, sender: { nom }, ...bill });
  const [question] = await desk.questionsOf(id);
  const [entry] = await desk.entriesOf(id);
  // A suggested rule wins over the entry, so a row that expects lines also fails if a rule is
  // suggested in a question instead.
  expect(question?.details?.suggested_rule_key ?? entry?.lines).toEqual(proposed);
});
