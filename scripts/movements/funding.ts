/*
 * Makes up money that comes in without an invoice: capital from investors, public grants and
 * loans, and VAT paid back. Each movement knows its true category. Where the label gives too
 * little to tell it, the movement is also marked secret, and the judging then takes a question, or
 * no proposal, as the right answer. Only the emptying of the blocked account has no category,
 * being a transfer with two sides.
 */
import { addDays } from "../../platform/accounting/records/days";
import { due, type Strand } from "./papers";
import type { Movement } from "./told";

/**
 * Copies the movement rather than changing it. A purpose without a category passes as it is, since
 * there is nothing to hide.
 */
const secret = (movement: Movement): Movement =>
  "is" in movement.purpose
    ? { ...movement, purpose: { ...movement.purpose, isSecret: true } }
    : movement;

/** Investors pay for weeks into a blocked account, which is then emptied. What becomes capital, and what premium, comes later. */
const newShares: Strand = ({ company, chance }) => {
  if (company.isManagerSelfEmployed || chance.happens(40)) return [];
  const { bank, months } = company;
  const kind = "New shares";
  const start = addDays(months[0], chance.between(10, 60));
  const words = chance.oneOf([
    "Souscription augmentation de capital",
    "Augmentation capital",
    "Souscription actions",
  ]);
  const investors = [
    "Marceau Participations",
    "Hélène Vidal",
    "Bruno Castel",
    "Fonds Amorçage Ouest",
  ];
  // Taken from the head of the list, so the first two investors are there whenever the strand is.
  const paid = investors.slice(0, chance.between(2, 4)).map((name): Movement => {
    const day = addDays(start, chance.between(0, 30));
    const amount = chance.between(5, 80) * 1000;
    const isTold = chance.happens(75);
    // Without a motive the label bears only the investor's name, and the movement becomes secret
    // below.
    const label = bank.received({ day, name, chance, ...(isTold && { motive: words }) });
    const got = due(kind, day, label, amount, "apport_associe");
    const movement: Movement = { ...got, account: "blocked" };
    return isTold ? movement : secret(movement);
  });
  // Investors pay within 30 days of the start and the account is emptied after 33 at the earliest,
  // so every payment is in by then.
  const day = addDays(start, chance.between(33, 45));
  const amount = paid.reduce((sum, one) => sum + one.amount, 0);
  const motive = chance.oneOf(["Déblocage fonds", "Augmentation capital", "Libération capital"]);
  // Shared by both sides, which differ in sign, label and account. Payments of 20000 and 35000
  // leave the blocked account as -55000 and arrive as 55000 on the same day.
  const both = { kind, purpose: { isTransfer: true }, pair: `${day} ${amount}` } as const;
  const got = bank.received({ day, name: company.name, motive, chance });
  const left = bank.sent({ day, name: company.name, motive, chance });
  return [
    {
      movements: [
        ...paid,
        { ...both, day, label: left, amount: -amount, account: "blocked" },
        { ...both, day, label: got, amount },
      ],
    },
  ];
};

const contracts = [
  ["subvention_exploitation", "Subvention"],
  ["avance_remboursable", "Avance remboursable"],
  ["emprunt_versement", "Prêt"],
] as const;

/** A grant, an advance and a loan from one payer, some in two parts: often only the file's number tells which. */
const publicMoney: Strand = ({ company: { bank, months }, chance }) => {
  if (chance.happens(30)) return [];
  const name = chance.oneOf(["Bpifrance Financement", "Région Bretagne", "Initiative Cornouaille"]);
  // Each contract is drawn for itself. If none is, the deal still comes, with no movements.
  const movements = contracts
    .filter(() => chance.happens(75))
    .flatMap(([is, words]) => {
      const isTold = chance.happens(30);
      // Drawn outside the parts, so both parts of one contract bear the same file number. That
      // number is what joins the second to the first.
      const file = `DOS0${chance.between(100_000, 999_999)}/00`;
      const first = addDays(months[0], chance.between(3, 80));
      // The second part comes 20 to 60 days later, with an amount of its own.
      const days = chance.happens(40) ? [first, addDays(first, chance.between(20, 60))] : [first];
      return days.map((day, part): Movement => {
        const motive = isTold ? `${words} ${file}` : file;
        const label = bank.received({ day, name, motive, chance });
        const movement = due("Public funding", day, label, chance.between(4, 90) * 1000, is);
        // The first part has told what this file is about.
        return isTold || part > 0 ? movement : secret(movement);
      });
    });
  return [{ movements }];
};

/** Asked for on the tax office's site: the money comes a month or two later, from one of its offices. */
const vatPaidBack: Strand = ({ company: { bank, months }, chance }) => {
  if (chance.happens(50)) return [];
  const day = addDays(months[0], chance.between(20, 140));
  const name = chance.oneOf([
    "DGFIP",
    "DRFIP Bretagne",
    "DDFIP 29",
    "Direction Générale des Finances Publiques",
  ]);
  const motive = chance.oneOf([
    "Remb crédit TVA",
    "Remboursement de crédit de TVA",
    "RBT TVA 2T",
    "TVA",
    undefined,
  ]);
  const label = bank.received({ day, name, chance, ...(motive && { motive }) });
  // The amount runs from 337 to 9037 and is never a round hundred.
  const movement = due(
    "VAT paid back",
    day,
    label,
    chance.between(3, 90) * 100 + 37,
    "remboursement_tva",
  );
  // Even the shortest motive counts as telling the purpose. Only a transfer without one, known by
  // its sender alone, is secret.
  return [{ movements: [motive ? movement : secret(movement)] }];
};

export const funding = { newShares, publicMoney, vatPaidBack };
