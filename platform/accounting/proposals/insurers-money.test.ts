/*
 * Checks what is offered for money that an insurer sends. The table hands a single transfer of
 * 3000 € to suggestionsFor, with just the books that a row needs, so wording, open pieces and
 * payer can be told apart. The later tests keep whole books instead: they bring papers and
 * statements, settle some movements and then read what LIST_OPEN_MOVEMENTS offers for the rest.
 * There the order of steps counts, for what was settled before shapes the next answer.
 */
import { expect, onTestFinished, test } from "vitest";
import { unknownPayer } from "../records/takings";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { openMovements, statement } from "../testing/tellings";
import type { Known, PayablePiece } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

/**
 * None has a side, so fitsSide would keep each of them for money that comes in. Their order here
 * is not that of the proposals, which proposeInsurersMoney sets itself.
 */
const categories = ["indemnite_assurance", "assurance", "indemnites_journalieres"].map(
  (category) => ({ category, label: category }),
);
const sale = (more: Partial<PayablePiece>) => [
  piece("sale", { nature: "FACTURE_CLIENT", party: "Isabelle Leroy", sign: 1, ...more }),
];

// A question mark is a doubtful proposal, order counts, and an empty string means that nothing may
// be offered. Of 3200 €, a round 200 € is lacking, which may be an excess; 4400 € is above the
// limit of 3000 + 1000 €, so that invoice drops out.
test.each<[label: string, books: Partial<Known>, proposed: string]>([
  ["VIR AXIALE ASSURANCES", {}, "indemnite_assurance? assurance?"],
  ["VIR AXIALE ASSURANCES REMB COTISATION", {}, "assurance? indemnite_assurance?"],
  ["VIR MAIF", { insurers: ["Maif"] }, "indemnite_assurance? assurance?"],
  ["VIR MAIF", {}, ""],
  // Care that was sold, and sick pay.
  ["VIR MUTUELLES TIERS PAYANT", {}, ""],
  ["VIR MAIF SANTE", { insurers: ["Maif"] }, ""],
  ["VIR AXIALE ASSURANCES IJ", {}, "indemnites_journalieres"],
  ["VIR AXIALE ASSURANCES PREVOYANCE", {}, "indemnites_journalieres"],
  // He pays the customer's repair, less the excess.
  ["VIR AXIALE ASSURANCES", { pieces: sale({ open: 3000 }) }, "sale?"],
  [
    "VIR AXIALE ASSURANCES",
    { pieces: sale({ open: 3200 }) },
    "sale? indemnite_assurance? assurance?",
  ],
  // Nobody bears so much himself.
  ["VIR AXIALE ASSURANCES", { pieces: sale({ open: 4400 }) }, "indemnite_assurance? assurance?"],
  // His office buys, too.
  ["VIR AXIALE ASSURANCES", { pieces: sale({ party: "Axiale Assurances", open: 3500 }) }, "sale"],
  ["VIR AXIALE ASSURANCES", { payer: { ...unknownPayer, told: "other" } }, ""],
])("%s of 3000 €, beside %o, is %s", (label, books, proposed) => {
  const found = suggestionsFor({ categories, ...books }, { ...movement, label, amount: 3000 });
  const told = found.map(
    ({ lines, state }) => `${lines[0]?.choice}${state === "doubtful" ? "?" : ""}`,
  );
  expect(told.join(" ")).toBe(proposed);
});

// No label here has a word that the insurer pattern knows, so the list of insurers has to decide.
// Maif gets there by a bill, Groupama by a debit told as a premium, and Macif by neither.
test("who takes premiums is known by his bills, or by what they were told as", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  await desk.invoice({ accounting_category: "assurance", sender: { nom: "Maif" } });
  const premium = await desk.movement("01", -90, undefined, undefined, "PRLV GROUPAMA 0142");
  await desk.done("reconciliation_action", "MATCH_DIRECT", {
    txn_id: premium.txn_id,
    category: "assurance",
    justification: "Relevé",
  });
  // Asks for the statement just brought alone: otherwise an open transfer of an earlier month
  // could answer for this one.
  const isAsked = async (month: string, label: string) => {
    const { statement } = await desk.movement(month, 3000, undefined, undefined, label);
    const params = { document_id: statement };
    const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", params);
    return JSON.stringify(movements).includes("indemnite_assurance");
  };
  expect([
    await isAsked("02", "VIR MAIF"),
    await isAsked("03", "VIR GROUPAMA"),
    await isAsked("04", "VIR MACIF"),
  ]).toEqual([true, true, false]);
});

test("health insurance that paid for nights on call once goes on paying for what was sold", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const label = "VIR CPAM LOIRE ATLANTIQUE";
  const closing = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z-2",
    date_facture: `${desk.year}-02-28`,
    settlement_channel: "bank",
    paid_by_card: 600,
    accounting_category: "vente_marchandises",
    montants: taxed(2500),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  const paid = await statement(
    ["03-10", label, 712.33],
    ["03-12", label, 402.18],
    ["03-17", label, 380],
  ).tell(desk);
  const [first, second, onCall] = await openMovements(desk, paid);
  const justification = "Relevé";
  for (const [txn_id, amount_eur] of [
    [first, 712.33],
    [second, 402.18],
  ]) {
    const items = [{ role: "PAYMENT", document_id: closing, amount_eur }];
    await desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
  }
  // From here on the same label stands for two payments of sales and one subsidy of 380 €.
  const direct = { txn_id: onCall, category: "subvention_exploitation", justification };
  await desk.done("reconciliation_action", "MATCH_DIRECT", direct);
  await statement(["04-10", label, 380], ["04-12", label, 391.47]).tell(desk);
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  // Arrays have to match in length: just the two April transfers are open, with one proposal each.
  // The sum of 380 € repeats the subsidy's, while 391.47 € was never told as one and goes to the
  // closing.
  expect(movements).toMatchObject([
    { likely: [{ for: expect.stringContaining("Subvention") }] },
    { likely: [{ for: expect.stringContaining("Z-2") }] },
  ]);
});
