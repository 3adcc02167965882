import { expect, test } from "vitest";
import type { InvoiceFacts } from "../pieces/facts";
import { readFacts } from "../pieces/read-facts";
import { taxed } from "../testing/monthly-papers";
import { readSource } from "./read-source";

const read = (numero_facture: string, description: string, more: object = {}) =>
  readSource(
    readFacts("FACTURE_CLIENT", {
      numero_facture,
      description,
      date_facture: "2026-04-02",
      montants: taxed(500),
      receiver: { nom: "Clients de passage" },
      ...more,
    }) as InvoiceFacts,
  );

test.each<readonly [number: string, says: string, more: object, kind: string, words: string]>([
  ["Z 03-14", "", {}, "till", ""],
  ["Relevé du 06/01", "Clôture de journée : 4 factures, CB 126 €, espèces", {}, "till", ""],
  ["ART-10", "Ventes du jour, lecteur SumUp", { paid_in_cash: 120 }, "till", ""],
  [
    "Relevé 03",
    "Relevé mensuel des remises de cartes, Crédit Rivage",
    {},
    "cards",
    "credit rivage",
  ],
  ["Relevé 03", "Relevé de paiements", {}, "cards", ""],
  ["Relevé 03", "SumUp, relevé de la semaine", {}, "cards", "sumup"],
  ["Export 03", "Mollie, export des paiements", {}, "online", "mollie"],
  ["Relevé 03", "PayPlug, relevé du terminal de paiement", {}, "cards", "payplug"],
  ["Export 03", "Boutique en ligne, rapport des ventes", {}, "shop", ""],
  ["S10", "Deliveroo, relevé", {}, "platform", "deliveroo"],
  ["03/2026", "Journal des encaissements", {}, "receipts", ""],
  ["Prélèvements 03", "Prélevio, relevé du mois", {}, "debits", "prelevio"],
  ["Z 04", "", { sales_source: "till", sales_source_name: "Caisse" }, "till", ""],
  // Whoever read it knows better than any word.
  [
    "Z 03",
    "",
    { sales_source: "platform", sales_source_name: "Artisalia" },
    "platform",
    "artisalia",
  ],
])("%s, %s: what adds up these sales (%j)", (number, says, more, kind, words) => {
  expect(read(number, says, more)).toMatchObject({ kind, words: words ? words.split(" ") : [] });
});

test.each<readonly [says: string, more: object, from: string | undefined, until: string]>([
  ["Clôture de caisse", {}, undefined, "2026-04-02"],
  ["Clôture du 23/03/2026 au 29/03/2026", {}, "2026-03-23", "2026-03-29"],
  ["Relevé de mars", {}, undefined, "2026-03-31"],
  ["Relevé mensuel 03/2026", {}, "2026-03-01", "2026-03-31"],
  ["Clôture du 30/12 au 05/01", { date_facture: "2026-01-05" }, "2025-12-30", "2026-01-05"],
  ["Relevé", { sold_from: "2026-03-01", sold_until: "2026-03-31" }, "2026-03-01", "2026-03-31"],
])("%s: the days that it tells of (%j)", (says, more, from, until) => {
  expect(read("1", says, more)).toMatchObject({ from, until });
});
