import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed, untaxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

type Ticket = readonly [
  day: string,
  shop: string,
  total: number,
  number: string,
  how?: "no VAT" | "paid back",
];

const bill: Ticket = ["04-12", "Le Cabanon", 36, "0931"];
const tool: Ticket = ["04-20", "Quincaillerie Merle", 24, "118"];

const both = "du même jour, de";
const listed = "est le total des 2 autres tickets";

test.each<[string, readonly Ticket[], string | undefined]>([
  ["a slip with a tip", [bill, ["04-12", "Le Cabanon", 40, "004512", "no VAT"]], both],
  [
    "the slip of an employee's card",
    [bill, ["04-12", "Le Cabanon", 40, "004512", "paid back"]],
    both,
  ],
  ["a digit misread", [bill, ["04-12", "Le Cabanon", 36, "0937"]], both],
  ["another ticket of this price", [bill, ["04-12", "Le Cabanon", 36, "0944"]], undefined],
  ["another ticket of that day", [bill, ["04-12", "Le Cabanon", 40, "0937"]], undefined],
  [
    "a sheet of April's expenses",
    [bill, tool, ["05-02", "Léo Roux", 60, "Avril", "paid back"]],
    listed,
  ],
  ["a third ticket", [bill, tool, ["04-30", "Le Cabanon", 60, "1104"]], undefined],
])(
  "whoever reads %s that no movement will tell looks whether it counts already",
  async (_, tickets, told) => {
    for (const papers of [tickets, tickets.toReversed()]) {
      await desk.restart();
      let remarks: unknown;
      for (const [day, emetteur, total, numero_ticket, how] of papers) {
        const extract_json = {
          date_frais: `${desk.year}-${day}`,
          emetteur,
          numero_ticket,
          accounting_category: "petit_materiel",
          settlement_channel: how === "paid back" ? "bank" : "manager_personal_455",
          montants: how ? untaxed(total) : taxed(total / 1.2),
        };
        const document_id = await desk.bring("FRAIS", extract_json);
        const reading = { document_id, nature: "FRAIS", extract_json };
        remarks = (await desk.done("document_action", "ANNOTATE", reading, "LLM")).to_check;
      }
      expect(remarks).toEqual(told && [expect.stringContaining(told)]);
    }
  },
);
