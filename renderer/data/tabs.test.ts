/*
 * Checks the text ids of accounting tabs in both directions. Each row of the table gives a built
 * tab, the exact id expected and the fields read back from it, and every reader is tried on every
 * id. The last test holds ids that no reader may claim.
 */
import { expect, test } from "vitest";
import {
  analyticsTab,
  declarationArtifactTab,
  declarationFromTab,
  declarationTab,
  docTab,
  isAccountingTab,
  tableTab,
  tabReaders,
  viewTab,
} from "./tabs";

// The awkward rows are those with "::" inside. In an address it is written ":%3A", so the first
// "::" still ends the address. In an analytics label the last "::" ends the label: "Ventes ::
// B2B:" gets an empty icon part after it and keeps its own final colon.
test.each([
  [tableTab("ref_account"), "table://ref_account", "ref_account"],
  [
    viewTab(" balance ", { period_id: " P1 ", nature: " " }),
    "view://balance?period_id=P1",
    { name: "balance", filters: { period_id: "P1" } },
  ],
  [
    viewTab("tiers", { nom: "Œuvres & Cie" }),
    "view://tiers?nom=%C5%92uvres+%26+Cie",
    { name: "tiers", filters: { nom: "Œuvres & Cie" } },
  ],
  [declarationTab("P1"), "declaration://P1", { periodId: "P1", label: "Actions" }],
  [declarationTab("P1", "a::b"), "declaration://P1::a::b", { periodId: "P1", label: "a::b" }],
  [
    declarationArtifactTab("D1"),
    "declaration-artifact://D1",
    { declarationId: "D1", label: "PDF déclaration" },
  ],
  [
    analyticsTab("views/Ventes.mdx"),
    "analytics://views/Ventes.mdx",
    { path: "views/Ventes.mdx", label: "Ventes", icon: undefined },
  ],
  [
    analyticsTab("views/a.mdx", undefined, "chart"),
    "analytics://views/a.mdx::::chart",
    { path: "views/a.mdx", label: "a", icon: "chart" },
  ],
  [
    analyticsTab("views/a.mdx", "Ventes :: B2B:"),
    "analytics://views/a.mdx::Ventes :: B2B:::",
    { path: "views/a.mdx", label: "Ventes :: B2B:", icon: undefined },
  ],
  [
    docTab("/a/b::c.pdf", "b::c.pdf"),
    "doc:///a/b:%3Ac.pdf::b::c.pdf",
    { url: "/a/b::c.pdf", label: "b::c.pdf" },
  ],
  [docTab("/a/b.pdf"), "doc:///a/b.pdf", { url: "/a/b.pdf", label: "Document" }],
  [
    docTab("https://www.impots.gouv.fr/x"),
    "doc://https://www.impots.gouv.fr/x",
    { url: "https://www.impots.gouv.fr/x", label: "impots.gouv.fr" },
  ],
  [
    docTab("document://doc_1", "facture.pdf"),
    "doc://document://doc_1::facture.pdf",
    { url: "document://doc_1", label: "facture.pdf" },
  ],
])("%s is read back by its own reader alone", (tab, id, fields) => {
  expect(tab).toBe(id);
  // Readers of other kinds give undefined and are filtered out, so one entry must remain: two
  // would mean that a tab could open as either kind.
  expect(tabReaders.map((read) => read(tab)).filter(Boolean)).toEqual([fields]);
});

test("files and the fixed tabs of the panel are no accounting tabs", () => {
  for (const tab of ["review", "context", "file:///a", viewTab("  ")]) {
    expect(isAccountingTab(tab)).toBe(false);
  }
  // An empty label after the separator stays empty; "Actions" stands in just when there is no
  // separator.
  expect(declarationFromTab("declaration://P1::")).toEqual({ periodId: "P1", label: "" });
});
