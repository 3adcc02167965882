import type { CarriedAccrual } from "../entries/carried-accruals";
import type { LateVat } from "../reconciliation/vat-penalties";
import type { FiscalSettingsRecord } from "../records/company";
import type { Day } from "../records/days";
import type { Law } from "../records/law";
import type { FormCell } from "./cells";
import type { ChargedEquipment } from "./charged-equipment";
import type { DeclaredTwice } from "./declared-twice";
import type { BookedInFranchise } from "./franchise";
import type { NeverPaid } from "./never-paid";
import type { OddVat } from "./odd-vat";
import type { PaidBeyond } from "./paid-beyond";
import type { SalesAcross } from "./regime-change";
import type { VatToDeduct } from "./vat-to-deduct";
import type { WrongAnswer } from "./wrong-answers";

/** What is known around a return beside its own figures. */
export interface ReturnFacts {
  readonly law: Law;
  /** First day without the simplified regime of VAT. */
  readonly simplified_vat_ends: string;
  readonly form_code: string;
  readonly cells: readonly FormCell[];
  /** Days of the period. */
  readonly end_date: string;
  /** This one takes something over from it; none when nothing tells of it. */
  readonly last_return?: {
    readonly label: string;
    readonly state: "filed" | "missing" | "outdated";
  };
  /** The company exists for longer than its books here, and nothing tells of an earlier return. */
  readonly history_unknown: boolean;
  /** Whether the user has said if the reduced rate of corporate tax applies. */
  readonly reduced_rate_told: boolean;
  /** It was said of this very year that it doesn't. */
  readonly reduced_rate_refused: boolean;
  /** What partners owed of the capital on the last day, called or not. */
  readonly unpaid_capital: number;
  /** What they paid in, and no entry has made capital yet. */
  readonly waiting_capital: number;
  /** That of the statutes, while the books hold none at all. */
  readonly untold_capital: number;
  /** The company's first day with VAT lies in the period. */
  readonly leaves_franchise: boolean;
  /** Then what no entry has deducted yet. */
  readonly vat_to_deduct: VatToDeduct | undefined;
  readonly booked_in_franchise: readonly BookedInFranchise[];
  /** Approved invoices of money from card services and platforms, whose sales a closing may count too. */
  readonly billed_payouts: readonly Omit<BookedInFranchise, "vat">[];
  /** Of returns on VAT and annual ones: nobody paid them, and they may count twice. */
  readonly never_paid: readonly NeverPaid[];
  readonly odd_vat: readonly OddVat[];
  readonly wrong_answer: WrongAnswer | undefined;
  readonly declared_twice: readonly DeclaredTwice[];
  readonly received_of_replaced: readonly Omit<BookedInFranchise, "vat">[];
  /** Euros of VAT on equipment; null unless the company enters the franchise after the period. */
  readonly vat_to_give_back: number | null;
  /** Null for companies that pay their tax themselves. */
  readonly income_category: FiscalSettingsRecord["categorie_activite"] | null;
  /** Purchases in the Union and imports, which the yearly VAT return has no line for. */
  readonly foreign_goods: boolean;
  /** Somebody copied what the tax office's site holds of them. */
  readonly imports_told: boolean;
  /** Goods that were invoiced in a period before may have arrived in this one. */
  readonly imports_under_way: boolean;
  /** A client in another country of the Union was billed without VAT. */
  readonly sold_to_union: boolean;
  /** Years of the exercises that an instalment of corporate tax rests on, the last one first. */
  readonly taxed_years: readonly number[] | null;
  /** VAT on the accounts that the return counts: owed above 0. */
  readonly vat_in_books: number;
  /** Collected VAT of entries that tell no rate, as when one line holds that of several. */
  readonly unrated_vat: number;
  /** Equipment whose price is told by a bank movement alone, and so without VAT. */
  readonly sold_without_invoice: number;
  /** Told without an invoice while nobody knew yet that VAT was due on that day. */
  readonly rents_in_franchise: number;
  /** What clients paid beyond their invoices: it may be for a sale that nobody has billed yet. */
  readonly paid_beyond: readonly PaidBeyond[];
  /** Money that came in by mistake and wasn't given back: it may have been a sale. */
  readonly received_by_mistake: number;
  /** Credit on the account for it when the period began. */
  readonly credit_in_books: number;
  /** What was to pay in all by the version that this one corrects; null without one. */
  readonly asked_before: number | null;
  /** What the books show of it. */
  readonly paid_before: number;
  /** The books began later, with the balances of another program. */
  readonly precedes_books: boolean;
  /** The instalments that the yearly VAT return takes off are all declared here. */
  readonly instalments_declared: boolean;
  /** Payments of VAT that may hold a penalty, which nobody has told yet. */
  readonly late_vat: readonly LateVat[];
  /** Of corporate tax: what those of the exercise asked for that were noted as filed. */
  readonly instalments_filed: number;
  /** Corporate tax of the exercise, as its own return tells; of annual returns alone. */
  readonly tax_due: number | null;
  /** VAT that waits since other books, and that no payment is sure to bring due by itself. */
  readonly vat_taken_over:
    | {
        readonly owed: number;
        readonly deductible: number;
        /** Who still owes, or is owed, since then. */
        readonly unpaid: readonly ("CLIENT" | "FOURNISSEUR")[];
      }
    | undefined;
  /** The year's VAT lacks that of the months before this day, but for the boxes that somebody has told. */
  readonly vat_before_balances:
    | { readonly since: Day; readonly told: readonly string[] }
    | undefined;
  /** Accounts that an annual return lacks, though they have a balance. */
  readonly unplaced_accounts: readonly string[];
  /** Its own at some time of the year, vans left out. */
  readonly has_cars: boolean;
  /** Rents of cars that the company may buy at their end. */
  readonly leased_cars: number;
  /** Of buildings let without VAT. */
  readonly untaxed_rents: number;
  /** Owned by partners, and not by a sole trader. */
  readonly has_partners: boolean;
  /** Wages of others than a manager with a fund of his own. */
  readonly pays_staff: boolean;
  /** Its form asks what managers and partners earned, and it paid wages. */
  readonly pays_managers: boolean;
  /** Corporate tax on the accounts, without what staff get of the profit. */
  readonly tax_booked: number;
  /** Of companies whose shares it holds, while nobody has told how much of them is exempt. */
  readonly untold_dividends: number;
  /** As told in the annual return, else as booked. */
  readonly gifts: number;
  /** Kilometres at the official scale. */
  readonly mileage: number;
  /** New ones of the year, for risks and charges. */
  readonly provisions: number;
  /** Owed to partners for what they lent. */
  readonly partners_interest: number;
  /** Some of the year's sales bear VAT and others are exempt; nobody has told yet how much is deducted. */
  readonly asks_vat_share: boolean;
  /** The company has cars, and this return is the one that declares their tax. */
  readonly owes_vehicle_tax: boolean;
  /** Credit notes that clients got in the three months after the period. */
  readonly later_credit_notes: number;
  /** The exercise began with goods that nobody told. */
  readonly lacks_first_stock: boolean;
  /** Of annual returns: purchases that were filed as small equipment, at the price of a machine. */
  readonly charged_equipment: readonly ChargedEquipment[];
  /** Somebody told what was left on the last day. */
  readonly stock_counted: boolean;
  /** Of annual returns: what the year before set aside for this one, and nothing takes back. */
  readonly carried: readonly CarriedAccrual[];
  /** Of annual returns in the first year after the micro regime. */
  readonly sales_across: SalesAcross | undefined;
  /** Sales of the period that were taken back and billed anew after it, without VAT; less what 418 holds for them. */
  readonly billed_anew_later: number;
}
