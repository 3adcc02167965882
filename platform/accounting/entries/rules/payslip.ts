import { accounts } from "../../core/accounts";
import type { PayslipFacts } from "../../pieces/facts";
import { add, type Cents, negate, subtract } from "../../records/money";
import { credit, debit, type Line, mergeLines } from "./entry";

/** What changes the pay without being a contribution, a tax or an advance: above zero for what is taken off. */
export function withheldBesides(facts: PayslipFacts): Cents {
  const { gross, tips } = facts;
  return subtract(add(gross, tips), add(paidOrTaken(facts), contributionsOf(facts)));
}

function paidOrTaken({ net, withheldTax, advances }: PayslipFacts): Cents {
  return add(net, withheldTax, advances);
}

/** Those that are not printed follow from the pay. */
function contributionsOf(facts: PayslipFacts): Cents {
  const { gross, tips, employeeContributions } = facts;
  const withheld = subtract(add(gross, tips), paidOrTaken(facts));
  return employeeContributions || (Math.max(withheld, 0) as Cents);
}

/** Gross pay and the employer's share are charges; they are owed to employee, funds and State. */
export function bookPayslip(facts: PayslipFacts, thirdPartyId: string | null): Line[] {
  const { gross, employerContributions, withheldTax, advances, tips, net } = facts;
  const contributions = contributionsOf(facts);
  // Mostly the employee's part of meal vouchers is taken off, and travel is paid back.
  const other = withheldBesides(facts);
  const otherAccount = other > 0 ? accounts.staffBenefits : accounts.otherStaffCosts;
  return mergeLines([
    debit(accounts.wages, gross),
    debit(accounts.socialCharges, employerContributions),
    debit(otherAccount, negate(other)),
    credit(accounts.socialSecurity, add(contributions, employerContributions)),
    credit(accounts.withheldTax, withheldTax),
    // Advances (425) are paid without a name: with one here, the balance sheet would show them on both sides.
    credit(accounts.staffAdvance, advances),
    // Tips stand on 421 since the till's report, without a name.
    debit(accounts.staff, tips),
    credit(accounts.staff, net, { thirdPartyId }),
  ]);
}
