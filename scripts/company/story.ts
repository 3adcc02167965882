import type { Nature } from "../../platform/accounting/records/labels";
import { type Chance, chanceFrom } from "./chance";
import type { CompanyProfile } from "./companies";
import { lunch, machines, mobile, monthly, occasional, repair, type Trade } from "./trades";

type Day = string;

/** A piece as somebody reads it; its paper is made from the same data. */
export interface Piece {
  /** Name of its file, without ending. */
  readonly name: string;
  readonly nature: Nature;
  readonly day: Day;
  readonly data: Readonly<Record<string, unknown>>;
  readonly paper: "pdf" | "photo" | "csv";
  /** Nobody has read it yet. */
  readonly isUnread?: true;
  /** What the user answers to its questions, by their codes. */
  readonly answers?: Readonly<Record<string, object>>;
  /** What is recorded from it besides. */
  readonly record?: { readonly entity: string; readonly params: Readonly<Record<string, unknown>> };
}

export interface Movement {
  readonly day: Day;
  readonly label: string;
  /** Euros; payments of the company are below zero. */
  readonly amount: number;
  /** The piece that it pays, or the category that explains it; unexplained without both. */
  readonly pays?: Piece;
  readonly category?: string;
}

export interface Month {
  readonly first: Day;
  /** The statement is the last one. */
  readonly pieces: readonly Piece[];
  readonly movements: readonly Movement[];
}

export interface StoryOptions {
  readonly company: CompanyProfile;
  readonly pieces: number;
  readonly seed: number;
  /** Nothing is dated later. */
  readonly today: Day;
}

/** A month of a small company brings about so many pieces. */
const piecesOfMonth = 12;

/** What happens to the company, month by month: the year before this one at the earliest. */
export function tellStory({ company, pieces, seed, today }: StoryOptions): Month[] {
  const chance = chanceFrom(seed);
  const thisMonth = Number(today.slice(5, 7));
  const count = Math.min(Math.max(Math.round(pieces / piecesOfMonth), 1), 12 + thisMonth);
  const teller = new Teller(company, chance, today);
  return Array.from({ length: count }, (_, index) => {
    const first = shiftMonth(`${today.slice(0, 7)}-01`, index + 1 - count);
    const share = Math.floor((pieces * (index + 1)) / count) - Math.floor((pieces * index) / count);
    return teller.month(first, Math.max(share, 2), index === 0);
  });
}

class Teller {
  /** Payments that are still to come. */
  private coming: Movement[] = [];
  private balance = 0;
  private invoices = 0;

  constructor(
    private readonly company: CompanyProfile,
    private readonly chance: Chance,
    private readonly today: Day,
  ) {}

  month(first: Day, count: number, opens: boolean): Month {
    if (opens) {
      const label = `VIR APPORT ${this.company.manager}`;
      this.coming.push({ day: first, label, amount: 25_000, category: "apport_associe" });
    }
    const pieces: Piece[] = [];
    const add = (piece: Piece) => {
      if (pieces.length < count - 1 && piece.day <= this.today) pieces.push(piece);
      return pieces.includes(piece);
    };
    if (opens) for (const piece of this.beginnings(first)) add(piece);
    for (const [index, trade] of monthly.entries()) {
      this.deal(trade, dayIn(first, 2 + index * 4), add);
      if (index === 2) this.pay(first, add, 0);
    }
    for (let index = 1; index < this.company.employees.length; index += 1) {
      this.pay(first, add, index);
    }
    if (first.slice(5, 7) === "11") this.payPropertyTax(first, add);
    if (first.slice(0, 7) === this.today.slice(0, 7))
      for (const piece of this.riddles()) add(piece);
    while (pieces.length < count - 1) {
      const day = dayIn(first, this.chance.between(1, 28));
      // The month that is under way has fewer days to choose from.
      this.deal(this.chance.oneOf(occasional), day <= this.today ? day : first, add);
    }
    this.payDues(first, pieces);
    const [last = ""] = [lastDay(first), this.today].sort();
    const movements = this.takeMovements(last);
    const statement = this.statement(first, last, movements);
    return { first, pieces: [...pieces, statement], movements };
  }

  /** A lease, a machine that is written off over the years, and questions that were answered. */
  private beginnings(first: Day): Piece[] {
    const day = dayIn(first, 1);
    const [landlord, label] = ["SCI des Quais", "Poste de travail et traceur"];
    const lease: Piece = {
      name: "Bail commercial",
      nature: "ENGAGEMENT",
      day,
      paper: "pdf",
      data: {
        type_engagement: "bail",
        organisme: landlord,
        objet: "Atelier, 120 m²",
        date_debut: day,
        date_fin: shiftDay(shiftMonth(day, 36), -1),
        frequence: "mensuelle",
        montant_periode: 1380,
      },
      record: {
        entity: "commitment",
        params: {
          type: "LEASE",
          label: `Bail ${landlord}`,
          start_date: day,
          end_date: shiftDay(shiftMonth(day, 36), -1),
          frequency: "MONTHLY",
          period_amount: 1380,
        },
      },
    };
    const machine = this.invoice(machines, dayIn(first, 3), 2890, 3468);
    const asset = {
      label,
      acquisition_date: machine.day,
      acquisition_amount: 2890,
      account_code: "2183",
      useful_life_months: 36,
    };
    const call = this.invoice(mobile, dayIn(first, 6), 30, 36);
    const misread = this.invoice(repair, dayIn(first, 9), 190, 240);
    const [rate, sums] = [
      { rule_key: "depense_mixte", rate: 60, memo: true },
      { montant_ht: 200, montant_tva: 40, montant_ttc: 240 },
    ];
    return [
      lease,
      { ...machine, record: { entity: "fixed_asset", params: asset } },
      { ...call, answers: { qualification_pending: rate } },
      { ...misread, answers: { tva_mismatch: sums } },
    ];
  }

  /** What waits for somebody to look at it. */
  private riddles(): Piece[] {
    const { today } = this;
    const wrong = this.invoice(repair, today, 190, 240);
    const { meal_details: _, ...meal } = this.receipt(lunch, today, 31, 34.1).data;
    return [
      { ...this.invoice(repair, today, 75, 90), name: "scan", isUnread: true },
      wrong,
      { ...this.receipt(lunch, today, 31, 34.1), data: meal },
    ];
  }

  /** An invoice or a receipt, with its payment. */
  private deal(trade: Trade, day: Day, add: (piece: Piece) => boolean): void {
    const { chance } = this;
    const net =
      trade.from === trade.to ? trade.from : chance.between(trade.from * 100, trade.to * 100) / 100;
    const gross = cents(net * (1 + Number(trade.vat ?? 0) / 100));
    const piece =
      trade.nature === "FRAIS"
        ? this.receipt(trade, day, net, gross)
        : this.invoice(trade, day, net, gross);
    if (!add(piece) || chance.happens(trade.unpaid ?? 0)) return;
    const sign = trade.nature === "FACTURE_CLIENT" ? 1 : -1;
    const euros = trade.currency
      ? cents(gross * trade.currency.rate * (1 + chance.between(-8, 8) / 1000))
      : gross;
    this.coming.push({
      day: shiftDay(day, chance.between(...trade.paidAfter)),
      label: `${trade.by} ${plain(trade.party)} ${String(piece.data.numero_facture ?? "")}`.trim(),
      amount: sign * euros,
      pays: piece,
    });
  }

  private invoice(trade: Trade, day: Day, net: number, gross: number): Piece {
    this.invoices += 1;
    const sells = trade.nature === "FACTURE_CLIENT";
    const us = { nom: this.company.name, registration_number: this.company.siren };
    const them = { nom: trade.party, country_code: trade.country ?? "FR" };
    const number = `${sells ? "FA" : initials(trade.party)}-${day.slice(0, 4)}-${String(this.invoices).padStart(4, "0")}`;
    return {
      name: sells ? number : `${plain(trade.party).slice(0, 40)} ${number}`,
      nature: trade.nature,
      day,
      paper: "pdf",
      data: {
        description: trade.what,
        numero_facture: number,
        date_facture: day,
        date_echeance: shiftDay(day, 30),
        accounting_category: trade.category,
        montants: amounts(trade, net, gross),
        sender: sells ? us : them,
        receiver: sells ? them : trade.toManager ? { nom: this.company.manager } : us,
        ...(trade.currency && { devise: trade.currency.code, booking_rate: trade.currency.rate }),
        ...trade.details,
      },
    };
  }

  private receipt(trade: Trade, day: Day, net: number, gross: number): Piece {
    this.invoices += 1;
    return {
      name: `IMG_${String(2000 + this.invoices)}`,
      nature: "FRAIS",
      day,
      paper: trade.photo ? "photo" : "pdf",
      data: {
        date_frais: day,
        emetteur: trade.party,
        description: trade.what,
        numero_ticket: String(40_000 + this.invoices * 7),
        accounting_category: trade.category,
        settlement_channel: "bank",
        montants: amounts(trade, net, gross),
        ...trade.details,
      },
    };
  }

  private pay(first: Day, add: (piece: Piece) => boolean, index: number): void {
    const employe = this.company.employees[index];
    if (!employe) return;
    const gross = 2100 + index * 350;
    const [own, employer, tax] = [cents(gross * 0.22), cents(gross * 0.41), 45 + index * 20];
    const day = lastDay(first);
    const net = cents(gross - own - tax);
    const piece: Piece = {
      name: `Bulletin ${employe} ${first.slice(0, 7)}`,
      nature: "BULLETIN_PAIE",
      day,
      paper: "pdf",
      data: {
        periode: day,
        employe,
        employeur: this.company.name,
        salaire_brut: gross,
        cotisations_salariales: own,
        cotisations_patronales: employer,
        prelevement_source: tax,
        net_a_payer: net,
      },
    };
    if (!add(piece)) return;
    const next = shiftMonth(first, 1);
    this.coming.push(
      { day, label: `VIR SALAIRE ${plain(employe)}`, amount: -net, pays: piece },
      due(dayIn(next, 15), "PRLV URSSAF PAYS DE LOIRE", own + employer, "urssaf"),
      due(dayIn(next, 18), "PRLV DGFIP PAS", tax, "prelevement_obligatoire"),
    );
  }

  private payPropertyTax(first: Day, add: (piece: Piece) => boolean): void {
    const day = dayIn(first, 4);
    const piece: Piece = {
      name: `Avis CFE ${first.slice(0, 4)}`,
      nature: "AVIS_FISCAL",
      day,
      paper: "pdf",
      data: {
        type_impot: "CFE",
        organisme_emetteur: "DGFIP",
        date_emission: day,
        date_limite: dayIn(shiftMonth(first, 1), 15),
        montant_a_payer: 587,
      },
    };
    if (!add(piece)) return;
    this.coming.push({
      day: dayIn(shiftMonth(first, 1), 15),
      label: "PRLV DGFIP CFE",
      amount: -587,
      pays: piece,
    });
  }

  /** What the bank and the tax office take by themselves, and now and then something that nobody knows. */
  private payDues(first: Day, pieces: readonly Piece[]): void {
    const tax = (nature: Nature) =>
      pieces
        .filter((piece) => piece.nature === nature)
        .reduce((sum, { data }) => sum + taxOf(data), 0);
    const vat = Math.round(tax("FACTURE_CLIENT") - tax("FACTURE_FOURNISSEUR"));
    if (vat > 0) {
      this.coming.push(due(dayIn(shiftMonth(first, 1), 21), "PRLV DGFIP TVA", vat, "tva_paiement"));
    }
    this.coming.push(due(dayIn(first, 5), "FRAIS TENUE DE COMPTE", 12.5, "services_bancaires"));
    if (first.slice(0, 7) === this.today.slice(0, 7)) {
      this.coming.push({ day: first, label: "CB 4471 PLACE DU MARCHE", amount: -63.4 });
    }
  }

  private takeMovements(until: Day): Movement[] {
    const isDue = ({ day }: Movement) => day <= until;
    const due = this.coming.filter(isDue).sort((one, other) => (one.day < other.day ? -1 : 1));
    this.coming = this.coming.filter((movement) => !isDue(movement));
    return due;
  }

  private statement(first: Day, last: Day, movements: readonly Movement[]): Piece {
    const line = (type: string, day: Day, libelle: string, amount: number) => ({
      type,
      date_operation: day,
      libelle,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    });
    const opening = this.balance;
    this.balance = cents(opening + movements.reduce((sum, { amount }) => sum + amount, 0));
    return {
      name: `Relevé ${first.slice(0, 7)}`,
      nature: "RELEVE_BANCAIRE",
      day: last,
      paper: "csv",
      data: {
        banque: this.company.bank,
        iban: this.company.iban,
        operations: [
          line("SOLDE", first, "Solde initial", opening),
          ...movements.map(({ day, label, amount }) => line("MOUVEMENT", day, label, amount)),
          line("SOLDE", last, "Solde final", this.balance),
        ],
      },
    };
  }
}

const due = (day: Day, label: string, amount: number, category: string): Movement => ({
  day,
  label,
  amount: -cents(amount),
  category,
});

function amounts({ vat }: Trade, net: number, ttc: number) {
  return vat
    ? { ttc, has_taxes: true, detail_ht: [{ montant_ht: net, taux_tva: vat }] }
    : { ttc, has_taxes: false };
}

function taxOf({ montants }: Piece["data"]): number {
  const { ttc, detail_ht } = montants as ReturnType<typeof amounts>;
  return detail_ht ? ttc - detail_ht.reduce((sum, { montant_ht }) => sum + montant_ht, 0) : 0;
}

export const cents = (euros: number) => Math.round(euros * 100) / 100;

/** As banks write names. */
const plain = (name: string) =>
  name
    .normalize("NFD")
    .replace(/[^\w .&-]/g, "")
    .toUpperCase()
    .slice(0, 60);

const initials = (name: string) =>
  plain(name)
    .split(/\W+/)
    .map((word) => word.charAt(0))
    .join("")
    .slice(0, 3);

const dayIn = (first: Day, day: number) => `${first.slice(0, 8)}${String(day).padStart(2, "0")}`;

function shiftDay(day: Day, days: number): Day {
  const date = new Date(`${day}T00:00:00Z`);
  date.setUTCDate(date.getUTCDate() + days);
  return date.toISOString().slice(0, 10);
}

function shiftMonth(first: Day, months: number): Day {
  const date = new Date(`${first}T00:00:00Z`);
  date.setUTCMonth(date.getUTCMonth() + months);
  return date.toISOString().slice(0, 10);
}

const lastDay = (first: Day) => shiftDay(shiftMonth(first, 1), -1);
