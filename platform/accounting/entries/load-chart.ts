import { accounts, ownerAccount } from "../core/accounts";
import type { Reader } from "../core/database";
import type { CompanyFacts } from "../pieces/company-facts";
import { type CategoryAccounts, Chart } from "./rules/chart";
import type { Employer } from "./rules/employer";

export async function loadChart(tx: Reader): Promise<Chart> {
  const categories = await tx.all<CategoryAccounts>(
    `SELECT code, account_code, counter_account_code FROM ref_fiscal_category
     WHERE category_type = 'accounting_category'`,
  );
  const codes = await tx.all<{ code: string }>("SELECT code FROM ref_account");
  return new Chart(categories, new Set(codes.map(({ code }) => code)));
}

const ownersMoney = [
  "apport_associe",
  "depense_personnelle_associe",
  "remboursement_associe",
  "remboursement_cca",
  "versement_cca",
];

/** Accounts of categories that mean something else in this company, by category. */
export function meaningsFor(
  employer: Employer,
  company: CompanyFacts | undefined,
): ReadonlyMap<string, string> {
  const meanings = new Map<string, string>();
  if (employer.selfEmployed && !employer.since) {
    meanings.set("urssaf", accounts.managerContributions);
    // Insured for himself, he is paid for himself: the company only holds what came in.
    meanings.set("indemnites_journalieres", ownerAccount(company));
  }
  // Whoever deducts no VAT pays it as a part of the price.
  if (company?.chargesVat === false) meanings.set("tva_importation", accounts.importDuties);
  // What he gets is what his payslip leaves: that one makes a charge of it, before or afterwards.
  if (company?.employsManager) meanings.set("remuneration_gerant", accounts.staff);
  // The company owes no tax on a profit that is taxed as its owners' income.
  if (company?.paysIncomeTax) meanings.set("impot_benefice", ownerAccount(company));
  if (company?.soleTrader) {
    const own = company.paysIncomeTax ? [...ownersMoney, "remuneration_gerant"] : ownersMoney;
    for (const category of own) meanings.set(category, ownerAccount(company));
    // What health insurance pays him is income as his profit is; for staff the company only passes it on.
    if (!employer.since) {
      const account = company.paysIncomeTax ? accounts.otherIncome : ownerAccount(company);
      meanings.set("indemnites_journalieres", account);
    }
  }
  return meanings;
}
