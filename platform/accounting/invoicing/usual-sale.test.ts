/*
 * Runs invoices through the whole bookkeeping to see what is filled in when an order doesn't tell
 * it: the category of the sale, or the VAT rate. Both tests first write a deposit, then an invoice
 * or deposit that leaves the value out, and read the outcome from the books.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";

test("the first invoice after a deposit sells what the deposit was for", async () => {
  const { books, done, year } = await openBookkeeping();
  const order = {
    buyer_name: "Hôtel Bellevue",
    issue_date: `${year}-03-10`,
    lines: [{ description: "Tables", unit_price: 1000 }],
  };
  const deposit = { ...order, is_deposit: true, accounting_category: "vente_produits_finis" };
  await done("invoice_action", "CREATE", deposit);
  // This order names no category, so the one read below has to come from the deposit.
  const { id } = await done("invoice_action", "CREATE", order);
  const sql = "SELECT metadata->>'accounting_category' AS sold FROM document WHERE id = $1";
  expect(await books.rows(sql, [id])).toEqual([{ sold: "vente_produits_finis" }]);
  await books.close();
});

test("a deposit has the rate of those before it, whatever the till sells beside them", async () => {
  const { books, bring, done, entriesOf, year } = await openBookkeeping();
  const closing = {
    date_facture: `${year}-03-09`,
    accounting_category: "prestation_services",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
    montants: {
      ttc: 230,
      has_taxes: true,
      detail_ht: [
        { montant_ht: 100, taux_tva: "10.00" },
        { montant_ht: 100, taux_tva: "20.00" },
      ],
    },
  };
  const deposit = async (vat_rate?: number) => {
    const { id } = await done("invoice_action", "CREATE", {
      buyer_name: "Emma Roche",
      issue_date: `${year}-03-10`,
      is_deposit: true,
      accounting_category: "prestation_services",
      lines: [{ description: "Emplacement", unit_price: 100, vat_rate }],
    });
    return (await entriesOf(String(id)))[0]?.lines;
  };
  await deposit(10);
  for (const day of ["11", "12"]) {
    await bring("FACTURE_CLIENT", { ...closing, date_facture: `${year}-03-${day}` });
  }
  // 10 % of 100 is 10; a rate of 20, which the two closings also contain, would put 20 on 4458.
  expect(await deposit()).toContain("4458 -10");
  await books.close();
});
