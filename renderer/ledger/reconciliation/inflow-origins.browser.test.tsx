/*
 * Renders the question of where incoming money comes from, and reads its buttons in page order.
 * The first table varies the bank label, what the payer was last told as and the closings on
 * offer, then checks which ways appear and that taking a closing hands it to `onTake`. The second
 * covers the two answers that need no further form, where one click must yield a complete line.
 */
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { type Payer, unknownPayer } from "../../../platform/accounting/records/takings";
import { DialogProvider } from "../../kit/dialog/stack";
import { show } from "../../kit/testing";
import { InflowOrigins } from "./inflow-origins";
import type { Suggestion } from "./suggestion";

const movement = { id: "m", amount: 1084.6, operation_date: "2026-12-07" };
/**
 * Its state decides the place: a likely closing comes before the file button, and the same one
 * spread with "doubtful" comes after it.
 */
const closing: Suggestion = {
  label: "Clients de passage",
  description: "31 déc.",
  lines: [],
  state: "likely",
};

// The order of the expected texts matters. Sales come first unless the payer was told as "other"
// or the label speaks of rent; then the invoice leads. A payer told as "takings" gets no invoice
// button at all, and neither does a remittance of cheques.
test.each<[string, Payer["told"], readonly Suggestion[], readonly string[]]>([
  ["VIR CARTEO", null, [], ["Choisir des fichiers", "Établir la facture"]],
  [
    "VIR CARTEO",
    null,
    [closing, closing],
    ["Ajouter", "Ajouter", "Choisir des fichiers", "Établir la facture"],
  ],
  ["VIR CARTEO", "takings", [], ["Choisir des fichiers"]],
  [
    "VIR CARTEO",
    "takings",
    [{ ...closing, state: "doubtful" }],
    ["Choisir des fichiers", "Ajouter"],
  ],
  // A guest who booked ahead, while the till is closed.
  ["REMISE CB 0012", null, [], ["Choisir des fichiers", "Établir la facture"]],
  ["REMISE CHEQUES 0012", null, [], ["Choisir des fichiers"]],
  ["VIR FLEURS DE LISE LOYER", null, [], ["Établir la facture", "Choisir des fichiers"]],
  // Last month's invoice, that was paid already.
  ["VIR LEA FOURNEL", "other", [], ["Établir la facture", "Ajouter", "Choisir des fichiers"]],
])("an invoice is never the only way for %s, told as %s", async (label, told, closings, ways) => {
  const onTake = vi.fn();
  show(() => (
    <DialogProvider>
      <InflowOrigins
        movement={{ ...movement, label }}
        payer={{ ...unknownPayer, told }}
        closings={closings}
        paidBefore={told === "other" ? [closing] : []}
        vatRate={20}
        lastInvoices={{ usual: null, of_month: null }}
        hasPartners={false}
        onTake={onTake}
      />
    </DialogProvider>
  ));
  const buttons = page.getByRole("button").elements();
  expect(buttons.map((one) => one.textContent)).toEqual(ways);
  // Rows without closings end here. The last row does show an "Ajouter", but that one belongs to
  // `paidBefore`.
  if (closings.length === 0) return;
  await page.getByRole("button", { name: "Ajouter" }).first().click();
  expect(onTake).toHaveBeenCalledWith(closings[0]);
});

// The last column is spread over the props, so each row opens just one of the two ways. An empty
// `soldBefore` is enough, as its presence counts and its meaning may be absent.
test.each([
  ["a partner lends", "versement_cca", { hasPartners: true }],
  ["the former books counted", "avant_reprise", { hasPartners: false, soldBefore: {} }],
])("money that %s is told by one click", async (_, choice, known) => {
  const onTake = vi.fn();
  show(() => (
    <DialogProvider>
      <InflowOrigins
        movement={{ ...movement, label: "VIR PAUL REY" }}
        payer={unknownPayer}
        closings={[]}
        paidBefore={[]}
        vatRate={0}
        lastInvoices={{ usual: null, of_month: null }}
        {...known}
        onTake={onTake}
      />
    </DialogProvider>
  ));
  // Closings and earlier invoices are empty, so this name fits a single button.
  await page.getByRole("button", { name: "Ajouter" }).click();
  // The whole movement goes on one line, with the amount as it would be typed in French: 1084.6
  // becomes "1084,60".
  const lines = [{ kind: "DIRECT", choice, amount: "1084,60" }];
  expect(onTake).toHaveBeenCalledWith(expect.objectContaining({ lines }));
});
