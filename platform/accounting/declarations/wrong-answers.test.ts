import { expect, test } from "vitest";
import { Database } from "../core/database";
import type { Blocking } from "../records/blockings";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { type Movement, statement, type Telling } from "../testing/tellings";
import { sale, takings } from "../testing/usual-papers";
import { oddVat } from "./odd-vat";

const desk = await openFreshBookkeeping();

/** What its owner says of all that adds up his sales. */
async function answerAll(answer: string): Promise<void> {
  const asked = await desk.books.rows<{ id: string; question: Blocking }>(
    `SELECT id, question FROM document, jsonb_array_elements(blocking_reasons) AS question
     WHERE question->>'code' IN ('invoices_counted', 'sales_told_twice')`,
  );
  for (const { id: document_id, question } of asked) {
    const resolution = { action: answer };
    const told = { document_id, code: question.code, resolution };
    await desk.done("document_action", "RESOLVE_BLOCKING", told);
  }
}

interface OpenMovement {
  readonly txn_id: string;
  readonly likely: readonly { readonly items: readonly object[] }[];
}

async function takeFirstProposals(): Promise<void> {
  for (;;) {
    const open = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
    const [movement] = open.movements as readonly OpenMovement[];
    if (!movement) return;
    const { txn_id, likely } = movement;
    const told = { txn_id, items: likely[0]?.items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", told);
  }
}

async function signs(): Promise<readonly string[]> {
  const [march] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-03-01`],
  );
  const database = new Database(desk.books.address);
  const found = await database.read((tx) => oddVat(tx, march?.id ?? ""));
  await database.close();
  return [...new Set(found.map(({ sign }) => sign))];
}

const byCard = { settlement_channel: "bank", paid_by_card: 3000 };
const till = (more: object = {}) => takings("Z 03-28", "03-28", 2500, { ...byCard, ...more });
const invoice = (day: string, more: object = {}) =>
  sale({
    numero_facture: `F ${day}`,
    date_facture: day,
    montants: taxed(500),
    receiver: { nom: `Librairie ${day}` },
    ...more,
  });

test.each<
  readonly [
    sign: string,
    wrong: string,
    right: string,
    papers: readonly Telling[],
    payouts: readonly Movement[],
  ]
>([
  [
    "toldApart",
    "other",
    "same",
    [till(), takings("Relevé 03", "03-31", 2400, { description: "SumUp, relevé du mois" })],
    [["03-30", "VIR SUMUP PAYMENTS", 2880]],
  ],
  [
    "toldSame",
    "same",
    "other",
    [till(), takings("Relevé 03", "03-31", 1000, { description: "Planity, relevé du mois" })],
    [
      ["03-30", "VIR PLANITY", 1200],
      ["03-30", "REMISE CB DU 28/03", 3000],
    ],
  ],
  [
    "billedOnAccount",
    "none",
    "all",
    [till({ paid_by_card: 2400, paid_later: 600 }), invoice("03-28", { date_echeance: "04-28" })],
    [["03-30", "REMISE CB DU 28/03", 2400]],
  ],
  [
    "unpaidInTill",
    "all",
    "paid",
    [till(), invoice("03-28", { date_echeance: "04-28" })],
    [["03-30", "REMISE CB DU 28/03", 3000]],
  ],
  [
    "unpaidBesideTill",
    "none",
    "paid",
    [till(), invoice("03-20", { description: "Bouquets, payée par carte le 20/03" })],
    [["03-30", "REMISE CB DU 28/03", 3000]],
  ],
  [
    "unpaidBesideTill",
    "none",
    "all",
    [till(), ...["03-05", "03-12", "03-19", "03-26"].map((day) => invoice(day))],
    [["03-30", "REMISE CB DU 28/03", 3000]],
  ],
])(
  "a wrong answer on what adds up sales is named by the month's return: %s",
  async (sign, wrong, right, papers, payouts) => {
    for (const [answer, told] of [
      [wrong, [sign]],
      [right, []],
    ] as const) {
      await desk.restart();
      for (const paper of papers) {
        await paper.tell(desk);
        await answerAll(answer);
      }
      await statement(...payouts).tell(desk);
      await takeFirstProposals();
      await desk.approveAll();
      expect({ answer, signs: await signs() }).toEqual({ answer, signs: told });
    }
  },
);

test.each<readonly [paid_by_card: number, signs: readonly string[]]>([
  [3000, []],
  [1800, ["toldApart"]],
])(
  "a shop on the net beside a till that took %d by card, which the bank pays out next month: %j",
  async (paid_by_card, told) => {
    await desk.restart();
    const shop = { sales_source: "shop", sales_source_name: "Boutique" };
    for (const paper of [till({ paid_by_card }), takings("Export 03", "03-31", 1000, shop)]) {
      await paper.tell(desk);
      await answerAll("other");
    }
    await statement(["03-24", "VIR BOUTIQUE", 1200]).tell(desk);
    await takeFirstProposals();
    await desk.approveAll();
    expect(await signs()).toEqual(told);
  },
);

test.each([
  ["SumUp", "VIR SUMUP PAYMENTS", 2880, ""],
  ["SumUp", "VIR SUMUP PAYMENTS", 3600, "corrigez cette réponse"],
  ["Planity", "VIR PLANITY", 3600, "corrigez cette réponse"],
  ["Planity", "REMISE CB DU 29/03", 3600, "La clôture de caisse de ces jours"],
])(
  "what a payout beside a statement that is in the till lacks: %s, %s %d",
  async (service, label, payout, way) => {
    await desk.restart();
    const paper = takings("Relevé 03", "03-31", 2400, {
      description: `${service}, relevé du mois`,
    });
    for (const told of [till(), paper]) {
      await told.tell(desk);
      await answerAll("same");
    }
    await statement(["03-30", label, payout]).tell(desk);
    await desk.approveAll();
    const [march] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
      [`${desk.year}-03-01`],
    );
    const told = { period_id: march?.id, form_code: "CA3" };
    const { message } = await desk.call("fiscal_action", "PREPARE", told);
    const [, advice] = /reste à expliquer\.(.*)/.exec(String(message)) ?? [];
    expect(advice).toMatch(way || /^$/);
  },
);
