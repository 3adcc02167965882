/*
 * Checks the planner from outside: a case describes a small company as facts, has snapshotOf turn
 * them into a plan, and looks at which actions come out, in which bucket, for which period and
 * with which entry. The builders fill in an ordinary company and take just what the case is about,
 * so expectations often rest on their defaults, above all on the fixed day 2026-04-10 that decides
 * what is late or still to come. Missing statements and the status of a declaration are checked by
 * calling their functions directly. Balances are signed: debits are positive, credits negative.
 */
import { expect, test } from "vitest";
import type { PeriodRecord } from "../periods/load";
import type { DeclarationState } from "../records/declarations";
import { lawOf } from "../records/law";
import type { ProposedEntry, WorkflowAction } from "../records/workflow-actions";
import type { Matter, WorkFacts } from "./facts";
import { declarationStatus } from "./filings";
import { snapshotOf } from "./snapshot";
import { missingStatements } from "./statements";

/**
 * The type follows from the id: what begins with “tva” is a VAT period, anything else an exercise.
 * Dates and exercise_id stay those of 2026 whatever the id says, so a case on another year has to
 * pass them itself. The label equals the id, which lets expectations find a period by it.
 */
const period = (id: string, more: Partial<PeriodRecord> = {}): PeriodRecord => ({
  id,
  type: id.startsWith("tva") ? "TVA" : "EXERCICE",
  label: id,
  start_date: "2026-01-01",
  end_date: "2026-12-31",
  stage: "open",
  closed_at: null,
  managed_externally: false,
  exercise_id: "2026",
  exercise_label: "2026",
  is_unclaimed: false,
  was_due_before_company: false,
  obligations: [],
  obstacles: 0,
  phase: "in_progress",
  declarable: false,
  closable: false,
  due_date: null,
  ...more,
});

/**
 * One day serves as first and last, and null makes a matter without a date. The cast hides fields
 * that are left out, such as locked_by and vat, so a case that depends on those must pass them.
 */
const matter = (id: string, day: string | null, more: Partial<Matter> = {}) =>
  ({
    kind: "piece",
    id,
    document_id: id,
    first_day: day,
    last_day: day,
    concerns_vat: true,
    code: "tva_mismatch",
    name: id,
    amount: 120,
    question: "Total faux",
    blocking: true,
    ...more,
  }) as Matter;

/** Limits of these years, and higher ones from 2027 on. */
const law = lawOf(
  Object.entries({
    franchise_sales: 85_000,
    franchise_services: 37_500,
    franchise_sales_at_once: 93_500,
    franchise_services_at_once: 41_250,
    micro_sales: 188_700,
    micro_services: 77_700,
    simplified_return_sales: 840_000,
    simplified_return_services: 254_000,
    simplified_vat_sales: 840_000,
    simplified_vat_services: 254_000,
    quarterly_vat_sales: 1_000_000,
  }).flatMap(([name, value]) => [
    { name, valid_from: "2020-01-01", value },
    { name, valid_from: "2027-01-01", value: 2 * value },
  ]),
);

/**
 * Overrides replace whole fields and aren't merged: passing a company drops the default one, which
 * is why cases that change a part of it spread facts({}).company first. The default bank account
 * has no statement yet; an empty accounts list takes it out of the case.
 */
const facts = (more: Partial<WorkFacts>): WorkFacts => ({
  today: "2026-04-10",
  law,
  simplifiedVatEnds: "2027-01-01",
  company: {
    siren: "123456789",
    has_address: true,
    legal_form: "SASU",
    is_nameless: false,
    creation_date: "2025-01-01",
    vehicles: 0,
    regime: { vat: "MENSUEL", corporate_tax: true, annual_return: "RSI" },
  },
  settings: new Map(),
  sales: [],
  periods: [],
  booksBegin: "2000-01-01",
  matters: [],
  questions: [],
  forms: new Map(),
  declarations: [],
  accounts: [
    { id: "ba", label: "Compte courant", off_since: null, told_since: null, statements: [] },
  ],
  balances: [],
  stock: [],
  bankGaps: [],
  assets: [],
  manualEntries: [],
  carried: [],
  vatToGiveBack: undefined,
  vatToDeduct: undefined,
  owesUnionStatement: false,
  settledVat: [],
  loans: [],
  timedBills: [],
  soldAtTill: [],
  contributionsAsTaxes: [],
  opening: { there: true, from_file: false, unsettled: [] },
  pieces: [],
  hasOwnPieces: false,
  taxOwed: [],
  dividendsTold: [],
  movements: [],
  ...more,
});

// A matter that concerns VAT goes to the open VAT period of its day, otherwise to the exercise. So
// “paie” skips tva-02 though its day lies in it, and “période close” falls back from the closed
// tva-03 to 2026.
test("in the whole company each matter stands in the one period that needs it first", () => {
  const periods = [
    period("2026"),
    period("tva-02", { start_date: "2026-02-01", end_date: "2026-02-28" }),
    period("tva-03", { start_date: "2026-03-01", end_date: "2026-03-31", stage: "closed" }),
    period("2025", {
      start_date: "2025-01-01",
      end_date: "2025-12-31",
      managed_externally: true,
    }),
  ];
  const matters = [
    matter("février", "2026-02-10"),
    matter("paie", "2026-02-28", { concerns_vat: false }),
    matter("période close", "2026-03-05"),
    matter("sans date", null, { question: null }),
    matter("tenue ailleurs", "2025-06-01"),
  ];
  const { action_plan } = snapshotOf(facts({ periods, matters }), undefined);
  const places = action_plan.quick_actions.map(({ business_scope, caused_by }) => [
    business_scope.period_id,
    caused_by.flatMap(({ entity_ids }) => entity_ids),
  ]);
  // Object.fromEntries turns the ids into strings, so the matter without a date is found under
  // “null”. A second action for the same period would replace the first here and show as missing
  // matters.
  expect(Object.fromEntries(places)).toEqual({
    "tva-02": ["février"],
    2026: ["paie", "période close"],
    null: ["sans date"],
  });
  // Five matters go in and four are counted: June 2025 falls in a year that is managed externally.
  expect(action_plan.diagnostics_summary).toMatchObject({ total_issues: 4, hard: 4 });
});

test("old invoices that were paid before their books came are matched before the next return, not the year's", () => {
  const month = (id: string, more: Partial<PeriodRecord>) =>
    period(`tva-${id}`, { start_date: `2026-${id}-01`, end_date: `2026-${id}-28`, ...more });
  const periods = [
    period("2026", { due_date: "2027-05-04" }),
    month("02", {}),
    month("03", { due_date: "2026-04-24" }),
  ];
  const paid = matter("VIR ROUX", "2026-02-10", { kind: "movement", code: "former_payment" });
  const { action_plan } = snapshotOf(facts({ periods, matters: [paid] }), undefined);
  // The payment lies in tva-02, which has no due date, so the day comes from the next return that
  // has one, tva-03, and not from the exercise with its 2027-05-04. The list has to hold this one
  // action and no other.
  expect(action_plan.soon).toMatchObject([
    { subject_key: "payments.former", due_date: "2026-04-24" },
  ]);
});

test("a movement without a piece asks to be explained, whatever is said beside it", () => {
  const periods = [
    period("tva-02", { start_date: "2026-02-01", end_date: "2026-02-28", due_date: "2026-04-24" }),
  ];
  // The code decides the subject, not the question: an unreconciled inflow stays with
  // movements.explain with or without one, while a posting error goes to movements.book although
  // it has a question too.
  const subjectOf = (code: Matter["code"], question: string | null) => {
    const moved = matter("VIR SUMUP", "2026-02-10", { kind: "movement", code, question });
    const { action_plan } = snapshotOf(facts({ periods, matters: [moved] }), undefined);
    return action_plan.soon.map(({ subject_key }) => subject_key);
  };
  expect(subjectOf("unreconciled_inflow", null)).toContain("movements.explain");
  expect(subjectOf("unreconciled_inflow", "reste à expliquer.")).toContain("movements.explain");
  expect(subjectOf("posting_error", "est rapproché.")).toContain("movements.book");
});

test("a yearly return waits until the year before is closed, a monthly one doesn't", () => {
  const due = (form_code: string) =>
    [{ form_code, due_date: "2026-05-05", status: "PENDING", ready_on: "2026-01-01" }] as const;
  const year = { start_date: "2025-01-01", end_date: "2025-12-31" };
  // In tva-12 the later start_date overrides the one from year, which leaves December 2025. Both
  // returns share due date and status, so neither of these can explain why they end in different
  // buckets; the open year 2024 holds up the yearly one.
  const periods = [
    period("2025", { ...year, obligations: due("LIASSE_RSI") }),
    period("2024", { start_date: "2024-01-01", end_date: "2024-12-31" }),
    period("tva-12", { ...year, start_date: "2025-12-01", obligations: due("CA3") }),
  ];
  const balances = [{ exercise_id: "2024", account: "512", amount: 100, moved: true, nameless: 0 }];
  const { action_plan } = snapshotOf(facts({ periods, balances }), undefined);
  const subjects = (bucket: "soon" | "blocked") =>
    action_plan[bucket].map(({ subject_key }) => subject_key);
  expect(subjects("soon")).toContain("declaration.prepare:CA3");
  expect(subjects("blocked")).toContain("declaration.prepare:LIASSE_RSI");
});

// The missing statement begins on 1 May, so it holds up the CA3 of May and leaves that of February
// alone. The 2571 has another ground: the one due in June waits for the 2572 of 15 May, while the
// one due in March comes before it and waits for nothing.
test("each return waits for what its figures rest on, and for nothing else", () => {
  const due = (form_code: string, due_date: string) =>
    ({ form_code, due_date, status: "LATE", ready_on: "2026-01-01" }) as const;
  const quarter = (id: string, month: string, ...obligations: ReturnType<typeof due>[]) =>
    period(id, { start_date: `2026-${month}-01`, end_date: `2026-${month}-28`, obligations });
  const last = { start_date: "2025-01-01", end_date: "2025-12-31" };
  const periods = [
    quarter("tva-02", "02", due("CA3", "2026-03-21"), due("2571", "2026-03-15")),
    quarter("tva-05", "05", due("CA3", "2026-06-21"), due("2571", "2026-06-15")),
    period("2025", { ...last, obligations: [due("2572", "2026-05-15")] }),
  ];
  const statement = matter("relevé", "2026-05-01", {
    kind: "statement",
    code: "statement_missing",
    blocking: false,
  });
  const { action_plan } = snapshotOf(
    facts({ today: "2026-07-01", periods, matters: [statement] }),
    undefined,
  );
  const actions = [...action_plan.quick_actions, ...action_plan.blocked];
  // blocked_by holds ids, which are resolved among the same actions; a blocker outside these two
  // buckets would show as undefined. The label is part of the key because the same subject occurs
  // in both months and would otherwise be overwritten.
  const waiting = actions.map(({ subject_key, business_scope, blocked_by }) => [
    `${subject_key} ${business_scope.label}`,
    blocked_by.map((id) => actions.find((one) => one.id === id)?.subject_key),
  ]);
  expect(Object.fromEntries(waiting)).toMatchObject({
    "declaration.prepare:CA3 tva-02": [],
    "declaration.prepare:CA3 tva-05": ["bank.import_statements"],
    "declaration.prepare:2571 tva-02": [],
    "declaration.prepare:2571 tva-05": ["declaration.prepare:2572"],
  });
});

const yearOf = (of: number) =>
  period(String(of), { start_date: `${of}-01-01`, end_date: `${of}-12-31` });

// All sales count as services here, so the limits are 37 500 for the franchise, 41 250 for leaving
// it at once and 77 700 for micro. 40 000 passes the first and warns of next January; 46 000
// passes the second and takes effect on the day that happened. Micro ends after two years in a
// row: 120 000 after 60 000 tells nothing, while 90 000 in both 2024 and 2025 ends it from 2026,
// although 2026 itself has 100.
test.each<
  [
    what: string,
    vat: "FRANCHISE" | "MENSUEL",
    sold: Record<number, number>,
    impacts: RegExp[],
    franchise_ended?: string,
  ]
>([
  ["a year", "FRANCHISE", { 2026: 30_000 }, []],
  ["a year beyond", "FRANCHISE", { 2026: 40_000 }, [/watch: .*1er janvier/], "2027-01-01"],
  [
    "a year far beyond",
    "FRANCHISE",
    { 2026: 46_000 },
    [/quick.*depuis le 14\/10\/2026, jour où le seuil majoré/],
    "2026-10-14",
  ],
  [
    "the year before, closed since",
    "FRANCHISE",
    { 2025: 39_000, 2026: 24_000 },
    [/quick.*depuis le 01\/01\/2026/],
    "2026-01-01",
  ],
  [
    "a second year of much work",
    "MENSUEL",
    { 2025: 120_000, 2026: 120_000 },
    [/réel.*à partir du 1er janvier/],
  ],
  ["a first one", "MENSUEL", { 2025: 60_000, 2026: 120_000 }, []],
  [
    "two years of much work before",
    "MENSUEL",
    { 2024: 90_000, 2025: 90_000, 2026: 100 },
    [/réel.*depuis le 01\/01\/2026/],
  ],
])(
  "turnover is held against the limits of its regime: %s",
  (_, vat, sold, impacts, franchise_ended) => {
    const { company } = facts({});
    // Number-like keys come out in ascending order, so years[0] below is the earliest year. That
    // year alone bears franchise_ended: the 39 000 of 2025 end the franchise on 2026-01-01.
    const years = Object.keys(sold).map(Number);
    const { action_plan } = snapshotOf(
      facts({
        today: "2026-12-01",
        company: company && {
          ...company,
          regime: { vat, corporate_tax: false, annual_return: vat === "MENSUEL" ? "MICRO" : "RSI" },
        },
        accounts: [],
        periods: years.map((year) => ({
          ...yearOf(year),
          stage: year < 2026 ? "closed" : "open",
        })),
        sales: years.map((year) => ({
          exercise_id: String(year),
          all: sold[year] ?? 0,
          services: sold[year] ?? 0,
          franchise_ended: year === years[0] ? (franchise_ended ?? null) : null,
        })),
      }),
      undefined,
    );
    // VAT that is owed already doesn't wait among what may be looked at some day.
    const told = (["quick_actions", "watch"] as const).flatMap((bucket) =>
      action_plan[bucket].flatMap(({ family, impact }) =>
        family === "regime.review_thresholds" ? `${bucket}: ${impact}` : [],
      ),
    );
    // The bucket is part of the text, so a pattern also says how urgent the advice is. An empty
    // list demands that no threshold advice came.
    expect(told).toEqual(impacts.map((words) => expect.stringMatching(words)));
  },
);

// 27 000 lies under the 37 500 of a whole year, so it is much just for the short time since the
// first piece, of 3 September; 10 000 in the same time isn't. A company founded that September has
// no earlier sales that could be unknown here. The \s stands for the special space that French
// formatting puts between thousands.
test.each([
  ["sold much since", "2019-05-04", 27_000, [/ici en septembre 2026, avec 27\s000,00/]],
  ["sold little since", "2019-05-04", 10_000, []],
  ["was founded then", "2026-09-01", 27_000, []],
])(
  "who came here in September and %s may have outgrown the franchise",
  (_, creation_date, all, told) => {
    const { company } = facts({});
    const regime = { vat: "FRANCHISE", corporate_tax: false, annual_return: "MICRO" } as const;
    const { action_plan } = snapshotOf(
      facts({
        today: "2026-12-01",
        company: company && { ...company, creation_date, regime },
        accounts: [],
        periods: [yearOf(2026)],
        sales: [{ exercise_id: "2026", all, services: all, franchise_ended: null }],
        pieces: [{ day: "2026-09-03", count: 1 }],
        opening: { there: false, from_file: false, unsettled: [] },
      }),
      undefined,
    );
    const found = action_plan.watch.filter(({ family }) => family === "regime.review_thresholds");
    expect(found.map(({ summary }) => summary)).toEqual(
      told.map((words) => expect.stringMatching(words)),
    );
  },
);

test("an exercise that outlasts the simplified regime of VAT asks what is due", () => {
  const { company } = facts({});
  const year = { start_date: "2026-07-01", end_date: "2027-06-30" };
  const { action_plan } = snapshotOf(
    facts({
      today: "2026-12-10",
      company: company && {
        ...company,
        regime: { vat: "SIMPLIFIE", corporate_tax: true, annual_return: "RSI" },
      },
      accounts: [],
      periods: ["2026", "tva"].map((id) => period(id, year)),
    }),
    undefined,
  );
  // The exercise runs half a year past the end of the simplified regime, 2027-01-01. One advice
  // comes out although the exercise and the VAT period have the same dates, and it names April
  // 2027, the month after the first quarter without that regime.
  expect(action_plan.watch.map(({ summary }) => summary)).toEqual([
    expect.stringMatching(/prend fin avec l’année 2026.* dès avril 2027/),
  ]);
});

test("the correction of a formality reopens no closed year, that of a tax return does", () => {
  const titles = (form_code: string) => {
    const { action_plan } = snapshotOf(
      facts({
        periods: [
          period("2025", {
            stage: "closed",
            start_date: "2025-01-01",
            end_date: "2025-12-31",
            exercise_id: "2025",
            obligations: [
              { form_code, due_date: "2026-05-20", status: "PENDING", ready_on: "2026-01-01" },
            ],
          }),
        ],
        declarations: [
          { form_code, period_id: "2025", state: "NEEDS_REVISION", submitted_at: "2026-02-01" },
        ] as unknown as WorkFacts["declarations"],
      }),
      undefined,
    );
    return [...action_plan.quick_actions, ...action_plan.soon, ...action_plan.later].map(
      ({ title }) => title.split(" ")[0],
    );
  };
  // The first word of a title tells the decisions apart. For a formality, reopenings passes the
  // closed year over and the correction is left. A tax return yields the reopening alone, because
  // its correction is prepared in an open period and so can't come first.
  expect(titles("REVENU_DIRIGEANT")).toEqual(["Corriger"]);
  expect(titles("LIASSE_RSI")).toEqual(["Rouvrir"]);
});

test("what is due in days comes before what may wait, whatever stage it belongs to", () => {
  const periods = [
    period("2025", { start_date: "2025-01-01", end_date: "2025-12-31", exercise_id: "2025" }),
    period("tva-03", {
      end_date: "2026-03-31",
      obligations: [
        { form_code: "CA3", due_date: "2026-04-16", status: "PENDING", ready_on: "2026-04-01" },
      ],
    }),
  ];
  const { plan_projection } = snapshotOf(facts({ periods }), undefined);
  // The CA3 is due in six days, the closing of 2025 has no day at all, so the return leads
  // although 2025 is the older period.
  expect(plan_projection?.next.map(({ subject_key }) => subject_key)).toEqual([
    "declaration.prepare:CA3",
    "closing_operations.generate_closing",
  ]);
});

test("quarters that nobody chose are explained until the first return", () => {
  const { company } = facts({});
  const regime = (vat: "SIMPLIFIE" | "TRIMESTRIEL") =>
    ({ vat, corporate_tax: true, annual_return: "RSI" }) as const;
  // The company is on quarters by now; before is what the settings hold for 2026, and forms are
  // the returns already prepared for 2027. The explanation needs a change from the simplified
  // regime and no CA3 yet.
  const told = (before: "SIMPLIFIE" | "TRIMESTRIEL", forms: readonly string[]) => {
    const { action_plan } = snapshotOf(
      facts({
        today: "2027-01-02",
        company: company && { ...company, regime: regime("TRIMESTRIEL") },
        settings: new Map([["2026", { legal_form: "SARL", regime: regime(before) }]]),
        accounts: [],
        periods: [2026, 2027].map((year) => ({
          ...yearOf(year),
          exercise_id: String(year),
        })),
        declarations: forms.map(
          (form_code) =>
            ({
              form_code,
              period_id: "2027",
              state: "PREPARED",
            }) as WorkFacts["declarations"][number],
        ),
      }),
      undefined,
    );
    return action_plan.watch.map(({ title }) => title);
  };
  const explained = ["Déclarer la TVA chaque trimestre"];
  expect(told("SIMPLIFIE", [])).toEqual(explained);
  expect(told("SIMPLIFIE", ["CA3"])).toEqual([]);
  expect(told("TRIMESTRIEL", [])).toEqual([]);
});

test("the statement of sales to firms in the Union is told for two weeks after their month", () => {
  // February's statement is due on 11 March. It is told on the 2nd, still on the 14th when that
  // day has passed, and no more on the 20th. Both buckets are read, so it doesn't matter in which
  // of them the day puts it.
  const told = (today: string) => {
    const { action_plan } = snapshotOf(
      facts({ today, owesUnionStatement: true, periods: [period("2026")] }),
      undefined,
    );
    return action_plan.soon.concat(action_plan.quick_actions).map(({ due_date }) => due_date);
  };
  expect(["2026-03-02", "2026-03-14", "2026-03-20"].map(told)).toEqual([
    ["2026-03-11"],
    ["2026-03-11"],
    [],
  ]);
});

/** Euros by account: debits less credits. */
type Balances = Readonly<Record<string, number>>;

/**
 * A missing side counts as 0, so a credit of 500 becomes -500. Lines on the same account aren't
 * added up: the last one wins. Without an entry the result is {}.
 */
const linesIn = (entry: ProposedEntry | undefined): Balances =>
  Object.fromEntries(
    (entry?.lignes ?? []).map(({ compte, debit, credit }) => [
      compte,
      (debit ?? 0) - (credit ?? 0),
    ]),
  );
/**
 * An action that wasn't found and one without an entry both give {}, so a case that must tell them
 * apart has to check the action itself.
 */
const movedBy = (action: WorkflowAction | undefined) => linesIn(action?.entry);

// Of a profit, 5 % go to 1061 after the loss on 119 is taken off, until 1061 holds a tenth of the
// capital on 101. For the SARL that is 5 % of 10 000 less 4000, so 300. For the EURL a tenth is
// 500, of which 400 are there, so 100 are added. With 500 or 800 there already, nothing is. In the
// SNC the loss exceeds the profit and leaves nothing to take 5 % of.
test.each<[legal_form: string, held: Balances, told: RegExp, proposed: Balances]>([
  [
    "SAS",
    { 120: -10_000, 101: -20_000 },
    /500,00.€ vont d’abord à la réserve légale/,
    { 120: 10_000, 1061: -500, 110: -9500 },
  ],
  [
    "SARL",
    { 120: -10_000, 119: 4000, 101: -20_000 },
    /300,00.€ vont/,
    { 120: 10_000, 1061: -300, 119: -4000, 110: -5700 },
  ],
  [
    "EURL",
    { 120: -10_000, 101: -5000, 1061: -400 },
    /100,00.€ vont/,
    { 120: 10_000, 1061: -100, 110: -9900 },
  ],
  [
    "SA",
    { 120: -10_000, 101: -5000, 1061: -500, 110: -800 },
    /associés\.$/,
    { 120: 10_000, 110: -10_000 },
  ],
  [
    "SASU",
    { 120: -10_000, 101: -5000, 1061: -800 },
    /la décision de l’associé unique\.$/,
    { 120: 10_000, 110: -10_000 },
  ],
  [
    "SNC",
    { 120: -10_000, 119: 12_000, 101: -20_000 },
    /associés\.$/,
    { 120: 10_000, 119: -10_000 },
  ],
  [
    "SAS",
    { 129: 5000, 110: -1200, 101: -20_000 },
    /La perte de 5.000,00.€ attend la décision des associés\.$/,
    { 129: -5000, 110: 1200, 119: 3800 },
  ],
])("a %s with %j decides on its result", (legal_form, held, told, proposed) => {
  const { company } = facts({});
  const before = { start_date: "2025-01-01", end_date: "2025-12-31", stage: "closed" } as const;
  // Whoever pays the tax on it.
  const regime = {
    vat: "MENSUEL",
    corporate_tax: legal_form !== "SNC",
    annual_return: "RSI",
  } as const;
  // The result of 2025 is looked for among the balances of 2026, to which the closed year handed
  // it on; moved: false says that 2026 itself hasn't touched them.
  const { action_plan } = snapshotOf(
    facts({
      company: company && { ...company, legal_form, regime },
      periods: [period("2026"), period("2025", before)],
      balances: Object.entries(held).map(([account, amount]) => ({
        exercise_id: "2026",
        account,
        amount,
        moved: false,
        nameless: 0,
      })),
    }),
    undefined,
  );
  const actions = [...action_plan.soon, ...action_plan.later];
  const allocation = actions.find(({ family }) => family.endsWith("compute_affectation"));
  expect(allocation?.summary).toMatch(told);
  // The entry empties the account of the result, and its lines add up to 0. Former losses are
  // cleared first: with 12 000 on 119, a profit of 10 000 goes there whole. A loss uses up 110
  // first: of 5000 it takes 1200 there and leaves 3800 for 119.
  expect(movedBy(allocation)).toEqual(proposed);
  // A loss isn't taken out, and who is taxed on the profit owes no levies on what he takes of it.
  const hasLevies = regime.corporate_tax && !("129" in held);
  expect(/2777/.test(allocation?.impact ?? "")).toBe(hasLevies);
});

test.each([
  ["2026-01-01", "le résultat de l’exercice 2025"],
  // What has a result amid a year may be its own so far.
  ["2026-04-01", undefined],
])("balances of %s tell of a result to decide on: %s", (booksBegin, told) => {
  const profit = {
    exercise_id: "2026",
    account: "120",
    amount: -18_000,
    moved: false,
    nameless: 0,
  };
  const { action_plan } = snapshotOf(
    facts({ booksBegin, periods: [period("2026")], balances: [profit] }),
    undefined,
  );
  const [allocation] = [...action_plan.soon, ...action_plan.later].filter(({ family }) =>
    family.endsWith("compute_affectation"),
  );
  // Where nothing is told the right side is undefined, and the left one is so too only if no
  // allocation with an entry came out, since includes gives a boolean. The profit is the same in
  // both cases, so booksBegin alone decides.
  expect(allocation?.entry?.justification.includes(told ?? "")).toBe(told && true);
});

test.each(["open", "closed"] as const)(
  "a loan that was paid back is odd once the year before has handed it on, which is %s",
  (stage) => {
    const held = { account: "164", amount: 900, moved: true, nameless: 0 };
    const balances = ["2025", "2024"].map((exercise_id) => ({ ...held, exercise_id }));
    const periods = [yearOf(2025), { ...yearOf(2024), stage }];
    const { action_plan } = snapshotOf(facts({ periods, balances }), undefined);
    const checks = action_plan.later
      .concat(action_plan.quick_actions)
      .filter(({ subject_key }) => subject_key === "closing.review_checks")
      .map(({ business_scope }) => business_scope.period_id);
    // Both years hold 900 on the debit side of the loan, yet it is told once, in the earliest year
    // that can still be put right: 2024 while it is open, else 2025.
    expect(checks).toEqual([stage === "open" ? "2024" : "2025"]);
  },
);

test("who files no VAT is asked who kept last year by the day of its next return", () => {
  const form = { status: "PENDING", ready_on: "2026-01-01" } as const;
  const obligations = [
    { ...form, form_code: "REVENU_DIRIGEANT", due_date: "2026-05-31" },
    { ...form, form_code: "LIASSE_RSI", due_date: "2026-04-01" },
  ];
  const last = { ...yearOf(2025), exercise_id: "2025", is_unclaimed: true, obligations };
  const { action_plan } = snapshotOf(facts({ periods: [last] }), undefined);
  // Today is 10 April, so the return of 1 April is past and the day comes from the next one, 31
  // May, although it stands first in the list.
  expect(action_plan.later).toMatchObject([
    { title: expect.stringContaining("tenu ailleurs"), due_date: "2026-05-31" },
  ]);
});

test("dividends that were paid get the decision on them, out of what former years left", () => {
  const held = { 110: -12_000, 119: 3000, 457: 10_000 };
  const balances = Object.entries(held).map(([account, amount]) => ({
    exercise_id: "2026",
    account,
    amount,
    moved: true,
    nameless: 0,
  }));
  const { action_plan } = snapshotOf(facts({ periods: [period("2026")], balances }), undefined);
  const actions = [...action_plan.quick_actions, ...action_plan.soon, ...action_plan.later];
  const decision = actions.find(({ title }) => title.includes("dividendes"));
  // 12 000 on 110 less the loss of 3000 on 119 leave 9000 to hand out. Of the 10 000 paid the
  // decision covers just these; 1000 stay on 457 without one.
  expect(movedBy(decision)).toEqual({ 110: 9000, 457: -9000 });
});

test("what a result changed by after its allocation is no loss of the year", () => {
  const manualEntries = [
    {
      kind: "affectation_resultat",
      date: "2026-06-20",
      month: null,
      taxed: null,
      tax: null,
    },
  ];
  const before = { start_date: "2025-01-01", end_date: "2025-12-31", stage: "closed" } as const;
  const { action_plan } = snapshotOf(
    facts({
      periods: [period("2026"), period("2025", before)],
      balances: [{ exercise_id: "2026", account: "120", amount: 72, moved: true, nameless: 0 }],
      manualEntries,
    }),
    undefined,
  );
  const actions = [...action_plan.quick_actions, ...action_plan.soon, ...action_plan.later];
  const allocation = actions.find(({ family }) => family.endsWith("compute_affectation"));
  // A debit of 72 on 120 would read as a loss if the manual entries held no allocation. As they
  // do, it is a change to what was allocated. The dot in the pattern stands for the special space
  // before the euro sign.
  expect(allocation?.summary).toMatch(/^72,00.€ de moins à répartir/);
});

/**
 * told is the capital in the settings, null where there is none. The other three are what the
 * books know already, given as positive amounts and not as signed balances.
 */
const capitalOf = (told: number | null, subscribed = 0, uncalled = 0, called = 0) => ({
  told,
  subscribed,
  uncalled,
  called,
});

// A payment settles what was called, then what is uncalled: of 2000, 1500 go to 4562 and 500 to
// 109. A capital that the books lack is written whole, with the unpaid part on 109: 10 000 on 101
// and 2000 paid leave 8000. Of one known in part just the rest is added, 4000 of 9000, even if
// nothing was paid. Unknown and unpaid, it gives no action.
test.each([
  ["no capital in the settings", capitalOf(null), 2000, { 101: -2000 }],
  ["all of it", capitalOf(2000), 2000, { 101: -2000 }],
  ["more than the statutes name as yet", capitalOf(1500, 1500), 2000, { 101: -2000 }],
  ["a part", capitalOf(10_000), 2000, { 109: 8000, 101: -10_000 }],
  ["a part of the rest", capitalOf(10_000, 10_000, 8000), 2000, { 109: -2000 }],
  [
    "what was called first",
    capitalOf(10_000, 10_000, 3000, 1500),
    2000,
    { 4562: -1500, 109: -500 },
  ],
  ["the rest, of which the books lacked a part", capitalOf(10_000, 8000), 2000, { 101: -2000 }],
  [
    "nothing, of a capital that the books know in part",
    capitalOf(9000, 5000),
    0,
    { 109: 4000, 101: -4000 },
  ],
  ["nothing, of a capital that the books don't know", capitalOf(9000), 0, undefined],
])("partners paid %s: the plan brings the entry", (_, capital, paid, proposed) => {
  const { company } = facts({});
  const balance = { exercise_id: "2026", account: "4561", amount: -paid, moved: true, nameless: 0 };
  const { action_plan } = snapshotOf(
    facts({
      company: company && { ...company, capital },
      periods: [period("2026")],
      balances: [balance],
    }),
    undefined,
  );
  const action = action_plan.quick_actions.find(({ family }) => family.endsWith("pass_capital"));
  // Checking the action first keeps undefined, no action at all, apart from {}. Spreading false
  // adds nothing, so 4561 is expected just where something was paid.
  expect(action && movedBy(action)).toEqual(
    proposed && { ...(paid > 0 && { 4561: paid }), ...proposed },
  );
});

// The remainder is what the capital can't take: 250 000 less the 2500 between 10 000 and 12 500
// leaves 247 500, and 2000 less the 500 still uncalled leaves 1500. The amounts don't tell whether
// it belongs on 104 or 455, so both are offered and no single entry is proposed.
test.each([
  ["for new shares", capitalOf(12_500, 10_000), 250_000, { 101: -2500 }, 247_500, ["104", "455"]],
  ["of a founder", capitalOf(1500), 2000, { 101: -1500 }, 500, ["455", "104"]],
  ["beside what was owed", capitalOf(3000, 3000, 500), 2000, { 109: -500 }, 1500, ["104", "455"]],
])(
  "what partners paid beyond the capital is a premium or a loan: %s",
  (_, capital, paid, proposed, more, accounts) => {
    const { company } = facts({});
    const { action_plan } = snapshotOf(
      facts({
        company: company && { ...company, capital },
        periods: [period("2026")],
        balances: [
          { exercise_id: "2026", account: "4561", amount: -paid, moved: true, nameless: 0 },
        ],
      }),
      undefined,
    );
    const action = action_plan.quick_actions.find(({ family }) => family.endsWith("pass_capital"));
    expect(action?.entry).toBeUndefined();
    // The order counts: 104 comes first where the books knew a subscribed capital already, 455 for
    // a founder.
    expect(action?.entry_choices?.map(linesIn)).toEqual(
      accounts.map((account) => ({ 4561: paid, ...proposed, [account]: -more })),
    );
  },
);

// The accounts of a row are netted: -48 and 48 leave nothing owed, and -20 on 44566 is cleared by
// 20 on either 44567 or 44551.
test.each([
  ["bought abroad", { 4452: -48 }, ["owed"]],
  ["bought abroad, and paid", { 4452: -48, 44551: 48 }, []],
  ["deducted by a closed month", { 44566: -20 }, ["deducted"]],
  ["deducted so, and never refunded", { 44566: -20, 44567: 20 }, []],
  ["deducted so, and given back", { 44566: -20, 44551: 20 }, []],
])("a company in franchise owes VAT that was %s: %j", (_, accounts, owed) => {
  const { company } = facts({});
  const { action_plan } = snapshotOf(
    facts({
      company: company && {
        ...company,
        regime: { vat: "FRANCHISE", corporate_tax: false, annual_return: "RSI" },
      },
      periods: [period("2026")],
      balances: Object.entries(accounts).map(([account, amount]) => ({
        exercise_id: "2026",
        account,
        amount,
        moved: true,
        nameless: 0,
      })),
    }),
    undefined,
  );
  const told = [...action_plan.quick_actions, ...action_plan.watch].flatMap(
    ({ subject_key }) => /special_cases:(\w+)_in_franchise/.exec(subject_key)?.[1] ?? [],
  );
  expect(told).toEqual(owed);
});

// The exercise ends on 31 January 2026. If the next return goes up to that day, both returns are
// its own, and the VAT left is asked for until both are settled. Up to 31 March the second one
// belongs to 2027 and is still pending, so nothing is asked yet.
test.each<[end: string, settled: string[], isAsked: boolean, isElsewhere?: boolean]>([
  ["2026-01-31", [], true],
  // The other one held an amount that the accounts don't know.
  ["2026-01-31", ["tva-12"], true],
  // Somebody else filed the first one, and nobody noted that here.
  ["2026-01-31", ["tva-next"], true, true],
  // What came after them waits for the next return.
  ["2026-01-31", ["tva-12", "tva-next"], false],
  ["2026-03-31", [], false],
])(
  "VAT left after the returns up to %s, of which %j are settled, is to settle: %s",
  (end_date, settledVat, isAsked, isElsewhere = false) => {
    const filed = { form_code: "CA3", due_date: "2026-04-21", ready_on: "2026-01-01" } as const;
    // Dates are compared as text, which works because they are written year first: “2026-01-31” <
    // “2026-02” holds, “2026-03-31” < “2026-02” doesn't. The exercise of the second return and its
    // status both follow from that.
    const periods = [
      period("2026", { start_date: "2025-02-01", end_date: "2026-01-31" }),
      period("tva-12", {
        start_date: "2025-10-01",
        end_date: "2025-12-31",
        managed_externally: isElsewhere,
        obligations: [{ ...filed, status: isElsewhere ? "LATE" : "FILED" }],
      }),
      period("tva-next", {
        start_date: "2026-01-01",
        end_date,
        exercise_id: end_date < "2026-02" ? "2026" : "2027",
        obligations: [{ ...filed, status: end_date < "2026-02" ? "FILED" : "PENDING" }],
      }),
    ];
    const balances = [
      { exercise_id: "2026", account: "44571", amount: -300, moved: true, nameless: 0 },
      { exercise_id: "2026", account: "44566", amount: 20, moved: true, nameless: 0 },
    ];
    const { action_plan } = snapshotOf(facts({ periods, balances, settledVat }), undefined);
    // The plan also has values that aren't lists, such as diagnostics_summary; they are skipped,
    // and the settlement may stand in any bucket.
    const settlement = Object.values(action_plan)
      .flatMap((bucket): readonly WorkflowAction[] => (Array.isArray(bucket) ? bucket : []))
      .find(({ family }) => family === "closing_operations.compute_tva_liquidation");
    // 300 less the 20 to deduct leave 280 owed on 44551, and the three lines add up to 0. Here {}
    // means that no settlement, or none with an entry, was found.
    expect(movedBy(settlement)).toEqual(isAsked ? { 44571: 300, 44566: -20, 44551: -280 } : {});
  },
);

test("what was not filed is still to file once its exercise is closed", () => {
  const unfiled = (form_code: string) =>
    ({ form_code, due_date: "2026-07-31", status: "PENDING", ready_on: "2026-01-01" }) as const;
  const closed = {
    start_date: "2025-01-01",
    end_date: "2025-12-31",
    stage: "closed",
    obligations: [unfiled("REVENU_DIRIGEANT")],
  } as const;
  const { action_plan } = snapshotOf(facts({ periods: [period("2025", closed)] }), undefined);
  // The whole bucket is compared, so the closed year may bring nothing else there, be it a closing
  // or a reopening.
  expect(action_plan.later.map(({ family }) => family)).toEqual([
    "declaration.service_backed.revenu_dirigeant",
  ]);
});

// Today is 10 April, so January to March are to be covered. A quiet tail is accepted if it fits
// into longest_pause: after 15 March 16 days are left, too many for 6, fine for 18. Where no pause
// is given, as in the quarter that stops on 20 March, the tail isn't doubted. Months before the
// first statement aren't asked for.
test.each<
  [
    what: string,
    statements: readonly (readonly [first: string, last: string, balance_on?: string])[],
    missing: string[],
    longest_pause?: number,
  ]
>([
  ["nothing came yet", [], ["2026-01-01", "2026-02-01", "2026-03-01"]],
  ["a quarter in one, quiet in its middle", [["2026-01-04", "2026-03-20"]], []],
  ["an account opened in February", [["2026-02-11", "2026-02-27"]], ["2026-03-01"]],
  [
    "one month was left out",
    [
      ["2025-12-02", "2026-01-30"],
      ["2026-03-02", "2026-03-30"],
    ],
    ["2026-02-01"],
  ],
  ["an export of half a busy month", [["2026-01-02", "2026-03-15"]], ["2026-03-16"], 6],
  ["an export of an account that often rests so long", [["2026-01-02", "2026-03-15"]], [], 18],
  ["printed amid a month", [["2026-01-02", "2026-03-13", "2026-03-15"]], ["2026-03-16"], 18],
  ["closed on the 28th", [["2026-01-02", "2026-03-27", "2026-03-28"]], [], 2],
  ["quiet at its end", [["2026-01-02", "2026-03-12", "2026-03-31"]], [], 6],
  ["from the 5th to the 4th", [["2026-01-05", "2026-03-04"]], ["2026-03-05"], 6],
  ["printed in the next month", [["2026-01-05", "2026-02-26", "2026-03-09"]], ["2026-03-01"], 6],
  [
    "half a month, and whole ones since",
    [
      ["2026-01-02", "2026-01-15"],
      ["2026-02-01", "2026-03-30"],
    ],
    [],
    6,
  ],
])("statements: %s", (_, statements, missing, longest_pause) => {
  const told = statements.map(([first, last, balance_on]) => ({ first, last, balance_on }));
  const account = { id: "ba", label: "Compte courant", off_since: null, told_since: null };
  const accounts = [{ ...account, statements: told, longest_pause }];
  const found = missingStatements(facts({ periods: [period("2026")], accounts }));
  // balance_on says up to which day a statement looks. On 15 March it makes the rest missing in
  // spite of a pause of 18; on 31 March it covers the quiet days since the 12th. Printed on 9
  // March with movements up to 26 February, it leaves March missing from its first day, not from
  // the 10th. The half month in January isn't told, since later statements follow it.
  expect(found.map(({ first_day }) => first_day)).toEqual(missing);
});

test("an account that was closed has statements until then", () => {
  const account = { id: "ba", label: "Ancien compte", told_since: null, longest_pause: 4 };
  const missing = (last: string, off_since: string) => {
    const off = { ...account, off_since, statements: [{ first: "2026-01-02", last }] };
    const found = missingStatements(facts({ periods: [period("2026")], accounts: [off] }));
    return found.map(({ first_day, last_day }) => `${first_day} ${last_day}`);
  };
  // The last day is the one before off_since, 28 February for 1 March. After 13 February three
  // days are left, within the pause of 4, so nothing is missing; after the 3rd there are thirteen.
  expect(missing("2026-01-30", "2026-03-01")).toEqual(["2026-02-01 2026-02-28"]);
  expect(missing("2026-02-13", "2026-02-17")).toEqual([]);
  expect(missing("2026-02-03", "2026-02-17")).toEqual(["2026-02-04 2026-02-16"]);
});

// A prepared declaration of 0 is treated by its form: a CA3 is still filed as zero, a 2571 isn't
// due. NEEDS_REVISION gives null, so callers can't count on a status.
test.each<
  [form: string, state: DeclarationState | undefined, payable: number, status: string | null]
>([
  ["CA3", undefined, 0, "not_computed"],
  ["CA3", "PREPARED", 200, "ready_to_submit"],
  ["CA3", "PREPARED", 0, "file_zero"],
  ["2571", "PREPARED", 0, "not_due"],
  ["CA3", "NEEDS_REVISION", 200, null],
])("%s %s of %d is %s", (form_code, state, payable, status) => {
  const obligation = {
    form_code,
    due_date: "2026-05-21",
    status: "PENDING",
    ready_on: "2026-01-01",
  } as const;
  // Without a state there is no declaration, and undefined is passed on. payable also serves as
  // entry_count, so the cases of 0 have no entries either.
  const declaration = state && {
    id: "decl",
    form_code,
    form_label: form_code,
    period_id: "tva",
    state,
    visible_forms: null,
    payable,
    payable_display: null,
    carried: null,
    left_to_pay: payable,
    line_count: 0,
    entry_count: payable,
    artifact_filename: null,
    artifact_url: null,
    submitted_at: null,
  };
  expect(declarationStatus(obligation, declaration)).toBe(status);
});

// Balances are held against the assets, here one of 900 on 218300: 900 on 2183 agree with it, 4900
// and 0 don't. An account that a row leaves out tells nothing, unlike one at 0. 2154 has no asset
// and is told; 211 has none either and isn't. For 530 and 44581 the sign decides: below 0 they are
// odd.
test.each<[held: Record<string, number>, expected: string[], more?: object]>([
  [{ 580: 200 }, ["580"]],
  [{ 530: -36 }, ["530"]],
  [{ 530: 36, 4561: 0 }, []],
  // Sold equipment leaves the books with what was left of its price.
  [{ 757: -4500 }, ["757"]],
  [{ 757: -4500, 657: 5400 }, []],
  [{ 757: 0, 657: 5400 }, ["757"]],
  // What was taken over is written off.
  [{ 2154: 6000, 2183: 900, 211: 50_000 }, ["2154"]],
  [{ 2183: 4900 }, ["2183"]],
  // Sent back to its seller, it would go on losing value.
  [{ 2183: 0 }, ["2183"]],
  // A debt without its debtor stands beside the claim that it settled.
  [{ 411: 0 }, ["411"], { nameless: -1800 }],
  [{ 425: 0 }, ["425"], { nameless: 400 }],
  // Instalments of VAT are paid there, and none is owed.
  [{ 44581: 2200 }, []],
  [{ 44581: -1600 }, ["44581"]],
])("at the end of a year %j leaves %j to check", (held, expected, more) => {
  const periods = [period("2025", { start_date: "2025-01-01", end_date: "2025-12-31" })];
  // more comes last and applies to 512 as well, so the rows with a nameless amount also show that
  // it isn't told there.
  const balances = Object.entries({ 512: 900, ...held }).map(([account, amount]) => ({
    exercise_id: "2025",
    account,
    amount,
    moved: true,
    nameless: 0,
    ...more,
  }));
  const { action_plan } = snapshotOf(
    facts({
      periods,
      balances,
      assets: [{ account: "218300", amount: 900, bought: "2025-03-01", gone: null }],
    }),
    undefined,
  );
  // The plan is searched as text, so it doesn't matter where in it an account is named. The set
  // drops repeats and keeps the order of first mention.
  const told = JSON.stringify(action_plan).matchAll(/Compte (\d+) :/g);
  expect([...new Set([...told].map(([, account]) => account))]).toEqual(expected);
});

// Equipment sold on 1 February 2026 still belongs to the books of 2025, so nothing is odd. A sale
// on 757 needs what was left of the price on 657 or an asset that is gone. With 757 at 0 but 540
// on 657 it was undone by half and is told; with both at 0 and the asset back it was undone whole.
test.each([
  ["sold for more than it was still worth, which was nothing", { 757: -300 }, "2025-10-30", []],
  ["sold, and still in the accounts", { 757: -300, 2154: 900 }, null, ["757"]],
  ["sold in the next year", { 2154: 900 }, "2026-02-01", []],
  ["taken back by a credit note alone", { 757: 0, 657: 540 }, "2025-06-30", ["757"]],
  ["taken back with all that its sale had written", { 757: 0, 657: 0, 2154: 900 }, null, []],
])("equipment %s: %j", (_, held, gone, expected) => {
  const periods = [period("2025", { start_date: "2025-01-01", end_date: "2025-12-31" })];
  const balances = Object.entries(held).map(([account, amount]) => ({
    exercise_id: "2025",
    account,
    amount,
    moved: true,
    nameless: 0,
  }));
  const assets = [{ account: "2154", amount: 900, bought: "2024-03-01", gone }];
  const { action_plan } = snapshotOf(facts({ periods, balances, assets }), undefined);
  const told = JSON.stringify(action_plan).matchAll(/Compte (\d+) :/g);
  expect([...new Set([...told].map(([, account]) => account))]).toEqual(expected);
});

// 2154 holds 79 000 and the recorded assets 900, so 78 100 are left to record; the 31 000 on 28154
// aren't taken off. In the second row the 500 on 2183 meet -500 on 2818, and 2154 agrees with its
// asset.
test.each<[string, held: Record<string, number>, proposed: object | undefined]>([
  [
    "comes before the depreciation and the tax",
    { 2154: 79_000, 28154: -31_000 },
    { account_code: "2154", acquisition_amount: 78_100 },
  ],
  ["that lost all its value has nothing to lose", { 2154: 900, 2183: 500, 2818: -500 }, undefined],
  ["may be a business that was bought, and keeps its value", { 2154: 900, 207: 60_000 }, undefined],
])("equipment that nobody recorded %s", (_, held, proposed) => {
  const periods = [period("2025", { start_date: "2025-01-01", end_date: "2025-12-31" })];
  const balances = Object.entries({ ...held, 706: -9000 }).map(([account, amount]) => ({
    exercise_id: "2025",
    account,
    amount,
    moved: true,
    nameless: 0,
  }));
  const assets = [{ account: "2154", amount: 900, bought: "2025-11-01", gone: null }];
  const lost = { kind: "equipment", code: "equipment_unbooked", concerns_vat: false } as const;
  // The matter of the unbooked depreciation is there in all three cases. What differs is whether
  // equipment has to be recorded before it; if not, the depreciation itself comes next.
  const matters = [matter("2025", "2025-12-31", { ...lost, amount: 210 })];
  const { action_plan, plan_projection } = snapshotOf(
    facts({ periods, balances, assets, matters }),
    undefined,
  );
  const asked = action_plan.quick_actions.find(({ asset }) => asset);
  if (!proposed) {
    expect(asked).toBeUndefined();
    expect(plan_projection?.next[0]?.title).toBe("Comptabiliser les amortissements");
    return;
  }
  expect(asked?.asset).toMatchObject(proposed);
  expect(plan_projection?.next[0]?.title).toBe(asked?.title);
  // Depreciation and tax rest on what is recorded, so both wait for it. arrayContaining lets other
  // actions be blocked besides.
  expect(action_plan.blocked.map(({ family }) => family)).toEqual(
    expect.arrayContaining(["closing_operations.post_amort", "closing_operations.compute_tax"]),
  );
});

test.each([
  [true, "Enregistrer les équipements à amortir"],
  [false, undefined],
])(
  "an SCI is asked what its house loses where it pays corporate tax itself: %s",
  (corporate_tax, title) => {
    // company is taken out so that it can be put back as an SCI. The year and the 208 000 on 213
    // stay the same, which leaves corporate_tax as the one difference.
    const { company, ...given } = facts({
      periods: [period("2025", { start_date: "2025-01-01", end_date: "2025-12-31" })],
      balances: [
        { exercise_id: "2025", account: "213", amount: 208_000, moved: true, nameless: 0 },
      ],
    });
    const regime = { vat: "FRANCHISE", corporate_tax, annual_return: "RSI" } as const;
    const sci = company && { ...company, legal_form: "SCI", regime };
    const { action_plan } = snapshotOf({ ...given, company: sci }, undefined);
    expect(action_plan.quick_actions.find(({ asset }) => asset)?.title).toBe(title);
  },
);

// An exercise that starts on 1 January is named by its year alone, one that starts on 3 March as
// an exercise. The expected text has a no-break space before the colon.
test.each([
  ["2026-01-01", "Début 2026"],
  ["2026-03-03", "Début de l’exercice 2026"],
])("who kept the months of an exercise since %s is asked about “%s”", (start_date, named) => {
  const own = { start_date, exercise_id: "2026" };
  const periods = [
    period("2026", own),
    period("tva-03", { ...own, end_date: "2026-03-31", was_due_before_company: true }),
  ];
  const { action_plan } = snapshotOf(facts({ periods }), undefined);
  expect(JSON.stringify(action_plan)).toContain(`${named}\u00a0: tenu ailleurs`);
});

test("work on a month that somebody else may have declared bears no day of another return", () => {
  const month = { end_date: "2026-03-31", was_due_before_company: true };
  const periods = [period("2026", { due_date: "2027-05-04" }), period("tva-03", month)];
  const { action_plan } = snapshotOf(
    facts({ periods, matters: [matter("A", "2026-03-10")] }),
    undefined,
  );
  const told = action_plan.quick_actions.find(({ title }) => title === "Compléter les pièces");
  // null is demanded, not just another day: the exercise's 2027-05-04 must not step in for the day
  // of a return that may be somebody else's.
  expect(told).toMatchObject({ due_date: null });
});

test("the first papers are due with the return of their month, not with that of a running year", () => {
  const year = period("2026", { due_date: "2027-05-04" });
  const april = period("tva-04", { type: "TVA", end_date: "2026-04-30", due_date: "2026-05-24" });
  // The exercise alone comes first, then April beside it. An import that isn't found would give
  // undefined, which doesn't equal null, so the action has to be there in both runs.
  const due = [[year], [year, april]].map((periods) => {
    const { action_plan } = snapshotOf(facts({ periods, accounts: [] }), undefined);
    const { quick_actions, later } = action_plan;
    return [...quick_actions, ...later].find(({ family }) => family === "document.import")
      ?.due_date;
  });
  expect(due).toEqual([null, "2026-05-24"]);
});

test.each([null, "2026-05-05"])(
  "odd balances come before the closing, after which it would be too late (due %s)",
  (due_date) => {
    const year = { start_date: "2025-01-01", end_date: "2025-12-31", due_date };
    const periods = [period("2025", year)];
    const account = { exercise_id: "2025", moved: true, nameless: 0 };
    const { action_plan } = snapshotOf(
      facts({ periods, balances: [{ ...account, account: "455", amount: 916 }] }),
      undefined,
    );
    const { quick_actions, soon, later } = action_plan;
    // The buckets are joined from most to least urgent, so the check of the 916 on 455 leads
    // whether it stands in an earlier bucket or just earlier in the same one.
    const inOrder = [...quick_actions, ...soon, ...later].flatMap(({ stage, family }) =>
      stage === "closing" ? family : [],
    );
    expect(inOrder).toEqual(["closing.review_checks", "closing_operations.generate_closing"]);
  },
);

// The choices change the result, so they belong to the first step that uses it: the tax where the
// company pays it itself, else the return.
test.each([
  ["declaration.prepare", false],
  ["closing_operations.compute_tax", true],
])("what nobody billed yet can be written before %s", (expected, corporate_tax) => {
  const obligations = [
    { form_code: "LIASSE_RSI", due_date: "2026-05-05", status: "PENDING", ready_on: "2026-01-01" },
  ] as const;
  const year = { start_date: "2025-01-01", end_date: "2025-12-31" };
  const { company } = facts({});
  const regime = { vat: "MENSUEL", corporate_tax, annual_return: "RSI" } as const;
  const { action_plan } = snapshotOf(
    facts({
      company: company && { ...company, regime },
      periods: [period("2025", { ...year, obligations })],
      stock: [{ exercise_id: "2025", first: null, held: null, counted: null }],
      balances: [
        { exercise_id: "2025", account: "706", amount: -900, moved: true, nameless: 0 },
        { exercise_id: "2025", account: "641", amount: 300, moved: true, nameless: 0 },
      ],
    }),
    undefined,
  );
  // “in” throws on a value that isn't an object, so this works as long as the top level of the
  // plan holds lists or objects. flat opens the lists and leaves the objects in place, and the
  // filter drops those.
  const offering = Object.values(action_plan)
    .flat()
    .filter((action) => "entry_choices" in action);
  const entry_choices = [
    "Charges payées d’avance",
    "Facture à recevoir",
    "Facture à établir",
    "Ventes facturées d’avance",
    "Congés dus aux salariés",
  ].map((libelle) => ({ libelle, date_piece: "2025-12-31" }));
  expect(offering).toMatchObject([{ family: expected, entry_choices }]);
});

test("interest counts for the days that have run since the last instalment", () => {
  const days = ["2025-11-10", "2025-12-10", "2026-01-10"];
  // The running term goes from 10 December to 10 January, 31 days for 43.33. By the end of the
  // year 21 have passed: 43.33 × 21 / 31 = 29.35. The 44.17 belong to a term that ended on 10
  // December and no longer count.
  const loans = [{ label: "Prêt", days, interest: { "2025-12-10": 44.17, "2026-01-10": 43.33 } }];
  const periods = [period("2025", { start_date: "2025-04-01", end_date: "2025-12-31" })];
  const { action_plan } = snapshotOf(facts({ periods, loans }), undefined);
  const { summary, entry } =
    action_plan.quick_actions.find(({ family }) => family.endsWith("post_icne")) ?? {};
  expect(summary).toMatch(/Prêt \(29,35.€ d’intérêts\)/);
  // The January instalment will bring the whole 43.33, so without a reversal 29.35 of it would
  // count twice.
  expect(entry).toMatchObject({
    needs_reversal: true,
    lignes: [
      { compte: "661", debit: 29.35 },
      { compte: "1688", credit: 29.35 },
    ],
  });
});

// What is still owed stays covered: of 1000, 400 are kept and 600 come back. With 1200 owed there
// is nothing to release, so {} is expected.
test.each([
  [0, { 491: 1000, 7817: -1000 }],
  [400, { 491: 600, 7817: -600 }],
  [1200, {}],
])("of 1 000 set aside for a customer who still owes %i the rest comes back", (owed, back) => {
  const periods = [period("2025", { start_date: "2025-01-01", end_date: "2025-12-31" })];
  const balances = Object.entries({ 416: owed, 491: -1000 }).map(([account, amount]) => ({
    ...{ exercise_id: "2025", account, amount, moved: true, nameless: 0 },
  }));
  const { action_plan } = snapshotOf(facts({ periods, balances }), undefined);
  const found = action_plan.quick_actions.find(({ subject_key }) =>
    subject_key.endsWith("paid_after_all"),
  );
  expect(movedBy(found)).toEqual(back);
});

test.each([
  ["425", 1000, "1 000,00 € payés sans bulletin de paie"],
  ["447", 500, "500,00 € payés sans avis ni appel de cotisations"],
  ["431", -500, undefined],
])("what was paid on %s without its piece is named before closing", (account, amount, told) => {
  const periods = [period("2025", { start_date: "2025-01-01", end_date: "2025-12-31" })];
  // nameless equals the amount, so the whole balance lacks its piece. The debits on 425 and 447
  // are payments; the credit of 500 on 431 isn't one and must give no check at all.
  const balance = { exercise_id: "2025", account, amount, moved: true, nameless: amount };
  const { action_plan } = snapshotOf(facts({ periods, balances: [balance] }), undefined);
  // Formatted amounts contain special spaces. \s matches those too, so the texts in the table can
  // be compared with ordinary ones.
  const plan = JSON.stringify(action_plan).replace(/\s/g, " ");
  if (told) expect(plan).toContain(told);
  else expect(plan).not.toContain("closing.review_checks");
});
