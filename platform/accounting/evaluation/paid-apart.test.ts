import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

const desk = await openFreshBookkeeping();

const helper = "Atelier Nadal";
type Bill = readonly [day: string, number: string, net: number];
const bring = ([day, numero_facture, net]: Bill) =>
  desk.bring("FACTURE_FOURNISSEUR", {
    numero_facture,
    date_facture: `${desk.year}-${day}`,
    accounting_category: "sous_traitance",
    montants: taxed(net),
    sender: { nom: helper },
    receiver: { nom: "Atelier Lumen" },
  });
const transfers = (...moved: readonly (readonly [day: string, amount: number])[]) =>
  statement(...moved.map(([day, sum]) => [day, "VIR SEPA ATELIER NADAL", -sum] as const)).tell(
    desk,
  );

/** Takes the first answer to whether a paper repeats others. */
async function settle(id: string): Promise<readonly string[]> {
  const asked = (await desk.questionsOf(id)).filter(({ resolution_schema }) =>
    resolution_schema?.choices?.some(({ value }) => value === "keep"),
  );
  for (const { code, resolution_schema } of asked) {
    const resolution = { action: resolution_schema?.choices?.[0]?.value };
    await desk.done("document_action", "RESOLVE_BLOCKING", { document_id: id, code, resolution });
  }
  return asked.map(({ code }) => code);
}

const both = [true, false];
test.each<[string, readonly Bill[], readonly (readonly [string, number])[], string[], string]>([
  [
    "a bill of as much as the two before",
    [
      ["03-07", "11", 100],
      ["03-14", "12", 100],
      ["03-31", "15", 200],
    ],
    [
      ["03-12", 120],
      ["03-19", 120],
      ["04-05", 240],
    ],
    ["bills_listed"],
    "qualified",
  ],
  [
    "the next month's bill, on which the customer's number was read",
    [
      ["03-07", "C 7004418", 100],
      ["04-07", "C 7004418", 100],
    ],
    [
      ["03-12", 120],
      ["04-12", 120],
    ],
    ["duplicate_suspect"],
    "qualified",
  ],
  [
    "a bill that came twice, beside the next month's payment",
    [
      ["03-07", "11", 100],
      ["03-07", "11", 100],
    ],
    [
      ["03-12", 120],
      ["04-12", 120],
    ],
    ["duplicate_suspect"],
    "rejected",
  ],
])("%s", async (_, bills, moved, asked, stage) => {
  for (const isPaidFirst of both) {
    await desk.restart();
    if (isPaidFirst) await transfers(...moved);
    const ids: string[] = [];
    for (const bill of bills) ids.push(await bring(bill));
    const last = ids.at(-1) ?? "";
    const isQuiet = isPaidFirst && stage !== "rejected";
    expect(await settle(last)).toEqual(isQuiet ? [] : asked);
    // What was put aside before the bank told otherwise comes back.
    if (!isPaidFirst) await transfers(...moved);
    expect(await desk.stageOf(last)).toBe(stage);
  }
});
