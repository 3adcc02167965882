/*
 * Checks what is proposed for a movement when no piece settles it, or when a piece competes with
 * what its words or an earlier answer say. Most cases give suggestionsFor a small set of known
 * facts and compare the order of the choices and how certain each one is. The last two go through
 * a real set of books instead: they book and approve answers first, then add new movements and
 * read the proposals from the list of open ones. There the order of the steps matters, since the
 * second round depends on what the first one told.
 */
import { expect, onTestFinished, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import type { ProposedItem } from "./items";
import type { PayablePiece } from "./known";
import { choicesOf, suggestionsFor } from "./testing/as-shown";
import { movement, piece, toldBefore } from "./testing/rent";

/**
 * The part of the LIST_OPEN_MOVEMENTS answer that the last two tests read. They cast to it, so the
 * compiler won't notice if a field gets another name: the compared rows would just hold undefined.
 */
interface Listed {
  readonly label: string;
  readonly amount_eur: number;
  readonly likely: readonly {
    readonly doubtful?: true;
    readonly items?: readonly ProposedItem[];
  }[];
}

test.each([
  ["prelevement_obligatoire", "PRLV DGFIP TAXE FONCIERE"],
  ["amende", "CB AMENDE.GOUV"],
])("%s is paid by its notice, though the bank names its office otherwise", (category, label) => {
  const categories = [{ category, label: category }];
  const payment = { ...movement, label };
  const party = "Direction générale des finances publiques";
  // Only the nature changes between the two runs. An exact tax notice holds back each category
  // listed in `noticed`, whatever its own category is; a supplier's bill does so only for its own
  // category, so there the category still comes first.
  const firstFor = (nature: PayablePiece["nature"]) => {
    const pieces = [piece("notice", { nature, party })];
    const [first] = suggestionsFor({ categories, pieces }, payment);
    return { choice: first?.lines[0]?.choice, state: first?.state };
  };
  expect(firstFor("AVIS_FISCAL")).toEqual({ choice: "notice", state: "likely" });
  expect(firstFor("FACTURE_FOURNISSEUR").choice).toBe(category);
});

test("what the last movement was for isn't sure beside a piece of just this amount", () => {
  const fee = { ...movement, label: "FRAIS TENUE DE COMPTE" };
  const pieces = [piece("invoice", { party: "Plomberie Duval" })];
  const found = suggestionsFor({ ...toldBefore, pieces }, fee);
  // The earlier answer keeps its place before the invoice. It loses its certainty because
  // proposeByText doubts what was told before as soon as any payable piece has exactly this sum.
  expect(found.map(({ lines }) => lines[0]?.choice)).toEqual(["interets", "invoice"]);
  expect(found.map(({ state }) => state)).toEqual(["doubtful", "doubtful"]);
});

test.each([
  ["CARTE AMAZON.FR", false],
  ["RETRAIT DAB NANTES", true],
])("after private spending, %s is private again: %s", (label, isSure) => {
  const category = "depense_personnelle_associe";
  const usual = [{ category, date: "2026-02-10", is_undone: false }];
  const categories = [{ category, label: "Dépense personnelle associé" }];
  const [found] = suggestionsFor({ categories, usual }, { ...movement, label });
  // What was told before is sure only if the words of the text mean private spending too, as for
  // the cash withdrawal. A shop's name doesn't say it, so isForBoth makes the same answer
  // doubtful.
  expect(found).toMatchObject({ state: isSure ? "sure" : "doubtful" });
});

test.each([
  ["2026", -1378, "urssaf", ["remboursement_cca", "urssaf"], false],
  // The next ones are for this year, whatever was said of the last.
  [null, -850, "remboursement_cca", ["urssaf", "remboursement_cca"], false],
  [null, -850, "urssaf", ["urssaf"], true],
  ["2026", 200, "urssaf", ["urssaf"], true],
])(
  "contributions for the last micro year (%s, %d € after %s) are no charge of the next",
  (microYear, amount, category, choices, isSure) => {
    // Both categories must be there: without remboursement_cca, forWhichYear returns what it found
    // unchanged. With a micro year it puts the manager's own money first; without one it moves
    // that behind the charge. Either way "sure" becomes "likely". The last two rows stay sure, one
    // because neither a micro year nor such a proposal is there, the other because 200 comes in
    // and isn't paid.
    const categories = [
      { category: "urssaf", label: "URSSAF" },
      { category: "remboursement_cca", label: "Prélèvement personnel" },
    ];
    const usual = [{ category, date: "2026-10-31", is_undone: false }];
    const paid = { ...movement, label: "PRLV URSSAF COTISATIONS", amount };
    const found = suggestionsFor({ categories, usual, microYear }, paid);
    expect(found.map(({ lines }) => lines[0]?.choice)).toEqual(choices);
    // What is sure would be filled in at once.
    expect(found.some((one) => one.state === "sure")).toBe(isSure);
  },
);

test("another sum than his last pay is rather money that the manager takes for himself", () => {
  const categories = ["remuneration_gerant", "remboursement_cca"].map((category) => ({
    category,
    label: category,
  }));
  const managers = [{ name: "Ana Corvaisier", is_employed: false }];
  const found = (is_of_other_sum: boolean) => {
    const usual = [
      { category: "remuneration_gerant", date: "2026-02-28", is_undone: false, is_of_other_sum },
    ];
    // The name alone tells remboursement_cca and not the pay. With another sum isOther therefore
    // puts the told category before the earlier one and doubts both; with the same sum the earlier
    // one leads. Only "doubtful" is marked, so sure and likely look alike here.
    const taken = { ...movement, label: "VIR ANA CORVAISIER" };
    return suggestionsFor({ categories, managers, usual }, taken).map(
      ({ lines, state }) => `${lines[0]?.choice}${state === "doubtful" ? " ?" : ""}`,
    );
  };
  expect(found(false)).toEqual(["remuneration_gerant", "remboursement_cca"]);
  expect(found(true)).toEqual(["remboursement_cca ?", "remuneration_gerant ?"]);
});

test.each([
  ["PRLV CPAM 29 RECUP INDU 0312", ["indemnites_journalieres?", "honoraires_rendus?"]],
  ["PRLV CPAM 29 INDU IJ 0312", ["indemnites_journalieres"]],
])("health insurance takes back what it paid for patients or staff: %s", (label, told) => {
  const categories = ["indemnites_journalieres", "honoraires_rendus"].map((category) => ({
    category,
    label: category,
  }));
  // Without "IJ" the words fit both categories of paidTooMuch, and isForEither doubts each of
  // them. "IJ" leaves only the sick pay, which is then no longer doubted.
  const found = suggestionsFor({ categories }, { ...movement, label });
  expect(
    found.map(({ lines, state }) => `${lines[0]?.choice}${state === "doubtful" ? "?" : ""}`),
  ).toEqual(told);
});

test.each([
  ["PRLV CPAM 44 INDU 0312", true, "doubtful"],
  ["PRLV CPAM 44 INDU 0312", false, "likely"],
  ["PRLV CPAM 44 INDU IJ 0312", true, "likely"],
])(
  "what health insurance takes back may be a shop's sale: %s, with a till: %s",
  (label, hasTill, state) => {
    // With a single category isForEither can't apply, since it needs two from one set. The doubt
    // in the first row comes from isOfTillsToo alone, and it goes when there is no till or the
    // text says sick pay.
    const categories = [{ category: "indemnites_journalieres", label: "Indemnités journalières" }];
    const [found] = suggestionsFor({ categories, hasTill }, { ...movement, label });
    expect(found?.state).toBe(state);
  },
);

test("after an advance, the rest of a pay is for its payslip", () => {
  const category = "avances_acomptes_personnel";
  const pieces = [
    piece("pay", { nature: "BULLETIN_PAIE", party: "Mathis Roux", open: 820, date: "2026-03-31" }),
  ];
  // The payslip of 820 less the advance of 200 leaves 620. For that sum isRestOfPay drops the
  // earlier answer, so the payslip comes first, unless the text says again that it is an advance.
  const known = {
    pieces,
    categories: [{ category, label: "Avances et acomptes au personnel" }],
    usual: [{ category, date: "2026-03-11", is_undone: false, is_of_other_sum: true }],
  };
  const first = { ...movement, amount: -200, label: "VIR MATHIS ROUX ACOMPTE" };
  const firstFor = (label: string) =>
    choicesOf(suggestionsFor(known, { ...movement, amount: -620, label }))[0];
  expect(firstFor("VIR MATHIS ROUX SOLDE SALAIRE")).toEqual("pay");
  expect(firstFor("VIR MATHIS ROUX ACOMPTE SALAIRE")).toEqual(category);
  expect(choicesOf(suggestionsFor({ ...known, usual: [] }, first))).toEqual([category]);
  // "AVANCE" counts as an advance only through isLentToStaff, which refuses a text that names a
  // manager, employed or not. That is why the payslip comes first once Mathis Roux is one.
  const advance = { ...first, label: "VIR MATHIS ROUX AVANCE" };
  expect(choicesOf(suggestionsFor({ ...known, usual: [] }, advance))[0]).toBe(category);
  // A manager may borrow it as a partner.
  const managers = [{ name: "Mathis Roux", is_employed: true }];
  expect(choicesOf(suggestionsFor({ ...known, usual: [], managers }, advance))[0]).toBe("pay");
});

test("a receipt that names who paid it is paid back to him, before a loan of his is", () => {
  const categories = [{ category: "remboursement_cca", label: "Remboursement CCA" }];
  const managers = [{ name: "Paul Marchand", is_employed: false }];
  const pieces = [
    piece("receipt", { nature: "FRAIS", party: "Parking du Port", says: "Paul Marchand" }),
  ];
  // The text names the manager and not the car park, so the receipt is found by `says`. It also
  // has to be of the whole sum: isOtherPurchase drops a receipt that would be paid in part.
  const back = { ...movement, label: "VIR PAUL MARCHAND" };
  const found = suggestionsFor({ categories, managers, pieces }, back);
  expect(choicesOf(found)).toEqual(["receipt", "remboursement_cca"]);
});

test("a manager's namesake who owes an invoice may pay a part of it", () => {
  const categories = [{ category: "versement_cca", label: "Versement CCA" }];
  const managers = [{ name: "Marc Petit", is_employed: false }];
  const invoice = { nature: "FACTURE_CLIENT", party: "Marc Petit", sign: 1, open: 2234 } as const;
  const stateOf = (pieces: readonly PayablePiece[]) =>
    suggestionsFor(
      { categories, managers, pieces },
      { ...movement, amount: 150, label: "VIR MARC PETIT" },
    )[0]?.state;
  // The manager's category is "likely" while nobody of his name owes anything. A named invoice
  // sets isOfDebtor, even where 150 is far from the 2234 that are open, and the first proposal
  // becomes doubtful.
  expect([stateOf([]), stateOf([piece("sale", invoice)])]).toEqual(["likely", "doubtful"]);
});

test.each([
  [20_180, ["immo_autres_creances_immobilisees 20000,00", "interets 180,00"]],
  [20_000, ["immo_autres_creances_immobilisees 20000,00"]],
  // Some banks write the same of its interest alone.
  [180, ["interets 180,00"]],
  // Another one, of before.
  [31_000, ["immo_autres_creances_immobilisees 31000,00"]],
])("of %d € that come back from a deposit, what is more than it is interest", (amount, lines) => {
  const categories = [
    { category: "immo_autres_creances_immobilisees", label: "Placement" },
    { category: "interets", label: "Intérêts" },
  ];
  const back = { ...movement, amount, label: "ECHEANCE COMPTE A TERME CAPITAL ET INTERETS" };
  // The text is the same in each row, so the sum decides against the known deposits: 20 180 − 20
  // 000 leaves 180 of interest, and 180 alone is below both deposits. 31 000 would leave 11 000,
  // and is taken whole as a deposit.
  const [found] = suggestionsFor({ categories, deposits: [5000, 20_000] }, back);
  expect(found?.lines.map((one) => `${one.choice} ${one.amount}`)).toEqual(lines);
});

test.each([
  ["Loc Réception", 541.2, ["immo_depot_caution 600,00", "bill 58,80"]],
  ["Loc Réception", 600, ["immo_depot_caution 600,00"]],
  ["Papeterie Durand", 541.2, ["immo_depot_caution 541,20"]],
])(
  "what %s billed for broken dishes is kept of a surety of which %d € come back",
  (party, amount, lines) => {
    const categories = [{ category: "immo_depot_caution", label: "Dépôt et caution" }];
    // 600 − 58,80 = 541,20: the surety comes back in full on one line, and the bill is settled by
    // what was kept. This needs the lessor's name on the bill; the stationer's has the same sum
    // but leaves one line of what was received.
    const bill = piece("bill", { nature: "FACTURE_FOURNISSEUR", party, sign: -1, open: 58.8 });
    const back = { ...movement, amount, label: "VIR LOC RECEPTION RESTITUTION CAUTION" };
    const [found] = suggestionsFor({ categories, sureties: [1200, 600], pieces: [bill] }, back);
    expect(found?.lines.map((one) => `${one.choice} ${one.amount}`)).toEqual(lines);
  },
);

test.each([
  ["VIR BPIFRANCE DOS0198877", {}, "doubtful"],
  // A second part, and aid that changes each month.
  ["VIR BPIFRANCE DOS0211453", { is_of_same_file: true }, "sure"],
  ["VIR BPIFRANCE AVANCE REMBOURSABLE", {}, "sure"],
  ["VIR BPIFRANCE", { is_of_other_sum: false }, "sure"],
])("after an advance, a public bank may give or lend: %s", (label, more, state) => {
  const category = "avance_remboursable";
  const usual = [
    { category, date: "2026-03-20", is_undone: false, is_of_other_sum: true, ...more },
  ];
  const categories = [{ category, label: "Avance remboursable" }];
  // The advance is doubted by isOfOtherContract only if money comes in, the sum is another one,
  // the file isn't the same and the words don't name the category. Each later row takes away one
  // of these conditions.
  const got = { ...movement, amount: 21_000, label };
  expect(suggestionsFor({ categories, usual }, got)[0]?.state).toBe(state);
});

test("what a text without a purpose means follows from what was told of the first one", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const told = [
    ["VIR BPIFRANCE FINANCEMENT DOS0211453/00", 60_000, "avance_remboursable"],
    ["VIR BPIFRANCE FINANCEMENT DOS0180020/00", 24_000, "subvention_exploitation"],
    ["VIR SALLE DES REMPARTS CAUTION", -600, "immo_depot_caution"],
    ["DEPOT A TERME 669079", -40_000, "immo_autres_creances_immobilisees"],
  ] as const;
  // One after the other, so that the grant is the bank's later answer. The next payment of file
  // DOS0211453 must still follow the loan told for that file, while the unknown file follows the
  // grant, with doubt.
  for (const [label, amount, category] of told) {
    const { txn_id } = await desk.movement("02", amount, undefined, undefined, label);
    const choice = { txn_id, category, justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", choice);
  }
  await desk.approveAll();
  const next = [
    ["VIR BPIFRANCE FINANCEMENT DOS0211453/00", 25_000, "avance_remboursable"],
    ["VIR BPIFRANCE FINANCEMENT DOS0198877/00", 25_500, "subvention_exploitation?"],
    ["VIR INST SALLE DES REMPARTS CAUTION", 541.2, "immo_depot_caution"],
    ["DEPOT A TERME 669079", 370, "interets"],
  ] as const;
  for (const [label, amount] of next) {
    await desk.movement("04", amount, undefined, undefined, label);
  }
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const found = (movements as unknown as Listed[]).map(({ label, amount_eur, likely: [first] }) => [
    label,
    amount_eur,
    `${first?.items?.[0]?.metadata?.direct_category}${first?.doubtful ? "?" : ""}`,
  ]);
  // Both sides are sorted, since the order of the open movements isn't tested here. toSorted
  // copies, so `next` stays as it was.
  expect(found.toSorted()).toEqual(next.toSorted());
});

test("a payout that was told as other income, for its closing was lost, says nothing of the next ones", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  // All three get the same answer, and only the payouts may forget it: isOnce skips other income
  // where the movement is takings. The penalties are none, so their answer holds for 650 as it did
  // for 640,20.
  for (const label of ["VIR SUMUP PAYMENTS", "REMISE CB 0412", "VIR MERLE PENALITES"]) {
    const { txn_id } = await desk.movement("03", 640.2, undefined, undefined, label);
    const choice = { txn_id, category: "produit_exceptionnel", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", choice);
  }
  const closing = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z14",
    date_facture: `${desk.year}-04-17`,
    accounting_category: "vente_marchandises",
    montants: taxed(504),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  const next = [
    ["VIR SUMUP PAYMENTS", 594.22, closing],
    // Its closing is lost again.
    ["REMISE CB 0412", 690, undefined],
    ["VIR MERLE PENALITES", 650, "produit_exceptionnel"],
  ] as const;
  for (const [label, amount] of next) {
    await desk.movement("04", amount, undefined, undefined, label);
  }
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  // A piece shows by its document id and a category by its name. Undefined means that nothing at
  // all was proposed, which is what the card payout without a closing must give.
  const found = (movements as unknown as Listed[]).map(({ label, amount_eur, likely: [first] }) => {
    const [item] = first?.items ?? [];
    return [label, amount_eur, item?.document_id ?? item?.metadata?.direct_category];
  });
  expect(found.toSorted()).toEqual(next.toSorted());
});
