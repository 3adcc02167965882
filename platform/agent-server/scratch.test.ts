/*
 * Takes one invoice through import and annotation in test books and prints each answer for
 * reading. There are no expectations: the test fails only when something throws or takes too long.
 * The company comes first, then the import, whose id the annotations need, and last some unusual
 * calls.
 */
import { copyFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "vitest";
import { monthlyRegime, openTestBooks } from "../accounting/testing/books";

test("x", async () => {
  const books = await openTestBooks();
  const path = join(books.folder, "facture.pdf");
  // The PDF must already be at this place, or the copy throws before any call is made.
  copyFileSync("/tmp/scr/facture.pdf", path);
  const llm = { actor: "LLM" } as const;
  const context = { reason: "Import de la facture EDF" };
  await books.done("init_company", { siren: "123456789", name: "Atelier Lumen" });
  // A failure here is printed and the calls after it still run, unlike one of `init_company`,
  // which ends the test.
  await books
    .done("init_fiscal_config", { ...monthlyRegime, first_exercise_year: 2026 })
    .catch((e) => console.log(String(e)));
  // Effects and label are printed apart from the rest, to keep long answers readable.
  const show = (name: string, a: Record<string, unknown>) => {
    const { presentation, effects, ...r } = a;
    console.log(
      name,
      JSON.stringify(r),
      JSON.stringify(effects),
      JSON.stringify((presentation as any)?.label),
    );
  };
  const c = async (tool: string, args: Record<string, unknown>) => {
    const a = await books.call(tool, args, llm);
    show(`${tool} ${args.action ?? ""}`, a as any);
    return a as any;
  };
  const { id } = await c("document_action", {
    action: "IMPORT",
    context,
    params: { path, nature: "FACTURE_FOURNISSEUR", doc_date: "2026-02-03" },
  });
  // Fixes the document, so that the calls below differ only in nature and extracted data.
  const ann = (nature: string, extract_json: unknown) =>
    c("document_action", {
      action: "ANNOTATE",
      context,
      params: { document_id: id, nature, extract_json },
    });
  // The amounts agree: 100 before tax plus 20 % gives 120.
  const good = {
    numero_facture: "F-2026-0203",
    date_facture: "2026-02-03",
    date_echeance: "2026-03-05",
    sender: { nom: "EDF Entreprises", registration_number: "552081317" },
    receiver: { nom: "Atelier Lumen", registration_number: "123456789" },
    montants: { ttc: 120, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
    confidence: 0.97,
  };
  await ann("FACTURE", good);
  // `montants` is replaced whole, so `has_taxes` is gone too, besides the date with the day first
  // and the amount with a comma.
  await ann("FACTURE_FOURNISSEUR", {
    ...good,
    date_facture: "03/02/2026",
    montants: { ttc: "120,00", detail_ht: [{ montant_ht: 100, taux_tva: 20 }] },
  });
  await ann("FACTURE_FOURNISSEUR", { ...good, accounting_category: "electricite" });
  // 130 no longer equals 100 plus 20 % tax; the next call sends the matching amounts again.
  await ann("FACTURE_FOURNISSEUR", { ...good, montants: { ...good.montants, ttc: 130 } });
  await ann("FACTURE_FOURNISSEUR", good);
  await c("query", { sql: "select * from documents" });
  await c("query", { sql: "select id, stage, blocking_reasons from document" });
  await c("get_annotation_schema", { doc_type: "Facture" });
  await c("document_action", { action: "import", context, params: {} });
  await c("entity_action", {
    action: "RECLASSIFY_DOCUMENT",
    entity: "document",
    context,
    params: { document_id: id },
  });
  // Three kinds of path: a file outside the books' folder, a relative name, and a device whose
  // content never ends.
  await c("document_action", { action: "IMPORT", context, params: { path: "/etc/shadow" } });
  await c("document_action", { action: "IMPORT", context, params: { path: "facture.pdf" } });
  await c("document_action", { action: "IMPORT", context, params: { path: "/dev/zero" } });
  await books.close();
});
