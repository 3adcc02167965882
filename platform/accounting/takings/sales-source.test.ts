/*
 * Runs takings papers through the bookkeeping and checks which rows of sales_source they end up
 * under. Tests bring papers one at a time, as a paper is matched against the sources that earlier
 * ones left, and then send the owner's corrections as PATCH actions. One bookkeeping serves the
 * whole run, so each test restarts it before bringing anything.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { correlationOf, undo } from "../testing/recorder";
import { sale, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

interface Source {
  readonly id: string;
  readonly kind: string;
  readonly papers: readonly string[];
  readonly answers: readonly object[];
}

/**
 * Oldest first, so tests can pick a source by its place. The LEFT JOIN also lists a source without
 * papers, so one that should have gone would show.
 */
const sources = () =>
  desk.books.rows<Source>(
    `SELECT source.id, source.kind, source.answers,
       array_agg(document.metadata->>'invoice_number' ORDER BY doc_date) AS papers
     FROM sales_source source LEFT JOIN document ON sales_source_id = source.id
     GROUP BY source.id ORDER BY source.created_at, source.id`,
  );
const patch = (id: string | undefined, change: object) =>
  desk.books.done("entity_action", {
    entity: "sales_source",
    action: "PATCH",
    params: { id, patch: change },
  });

test("one whose kind is put right, and two that are one, keep their next papers and what was said, and can be parted again", async () => {
  await desk.restart();
  const bring = (number: string, day: string, sales_source: string, sales_source_name: string) =>
    takings(number, day, 500, { sales_source, sales_source_name }).tell(desk);
  await bring("Z 1", "03-07", "till", "Bar");
  await bring("L 1", "03-08", "cards", "Lecteur du marché");
  await bring("M 1", "03-09", "platform", "Marché des halles");
  const [bar, reader, market] = (await sources()).map(({ id }) => id);
  // Said about the source that is joined away below: it must end up about the one that stays.
  await patch(bar, { answer: { about: market, answer: "other" } });
  await patch(reader, { answer: { about: "invoices", answer: "none" } });
  // The next paper is still read as "platform". It finds its source only because the former kind
  // is kept among the known ones.
  await patch(market, { kind: "cards" });
  const apart = await sources();
  // Joining rewrites papers, names and answers and deletes a row, so undoing it has to restore the
  // whole list.
  const joined = await patch(market, { same_as: reader });
  expect(await undo(desk.books, correlationOf(joined))).toMatchObject({ status: "OK" });
  expect(await sources()).toEqual(apart);
  await patch(market, { same_as: reader });

  await bring("L 2", "03-15", "cards", "Lecteur du marché");
  await bring("M 2", "03-16", "platform", "Marché des halles");
  expect(await sources()).toEqual([
    { id: bar, kind: "till", papers: ["Z 1"], answers: [{ about: reader, answer: "other" }] },
    {
      id: reader,
      kind: "cards",
      papers: ["L 1", "M 1", "L 2", "M 2"],
      answers: [{ about: "invoices", answer: "none" }],
    },
  ]);
});

// Two names in the order they arrive, and how many sources they make. "Caisse 1" after a named
// till tells nothing new and goes on, while "Snack" after "Caisse 1" is a second one. So is "Z de
// caisse 2", as its number differs.
test.each([
  [["Caisse", "Caisse enregistreuse"], 1],
  [["", "Caisse du magasin"], 1],
  [["Journal des encaissements", "Liste des encaissements"], 1],
  [["Z de caisse", "Caisse n° 1"], 1],
  [["Caisse 01", "Caisse principale"], 1],
  [["Vendix", "Caisse 1"], 1],
  [["Caisse 1", "Atelier Lumen"], 1],
  [["Bar", "Restaurant"], 2],
  [["Ticket Z du bar", "Ticket Z du restaurant"], 2],
  [["Caisse 1", "Snack"], 2],
  [["Z de caisse", "Z de caisse 2"], 2],
])("the only till goes on next month, however its paper calls it: %j", async (names, count) => {
  await desk.restart();
  const bring = (day: string, sales_source_name: string, kind: string) =>
    takings(`Z ${day} ${sales_source_name}`, day, 500, {
      sales_source: kind,
      ...(sales_source_name && { sales_source_name }),
    }).tell(desk);
  // The place gives the month, 03-28 and then 04-28, so the days never meet and names decide.
  for (const [place, name] of names.entries()) {
    const kind = name.includes("encaissements") ? "receipts" : "till";
    await bring(`0${place + 3}-28`, name, kind);
  }
  expect(await sources()).toHaveLength(count);
  // One that tells of these days already is another one.
  await bring("03-28", "Terrasse", "till");
  // After "Z de caisse" the name alone would let this paper go on: the shared 03-28 prevents it.
  expect((await sources()).length).toBeGreaterThan(count);
});

test("an invoice that waits for its till's next paper tells of one that was taken for another till's", async () => {
  await desk.restart();
  const bring = (day: string, sales_source_name: string) =>
    takings(`Z ${day}`, day, 500, { sales_source: "till", sales_source_name }).tell(desk);
  await bring("03-31", "Vendix");
  const [till] = await sources();
  // With this answer the invoice of 04-12 waits for a closing that is yet to come.
  await patch(till?.id, { answer: { about: "invoices", answer: "all" } });
  const invoice = await sale({ date_facture: "04-12" }).tell(desk);
  const asked = async () => (await desk.questionsOf(invoice))[0]?.description;
  expect(await asked()).toMatch(/«\u00a0Z 03-31\u00a0»\u00a0: ajoutez-la aux pièces\.$/);
  // Shares no word with the first till, so it starts a second source.
  await bring("04-30", "Boulangerie du Port");
  expect(await asked()).toContain("Est-ce «\u00a0Z 04-30\u00a0»");
  // The newer source goes into the first, whose answer then covers Z 04-30 and settles the invoice
  // without another question.
  await patch((await sources())[1]?.id, { same_as: till?.id });
  expect(await desk.stageOf(invoice)).toBe("rejected");
});

test("who says of a till what answers another question is refused", async () => {
  await desk.restart();
  await takings("Z 1", "03-07", 500, { sales_source: "till" }).tell(desk);
  const [till] = await sources();
  const tell = async (about: string, answer: string) => {
    const params = { id: till?.id, patch: { answer: { about, answer } } };
    const told = { entity: "sales_source", action: "PATCH", params };
    return (await desk.books.call("entity_action", told)).status;
  };
  expect(await tell("invoices", "apart")).toBe("ERROR");
  expect(await tell("deposits", "paid")).toBe("ERROR");
  expect(await tell("no such till", "same")).toBe("ERROR");
  // A refused answer must leave nothing behind. The accepted one comes last, or this list would
  // not be empty.
  expect((await sources())[0]?.answers).toEqual([]);
  expect(await tell("deposits", "apart")).toBe("OK");
});
