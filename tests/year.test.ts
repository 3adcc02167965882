import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { formatDay } from "../platform/accounting/records/days";
import { printShop } from "../platform/accounting/testing/print-shop";
import { writePaper } from "../scripts/company/papers";
import { type RunningApplication, startApplication } from "./support/application";
import { type ChatServer, startChatServer } from "./support/chat-server";
import type { DroppedFile } from "./support/drop-files";
import { connectProvider, createCompany, tell, waitPastIban } from "./support/first-steps";
import { formerBooks, papersByQuarter } from "./support/print-shop";
import { readingModel } from "./support/reading-model";
import { reviewOf } from "./support/review";
import { shopAgent } from "./support/shop-agent";

const siren = "123456782";
/** The last one that is wholly past. */
const year = new Date().getFullYear() - 1;
const quarters = papersByQuarter(year, siren);

// Every figure was worked out by hand from the shop's papers.

/** VAT of each quarter, by the boxes of its return. */
const vat = [
  { 16: "920", 23: "1 407", 27: "487" },
  { 16: "2 933", 22: "487", 23: "1 105", 28: "1 828" },
  { 16: "160", 23: "160" },
  { 16: "3 580", 28: "3 580" },
];

const unpaid = [
  ["Librairie Ancre", "9 600,00 €"],
  ["Cabinet Sarda", "1 440,00 €"],
];

/** Corporate tax, and the side of the balance sheet that tells what the shop owes. */
const tax = { 103: "25 965", 104: "3 895" };
const liabilities = {
  DA: "10 000",
  DI: "21 980",
  DL: "31 980",
  DU: "12 500",
  DV: "111",
  DX: "1 440",
  DY: "7 475",
  EA: "3 444",
  EE: "56 950",
};

/** What the next year begins with, by account. */
const opening = {
  101: "−10 000,00 €",
  120: "−21 980,06 €",
  164: "−12 500,00 €",
  2154: "4 800,00 €",
  2815: "−922,67 €",
  370: "650,00 €",
  401: "−1 440,00 €",
  411: "9 600,00 €",
  444: "−3 895,00 €",
  44551: "−3 580,00 €",
  4458: "240,00 €",
  455: "−3 443,20 €",
  512: "42 284,84 €",
};

let home: string;
let provider: ChatServer;
let application: RunningApplication;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "tolvo-year-"));
  provider = await startChatServer(shopAgent(year, readingModel(quarters.flat(2))));
  const env = { LANG: "fr_FR.UTF-8", LANGUAGE: "fr" };
  application = await startApplication({ home, env, isFirstDay: true });
});
afterAll(async () => {
  await application?.stop();
  await provider?.stop();
  await rm(home, { recursive: true, force: true, maxRetries: 50 });
});

/** Movements that no paper explains, by how the bank names them. The later ones follow the first. */
const withoutPaper = {
  "DEBLOCAGE PRET": "Versement d'emprunt",
  "ECHEANCE PRET 1": "Versement d'emprunt",
  "FRAIS DE TENUE": "Services bancaires",
};

// On a busy machine a year takes longer than whatever else hangs.
const limit = { timeout: 900_000 };

test("a shop's year, from its former books to the next opening", limit, async () => {
  const { page } = application;
  await page.setViewportSize({ width: 1440, height: 900 });
  const review = reviewOf(page);
  /** Asks the agent for something, and waits until it says that it is done. */
  const ask = async (text: string, done: string, files?: readonly DroppedFile[]) => {
    await tell(page, text, files);
    await waitPastIban(page, page.getByText(done));
  };
  const approve = () => review.take("Valider les écritures proposées", /^Valider \d+ écriture/);

  const regime = { "Régime fiscal": "Réel normal", "Régime TVA": "Trimestrielle" };
  await createCompany(page, { siren, name: printShop.name }, regime);
  await connectProvider(page, provider.address);
  const books = formerBooks(year - 1, siren);
  await ask("Reprends les comptes de notre ancien logiciel.", "J’ai repris les soldes.", [books]);
  // In January the last returns of that year are still to come: the question names those that were due.
  await review.take(
    new RegExp(`^(Déclarations|Déjà fait ailleurs).* ${year} `),
    "Non, à faire ici",
  );
  await approve();

  for (const [index, months] of quarters.entries()) {
    for (const papers of months) {
      const last = formatDay(papers.at(-1)?.day ?? "");
      const files = await Promise.all(papers.map(writePaper));
      await ask("Enregistre ces pièces, tout concerne l’activité.", `jusqu’au ${last}`, files);
    }
    const quarter = `T${index + 1}`;
    await ask(`Rapproche la banque du ${quarter}.`, `mouvements du ${quarter}`);
    await review.workOn(`TVA ${quarter} ${year}`);
    // What the agent can't know.
    if (index === 0) {
      await review.recordEquipment("Presses Rhodaniennes", "Presse", 5);
      await review.recordEquipment("Micro Vieux-Port", "Ordinateur", 3);
    }
    if (index === 3) await review.recordSale("Atelier Voisin", "Ordinateur");
    await review.look("Expliquer les mouvements bancaires", /€/);
    await review.matchMovements(withoutPaper);
    await approve();
    expect(await review.file("TVA", "CA3")).toMatchObject(vat[index] ?? {});
    // The entry that settles the return.
    await approve();
  }

  await ask(
    "Note mes trajets en Clio : 1 200 km en avril, 4 300 km en juin.",
    "J’ai noté vos trajets.",
  );
  // The end of the year.
  await ask("Prépare les écritures d’inventaire.", "J’ai préparé les écritures d’inventaire.");
  await review.workOn(`Exercice ${year}`);
  await approve();
  await review.take("Comptabiliser les amortissements", "Comptabiliser");
  await approve();
  await review.take("Calculer l’impôt sur les sociétés", "Calculer et comptabiliser");
  await approve();

  // Who still owes what, and what the tax office is told.
  const invoices = await review.read("Pilotage", "Encours & paiements");
  const open = invoices.filter(({ Tiers, Solde }) => Tiers && Solde !== "0,00 €");
  expect(open.map(({ Tiers, Solde }) => [Tiers, Solde])).toEqual(unpaid);

  expect(await review.file("Liasse fiscale", "2051")).toMatchObject(liabilities);
  await review.workOn(`Solde IS ${year}`);
  expect(await review.file("Solde IS", "2572")).toMatchObject(tax);
  await ask(
    "J’ai déposé toutes les autres déclarations de l’exercice, note-le.",
    "J’ai noté leurs dépôts.",
  );
  await review.workOn(`Exercice ${year}`);
  await review.take("Clôturer l’exercice", "Clôturer");

  await review.workOn(`Exercice ${year + 1}`);
  await approve();
  const balance = await review.read("Comptabilité", "Balance générale");
  const solde = balance.map(({ Compte, Solde }) => [Compte, Solde]);
  expect(Object.fromEntries(solde)).toMatchObject(opening);
});
