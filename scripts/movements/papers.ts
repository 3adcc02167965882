/*
 * Holds what the strands share: money arithmetic, a Writer that turns a few facts into a paper,
 * and helpers that read total and party back out of it. A strand receives a Scene, writes papers
 * with its Writer and returns deals. The readers rely on the field names which the Writer puts
 * into data, so the two must change together. The Writer keeps a running count that only sales
 * advance, hence the order of sales decides their numbers.
 */
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import type { Chance } from "../company/chance";
import type { Company, Deal, Kind, Movement, Paper } from "./told";

/**
 * Rounds to whole cents and clears the residue of floating point sums, so 0.1 + 0.2 becomes 0.3.
 * Use it after each calculation whose result is compared or stored.
 */
export const cent = (euros: number) => Math.round(euros * 100) / 100;

/** With a price that ends as prices do. */
export const priceBetween = (chance: Chance, least: number, most: number) =>
  chance.happens(30)
    ? chance.between(least, most)
    : cent(chance.between(least * 100, most * 100) / 100);

/**
 * Works back from the gross price: 120 at "20.00" gives a net of 100. The rate stays a string in
 * the paper and is turned into a number only for the division.
 */
export const taxed = (ttc: number, rate = "20.00") => ({
  ttc,
  has_taxes: true,
  detail_ht: [{ montant_ht: cent(ttc / (1 + Number(rate) / 100)), taux_tva: rate }],
});
/**
 * Has no detail_ht at all; the whole sum is marked as not taxable.
 */
export const untaxed = (ttc: number) => ({ ttc, has_taxes: false, montant_non_taxable: ttc });

/** Telephones and scanners give most names. */
function fileFor(chance: Chance, day: Day, ownName: string): string {
  // One number serves every candidate name. ownName stands twice among the ten entries, and only
  // there does the file name tell what the paper is.
  const count = chance.between(1000, 9999);
  const plain = day.replaceAll("-", "");
  return chance.oneOf([
    `IMG_${count}.HEIC`,
    `IMG_${count}.jpg`,
    `${plain}_${count}21.jpg`,
    `WhatsApp Image ${day} at 10.${String(count).slice(0, 2)}.31.jpeg`,
    `Numérisation_${plain}_${count}.pdf`,
    `Scan ${count}.pdf`,
    `facture(${count}).pdf`,
    `document ${count}.pdf`,
    `${ownName}.pdf`,
    `${ownName}.pdf`,
  ]);
}

/**
 * The party is always the other side: sender of a bill, receiver of a sale, issuer of a receipt.
 */
interface Invoice {
  readonly party: string;
  readonly day: Day;
  readonly amounts: object;
  readonly category: string;
  /**
   * Spread last into data, so it adds fields or replaces those the Writer has set, as a whole and
   * not merged.
   */
  readonly more?: Readonly<Record<string, unknown>>;
  /**
   * Turns a bill or a sale into a credit note; receipts ignore it.
   */
  readonly nature?: Paper["nature"];
  readonly comes?: Paper["comes"];
}

export class Writer {
  constructor(
    private readonly company: Company,
    private readonly chance: Chance,
    /** Invoices are numbered from here on. */
    private count = 100,
  ) {}

  bill({ party, day, amounts, category, more, nature, comes }: Invoice): Paper {
    // Drawn and not counted, since each supplier has numbers of his own. A bill of 2024-03-05
    // begins with F24-.
    const number = `F${day.slice(2, 4)}-${this.chance.between(1000, 99_999)}`;
    return {
      nature: nature ?? "FACTURE_FOURNISSEUR",
      day,
      file: fileFor(this.chance, day, `${party} ${number}`.replace("/", " ")),
      // Now and then after its payment.
      comes: comes ?? addDays(day, this.chance.happens(7) ? 30 : this.chance.between(0, 4)),
      data: {
        numero_facture: number,
        date_facture: day,
        accounting_category: category,
        montants: amounts,
        sender: { nom: party },
        receiver: { nom: this.company.name },
        ...more,
      },
    };
  }

  sale({ party, day, amounts, category, more, nature, comes }: Invoice): Paper {
    // Raised before use, so the default count of 100 makes the first number end in 101. Credit
    // notes to customers take their number from the same series, and a new year does not restart
    // it.
    this.count += 1;
    const number = `FA-${day.slice(0, 4)}-${this.count}`;
    return {
      nature: nature ?? "FACTURE_CLIENT",
      day,
      file: fileFor(this.chance, day, number),
      comes: comes ?? day,
      data: {
        numero_facture: number,
        date_facture: day,
        accounting_category: category,
        montants: amounts,
        sender: { nom: this.company.name },
        receiver: { nom: party },
        ...more,
      },
    };
  }

  /** Of five one is lost. */
  receipt({ party, day, amounts, category, more, comes }: Invoice): Paper {
    // Carries no numero_facture, unlike bills and sales, and names its issuer in emetteur instead
    // of sender.
    return {
      nature: "FRAIS",
      day,
      file: fileFor(this.chance, day, `Ticket ${party}`),
      comes: comes ?? (this.chance.happens(20) ? "never" : day),
      data: {
        date_frais: day,
        emetteur: party,
        accounting_category: category,
        settlement_channel: "bank",
        montants: amounts,
        ...more,
      },
    };
  }

  payslip(employe: string, month: Day, net: number): Paper {
    const day = endOfMonth(month);
    // The tax withheld is what remains, so gross less both deductions is exactly the net. For a
    // net of 2000 the gross is 2600, contributions are 572 and 28 is withheld.
    const gross = cent(net * 1.3);
    return {
      nature: "BULLETIN_PAIE",
      day,
      file: fileFor(this.chance, day, `Bulletin ${employe} ${day.slice(0, 7)}`),
      comes: day,
      data: {
        periode: day,
        employe,
        employeur: this.company.name,
        salaire_brut: gross,
        cotisations_salariales: cent(gross * 0.22),
        cotisations_patronales: cent(gross * 0.3),
        prelevement_source: cent(gross - cent(gross * 0.22) - net),
        net_a_payer: net,
      },
    };
  }

  notice(type_impot: string, day: Day, montant_a_payer: number, organisme_emetteur: string): Paper {
    return {
      nature: "AVIS_FISCAL",
      day,
      file: fileFor(this.chance, day, `Avis ${type_impot}`),
      comes: day,
      data: {
        type_impot,
        organisme_emetteur,
        date_emission: day,
        date_limite: addDays(day, 15),
        montant_a_payer,
      },
    };
  }

  contract(organisme: string, day: Day, data: Paper["data"]): Paper {
    const file = fileFor(this.chance, day, `Contrat ${organisme}`);
    return { nature: "ENGAGEMENT", day, file, comes: day, data: { organisme, ...data } };
  }
}

/** As what takings count that were on their way when the books began here, if these tell of them. */
export const takingsOfBefore = ({ balances }: Company) =>
  balances === "not brought along" ? "avant_reprise" : onTheirWay;
/**
 * Declared after the function that returns it, which works because the function reads it only when
 * called.
 */
export const onTheirWay = "valeurs_encaissement";

/** What no paper tells. */
export const due = (kind: Kind, day: Day, label: string, amount: number, is: string): Movement => ({
  kind,
  day,
  label,
  amount,
  purpose: { is },
});

export interface Scene {
  /** Of the company. */
  readonly number: number;
  /**
   * Its months are those of the books; the months of the scene may reach further back.
   */
  readonly company: Company;
  /** Some lie before its books begin here: what is left of them is an old debt. */
  readonly months: readonly [Day, ...Day[]];
  readonly chance: Chance;
  readonly write: Writer;
}

/**
 * Needs a paper with montants, as bills, sales and receipts have. Payslips and tax notices keep
 * their sums in other fields and cannot be passed here.
 */
export const totalOf = ({ data }: Paper) => (data.montants as { readonly ttc: number }).ttc;

/** Who bought, sold, worked or asks for it. */
export function partyOf({ nature, data }: Paper): string {
  const { sender, receiver, emetteur, employe, organisme_emetteur, organisme } = data as Readonly<
    Record<string, { readonly nom: string } | string | undefined>
  >;
  // On papers to customers, credit notes included, the sender is the company itself, so the
  // receiver is taken. Otherwise bills answer with sender, receipts with emetteur and payslips
  // with employe; notices and contracts fall through to the last line.
  const found = nature.endsWith("CLIENT") ? receiver : (sender ?? emetteur ?? employe);
  const name = typeof found === "object" ? found.nom : found;
  return name ?? String(organisme_emetteur ?? organisme);
}

/** Tells one strand of what happens in a company. */
export type Strand = (scene: Scene) => readonly Deal[];
