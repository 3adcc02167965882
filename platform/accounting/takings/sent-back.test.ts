/*
 * Plays a till's closings beside a collector's statement and checks the month's VAT and how often
 * the shortfall is asked about. Closings, statement and bank movements are put together per case,
 * then playMonths runs them on one desk that the cases share, answering questions by their code.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { type PlayedMonth, playMonths } from "../testing/played-months";
import { takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();
const service = { accounting_category: "prestation_services", settlement_channel: "bank" };

/** A till that doesn't print how its customers paid: 60 by card, the others by debit, of which 1200 came. */
const closings = (debited = 1380) => [
  takings("Z 10-05", "10-05", debited / 1.2, service),
  takings("Z 10-12", "10-12", 50, service),
];
const collected = (description: string) =>
  takings("Relevé 10", "10-31", 1000, { ...service, description });
const debits = collected("Relevé des prélèvements, Prélevio");
const orders = collected("Relevé des ventes, Prélevio");
/**
 * The fee of 10-30 takes the bank past 10-19, a week after the second closing, which findSentBack
 * waits for before it counts what that closing lacks.
 */
const moved: PlayedMonth["moved"] = [
  ["10-06", "REMISE CB", 60],
  ["10-14", "VIR PRELEVIO SAS", 1200],
  ["10-30", "FRAIS DE TENUE DE COMPTE", -1],
];
const late = [
  { papers: closings(), moved },
  { papers: [debits], moved: [] },
];

// Closings of 1440 hold 240 of VAT; 1260 came, so 180 is missing and takes 30 off: 210. With 1230
// in place of 1380, 30 is missing, and 215 less 5 is 210 again.
test.each<[string, "sent_back" | "keep", readonly PlayedMonth[], vat: number, times: number]>([
  ["was sent back", "sent_back", [{ papers: [...closings(), debits], moved }], 210, 1],
  ["was sent back, by a statement that came last", "sent_back", late, 210, 1],
  [
    "was sent back, and is as little as a fee",
    "sent_back",
    [{ papers: [...closings(1230), debits], moved }],
    210,
    1,
  ],
  ["was paid in vouchers", "keep", [{ papers: [...closings(), debits], moved }], 240, 1],
  ["was ordered on a platform", "sent_back", [{ papers: [...closings(), orders], moved }], 240, 0],
])("what is left of a month's closings %s", async (_, told, months, vat, times) => {
  const played = await playMonths(desk, months, {
    answer: ({ code }) => ({ sales_told_twice: "same", debits_sent_back: told })[code as string],
  });
  const asked = played.asked.filter((one) => one.startsWith("Il manque"));
  expect({ vat: played.vat, times: asked.length }).toEqual({ vat: [vat], times });
});
