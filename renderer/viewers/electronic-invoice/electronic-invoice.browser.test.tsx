/*
 * Writes the same invoice in both XML standards, reads each one and draws it, then expects
 * identical text from the two. What differs in the sources, such as "2.00" against "2" or the form
 * of the date, must be gone on the page. Files that are no invoice, or are cut short, must give
 * nothing.
 */
import { expect, test } from "vitest";
import { show } from "../../kit/testing";
import { ElectronicInvoice } from "./electronic-invoice";
import { readElectronicInvoice } from "./read-invoice";

const crossIndustry = `<?xml version="1.0" encoding="UTF-8"?>
<rsm:CrossIndustryInvoice xmlns:rsm="urn:rsm" xmlns:ram="urn:ram" xmlns:udt="urn:udt">
  <rsm:ExchangedDocument>
    <ram:ID>2026-118</ram:ID><ram:TypeCode>380</ram:TypeCode>
    <ram:IssueDateTime><udt:DateTimeString format="102">20261103</udt:DateTimeString></ram:IssueDateTime>
  </rsm:ExchangedDocument>
  <rsm:SupplyChainTradeTransaction>
    <ram:IncludedSupplyChainTradeLineItem>
      <ram:SpecifiedTradeProduct><ram:Name>Papier A4</ram:Name></ram:SpecifiedTradeProduct>
      <ram:SpecifiedLineTradeAgreement><ram:NetPriceProductTradePrice><ram:ChargeAmount>250.00</ram:ChargeAmount></ram:NetPriceProductTradePrice></ram:SpecifiedLineTradeAgreement>
      <ram:SpecifiedLineTradeDelivery><ram:BilledQuantity unitCode="C62">2.00</ram:BilledQuantity></ram:SpecifiedLineTradeDelivery>
      <ram:SpecifiedLineTradeSettlement>
        <ram:ApplicableTradeTax><ram:RateApplicablePercent>20.00</ram:RateApplicablePercent></ram:ApplicableTradeTax>
        <ram:SpecifiedTradeSettlementLineMonetarySummation><ram:LineTotalAmount>500.00</ram:LineTotalAmount></ram:SpecifiedTradeSettlementLineMonetarySummation>
      </ram:SpecifiedLineTradeSettlement>
    </ram:IncludedSupplyChainTradeLineItem>
    <ram:ApplicableHeaderTradeAgreement>
      <ram:SellerTradeParty><ram:Name>Durand Distribution SAS</ram:Name></ram:SellerTradeParty>
      <ram:BuyerTradeParty><ram:Name>Atelier Lumen</ram:Name></ram:BuyerTradeParty>
    </ram:ApplicableHeaderTradeAgreement>
    <ram:ApplicableHeaderTradeSettlement>
      <ram:InvoiceCurrencyCode>EUR</ram:InvoiceCurrencyCode>
      <ram:SpecifiedTradeSettlementHeaderMonetarySummation>
        <ram:TaxBasisTotalAmount>500.00</ram:TaxBasisTotalAmount>
        <ram:TaxTotalAmount currencyID="EUR">100.00</ram:TaxTotalAmount>
        <ram:GrandTotalAmount>600.00</ram:GrandTotalAmount>
        <ram:DuePayableAmount>600.00</ram:DuePayableAmount>
      </ram:SpecifiedTradeSettlementHeaderMonetarySummation>
    </ram:ApplicableHeaderTradeSettlement>
  </rsm:SupplyChainTradeTransaction>
</rsm:CrossIndustryInvoice>`;

/**
 * Has no type code, so the root's name alone makes it a "Facture". Like the other source it has no
 * due date, and the paragraph under the title holds just the day.
 */
const universal = `<Invoice xmlns="urn:ubl" xmlns:cac="urn:cac" xmlns:cbc="urn:cbc">
  <cbc:ID>2026-118</cbc:ID><cbc:IssueDate>2026-11-03</cbc:IssueDate><cbc:DocumentCurrencyCode>EUR</cbc:DocumentCurrencyCode>
  <cac:AccountingSupplierParty><cac:Party><cac:PartyLegalEntity><cbc:RegistrationName>Durand Distribution SAS</cbc:RegistrationName></cac:PartyLegalEntity></cac:Party></cac:AccountingSupplierParty>
  <cac:AccountingCustomerParty><cac:Party><cac:PartyLegalEntity><cbc:RegistrationName>Atelier Lumen</cbc:RegistrationName></cac:PartyLegalEntity></cac:Party></cac:AccountingCustomerParty>
  <cac:TaxTotal><cbc:TaxAmount currencyID="EUR">100</cbc:TaxAmount></cac:TaxTotal>
  <cac:LegalMonetaryTotal><cbc:TaxExclusiveAmount>500</cbc:TaxExclusiveAmount><cbc:TaxInclusiveAmount>600</cbc:TaxInclusiveAmount><cbc:PayableAmount>600</cbc:PayableAmount></cac:LegalMonetaryTotal>
  <cac:InvoiceLine>
    <cbc:InvoicedQuantity unitCode="C62">2</cbc:InvoicedQuantity><cbc:LineExtensionAmount>500</cbc:LineExtensionAmount>
    <cac:Item><cbc:Name>Papier A4</cbc:Name><cac:ClassifiedTaxCategory><cbc:Percent>20</cbc:Percent></cac:ClassifiedTaxCategory></cac:Item>
    <cac:Price><cbc:PriceAmount>250</cbc:PriceAmount></cac:Price>
  </cac:InvoiceLine>
</Invoice>`;

test.each([
  ["cross-industry", crossIndustry],
  ["universal", universal],
])("a %s invoice reads like a paper", (_, source) => {
  const invoice = readElectronicInvoice(source);
  // If the reader gave nothing, nothing would be drawn, and the comparison below would fail on an
  // empty list.
  const host = show(() => invoice && <ElectronicInvoice invoice={invoice} />);
  // Found in document order: title, date, the two parties, the cells of the line, then the totals.
  // The labels in dt and th are left out.
  const cells = [...host.querySelectorAll("h1, article > p, dd, td")];
  // Non-breaking spaces, such as the one before the percent sign, become plain ones so that the
  // expected texts can be typed normally.
  expect(cells.map(({ textContent }) => textContent?.replace(/\s/g, " "))).toEqual([
    "Facture 2026-118",
    "03/11/2026",
    "Durand Distribution SAS",
    "Atelier Lumen",
    ...["Papier A4", "2", "250,00 €", "20 %", "500,00 €"],
    ...["500,00 €", "100,00 €", "600,00 €", "600,00 €"],
  ]);
});

test("a bank's file, or a broken one, is no invoice", () => {
  // The root's name belongs to neither standard, which is enough to refuse it.
  expect(readElectronicInvoice("<Document><Stmt/></Document>")).toBeUndefined();
  // DOMParser doesn't throw on broken XML. The text has no total with tax, so the reader refuses
  // it for want of that.
  expect(readElectronicInvoice("<Invoice><ID>1")).toBeUndefined();
});
