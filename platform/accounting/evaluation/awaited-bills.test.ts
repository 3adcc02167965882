/*
 * Plays the two orders in which a bill and the entry that awaits it can reach the books, and
 * checks that the amount counts once. A test enters both, answers the question raised on one of
 * them, and then sums the ledger for this year and the next, because an expectation left in place
 * is reversed in the next one. Later tests put balances or another program's entries in the place
 * of the manual entry. The sums are absolute, so a test holds only if the shared desk carries no
 * amounts over from the test before it.
 */
import { expect, test } from "vitest";
import { takeOver } from "../testing/former-books";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";

const desk = await openFreshBookkeeping();

/**
 * A purchase without VAT. What is passed in more is spread last and replaces whole fields: with
 * its own montants, the amount given first has no effect.
 */
const power = (amount: number, more: object = {}) =>
  desk.invoice({
    numero_facture: "E-12",
    date_facture: `${desk.year}-12-28`,
    accounting_category: "energie",
    sender: { nom: "Énergie du Rhône" },
    montants: { ttc: amount, has_taxes: false, detail_ht: [], montant_non_taxable: amount },
    ...more,
  });

/** "6061 250" is a charge of 250 euros. */
async function expectBill(libelle: string, ...lines: readonly string[]) {
  const lignes = lines.map((line) => {
    const [compte = "", amount] = line.split(" ");
    // The sign picks the side and is then dropped: "408 -250" becomes a credit of 250 on 408.
    return { compte, [Number(amount) > 0 ? "debit" : "credit"]: Math.abs(Number(amount)) };
  });
  // One line on 418 makes the entry a sale still to be billed; without any, it is a charge still
  // to be paid.
  const { id, to_check } = await desk.done("od_manual_action", "CREATE", {
    type_od: lines.some((line) => line.startsWith("418")) ? "produit_a_recevoir" : "charge_a_payer",
    date_piece: `${desk.year}-12-31`,
    libelle,
    justification: "Fin d’année",
    lignes,
  });
  const [asked] = await desk.questionsOf(String(id));
  // Creating the entry must report the question in the same reply when its first one is about an
  // awaited bill, and leave to_check undefined otherwise. Tests that use this helper check that
  // along the way.
  expect(to_check).toEqual(asked?.code === "bill_expected" ? [asked.description] : undefined);
  return String(id);
}

const codesOf = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);

async function answer(document_id: string, how: "yes" | "keep", actor: "USER" | "LLM" = "USER") {
  // Looks at the first question alone, so a test also fails here when another question comes
  // before the expected one.
  const [asked] = await desk.questionsOf(document_id);
  expect(asked?.code).toBe("bill_expected");
  // Choices come nearest first with "keep" at the end, so "yes" takes the closest match. Its value
  // names entry, place and bill, or is a fixed answer where the expectation came from taken-over
  // books.
  const [yes] = asked?.resolution_schema?.choices ?? [];
  const resolution = { action: how === "yes" ? yes?.value : how };
  const code = "bill_expected";
  await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution }, actor);
}

/** What this year and the next one count on these accounts. */
async function counted(accounts = "6") {
  // Charges come out positive, income and debts negative. Accounts match by prefix, and entries
  // still waiting for approval are included, since only rejected ones are left out.
  const sums = await desk.books.rows<{ year: string; sum: number }>(
    `SELECT to_char(entry_date, 'YYYY') AS year, sum(debit - credit) AS sum
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     WHERE account_code LIKE $1 || '%' AND decision <> 'REJECTED' GROUP BY 1`,
    [accounts],
  );
  // The first figure is this year's, the second the next one's. A year without lines on these
  // accounts yields no row and reads as 0.
  return [0, 1].map((next) => {
    return sums.find(({ year }) => Number(year) === Number(desk.year) + next)?.sum ?? 0;
  });
}

type Step = "bill" | "expectation" | "approval";

test.each<[string, readonly Step[]]>([
  ["before it came", ["expectation", "bill"]],
  ["before it came, and approved", ["expectation", "approval", "bill"]],
  ["though it was there", ["bill", "expectation"]],
  ["though it was approved", ["bill", "approval", "expectation"]],
])("a bill that was entered as expected %s counts once", async (_, steps) => {
  // The question is raised on whichever paper came last, so this keeps the latest id; an approval
  // leaves it as it is.
  let last = "";
  for (const step of steps) {
    if (step === "approval") await desk.approveAll();
    else
      last =
        step === "bill"
          ? await power(262)
          : await expectBill("Électricité", "6061 250", "408 -250");
  }
  const [asked] = await desk.questionsOf(last);
  // The wording tells who was asked: the bill names the 250 that was expected, the entry names the
  // 262 that was billed. The dots stand where a non-breaking space may be.
  expect(asked?.description).toMatch(
    steps.at(-1) === "bill"
      ? /^Est-ce la facture attendue de 250,00.€.\?/
      : /de 262,00.€, compte déjà/,
  );
  await answer(last, "yes");
  // The real amount wins: 262, not 250 and not 512. The 0 shows that the reversal in the next year
  // went together with the expectation.
  expect(await counted()).toEqual([262, 0]);
  expect(await counted("408")).toEqual([0, 0]);
  await desk.approveAll();
  expect(await counted()).toEqual([262, 0]);
});

test.each([
  ["open", false],
  ["approved", true],
])("an expectation that was %s is back when its bill is another one", async (_, isApproved) => {
  await expectBill("Électricité", "6061 250", "408 -250");
  if (isApproved) await desk.approveAll();
  const bill = await power(250);
  await answer(bill, "yes");
  expect(await counted()).toEqual([250, 0]);
  // It was misread, and is of January.
  await desk.correct(bill, { date_facture: `${Number(desk.year) + 1}-01-01` });
  // The same figures as before, made up differently: this year holds the expected 250 again, and
  // in the next one the reversal of -250 meets the bill's 250.
  expect(await counted()).toEqual([250, 0]);
  await desk.correct(bill, { date_facture: `${desk.year}-12-28` });
  // Moving the bill out of the year and back voids the earlier answer, so the question has to be
  // there a second time.
  await answer(bill, "yes");
  expect(await counted()).toEqual([250, 0]);
  await desk.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id: bill },
  });
  // Without the bill the entry stands alone again: 250 in this year, and its reversal in the next.
  expect(await counted()).toEqual([250, -250]);
});

test("a bill that turns out to be the expected one, or no longer, is asked about at once", async () => {
  const bill = await power(25);
  const entry = await expectBill("Électricité", "6061 250", "408 -250");
  const right = { ttc: 250, montant_non_taxable: 250, has_taxes: false, detail_ht: [] };
  // The entry came last, so the question belongs to it even though it is the bill that changes.
  // Correcting the bill must therefore renew the questions of the entry beside it.
  await desk.correct(bill, { montants: right });
  expect(await codesOf(entry)).toEqual(["bill_expected"]);
  await desk.correct(bill, { montants: { ...right, ttc: 25, montant_non_taxable: 25 } });
  expect(await codesOf(entry)).not.toContain("bill_expected");
});

test("who still awaits another bill isn't asked again, by neither of them", async () => {
  const entry = await expectBill("Électricité", "6061 250", "408 -250");
  const bill = await power(250);
  await answer(bill, "keep");
  expect(await codesOf(bill)).not.toContain("bill_expected");
  await desk.approve(bill);
  // The entry is confirmed by itself, with no word about the bill, as the answer given on the bill
  // holds for both.
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: entry,
    code: "accounting_validation_pending",
  });
  // Both count, 250 and 250, and only the expectation is reversed in the next year.
  expect(await counted()).toEqual([500, -250]);
});

test("of several bills that one entry expects the others stay expected", async () => {
  const entry = await expectBill("Factures à recevoir", "6061 250", "626 40", "408 -290");
  // 262 is near 250 and far from 40, so the answer takes the first of the two expected bills out
  // of the entry.
  await answer(await power(262), "yes");
  expect(await desk.entriesOf(entry)).toMatchObject([{ lines: ["626 40", "408 -40"] }]);
  // 262 billed plus the 40 still awaited make 302; the next year reverses just those 40.
  expect(await counted()).toEqual([302, -40]);
});

test("what the agent answers takes an approved expectation back once the user approves that", async () => {
  await expectBill("Électricité", "6061 250", "408 -250");
  await desk.approveAll();
  const bill = await power(250);
  await answer(bill, "yes", "LLM");
  expect(await codesOf(bill)).not.toContain("bill_expected");
  // The agent's answer settles the question at once, but the expectation was already approved, so
  // the total is checked after the user has approved the change.
  await desk.approveAll();
  expect(await counted()).toEqual([250, 0]);
});

test("a sale that was still to be billed counts once, with its VAT", async () => {
  await expectBill("Chantier", "418 1200", "706 -1000", "44587 -200");
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-9",
    date_facture: `${desk.year}-12-31`,
    accounting_category: "prestation_services",
    montants: { ttc: 1200, has_taxes: true, detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }] },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Mairie" },
  });
  await answer(sale, "yes");
  // Income is a credit, hence the minus sign. Counted twice, it would be -2000.
  expect(await counted("706")).toEqual([-1000, 0]);
  expect(await counted("44587")).toEqual([0, 0]);
});

test("nobody is asked about a bill of the next year, which the reversal makes up for, nor about others", async () => {
  await expectBill("Électricité", "6061 250", "408 -250");
  const next = await power(250, { date_facture: `${Number(desk.year) + 1}-01-01` });
  // 90 is too far from 250 to pass for the awaited bill, though its date and supplier fit.
  const other = await power(90, { numero_facture: "E-13" });
  for (const id of [next, other]) expect(await codesOf(id)).not.toContain("bill_expected");
  // This year holds 250 expected and 90 billed. In the next one the bill of 250 and the reversal
  // of -250 cancel out.
  expect(await counted()).toEqual([340, 0]);
});

test("a bill that comes after its year was closed is counted where the expectation is taken back", async () => {
  await expectBill("Électricité", "6061 250", "408 -250");
  await desk.approveAll();
  const [year] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${desk.year}-12-31`],
  );
  await desk.done("period_action", "CLOSE", { period_id: year?.id });
  const bill = await power(262);
  const [asked] = await desk.questionsOf(bill);
  expect(asked?.description).toMatch(/^Est-ce la facture attendue de 250,00/);
  // The year is closed, so its entry can't be taken back, and the matching is settled through the
  // period question instead of bill_expected.
  const resolution = { action: "current_exercise" };
  const params = { document_id: bill, code: "period_mismatch", resolution };
  await desk.done("document_action", "RESOLVE_BLOCKING", params);
  // The next year takes back 250 and counts 262, which leaves the difference of 12.
  expect((await counted("6061"))[1]).toBe(12);
});

test("bills that a former accountant awaited are counted here, and what he had set aside is taken back", async () => {
  const day = `${desk.year}-01-01`;
  const entry = (type_od: string, ...lignes: readonly object[]) =>
    desk.done("od_manual_action", "CREATE", {
      type_od,
      date_piece: day,
      libelle: "Reprise",
      justification: "Ancien comptable",
      lignes,
    });
  await entry(
    "soldes_depart",
    { compte: "408", libelle: "Cabinet Sarda", tiers_name: "Cabinet Sarda", credit: 2400 },
    { compte: "44586", debit: 400 },
    { compte: "418", libelle: "Mairie", tiers_name: "Mairie", debit: 1200 },
    { compte: "44587", credit: 200 },
    { compte: "512", debit: 1000 },
  );
  // Undoes the opening balances on the same day, which puts -2000 on charges and 1000 on income
  // until the real bills arrive.
  await entry(
    "autre",
    { compte: "408", debit: 2400 },
    { compte: "44586", credit: 400 },
    { compte: "6226", credit: 2000 },
    { compte: "418", credit: 1200 },
    { compte: "44587", debit: 200 },
    { compte: "706", debit: 1000 },
  );
  const of = (ht: number) => ({
    date_facture: `${Number(desk.year) - 1}-12-15`,
    montants: {
      ttc: ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
    },
  });
  const fees = await desk.invoice({
    ...of(2000),
    accounting_category: "honoraires",
    sender: { nom: "Cabinet Sarda" },
  });
  const sale = await desk.bring("FACTURE_CLIENT", {
    ...of(1000),
    numero_facture: "V-1",
    accounting_category: "prestation_services",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Mairie" },
  });
  for (const id of [fees, sale]) {
    const [asked] = await desk.questionsOf(id);
    expect(asked?.description).toMatch(/^Est-ce la facture attendue/);
    const resolution = { action: "current_exercise" };
    const code = "period_mismatch";
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: id, code, resolution });
    expect(await codesOf(id)).not.toContain(code);
  }
  // The bill of 2000 net meets the -2000 set back above, and the sale does the same with its 1000.
  expect(await counted("6")).toEqual([0, 0]);
  expect(await counted("7")).toEqual([0, 0]);
  // Another one of these days was counted there.
  const other = await desk.invoice({ ...of(70), sender: { nom: "Papeterie" } });
  // 70 net is 84 with VAT, which fits neither the 2400 nor the 1200 that were awaited.
  expect((await desk.questionsOf(other))[0]?.description).toMatch(/tenu ailleurs/);
});

test("a bill that another program's entries only awaited is none of its bills", async () => {
  await takeOver(desk, [
    ["0101 AN", "512 5000", "101 -5000"],
    ["1231 OD", "6226 200", "44586 40", "408 Sarda -240"],
  ]);
  const bill = await desk.invoice({
    date_facture: `${desk.year}-12-31`,
    accounting_category: "honoraires",
    sender: { nom: "Sarda" },
    montants: { ttc: 240, has_taxes: true, detail_ht: [{ montant_ht: 200, taux_tva: "20.00" }] },
  });
  expect(await codesOf(bill)).toEqual(["bill_expected"]);
  await answer(bill, "yes");
  // The awaited entry is dated on the year's last day, so "yes" moves the bill to the next year.
  // The 200 taken over stay in this one; the second 200 is the bill, with no reversal entered
  // against it yet.
  expect(await counted()).toEqual([200, 200]);
});

test("bills that another program's entries await when they end amid the year count once, with their VAT", async () => {
  await takeOver(desk, [
    ["0101 AN", "512 5000", "101 -5000"],
    ["0531 OD", "6061 50", "408 -50"],
    ["0601 OD", "408 50", "6061 -50"],
    ["0630 OD", "6061 300", "44586 60", "408 -360"],
    ["0630 OD", "418 1200", "706 -1000", "44587 -200"],
  ]);
  const date_facture = `${desk.year}-07-05`;
  const montants = (montant_ht: number) => ({
    ttc: montant_ht * 1.2,
    has_taxes: true,
    detail_ht: [{ montant_ht, taux_tva: "20.00" }],
  });
  const earlier = await power(50, { date_facture });
  // The 50 of May were already taken back on the first of June by an equal opposite line on 408,
  // so nothing awaits this bill any more.
  expect(await codesOf(earlier)).not.toContain("bill_expected");
  await answer(
    await power(360, { numero_facture: "E-13", date_facture, montants: montants(300) }),
    "yes",
  );
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "V-9",
    date_facture,
    accounting_category: "prestation_services",
    montants: montants(1000),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Mairie" },
  });
  await answer(sale, "yes");
  await desk.approveAll();
  // 50 from the earlier bill and 300 from the second; what the taken-over entries had counted for
  // them is gone.
  expect(await counted()).toEqual([350, 0]);
  expect(await counted("7")).toEqual([-1000, 0]);
  // Expected debts and their VAT must both come back to zero, or the bill's own VAT would count on
  // top of the awaited one.
  for (const account of ["408", "418", "44586", "44587"]) {
    expect(await counted(account)).toEqual([0, 0]);
  }
  // The sale's VAT waits for its payment in this year.
  expect(await counted("4458")).toEqual([-200, 0]);
});

test("a bill that balances awaited counts once when the entries behind them come after it", async () => {
  // Balances from amid the year hold no charge accounts: the awaited 250 stands on 408 against the
  // result so far on 120.
  await desk.done("od_manual_action", "CREATE", {
    type_od: "soldes_depart",
    date_piece: `${desk.year}-07-01`,
    libelle: "Soldes de départ",
    justification: "Balance",
    lignes: [
      { compte: "512", debit: 5000 },
      { compte: "101", credit: 5000 },
      { compte: "120", debit: 250 },
      { compte: "408", credit: 250 },
    ],
  });
  await desk.approveAll();
  await answer(await power(250, { date_facture: `${desk.year}-07-05` }), "yes");
  await desk.approveAll();
  await takeOver(
    desk,
    [
      ["0101 AN", "512 5000", "101 -5000"],
      ["0630 OD", "6061 250", "408100 -250"],
    ],
    "DIFF",
  );
  // Sums the whole ledger without regard to year or decision, so any leftover on 408, 408100 or
  // 120 would show up as one more account.
  const held = await desk.books.rows<{ account: string; sum: number }>(
    `SELECT account_code AS account, sum(debit - credit)::int AS sum FROM journal_entry_line
     GROUP BY 1 HAVING sum(debit - credit) <> 0 ORDER BY 1`,
  );
  expect(held.map(({ account, sum }) => `${account} ${sum}`)).toEqual([
    "101 -5000",
    "401 -250",
    "512 5000",
    "6061 250",
  ]);
});

test.each<[string, readonly Step[]]>([
  ["before their papers", ["expectation", "bill"]],
  ["after them", ["bill", "expectation"]],
  ["after they were approved", ["bill", "approval", "expectation"]],
])(
  "what a former accountant awaited on his last day counts once: his file comes %s",
  async (_, steps) => {
    const taxed = (ht: number) => ({
      ttc: ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
    });
    const ids: string[] = [];
    // The position of the step gives 50, 51 or 52, which makes the file of each case differ.
    const place = 50 + steps.indexOf("expectation");
    const play: Record<Step, () => Promise<unknown>> = {
      async bill() {
        const date_facture = `${desk.year}-11-08`;
        ids.push(
          await power(372, { date_facture, montants: taxed(310) }),
          await desk.bring("FACTURE_CLIENT", {
            date_facture,
            numero_facture: "V-9",
            accounting_category: "prestation_services",
            montants: taxed(1000),
            sender: { nom: "Atelier Lumen" },
            receiver: { nom: "Mairie" },
          }),
        );
      },
      expectation: () =>
        takeOver(
          desk,
          [
            ["0101 AN", "512 5000", "101 -5000"],
            // No two files are the same.
            ["1012 AC", `626 ${place}`, `401 Telvia -${place}`],
            // His purchases in one entry, whose VAT stands together.
            ["1031 OD", "6061 300", "6226 200", "44586 100", "408 Énergie -360", "408 Sarda -240"],
            ["1031 OD", "418 Mairie 1200", "706 -1000", "44587 -200"],
          ],
          "DIFF",
        ),
      approval: () => desk.approveAll(),
    };
    for (const step of steps) await play[step]();
    // The bills are asked in each of the three orders, even when the file came last, because
    // taken-over entries stay as they are. The pattern covers 360,00 and 1 200,00.
    for (const id of ids) {
      expect((await desk.questionsOf(id))[0]?.description).toMatch(
        /^Est-ce la facture attendue de (36|1.20)0,00/,
      );
      await answer(id, "yes");
    }
    const expected = async () => [
      await counted("6061"),
      await counted("408"),
      await counted("44586"),
      await counted("7"),
      await counted("418"),
      await counted("44587"),
    ];
    // The file holds 100 of VAT for two awaited purchases in one sum. The bill's share is 360 × 62
    // / 372 = 60, so 40 remain, next to the 240 still owed to the other supplier.
    const once = [
      [310, 0],
      [-240, 0],
      [40, 0],
      [-1000, 0],
      [0, 0],
      [0, 0],
    ];
    expect(await expected()).toEqual(once);
    await desk.approveAll();
    expect(await expected()).toEqual(once);
    // Another one from the same supplier was not awaited.
    const next = await power(372, {
      date_facture: `${desk.year}-12-08`,
      numero_facture: "E-13",
      montants: taxed(310),
    });
    // The first bill already took the 360 back with an equal opposite line, so a second one of the
    // same amount finds nothing awaited.
    expect(await codesOf(next)).not.toContain("bill_expected");
    const [bill = ""] = ids;
    await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
      document_id: bill,
      date_piece: `${desk.year}-12-09`,
    });
    // Reversing the bill's entries also undoes what they took back: 360 joins the remaining 240.
    expect(await counted("408")).toEqual([-600, 0]);
  },
);
