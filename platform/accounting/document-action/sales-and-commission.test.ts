/*
 * Checks how one page of a delivery platform is booked when it holds more than one piece.
 * `openPage` imports a PDF and cuts its single page into as many pieces as natures are given; each
 * test then annotates them, brings in a bank statement and looks at what is proposed. The first
 * test goes on to the approved entries and their balances, while the second stops at the likely
 * match and the questions still open.
 */
import { copyFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { unexplainedCash } from "../periods/unexplained-cash";
import { payersSql } from "../proposals/facts-sql";
import { suggestionsFor } from "../proposals/testing/as-shown";
import { payableFor } from "../proposals/testing/payable";
import type { Payer } from "../records/takings";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

/** A page of a platform, and the ids of the pieces that it tells. */
async function openPage(...natures: readonly string[]) {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // Lies beside the books' folder, not in it, so the import has a file from outside to copy.
  const path = join(desk.books.folder, "..", "Miamgo semaine 11.pdf");
  await copyFile(join(import.meta.dirname, "../../agent-server/testing/invoice.pdf"), path);
  const act = (tool: string, action: string, params: object) =>
    desk.done(tool, action, params, "LLM");

  const { id } = await act("document_action", "IMPORT", { path, nature: "FACTURE_CLIENT" });
  // Every segment names page 1, which is accepted only because each allows reuse. None sets
  // `reannotate`, so all of them come back as pieces to read.
  const cut = await desk.books.done("entity_action", {
    entity: "document",
    action: "RECLASSIFY_DOCUMENT",
    context: { reason: "Ventes et commission sur une page" },
    params: {
      document_id: id,
      segments: natures.map((type) => ({ type, pages: "1", allow_page_reuse: true })),
    },
  });
  // The ids keep the order of `natures`, and the tests rely on that to tell the pieces apart.
  const pieces = (cut.segments_to_annotate as { segment_id: string }[]).map(
    (one) => one.segment_id,
  );
  return { desk, act, pieces };
}

test("a page that tells sales and bills a commission is two pieces: its payout pays both, and the VAT is deducted", async () => {
  // The figures belong together: sales of 557 with 10 % VAT make 612.70, the commission of 153.18
  // with 20 % makes 183.82, and the difference is the payout of 428.88.
  const { desk, act, pieces: page } = await openPage("FACTURE_CLIENT", "FACTURE_FOURNISSEUR");
  const [sales, bill] = page;
  // The same company is the sender of the sales and the receiver of the commission; that is what
  // makes one a sale and the other a purchase.
  const us = { nom: "Atelier Lumen" };
  const told = { numero_facture: "S11", date_facture: `${desk.year}-03-15` };
  await act("document_action", "ANNOTATE", {
    document_id: sales,
    nature: "FACTURE_CLIENT",
    extract_json: {
      ...told,
      accounting_category: "prestation_services",
      montants: taxed(557, 10),
      sender: us,
      receiver: { nom: "Clients de passage" },
    },
  });
  await act("document_action", "ANNOTATE", {
    document_id: bill,
    nature: "FACTURE_FOURNISSEUR",
    extract_json: {
      ...told,
      description: "Commission de la semaine 11",
      accounting_category: "services_bancaires",
      montants: taxed(153.18),
      sender: { nom: "Miamgo France" },
      receiver: us,
    },
  });

  // No cash of the till, though the platform pays only in the next month.
  expect(await desk.books.rows(unexplainedCash)).toEqual([]);

  const bank = await statement(["03-18", "VIR MIAMGO FRANCE S11", 428.88]).tell(desk);
  const [txn] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [bank],
  );
  // Repeats the statement's line by hand, in the shape that the proposals take; amount, label and
  // day must stay equal to those told above.
  const movement = {
    id: txn?.id ?? "",
    amount: 428.88,
    label: "VIR MIAMGO FRANCE S11",
    operation_date: `${desk.year}-03-18`,
  };
  // There may be no known payer, in which case the key is left out of the suggestion's input
  // altogether.
  const [payer] = await desk.books.rows<Payer>(payersSql([movement]));
  const pieces = await payableFor(desk.books, movement);
  const [proposed] = suggestionsFor({ pieces, ...(payer && { payer }) }, movement);
  expect(proposed).toMatchObject({
    description: expect.stringContaining("Moins 183,82\u00a0€ de frais facturés"),
    lines: [{ choice: sales }, { choice: bill }],
  });

  // Both items are payments with positive amounts. The nature of each document gives the
  // direction: 612.70 received less 183.82 owed is the 428.88 of the movement.
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id: movement.id,
    items: [
      { role: "PAYMENT", document_id: sales, amount_eur: 612.7 },
      { role: "PAYMENT", document_id: bill, amount_eur: 183.82 },
    ],
    justification: "Versement",
  });
  await desk.approveAll();
  // Revenue accounts are left out and so are accounts that balance to zero, so a customer or
  // supplier account still open would show up as an extra line.
  const held = await desk.books.rows<{ line: string }>(
    `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line FROM journal_entry_line
     WHERE account_code !~ '^7' GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY 1`,
  );
  // These lines add up to 557, the sales without VAT that stand in the accounts left out. The
  // commission's VAT, 30.64, is held apart from the 55.70 due on the sales.
  expect(held.map(({ line }) => line)).toEqual([
    "44566 30.64",
    "44571 -55.7",
    "512 428.88",
    "627 153.18",
  ]);
});

test("two weeks that end in the next month are sold in both, and one payout pays them", async () => {
  const { desk, act, pieces: page } = await openPage("FACTURE_CLIENT", "FACTURE_CLIENT");
  // The two parts make 500 with VAT, on either side of the month's end.
  const parts = [
    ["03-31", "S14 03", 310],
    ["04-05", "S14 04", 190],
  ] as const;
  // The index ties each part to its piece. `taxed` starts from the amount without VAT, hence the
  // division: 310 / 1.2 is about 258.33, which gives 310 again at 20 %.
  for (const [place, [day, numero_facture, total]] of parts.entries()) {
    const extract_json = {
      numero_facture,
      date_facture: `${desk.year}-${day}`,
      description: "Miamgo, relevé du 23 mars au 5 avril",
      accounting_category: "vente_marchandises",
      montants: taxed(total / 1.2),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    };
    const reading = { document_id: page[place], nature: "FACTURE_CLIENT", extract_json };
    await act("document_action", "ANNOTATE", reading);
  }
  // 10 less than the 500 sold, so that the proposal has to explain a difference.
  await statement(["04-10", "VIR MIAMGO FRANCE", 490]).tell(desk);
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const questions = await Promise.all(page.map(desk.questionsOf));
  // Nothing has been matched yet: the movement has a likely match, but both pieces still ask for
  // their payment.
  expect(questions.map(([first]) => first?.code)).toEqual(["no_match", "no_match"]);
  // One proposal covers both pieces in full, and the missing 10 goes to a `FEE` item, not to a
  // shortfall on either invoice.
  expect(movements).toMatchObject([
    {
      likely: [
        {
          items: [
            { document_id: page[0], amount_eur: 310 },
            { document_id: page[1], amount_eur: 190 },
            { role: "FEE" },
          ],
        },
      ],
    },
  ]);
});
