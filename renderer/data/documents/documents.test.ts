/*
 * Tests how details of pieces are loaded, through a database whose document route hands out
 * prepared answers in order. Time is faked, so back-off and retries move on only as a test
 * advances the clock. The table at the end calls the payload check directly and compares the text
 * of its errors.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openDatabase, refused } from "../testing/open-database";
import { normalizeDocumentDetailPayload } from "./payload";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const piece = (fields: object = {}) => ({ document: { id: "d1", label: "A" }, ...fields });
const answering = (...answers: (object | Promise<object>)[]) => {
  // Each request takes the next answer; once they are used up, a plain piece comes back.
  const opened = openDatabase({ "document/d1": () => answers.shift() ?? piece() });
  const shown = () => opened.database.documentDetail("d1");
  return { ...opened, shown };
};

test("screens that open together share one request, later ones need none", async () => {
  const { database, requests, shown } = answering();
  // The second call arrives while the first still reads, where `rests` is false, so `renew` has to
  // join the running request. The third stops at `rests`, as the value is current and nothing
  // failed.
  await Promise.all([database.loadDocument("d1"), database.loadDocument("d1")]);
  await database.loadDocument("d1");
  expect(requests).toHaveLength(1);
  // The answer had no commitments: the empty list comes from the payload check.
  expect(shown()).toMatchObject({ document: { label: "A" }, commitments: [], loading: false });
});

test("what stays the same keeps its identity, what is gone is gone", async () => {
  const kept = { id: "sf" };
  const { database, shown } = answering(
    piece({ source_file: kept, third_party: { name: "X" } }),
    piece({ source_file: { ...kept } }),
  );
  await database.loadDocument("d1");
  const { document, source_file } = shown() ?? {};
  await database.loadDocument("d1", { force: true });
  // `toBe` compares identity. The second answer brings equal content in new objects, so this holds
  // only if the old ones are kept.
  expect(shown()?.document).toBe(document);
  expect(shown()?.source_file).toBe(source_file);
  expect(shown()).not.toHaveProperty("third_party");
});

test("a missing piece isn't asked for again, other failures rest for a while", async () => {
  const { database, requests, shown } = answering(
    refused(500, { error: "Disque plein" }),
    refused(404, "Document introuvable"),
  );
  await database.loadDocument("d1");
  expect(shown()).toMatchObject({ error: "HTTP 500: Disque plein", errorStatus: 500 });
  // 14 s lie within the back-off of 15 s, so no request goes out. The 2 s further down make it 16
  // s, and the next load gets the 404.
  await vi.advanceTimersByTimeAsync(14_000);
  await database.loadDocument("d1");
  expect(requests).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(2_000);
  await database.loadDocument("d1");
  expect(shown()?.error).toBe("HTTP 404: Document introuvable");
  // Far beyond the back-off, yet a 404 rests at any age: the count stays at 2 until a load is
  // forced.
  await vi.advanceTimersByTimeAsync(60_000);
  await database.loadDocument("d1");
  expect(requests).toHaveLength(2);
  await database.loadDocument("d1", { force: true });
  expect(shown()).toMatchObject({ document: { id: "d1" }, loading: false });
  expect(shown()).not.toHaveProperty("error");
});

test("books that start again are waited for", async () => {
  // Two refusals leave just the third and last attempt to succeed.
  const { database, reconnected, shown } = answering(refused(503), refused(503));
  const load = database.loadDocument("d1");
  await vi.advanceTimersByTimeAsync(2_250);
  await load;
  expect([shown()?.error, reconnected()]).toEqual([undefined, 1]);
});

test("the newest load counts, whichever ends last", async () => {
  let answer = (_detail: object) => {};
  const late = new Promise<object>((resolve) => {
    answer = resolve;
  });
  const { database, shown } = answering(late, refused(500, "Panne"));
  const older = database.loadDocument("d1");
  // Lets the first request go out and take `late`, so that the forced one gets the refusal.
  await vi.advanceTimersByTimeAsync(0);
  await database.loadDocument("d1", { force: true });
  // The older load succeeds after the newer one has failed, and mustn't hide that failure.
  answer(piece());
  await older;
  expect(shown()).toMatchObject({ error: "HTTP 500: Panne", loading: false });
});

test("who asked first waits for the answer that counts", async () => {
  let answer = (_detail: object) => {};
  const newest = new Promise<object>((resolve) => {
    answer = resolve;
  });
  const { database, shown } = answering(piece(), newest);
  // Reads the label at the moment its own load resolves: "A" would mean that it didn't wait for
  // the forced one.
  const older = database.loadDocument("d1").then(() => shown()?.document?.label);
  // Not awaited, since it stays open until `answer` is called below.
  void database.loadDocument("d1", { force: true });
  await vi.advanceTimersByTimeAsync(0);
  answer(piece({ document: { id: "d1", label: "B" } }));
  expect(await older).toBe("B");
});

test("a detail in hand is shown until the answer comes, unless it is another piece's", async () => {
  const { database, shown } = answering();
  // Neither of these two is taken: the first has another id, the second a `commitments` that is no
  // list.
  database.primeDocument("d1", { document: { id: "d2" } });
  database.primeDocument("d1", piece({ commitments: "?" }));
  expect(shown()).toBeUndefined();
  database.primeDocument("d1", piece({ document: { id: "d1", label: "En main" } }));
  expect(shown()).toMatchObject({ document: { label: "En main" }, loading: false });
});

// Each row breaks one rule, and the message names the place. In `lignes: [1]` the list itself is
// fine, but its item 0 is a number.
test.each([
  [{}, "document doit être un objet"],
  [piece({ journal_entries: [{ header: {} }] }), "journal_entries[0].lines doit être un tableau"],
  [piece({ commitments: [{}] }), "commitments[0].schedule doit être un tableau"],
  [
    piece({ reconciliation_groups: [{ items: [], clearing_doc: { lignes: [1] } }] }),
    "reconciliation_groups[0].clearing_doc.lignes[0] doit être un objet",
  ],
  [piece({ linked_ods: { parents: {} } }), "linked_ods.parents doit être un tableau"],
])("a detail that can't be drawn says where: %#", (payload, message) => {
  expect(() => normalizeDocumentDetailPayload(payload)).toThrow(
    `Réponse document invalide: ${message}.`,
  );
});
