/*
 * Hands testMisreadings a table of misread tickets, payslips, tax notices, loans, leases and
 * statements, grouped by when or how the mistake is put right. A row holds the paper's name and
 * the fields that differ from the right reading.
 */
import { testMisreadings } from "./testing/misreadings";
import { taxed } from "./testing/monthly-papers";

// The payslip with net_a_payer 1400 and the ticket with taxed(7, 10) stand under two keys, because
// putting a paper right after its approval takes another path than before it.
testMisreadings({
  later: [
    ["ticket", { settlement_channel: "company_cash_530" }],
    ["ticket", { montants: taxed(7, 10) }],
    ["payslip", { net_a_payer: 1400, salaire_brut: 1900 }],
    ["payslip", { employe: "Lea Roux" }],
    ["tax notice", { montant_a_payer: 3150 }],
    ["loan", { echeances: [{ date_echeance: "06-10", montant_total: 10_000 }] }],
    ["loan", { organisme: "Banque du Sport", objet: "Pret" }],
    ["lease", { montant_periode: 8000, frequence: "trimestrielle", objet: "Locaux" }],
    ["lease", { type_engagement: "autre" }],
    ["statement", { banque: "Banque du Sport" }],
    ["statement", { iban: "FR1420041010050500013M02606" }],
    [
      "statement",
      {
        operations: [
          {
            type: "MOUVEMENT",
            date_operation: "03-20",
            libelle: "CB",
            sens: "DEBIT",
            montant: 400,
          },
        ],
      },
    ],
  ],
  "by a new paper": [["statement", { banque: "Banque du Sport" }]],
  "once it was approved": [
    ["payslip", { net_a_payer: 1400, salaire_brut: 1900 }],
    ["ticket", { montants: taxed(7, 10) }],
  ],
});
