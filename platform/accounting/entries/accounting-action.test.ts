import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
let year: string;
beforeAll(async () => {
  books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier Lumen" });
  const { exercises } = await books.done("init_fiscal_config", monthlyRegime);
  year = (exercises as { start_date: string }[])[0]?.start_date.slice(0, 4) ?? "";
}, 60_000);
afterAll(() => books.close());

const context = { reason: "Essai" };
type Actor = "USER" | "LLM";

const call = (tool: string, action: string, params: object, actor: Actor = "USER") =>
  books.call(tool, { action, params, context }, { actor });

const ok = async (tool: string, action: string, params: object, actor: Actor = "USER") => {
  const answer = await call(tool, action, params, actor);
  expect(answer).toMatchObject({ status: "OK" });
  return answer;
};

let pieces = 0;
async function bring(nature: string, extract_json: object): Promise<string> {
  pieces += 1;
  const path = join(books.folder, "..", `${pieces}.pdf`);
  await writeFile(path, `${pieces}`);
  const { id } = await ok("document_action", "IMPORT", { path }, "LLM");
  await ok("document_action", "ANNOTATE", { document_id: id, nature, extract_json }, "LLM");
  return String(id);
}

const invoice = (more: object = {}) =>
  bring("FACTURE_FOURNISSEUR", {
    numero_facture: `F-${pieces}`,
    date_facture: `${year}-03-12`,
    accounting_category: "loyer",
    rent_details: { local_type: "commercial" },
    montants: { ttc: 120, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
    sender: { nom: "SCI des Quais" },
    receiver: { nom: "Atelier Lumen" },
    ...more,
  });

/** A statement with one movement; the month tells statements apart. */
async function movement(month: string, amount: number, iban = "FR7630006000011234567890189") {
  const statement = await bring("RELEVE_BANCAIRE", {
    iban,
    operations: [
      {
        type: "MOUVEMENT",
        date_operation: `${year}-${month}-20`,
        libelle: `Mouvement ${month}`,
        sens: amount < 0 ? "DEBIT" : "CREDIT",
        montant: Math.abs(amount),
      },
    ],
  });
  const [found] = await books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [statement],
  );
  return { statement, txn_id: found?.id ?? "" };
}

async function correct(id: string, extract_json: object) {
  const [file] = await books.rows<{ id: string }>(
    "SELECT source_file_id AS id FROM document WHERE id = $1",
    [id],
  );
  const params = { id: file?.id, patch: { extract_json } };
  await books.done("entity_action", { entity: "source_file", action: "PATCH", params });
}

const skipPayment = (document_id: string) =>
  ok("document_action", "SKIP_BLOCKING", { document_id, code: "no_match" });

const approve = (document_id: string) =>
  ok("document_action", "RESOLVE_BLOCKING", { document_id, code: "accounting_validation_pending" });

interface Entry {
  readonly id: string;
  readonly decision: string;
  readonly ecriture_num: string | null;
  readonly lines: readonly string[];
}

/** Entries of a piece, for a statement those of its movements. */
function entriesOf(id: string): Promise<Entry[]> {
  return books.rows(
    `SELECT id, decision, ecriture_num,
       (SELECT array_agg(account_code || ' ' || trim_scale(debit - credit) ORDER BY line_no)
        FROM journal_entry_line WHERE header_id = header.id) AS lines
     FROM journal_entry_header header WHERE source_doc_id = $1 ORDER BY created_at, entry_date, id`,
    [id],
  );
}

const stageOf = async (id: string) =>
  (await books.rows<{ stage: string }>("SELECT stage FROM document WHERE id = $1", [id]))[0]?.stage;

test("a pending entry follows its piece, an approved one is numbered and stays", async () => {
  const id = await invoice();
  await skipPayment(id);
  const [pending] = await entriesOf(id);
  expect(pending).toMatchObject({
    decision: "PENDING",
    lines: ["6132 100", "4458 20", "401 -120"],
  });
  await correct(id, { accounting_category: "petit_materiel" });
  expect(await entriesOf(id)).toEqual([
    { ...pending, lines: ["6063 100", "44566 20", "401 -120"] },
  ]);

  await ok("accounting_action", "APPROVE_ENTRY", { header_id: pending?.id });
  const again = await call("accounting_action", "APPROVE_ENTRY", { header_id: pending?.id });
  expect(again.presentation).not.toHaveProperty("_correlation_id");
  const next = await invoice();
  await skipPayment(next);
  await approve(next);
  const numbers = [...(await entriesOf(id)), ...(await entriesOf(next))];
  expect(numbers.map(({ ecriture_num }) => ecriture_num)).toEqual(["1", "2"]);
  expect(await stageOf(id)).toBe("done");
  await expect(correct(id, { description: "Autre" })).rejects.toThrow("approved_entries_immutable");
});

test("the user's reversal counts at once, the agent's once it is approved", async () => {
  const date_piece = `${year}-04-02`;
  for (const actor of ["USER", "LLM"] as const) {
    const id = await invoice();
    await skipPayment(id);
    const [pending] = await entriesOf(id);
    const reversal = { header_id: pending?.id, date_piece };
    expect(await call("accounting_action", "REVERSE_ENTRY", reversal)).toMatchObject({
      status: "ERROR",
    });
    await approve(id);
    const answer = await ok("accounting_action", "REVERSE_ENTRY", reversal, actor);
    expect(answer.output).toEqual({ data: { reversed_count: 1 } });
    const { linked_ods } = await books.done("database_document", { id });
    const [link] = (linked_ods as { children: { id: string }[] }).children;
    expect(link).toMatchObject({ kind: "REVERSAL", reversal_of_header_id: pending?.id });
    const [mirrored] = await entriesOf(link?.id ?? "");
    expect(mirrored).toMatchObject({
      decision: actor === "USER" ? "APPROVED" : "PENDING",
      lines: ["6132 -100", "4458 -20", "401 120"],
    });
    if (actor === "LLM") {
      expect(await stageOf(id)).toBe("done");
      await approve(link?.id ?? "");
    }
    expect(await stageOf(id)).toBe("reversed");
    expect(await call("accounting_action", "REVERSE_ENTRY", reversal)).toMatchObject({
      status: "ERROR",
      message: "Cette écriture a déjà une contrepassation.",
    });
    await correct(id, { description: "Loyer de mars" });
    expect(await entriesOf(id)).toMatchObject([{ id: pending?.id }, { decision: "PENDING" }]);
  }
});

test("a movement approved on 471 leaves it when its piece comes", async () => {
  const { statement, txn_id } = await movement("05", -120);
  await ok("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", {
    txn_id,
    resolution_action: "POST_TO_471",
  });
  await approve(statement);
  const id = await invoice();
  const found = await call("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", { doc_id: id });
  expect(found.candidates).toMatchObject([
    { txn_id, exact: true, diff: 0, regularizable_mode: "WAITING_471" },
  ]);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await ok("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  expect(await entriesOf(statement)).toMatchObject([
    { decision: "APPROVED", lines: ["512 -120", "471 120"] },
    { decision: "PENDING", lines: ["401 120", "44566 20", "4458 -20", "471 -120"] },
  ]);
  await approve(id);
  await approve(statement);
  expect(await stageOf(statement)).toBe("done");
  const [lettered] = await books.rows(
    `SELECT lettered.account_code, is_balanced, count(*)::int AS lines FROM lettering_group lettered
     JOIN lettering_item item ON group_id = lettered.id
     JOIN journal_entry_line line ON line.id = entry_line_id
     JOIN journal_entry_header header ON header.id = header_id
     GROUP BY lettered.id HAVING bool_or(source_doc_id = $1)`,
    [id],
  );
  expect(lettered).toEqual({ account_code: "401", is_balanced: true, lines: 2 });
});

test("VAT of an approved payment follows its piece, by one more entry", async () => {
  const { statement, txn_id } = await movement("07", -120);
  const id = await invoice();
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await ok("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  await approve(statement);
  await correct(id, { accounting_category: "petit_materiel" });
  expect(await entriesOf(id)).toMatchObject([{ lines: ["6063 100", "44566 20", "401 -120"] }]);
  expect(await entriesOf(statement)).toMatchObject([
    { decision: "APPROVED", lines: ["512 -120", "401 120", "44566 20", "4458 -20"] },
    { decision: "PENDING", lines: ["44566 -20", "4458 20"] },
  ]);
});

test("a reversed movement is booked again once it is explained anew", async () => {
  const { statement, txn_id } = await movement("06", -15);
  const direct = { txn_id, category: "services_bancaires", justification: "Frais" };
  const { group_id } = await ok("reconciliation_action", "MATCH_DIRECT", direct);
  await approve(statement);
  const cancel = { group_id, reason: "Erreur" };
  expect(await call("reconciliation_action", "CANCEL_GROUP", cancel)).toMatchObject({
    status: "ERROR",
  });
  const [entry] = await entriesOf(statement);
  const date_piece = `${year}-06-30`;
  await ok("accounting_action", "REVERSE_ENTRY", { header_id: entry?.id, date_piece });
  expect(await entriesOf(statement)).toHaveLength(1);
  await ok("reconciliation_action", "CANCEL_GROUP", cancel);
  await ok("reconciliation_action", "MATCH_DIRECT", { ...direct, category: "interets" });
  expect(await entriesOf(statement)).toMatchObject([
    { lines: ["512 -15", "627 15"] },
    { decision: "PENDING", lines: ["512 -15", "661 15"] },
  ]);
});

test("an asset is written off once for each year", async () => {
  const asset = {
    label: "Ordinateur",
    acquisition_date: `${year}-01-01`,
    acquisition_amount: 1800,
    account_code: "2183",
    useful_life_months: 36,
  };
  await books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params: asset });
  const [exercise] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  for (const _ of [1, 2]) {
    await ok("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id }, "LLM");
  }
  const posted = await books.rows<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'type_od' = 'amortissement'",
  );
  expect(posted).toHaveLength(1);
  expect(await entriesOf(posted[0]?.id ?? "")).toMatchObject([
    { decision: "PENDING", lines: ["6811 600", "28183 -600"] },
  ]);
});
