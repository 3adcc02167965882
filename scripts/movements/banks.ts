/*
 * Words the lines of a bank statement in several styles, one `Bank` object for each style. A
 * caller picks a bank and calls the function for the kind of movement, with the party, the day, an
 * optional motive and a source of chance. Small helpers shape the names, dates and reference
 * numbers that the templates put together. No state is kept here: what varies between two lines
 * comes in with the arguments.
 */
import type { Day } from "../../platform/accounting/records/days";
import type { Chance } from "../company/chance";

interface Told {
  readonly day: Day;
  readonly name: string;
  readonly motive?: string;
  readonly chance: Chance;
}

type Write = (told: Told) => string;

/** How a bank writes what moved. */
export interface Bank {
  readonly card: Write;
  readonly received: Write;
  readonly sent: Write;
  readonly debited: Write;
  /**
   * Cheques get no `Told`: their lines name neither a party nor a day.
   */
  readonly cheque: (chance: Chance) => string;
  readonly chequesPaidIn: (chance: Chance) => string;
  readonly exchange: Write;
  readonly fees: string;
  readonly loan: Write;
  /** Whether it prints the tax office's references. */
  readonly taxes: "words" | "references";
}

/**
 * NFD splits an accented letter into letter and accent, and the accent is then dropped with other
 * foreign signs. Apostrophes become spaces, so "L'Épi d'or" gives "L EPI D OR". Trimming comes
 * after the cut, which may leave a space at the end.
 */
export const inCapitals = (name: string, most = 32) =>
  name
    .normalize("NFD")
    .replace(/[^\w .&*-]/g, (sign) => (sign === "’" || sign === "'" ? " " : ""))
    .toUpperCase()
    .slice(0, most)
    .trim();

/**
 * For 7 digits the bounds are 1000000 and 9999999, so the width holds without leading zeros.
 */
const number = (chance: Chance, digits = 7) =>
  `${chance.between(10 ** (digits - 1), 10 ** digits - 1)}`;
/**
 * Cuts the day as text, year first: 2025-03-09 gives "0903", or "09/03" with a slash between.
 * `short` adds the year's last two digits: "090325".
 */
export const dayMonth = (day: Day, between = "") => `${day.slice(8)}${between}${day.slice(5, 7)}`;
const short = (day: Day) => `${dayMonth(day)}${day.slice(2, 4)}`;
/**
 * Leaves out a missing or empty part together with its space, so a movement without a motive ends
 * cleanly after the name.
 */
const words = (...parts: readonly (string | undefined)[]) => parts.filter(Boolean).join(" ");

/**
 * The tuple type promises at least one bank, so the first can be taken without a check for
 * undefined.
 */
export const banks: readonly [Bank, ...Bank[]] = [
  {
    card: ({ name, day }) => `CB ${inCapitals(name, 24)} ${dayMonth(day, "/")}`,
    received: ({ name, motive }) => words("VIR", inCapitals(name), motive?.toUpperCase()),
    sent: ({ name, motive }) => words("VIR", inCapitals(name), motive?.toUpperCase()),
    debited: ({ name }) => `PRLV ${inCapitals(name)}`,
    cheque: (chance) => `CHEQUE ${number(chance)}`,
    chequesPaidIn: (chance) => `REMISE CHEQUE ${number(chance)}`,
    exchange: () => "LCR DOMICILIEE",
    fees: "FRAIS TENUE DE COMPTE",
    loan: () => "ECHEANCE PRET 00412",
    taxes: "words",
  },
  {
    card: ({ name, day }) => `PAIEMENT CB ${dayMonth(day)} ${inCapitals(name, 22)} CARTE 12345678`,
    // The motive has a labelled field here, so a missing one is replaced by a fixed word instead
    // of being dropped as `words` does.
    received: ({ name, motive, chance }) =>
      `VIR SEPA RECU /DE ${inCapitals(name)} /MOTIF ${motive?.toUpperCase() ?? "NOTPROVIDED"} /REF ${number(chance, 5)}`,
    sent: ({ name, motive, chance }) =>
      `VIREMENT SEPA EMIS /MOTIF ${motive?.toUpperCase() ?? "VIREMENT"} /BEN ${inCapitals(name)} /REFDO ${number(chance, 4)} /REFBEN`,
    debited: ({ name, day, motive, chance }) =>
      `PRLV SEPA ${inCapitals(name)} ECH/${short(day)} ID EMETTEUR/FR47ZZZ${number(chance, 6)} MDT/${number(chance, 6)} LIB/${motive?.toUpperCase() ?? "FACTURE"}`,
    cheque: (chance) => `PAIEMENT DE CHEQUE ${number(chance)}`,
    chequesPaidIn: (chance) => `REMISE DE CHEQUE(S) BORDEREAU ${number(chance)}`,
    exchange: ({ day }) => `EFFET DOMICILIE ECH ${short(day)}`,
    fees: "F COTIS EUROCOMPTE PRO",
    loan: ({ day }) => `ECH PRET 98765432101 DU ${dayMonth(day, "/")}/${day.slice(2, 4)}`,
    taxes: "references",
  },
  {
    card: ({ name, day }) => `CARTE X1234 ${dayMonth(day, "/")} ${inCapitals(name, 24)}`,
    received: ({ name, motive }) =>
      words("VIREMENT EN VOTRE FAVEUR DE", inCapitals(name), motive?.toUpperCase()),
    sent: ({ name, motive, chance }) =>
      `000001 VIR EUROPEEN EMIS LOGITEL POUR: ${inCapitals(name)} REF: ${number(chance, 4)} MOTIF: ${motive?.toUpperCase() ?? "VIREMENT"}`,
    debited: ({ name, motive, chance }) =>
      `PRELEVEMENT EUROPEEN ${number(chance, 9)} DE: ${inCapitals(name)} ID: FR26ZZZ002305 MOTIF: ${motive?.toUpperCase() ?? "PRELEVEMENT"}`,
    cheque: (chance) => `CHEQUE N ${number(chance)} COMPENSE`,
    chequesPaidIn: (chance) => `REMISE CHEQUE N ${number(chance)} DE ${chance.between(1, 4)} CHQ`,
    exchange: () => "LCR DOMICILIEE",
    fees: "*COTISATION CONV. PRO",
    loan: ({ name }) => `PRLV ECHEANCE PRET ${inCapitals(name)}`,
    taxes: "references",
  },
  {
    card: ({ name, day }) =>
      `FACTURE CARTE DU ${short(day)} ${inCapitals(name, 24)} CARTE 4974XXXXXXXX1234`,
    received: ({ name, motive }) => words("VIR INST", inCapitals(name, 22), motive?.toUpperCase()),
    sent: ({ name, motive }) => words("VIREMENT A", inCapitals(name, 22), motive?.toUpperCase()),
    debited: ({ name }) => `PRLV SEPA ${inCapitals(name, 24)}`,
    cheque: (chance) => `CHQ. ${number(chance)}`,
    chequesPaidIn: () => "REMISE DE CHEQUES",
    exchange: ({ name }) => `LCR ${inCapitals(name)}`,
    fees: "ABONNEMENT COMPTE PRO",
    loan: () => "ECHEANCE PRET",
    taxes: "words",
  },
  {
    // This style keeps names as they are, with accents, small letters and full length, so code
    // that reads these lines can't count on capitals.
    card: ({ name }) => name,
    received: ({ name, motive }) => words(name, motive),
    sent: ({ name, motive }) => words(name, motive),
    debited: ({ name }) => name,
    cheque: (chance) => `Chèque ${number(chance)}`,
    chequesPaidIn: () => "Encaissement de chèques",
    exchange: () => "Effet de commerce",
    fees: "Abonnement",
    loan: ({ name }) => `${name} - Prêt`,
    taxes: "references",
  },
];
