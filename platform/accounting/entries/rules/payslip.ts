import { accounts } from "../../core/accounts";
import type { PayslipFacts } from "../../pieces/facts";
import { add, type Cents, negate, subtract } from "../../records/money";
import { credit, debit, type Line, mergeLines } from "./entry";

/** Gross pay and the employer's share are charges; they are owed to employee, funds and State. */
export function bookPayslip(facts: PayslipFacts, thirdPartyId: string | null): Line[] {
  const { gross, employerContributions, withheldTax, advances, net } = facts;
  const withheld = subtract(gross, add(net, withheldTax, advances));
  const contributions = facts.employeeContributions || (Math.max(withheld, 0) as Cents);
  // What changes the pay without being a contribution: mostly the employee's part of meal vouchers is
  // taken off, and travel is paid back.
  const other = subtract(withheld, contributions);
  const otherAccount = other > 0 ? accounts.staffBenefits : accounts.otherStaffCosts;
  return mergeLines([
    debit(accounts.wages, gross),
    debit(accounts.socialCharges, employerContributions),
    debit(otherAccount, negate(other)),
    credit(accounts.socialSecurity, add(contributions, employerContributions)),
    credit(accounts.withheldTax, withheldTax),
    credit(accounts.staffAdvance, advances, { thirdPartyId }),
    credit(accounts.staff, net, { thirdPartyId }),
  ]);
}
