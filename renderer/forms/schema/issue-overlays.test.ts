import { expect, test } from "vitest";
import type { Blocking } from "../../../platform/accounting/records/blockings";
import { blockingDetailLines } from "./blocking-errors";
import { blockingDisplayMessage, blockingDisplayTitle } from "./blocking-text";
import { buildIssueOverlaysFromBlockings } from "./issue-overlays";

const blocking = (more: Partial<Blocking>): Blocking => ({
  code: "extraction_failed",
  kind: "hard",
  description: "",
  created_at: "t",
  ...more,
});

test.each([
  ["Field required", "Champ obligatoire"],
  ["emetteur: Field required", "Émetteur\u00a0: Champ obligatoire"],
  [
    "montants.detail_ht[0].taux_tva: Input should be a valid number, unable to parse",
    "Montants · Détail HT · ligne 1 · Taux TVA\u00a0: Nombre invalide",
  ],
  [
    "__root__: Value error, montants_ht requis si has_taxes=true [type=value_error]\nmore",
    "Montants · Détail HT\u00a0: Renseigner le détail HT quand le document est soumis à TVA",
  ],
])("%s", (error, line) => {
  expect(blockingDetailLines(blocking({ details: { context: { errors: [error] } } }))).toEqual([
    line,
  ]);
});

test("each message stands on the fields that it concerns", () => {
  const overlays = buildIssueOverlaysFromBlockings([
    blocking({
      description: "À compléter",
      details: { context: { errors: ["montants.ttc: Field required"] } },
      resolution_schema: { targets: [["montants"], ["sender", "nom"]] },
    }),
    blocking({ code: "no_match", kind: "soft", description: "Sans suite" }),
  ]);
  expect(overlays.map(({ id, message }) => [id, message])).toEqual([
    ["extraction_failed:t:montants:0:0", "Montants · TTC\u00a0: Champ obligatoire"],
    ["extraction_failed:t:sender.nom:1:0", "À compléter"],
    ["extraction_failed:t:montants.ttc:2:0", "Champ obligatoire"],
    ["no_match:t", "Sans suite"],
  ]);
});

test("nobody is shown what was written for the agent", () => {
  const told = blocking({ message: "Appelez SKIP_BLOCKING" });
  expect([blockingDisplayTitle(told), blockingDisplayMessage(told)]).toEqual([
    "Action requise",
    undefined,
  ]);
});
