/*
 * Checks how much of a bill belongs to the year after or before its own. Two tables try the
 * calculations alone, each case overriding a few fields of one insurance bill. The other tests
 * bring papers into fresh books, approve them, read what workflow_status proposes, post the
 * proposed entry and ask again, since a proposal must vanish once it is booked. Amounts go into
 * the calculations in euros and come out in cents.
 */
import { expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { entry as entryOf } from "../testing/tellings";
import { billedAfter, prepaidAfter, type TimedBill } from "./prepaid-charges";

/**
 * Twelve months for 720, of which October to December fall in 2026. The nine others belong to
 * 2027: 720 × 9 / 12 = 540, the result wherever a case leaves that share unchanged.
 */
const insurance: TimedBill = {
  exercise_id: "2026",
  is_late: false,
  name: "Assurances de l’Estuaire",
  amount: 720,
  each: 720,
  frequency: "annuelle",
  first: "2026-10-01",
  last: "2027-09-30",
  charges: [{ account: "616", amount: 720 }],
};

// Frequency tells how long a stretch the amount pays for. Over three years, a yearly bill still
// covers twelve months and gives 540, while a single payment covers all 36, of which 33 are left:
// 720 × 33 / 36 = 660. A quarter from December leaves two months of three, 480. From 16 December
// to 15 January each side counts as half a month, hence 360 and not 15 days of 31. Undefined means
// that nothing is set aside, and a credit note keeps its sign.
test.each<[what: string, bill: Partial<TimedBill>, euros: number | undefined]>([
  ["a year of insurance", {}, 540],
  ["whose end isn’t told", { last: null }, 540],
  ["paid month by month", { frequency: "mensuelle", each: 60 }, 540],
  ["the first year of three", { last: "2029-09-30" }, 540],
  ["three years at once", { last: "2029-09-30", frequency: "ponctuelle" }, 660],
  [
    "a quarter’s rent",
    { first: "2026-12-01", last: "2035-11-30", frequency: "trimestrielle" },
    480,
  ],
  ["a later bill of an old contract", { first: "2024-10-01" }, undefined],
  ["a month of telephone", { first: "2026-12-15", last: "2027-01-14", frequency: null }, undefined],
  [
    "two days of training",
    { first: "2027-01-14", last: "2027-01-15", frequency: "ponctuelle" },
    720,
  ],
  [
    "four days over the turn of the year",
    { first: "2026-12-30", last: "2027-01-02", frequency: "ponctuelle" },
    360,
  ],
  ["a month over it", { first: "2026-12-16", last: "2027-01-15", frequency: "ponctuelle" }, 360],
  [
    "a month of telephone, billed ahead",
    { first: "2027-01-01", last: "2027-01-31", frequency: "mensuelle", each: 720 },
    undefined,
  ],
  ["a bill in advance", { first: "2027-01-01", last: "2027-12-31" }, 720],
  ["money back for it", { charges: [{ account: "616", amount: -360 }] }, -270],
])("what belongs to the next year: %s", (_, bill, euros) => {
  // The && passes undefined through, so those cases expect no result at all instead of NaN.
  const amount = prepaidAfter("2026-12-31", { ...insurance, ...bill })?.amount;
  expect(amount).toBe(euros && euros * 100);
});

// Here the share before the year's end counts: all of December's bill, one month of three for
// December to February (720 / 3 = 240), and nothing for a monthly contract running since February
// without an end.
test.each<[what: string, bill: Partial<TimedBill>, euros: number | undefined]>([
  ["December’s cleaning", { first: "2026-12-01", last: "2026-12-31", frequency: "mensuelle" }, 720],
  ["a quarter that goes on", { first: "2026-12-01", last: "2027-02-28", frequency: null }, 240],
  [
    "a contract that began then",
    { first: "2026-02-01", last: null, frequency: "mensuelle" },
    undefined,
  ],
])("what a bill of January holds for the year before: %s", (_, bill, euros) => {
  const amount = billedAfter("2026-12-31", { ...insurance, each: 720, ...bill })?.amount;
  expect(amount).toBe(euros && euros * 100);
});

/**
 * The same span and amount as insurance above, but as a paper, so 540 is again what the next year
 * gets. Without VAT the whole 720 is the charge.
 */
const insured = (year: string) => ({
  accounting_category: "assurance",
  montants: { ttc: 720, has_taxes: false, montant_non_taxable: 720 },
  engagement_hint: {
    frequence: "annuelle",
    date_debut_estimee: `${year}-10-01`,
    date_fin_estimee: `${Number(year) + 1}-09-30`,
  },
});
const insurer = "Assurances de l’Estuaire";

// Entries are given by account, debits positive and credits negative, as booked on the last day of
// the year. The two purchases move a charge out of 616 into 486; the sale moves income out of 706
// into 487, with the signs turned round. Each paper is spread over insured, so the sale's own
// category replaces "assurance".
test.each<
  [what: string, nature: string, entry: Record<string, number>, paper: (year: string) => object]
>([
  [
    "bill",
    "FACTURE_FOURNISSEUR",
    { 486: 540, 616: -540 },
    (year) => ({
      numero_facture: "F-0",
      date_facture: `${year}-10-01`,
      sender: { nom: insurer },
      receiver: { nom: "Atelier Lumen" },
    }),
  ],
  [
    "receipt",
    "FRAIS",
    { 486: 540, 616: -540 },
    (year) => ({
      numero_ticket: "F-0",
      date_frais: `${year}-10-01`,
      emetteur: insurer,
      settlement_channel: "manager_personal_455",
    }),
  ],
  [
    "sale",
    "FACTURE_CLIENT",
    { 487: -540, 706: 540 },
    (year) => ({
      numero_facture: "F-0",
      date_facture: `${year}-10-01`,
      accounting_category: "prestation_services",
      fiscal_categories: [{ category_type: "type_operation_tva", value: "autres_non_imposables" }],
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: insurer },
    }),
  ],
])(
  "the year’s end sets aside what a %s holds for the next one, and that begins with it",
  async (_, nature, entry, paper) => {
    const { books, year, bring, approveAll, done } = await openBookkeeping();
    onTestFinished(() => books.close());
    const next = Number(year) + 1;
    await bring(nature, { ...insured(year), ...paper(year) });
    await approveAll();
    // Asks the books anew at each call, because the list of actions is a snapshot and wouldn't
    // show that the entry has been posted.
    const asked = async () => {
      const answer = await books.done("workflow_status", { read_only: true });
      const { quick_actions, soon, later } = (answer.presentation as WorkflowPresentation)
        .action_plan;
      return [...quick_actions, ...soon, ...later].find(({ family }) =>
        family.endsWith("post_prepaid"),
      );
    };
    const action = await asked();
    expect(action?.summary).toMatch(/540,00.€ \(Assurances de l’Estuaire F-0, jusqu’au 30\/09/);
    // The proposed entry is posted just as it came, which proves that it is complete. If there
    // were no action, the empty object would fail the tool's required fields.
    const { id } = await done("od_manual_action", "CREATE", action?.entry ?? {});
    expect(await asked()).toBeUndefined();
    // The condition on mirrors brings in the document that takes the entry back, along with the
    // entry itself. The order by day and account is needed because the comparison below is with an
    // ordered list.
    const lines = await books.rows(
      `SELECT entry_date::text AS day, account_code AS account, debit - credit AS amount
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     JOIN document ON document.id = source_doc_id
     WHERE document.id = $1 OR document.metadata->>'mirrors' = $1 ORDER BY 1, 2`,
      [id],
    );
    // Object.entries gives whole-number keys in ascending order, which agrees with the query's
    // order by account as long as the accounts have the same length.
    const set = (day: string, sign: number) =>
      Object.entries(entry).map(([account, amount]) => ({ day, account, amount: sign * amount }));
    // On 1 January each account gets the opposite of what it got the day before, so the amount set
    // aside falls into the new year.
    expect(lines).toEqual([...set(`${year}-12-31`, 1), ...set(`${next}-01-01`, -1)]);
  },
);

test("the year’s end names later bills for it, and no longer awaits income of what was given up", async () => {
  const keeper = await openBookkeeping();
  const { books, year, invoice, bring, approveAll, done } = keeper;
  onTestFinished(() => books.close());
  const next = Number(year) + 1;
  // From September to August, four months fall in this year and eight in the next: 360 × 8 / 12 =
  // 240 is set aside at first.
  const membership = {
    numero_facture: "M-1",
    date_facture: `${year}-09-01`,
    accounting_category: "prestation_services",
    montants: taxed(360),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Léa Marchand" },
    engagement_hint: {
      frequence: "annuelle",
      date_debut_estimee: `${year}-09-01`,
      date_fin_estimee: `${next}-08-31`,
    },
  };
  const unpaid = await bring("FACTURE_CLIENT", membership);
  // Dated in January but for the work of December, so all of its 200 belongs to the year that
  // ended.
  await invoice({
    date_facture: `${next}-01-01`,
    accounting_category: "sous_traitance",
    montants: taxed(200),
    sender: { nom: "Net Services" },
    engagement_hint: {
      frequence: "mensuelle",
      date_debut_estimee: `${year}-12-01`,
      date_fin_estimee: `${year}-12-31`,
    },
  });
  await approveAll();
  // Returns a search over one snapshot, so it must be called again after every change. Blocked
  // actions are searched too, and a name may end either the family or the subject key.
  const actions = async () => {
    const { presentation } = await books.done("workflow_status", { read_only: true });
    const { quick_actions, soon, later, blocked } = (presentation as WorkflowPresentation)
      .action_plan;
    const all = [...quick_actions, ...soon, ...later, ...blocked];
    return (name: string) =>
      all.find(({ family, subject_key }) => family.endsWith(name) || subject_key.endsWith(name));
  };
  // 216 is with VAT, 180 without at 20 %, which is half of the 360 billed. SUGGEST works out the
  // lines and CREATE posts them, so two calls give up the whole invoice.
  const giveUp = async (libelle: string) => {
    const type_od = "creance_perdue";
    const params = { type_od, document_id: unpaid, montant: 216 };
    const { lignes } = await done("od_manual_action", "SUGGEST", params);
    await done("od_manual_action", "CREATE", {
      type_od,
      date_piece: `${year}-12-20`,
      libelle,
      justification: "Partie sans adresse",
      lignes,
    });
  };
  // Giving up half leaves 180 × 8 / 12 = 120 to set aside, and giving up the rest leaves nothing
  // to propose.
  expect((await actions())("post_prepaid")?.summary).toMatch(/240,00.€ \(Léa Marchand M-1/);
  await giveUp("Première moitié perdue");
  expect((await actions())("post_prepaid")?.summary).toMatch(/120,00.€ \(Léa Marchand M-1/);
  await giveUp("Seconde moitié perdue");
  expect((await actions())("post_prepaid")).toBeUndefined();

  // The second invoice is the same but without a period, so it has no months to spread over two
  // years.
  await bring("FACTURE_CLIENT", { ...membership, numero_facture: "M-2", engagement_hint: null });
  await approveAll();
  const tax = (await actions())("compute_tax");
  // The January bill is named before the tax is computed, with an entry ready to choose: the
  // charge without VAT on 611 against 408.
  expect(tax?.impact).toMatch(/concernent\u00a0: 200,00.€ \(Net Services/);
  const entry = tax?.entry_choices?.find(({ libelle }) => libelle === "Facture à recevoir");
  expect(entry?.lignes).toMatchObject([
    { compte: "611", debit: 200 },
    { compte: "408", credit: 200 },
  ]);

  // It came once the tax was in the books.
  await entryOf("autre", "695 100", "444 -100").tell(keeper);
  // With the tax already booked, the same bill is raised by another action, which must offer
  // exactly the entry offered before. Posting it settles the matter.
  const since = (await actions())("billed_since");
  expect(since?.summary).toMatch(/200,00.€ \(Net Services/);
  expect(since?.entry_choices).toEqual([entry]);
  await done("od_manual_action", "CREATE", entry ?? {});
  expect((await actions())("billed_since")).toBeUndefined();

  // On the same account, the next one is another bill.
  await invoice({
    date_facture: `${next}-01-02`,
    accounting_category: "sous_traitance",
    montants: taxed(300),
    sender: { nom: "Vitres Claires" },
    engagement_hint: {
      frequence: "mensuelle",
      date_debut_estimee: `${year}-12-01`,
      date_fin_estimee: `${year}-12-31`,
    },
  });
  await approveAll();
  const second = (await actions())("billed_since");
  // The amount follows the colon directly and no comma may come after the name, so this bill must
  // stand alone in the list. The 200 already posted on the same account for the same month must
  // neither hide it nor reduce its 300, and the settled bill mustn't come back.
  expect(second?.summary).toMatch(/concernent\u00a0: 300,00.€ \(Vitres Claires[^,]*$/);
});
