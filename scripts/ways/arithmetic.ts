/**
 * What papers, answers and money come to, worked out without a function of the books. What can't be told for sure from
 * these is left out: see `isUnclear` and `isVatUnclear`.
 */

/** A price at one rate, in euros. */
interface Priced {
  readonly montant_ht: number;
  readonly taux_tva: string;
}

/** An invoice, credit note or deposit as it was read, and what its owner answered about it. */
export interface Paper {
  readonly id: string;
  readonly nature: string;
  readonly party: string;
  /** It was taken back, or waits for something: what was paid for it counts all the same. */
  readonly state: "counts" | "taken back" | "waits";
  readonly data: {
    readonly receiver?: { readonly nom: string };
    readonly accounting_category?: string;
    readonly montants: { readonly ttc: number; readonly detail_ht: readonly Priced[] };
    readonly lignes_economiques?: readonly (Priced & { readonly accounting_category: string })[];
  };
  readonly answers: Readonly<Record<string, { readonly answer: string; readonly about?: unknown }>>;
}

/** Money that moved, with the pieces that it was for: below zero what went out. Without a movement it was cash, or the manager's. */
export interface Payment {
  readonly moved: number | null;
  /** For one of its pieces: it isn't in the books yet. */
  readonly waits?: boolean;
  /** Its entry isn't approved yet. */
  readonly pending?: boolean;
  readonly parts: readonly {
    readonly role: string;
    readonly amount: number;
    readonly paper: string | null;
  }[];
}

/** In cents. What the company owes is below zero, and so is VAT that comes back. */
export interface Worth {
  readonly owed: number;
  /** None where papers and money don't tell it. */
  readonly vat: number | undefined;
}

const services = new Set([
  "prestation_services",
  "travaux",
  "vente_services_annexes",
  "etudes_prestations",
  "sous_traitance",
  "publicite",
  "telecom",
  "honoraires",
  "abonnement_logiciel",
  "documentation",
  "entretien_reparation",
]);

/** They change neither what a paper is worth nor when its VAT is due. */
const harmless = new Set([
  "duplicate_suspect",
  "called_double",
  "number_used_twice",
  "payment_counted",
  "payment_method_undetermined",
  "no_match",
  "immobilisation_pending",
  "asset_sold_pending",
  "asset_credited",
  "asset_outdated",
  "advance_to_deduct",
]);

const cents = (euros: number) => Math.round(euros * 100);
const sum = (amounts: readonly number[]) => amounts.reduce((one, other) => one + other, 0);

/** 1 where money comes in for it. */
const wayOf = ({ nature }: Paper) =>
  nature.endsWith("CLIENT") === nature.startsWith("AVOIR") ? -1 : 1;

const totalOf = ({ data }: Paper) => cents(data.montants.ttc);

const isDeposit = ({ nature }: Paper) => nature.startsWith("ACOMPTE");

/** Customers of a till pay at once. */
const isAtTill = ({ data }: Paper) => data.receiver?.nom === "Clients de passage";

/** VAT that is due with the sale, and what is due once it is paid. */
function vatOf(paper: Paper): readonly [now: number, later: number] {
  const isPaidLater = (category: string) =>
    !isAtTill(paper) && (isDeposit(paper) || services.has(category));
  const { accounting_category = "", montants, lignes_economiques } = paper.data;
  const lines =
    lignes_economiques ?? montants.detail_ht.map((one) => ({ ...one, accounting_category }));
  const vat = (isLater: boolean) =>
    sum(
      lines
        .filter((one) => isPaidLater(one.accounting_category) === isLater)
        .map(({ montant_ht, taux_tva }) => Math.round(montant_ht * Number(taux_tva))),
    );
  return [vat(false), vat(true)];
}

/** The deposits that an invoice takes off, unless its total knows of them. */
function takenOff(paper: Paper, papers: readonly Paper[]): readonly Paper[] {
  const { answer, about } = paper.answers.advance_to_deduct ?? {};
  // What is said of a deposit that comes late is an answer of its invoice, too.
  if (!answer || isDeposit(paper) || answer === "keep" || answer === "deducted") return [];
  const ids = [about].flat();
  return papers.filter(({ id }) => (ids.includes(answer) ? id === answer : ids.includes(id)));
}

/** Below zero where its deposits came to more. */
const askedBy = (paper: Paper, papers: readonly Paper[]) =>
  totalOf(paper) - sum(takenOff(paper, papers).map(totalOf));

/** What was paid of each paper, and what its party moved beyond that. */
function paidOf(papers: readonly Paper[], payments: readonly Payment[]) {
  const named = new Map(papers.map((one) => [one.id, one]));
  const paid = new Map<string, number>();
  const beyond = new Map<string, number>();
  const add = (to: Map<string, number>, key: string, amount: number) =>
    to.set(key, (to.get(key) ?? 0) + amount);
  for (const { moved, parts } of payments) {
    const told = parts.map((part) => {
      const paper = part.paper ? named.get(part.paper) : undefined;
      return { ...part, paper, way: paper ? wayOf(paper) : Math.sign(moved ?? 0) };
    });
    const isPurpose = told.some(
      ({ role, paper, way }) => (paper || role === "DIRECT") && way * (moved ?? way) > 0,
    );
    let left = cents(moved ?? 0);
    for (const { role, amount, paper, way } of told) {
      // Money the other way gives back, but for a credit note that is netted with an invoice.
      const isBack = moved === null ? paper && askedBy(paper, papers) < 0 : paper && !isPurpose;
      const effect = isBack ? -1 : 1;
      if (paper) add(paid, paper.id, effect * cents(amount));
      left -= role === "FEE" ? -Math.abs(cents(amount)) : way * effect * cents(amount);
    }
    const first = told.find(({ paper }) => paper)?.paper;
    if (first && moved !== null && left !== 0) add(beyond, first.party, left);
  }
  return { paid, beyond };
}

/**
 * Some of its papers wait, or were answered about in a way that changes their worth. Whether one still takes off a deposit
 * that was taken back depends on which of both was approved first.
 */
const isUnclear = (own: readonly Paper[]) =>
  own.some(
    (paper) =>
      paper.state === "waits" ||
      Object.keys(paper.answers).some((code) => !harmless.has(code)) ||
      takenOff(paper, own).some(({ state }) => state === "taken back"),
  );

/**
 * Where a credit note, a payment beyond an invoice or of one that was taken back may have settled another one, whose VAT
 * is due with it. That tells nothing only as long as all bear the same VAT, due at the same time.
 */
function isVatUnclear(own: readonly Paper[], papers: readonly Paper[], isBeyond: boolean): boolean {
  const isBack = own.some(({ nature, state }) => nature.startsWith("AVOIR") || state !== "counts");
  const shares = own.map((paper) => {
    const [now, later] = vatOf(paper);
    return `${now === 0} ${Math.round((1000 * (now + later)) / totalOf(paper))}`;
  });
  const isMixed = new Set(shares).size > 1 || own.some((paper) => !vatOf(paper).includes(0));
  const isTakenOff = own.some((paper) => takenOff(paper, papers).length > 0);
  return isBeyond || (isMixed && (isBack || isTakenOff));
}

/** The VAT of a deposit of which so much was paid. */
const dueOf = (deposit: Paper, got: number) =>
  sum(vatOf(deposit)) * Math.min(Math.max(got / totalOf(deposit), 0), 1);

/** What each party owes, and the VAT that is due on its papers so far. Left out are those of whom nobody can tell. */
export function worthOf(
  papers: readonly Paper[],
  payments: readonly Payment[],
): ReadonlyMap<string, Worth> {
  const booked = payments.filter(({ waits }) => !waits);
  const awaited = payments.filter(({ waits }) => waits).flatMap(({ parts }) => parts);
  const { paid, beyond } = paidOf(papers, booked);
  const worth = new Map<string, Worth>();
  for (const party of new Set(papers.map((one) => one.party))) {
    const own = papers.filter((one) => one.party === party);
    if (isUnclear(own)) continue;
    let owed = -(beyond.get(party) ?? 0);
    let vat = 0;
    for (const paper of own) {
      const way = wayOf(paper);
      const got = paid.get(paper.id) ?? 0;
      owed -= way * got;
      if (paper.state !== "counts") continue;
      const deposits = takenOff(paper, papers);
      const total = askedBy(paper, papers);
      const [now, later] = vatOf(paper);
      const paidAhead = sum(deposits.flatMap(vatOf));
      owed += way * total;
      if (total < 0) {
        // Its deposits came to more: of all of them together as much VAT is due as was paid, until the rest goes back.
        const gotAhead = deposits.map(({ id }) => paid.get(id) ?? 0);
        const dueAhead = sum(deposits.map((one, at) => dueOf(one, gotAhead[at] ?? 0)));
        vat += way * ((now + later) * ((got + sum(gotAhead)) / totalOf(paper)) - dueAhead);
        continue;
      }
      const share = total > 0 ? Math.min(Math.max(got / total, 0), 1) : 1;
      vat += way * (now > 0 ? now - paidAhead + later * share : (later - paidAhead) * share);
    }
    // A payment that isn't in the books yet brings VAT along, also that of goods which were paid ahead.
    const isToCome = own.some(({ id }) => awaited.some(({ paper }) => paper === id));
    // Payments and refunds take all VAT along that waits. Their approval puts right that on delivered goods.
    const isToApprove = own.some(
      (paper) =>
        vatOf(paper)[0] > 0 &&
        booked.some(({ pending, parts }) => pending && parts.some((one) => one.paper === paper.id)),
    );
    // What was paid for a service that was taken back is an advance, whose VAT stays due.
    const isHeld = own.some(({ id, state }) => state === "taken back" && paid.get(id));
    const isLeftOut =
      isToCome || isToApprove || isHeld || isVatUnclear(own, papers, beyond.has(party));
    worth.set(party, { owed, vat: isLeftOut ? undefined : Math.round(vat) });
  }
  return worth;
}
